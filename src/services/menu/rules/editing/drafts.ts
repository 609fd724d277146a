/*
 * Turns the form of a dish, or of a group of options, into a plain record, and fills a form of the
 * same kind from such a record. On the way out the place becomes level and parent fields; on the
 * way in these are not read, and the place of the receiving form stays. What comes in has no known
 * type, so its values pass readers that turn them into form texts, flags and rows.
 */
import { isRecord, readFlag, recordOf, textOf } from "../../../../base/text";
import { priceField, readTypedAmount } from "../../../../base/typed-amount";
import { kitchenText } from "../../../orders/rules/items/kitchen-texts";
import { normalizeRouteContextId } from "../../../printing/rules/routes";
import { normalizeCustomizationRules } from "../customization-rules";
import type { QuickBehavior } from "../menu-types";
import { isAddOn } from "../quick/quick-levels";
import { type GroupForm, newRow, optionFields, rulesOf } from "./group-form";
import { addOnFields, type ItemForm, isSoldByTap } from "./item-form";
import { placeFields } from "./places";

/** What a form carries to another place of the menu. It says where it comes from, but lands where it is pasted. */

type Draft = Record<string, unknown>;

/**
 * A price typed as "14,5" leaves as the number 14.5, while "1.250", which the reader refuses,
 * leaves as that text.
 */
export function itemDraft(form: ItemForm): Draft {
  const { level, parentLevel, revealOnLevel, parentIds } = placeFields(form.place);
  const price = readTypedAmount(form.price);
  return {
    level,
    parentLevel,
    revealOnLevel,
    parentIds,
    name: form.title.trim(),
    // what cannot be read is put right where it is pasted, and says then whether a tap sells it
    price: price ?? form.price,
    directToCart: price === undefined ? form.isDirect : isSoldByTap(form),
    ...(form.behavior && { behavior: form.behavior, ...form.asAddOn }),
    prep: form.prep.trim(),
    printToKitchen: form.printToKitchen.trim(),
    printToKitchenSecondLanguage: form.printToKitchenSecondLanguage.trim(),
    extraPrinterRoutes: form.routes,
  };
}

/**
 * Beyond its place nothing of the receiving form survives, not even its title. A price that comes
 * as text goes in as it is, so the form's own check can still refuse it.
 */
export function withItemDraft({ place }: ItemForm, draft: Draft, knownRoutes: readonly string[]): ItemForm {
  const { extraPrinterRoutes: routes } = draft;
  // A behavior that is no add-on's is dropped together with its add-on fields.
  const behavior = textOf(draft.behavior);
  return {
    place,
    title: textOf(draft.name),
    price: typeof draft.price === "string" ? draft.price : priceField(draft.price),
    isDirect: draft.directToCart === undefined ? undefined : readFlag(draft.directToCart),
    ...(isAddOn({ behavior }) && { behavior: behavior as QuickBehavior, asAddOn: addOnFields(draft) }),
    prep: textOf(draft.prep),
    printToKitchen: kitchenText(draft.printToKitchen),
    printToKitchenSecondLanguage: kitchenText(draft.printToKitchenSecondLanguage),
    // this device could not show them, so nobody could take them off
    routes: Array.isArray(routes)
      ? routes.filter((route) => knownRoutes.includes(normalizeRouteContextId(route)))
      : [],
  };
}

/**
 * Rows whose label comes out empty stay behind, and an option says whether it is the default only
 * when it is.
 */
export function groupDraft(form: GroupForm): Draft {
  const { level, parentLevel, revealOnLevel, parentIds } = placeFields(form.place);
  const options = form.rows.map(optionFields).filter(({ label }) => label !== "");
  return {
    level,
    parentLevel,
    revealOnLevel,
    parentIds,
    title: form.title.trim(),
    options: options.map(({ default: isDefault, ...option }) => ({
      ...option,
      ...(isDefault === true && { default: true }),
    })),
    rules: rulesOf(form),
  };
}

/** Its options are new ones. */
export function withGroupDraft({ place }: GroupForm, draft: Draft): GroupForm {
  const rules = normalizeCustomizationRules(draft.rules);
  // Read from the draft itself: for a group without multiples the normalized rules turn an absent
  // limit into 1, while here it becomes 0.
  const { maxOptions = 0 } = recordOf(draft.rules);
  // Anything but a list counts as no options, and the form then starts with two empty rows.
  const options = Array.isArray(draft.options) ? draft.options.filter(isRecord) : [];
  return {
    place,
    title: textOf(draft.title),
    rows: options.length > 0 ? options.map(({ id: _, ...option }) => newRow(option)) : [newRow(), newRow()],
    minNumber: String(rules.minNumber),
    maxOptions: String(maxOptions),
    maxQuantity: String(rules.allowMultiple ? rules.maxQuantity : 1),
    allowMultiple: rules.allowMultiple,
  };
}
