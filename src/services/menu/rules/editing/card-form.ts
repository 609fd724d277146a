import { timedId } from "../../../../base/ids";
import { readNumber } from "../../../../base/money";
import { firstText, readFlag, textOf } from "../../../../base/text";
import { priceField, readTypedAmount, UNREADABLE_PRICE } from "../../../../base/typed-amount";
import { kitchenText } from "../../../orders/rules/items/kitchen-texts";
import { behaviorOf, type CardPart, hasPart } from "../cards/behavior";
import { BLACK, WHITE } from "../cards/colours";
import { CATEGORY } from "../cards/join";
import { linkOf, withLink } from "../cards/links";
import { mostSelections, normalizeCustomizationRules } from "../customization-rules";
import type {
  CardBehavior,
  CardLevel,
  CustomizationRules,
  MenuCard,
  MenuCardLevels,
  MenuCategory,
} from "../menu-types";
import { priceOf, storedPriceOf } from "../prices";
import { defaultMeasure, MEASURES, ownPriceIn } from "../quick/quick-tree";
import { mergeOptions, type OptionRow, optionFields, rowsOf } from "./group-form";
import { changedFields, goneFields, hasUnreadPrice, type KitchenForm, mendedPrices } from "./item-form";

/** A card of a submenu, or a category, as its form has it. Numbers stay as they are typed. */
export interface CardForm extends KitchenForm {
  title: string;
  price: string;
  description: string;
  /** Nothing as long as the picture's address follows the title. */
  imageUrl: string | undefined;
  usesImage: boolean;
  behavior: CardBehavior;
  isDefault: boolean;
  defaultOffLabel: string;
  nextAction: "OPEN_SUBMENU" | "ADD_TO_CART";
  /** The id of a submenu, `NEW_SUBMENU`, or empty. */
  target: string;
  newSubmenu: string;
  /** Names of choices, with commas. */
  dependsOn: string;
  choiceKey: string;
  rows: readonly OptionRow[];
  minNumber: string;
  maxOptions: string;
  allowMultiple: boolean;
  maxQuantity: string;
  levels: Record<Exclude<keyof MenuCardLevels, "default">, string>;
  defaultLevel: CardLevel;
  printToKitchenSecondLanguage: string;
  prep: string;
  /** The kitchen's printers that get it besides the main one. */
  routes: readonly string[];
  titleColor: string;
  backgroundColor: string;
  receiptFontScale: string;
}

export const NEW_SUBMENU = "__NEW__";

export type CardKind = "card" | "category";

export const newCardForm = (kind: CardKind): CardForm => ({
  ...cardFormOf({ id: "" }, kind),
  imageUrl: undefined,
  usesImage: true,
  // with a submenu of its own
  ...(kind === "category" && { target: NEW_SUBMENU }),
});

/** What somebody can make a card do. The others come with menus of other programs. */
export type ChosenBehavior = Exclude<CardBehavior, "" | "CATEGORY" | "ADD_TO_CART_DIRECT" | "TOGGLE">;

export function cardFormOf(entry: MenuCard | MenuCategory, kind: CardKind): CardForm {
  const card = entry as MenuCard;
  const isCategory = kind === "category";
  const stored = storedPriceOf(card);
  const rules = normalizeCustomizationRules(card.rules);
  const least = readFlag(card.required) ? Math.max(1, rules.minNumber) : rules.minNumber;
  const { levels } = card;
  const behavior = (behaviorOf(card) || "ADD_TO_CART") as CardBehavior;
  const isStep = behavior === "NEXT";
  const options = Array.isArray(card.options) ? card.options : [];
  const title = isCategory ? firstText(card.name, card.title) : firstText(card.title, card.name);
  return {
    title,
    price: stored ? priceField(stored) : "",
    description: card.description ?? "",
    imageUrl: textOf(card.imageUrl),
    usesImage: textOf(card.imageUrl) !== "",
    behavior,
    isDefault: readFlag(card.default),
    defaultOffLabel: textOf(card.defaultOffLabel),
    nextAction: card.nextAction || (isStep && linkOf(card, false) === "" ? "ADD_TO_CART" : "OPEN_SUBMENU"),
    target: card.id === "" ? "" : linkOf(entry, isCategory),
    newSubmenu: "",
    dependsOn: Array.isArray(card.dependsOnChoiceKeys) ? card.dependsOnChoiceKeys.join(", ") : "",
    choiceKey: textOf(card.choiceKey),
    rows: withOneDefault(rowsOf(options)),
    minNumber: String(least),
    maxOptions: String(rules.maxOptions),
    allowMultiple: rules.allowMultiple,
    maxQuantity: String(rules.allowMultiple ? rules.maxQuantity : 1),
    levels: Object.fromEntries(
      MEASURES.flatMap(([id, priced]) => [
        [id, textOf(levels?.[id])],
        [priced, ownPriceIn(levels, priced) === undefined ? "" : priceField(levels![priced])],
      ]),
    ) as CardForm["levels"],
    defaultLevel: defaultMeasure(card),
    printToKitchen: card.printToKitchen ?? "",
    printToKitchenSecondLanguage: card.printToKitchenSecondLanguage ?? "",
    prep: card.prep ?? "",
    routes: Array.isArray(card.extraPrinterRoutes) ? card.extraPrinterRoutes : [],
    titleColor: textOf(card.style?.titleColor) || BLACK,
    backgroundColor: textOf(card.style?.backgroundColor) || WHITE,
    receiptFontScale: String(readNumber(card.receiptFontScale) || 100),
  };
}

/** Of several the last. */
function withOneDefault(rows: readonly OptionRow[]): OptionRow[] {
  const last = rows.findLastIndex(({ isDefault }) => isDefault);
  return rows.map((row, at) => (row.isDefault && at !== last ? { ...row, isDefault: false } : row));
}

/** The same form for another card: orders tell options apart by their ids. */
export function copiedForm(form: CardForm): CardForm {
  return { ...form, rows: form.rows.map((row) => ({ ...row, id: timedId("opt") })) };
}

/** Whether it leads to a submenu that the form asks for. */
export function opensSubmenu({ behavior, nextAction }: CardForm, kind: CardKind): boolean {
  return (
    kind === "category" ||
    hasPart(behavior, "page") ||
    (hasPart(behavior, "step") && nextAction === "OPEN_SUBMENU")
  );
}

const filledRows = ({ rows }: CardForm) => rows.filter(({ label }) => label.trim() !== "");

function choiceRulesOf({ minNumber, maxOptions, maxQuantity, allowMultiple }: CardForm): CustomizationRules {
  const whole = (typed: string, least: number) => Math.max(least, Math.floor(readNumber(typed) ?? least));
  return {
    minNumber: whole(minNumber, 0),
    maxQuantity: allowMultiple ? whole(maxQuantity, 1) : 1,
    allowMultiple,
    // no limit is only one where something can be had several times
    maxOptions: whole(maxOptions, 0) || (allowMultiple ? 0 : 1),
  };
}

/** What stands in the way of saving, by field; "price:" and an option's id for its price. */
export type CardErrors = Readonly<Record<string, string>>;

/** `opened` is the form as it began: the submenu stays when nothing is chosen. */
export function checkCard(
  form: CardForm,
  kind: CardKind,
  opened?: Pick<CardForm, "target" | "imageUrl">,
): CardErrors {
  const errors: Record<string, string> = {};
  const checkPrice = (field: string, typed: string, least = 0) => {
    const price = readTypedAmount(typed);
    if (price === undefined) errors[field] = UNREADABLE_PRICE;
    else if (price < least) errors[field] = "A price cannot be below 0.";
  };
  const { behavior } = kind === "category" ? { behavior: "CATEGORY" } : form;
  if (form.title.trim() === "") errors.title = "Title is required.";
  if (behavior !== "NOTE") checkPrice("price", form.price);
  // every till would load it with the menu, and a page has room for few of them
  if (form.imageUrl !== opened?.imageUrl && /^\s*data:/i.test(form.imageUrl ?? ""))
    errors.imageUrl = 'This is the picture itself, no address. "Choose image" in the menu editor stores it.';
  if (opensSubmenu(form, kind)) {
    if (form.target === NEW_SUBMENU && form.newSubmenu.trim() === "")
      errors.newSubmenu = "Please enter a name for the new submenu.";
    if (firstText(form.target, opened?.target) === "")
      errors.target =
        kind === "category"
          ? "Please choose which submenu this category should open."
          : `Please select a target submenu for ${behavior === "NEXT" ? "NEXT → Open Submenu" : "OPEN_SUBMENU"}.`;
  }
  if (hasPart(behavior, "levels")) for (const [, priced] of MEASURES) checkPrice(priced, form.levels[priced]);
  if (hasPart(behavior, "options")) {
    const options = filledRows(form);
    for (const { id, price } of options) checkPrice(`price:${id}`, price, Number.NEGATIVE_INFINITY);
    if (form.choiceKey.trim() === "") errors.choiceKey = "Please enter a choice key for CHOICE behavior.";
    if (options.length === 0) errors.options = "Please add at least one choice option for CHOICE behavior.";
    const rules = choiceRulesOf(form);
    const { minNumber, maxOptions } = rules;
    const most = mostSelections(rules, options.length);
    if (maxOptions > 0 && minNumber > maxOptions)
      errors.minNumber = `Rules conflict: minimum (${minNumber}) cannot exceed max different options (${maxOptions}).`;
    else if (options.length > 0 && minNumber > most)
      errors.minNumber = `Only ${most} can be chosen. Lower "Minimum number" to ${most}, or add options.`;
  }
  return errors;
}

/** The fields of a new record, without its id and place. */
export function cardFields(
  form: CardForm,
  kind: CardKind,
): Partial<MenuCard> & Pick<MenuCategory, "isCategory" | "type"> {
  const title = form.title.trim();
  const imageUrl = form.usesImage ? (form.imageUrl ?? "").trim() : "";
  const price = readTypedAmount(form.price) || null;
  const { description } = form;
  if (kind === "category") {
    return { name: title, title, description, imageUrl, price, submenuId: form.target, ...CATEGORY };
  }
  const { behavior } = form;
  const isNote = behavior === "NOTE";
  const has = (part: CardPart) => hasPart(behavior, part);
  const rules = choiceRulesOf(form);
  const keys = form.dependsOn.split(",").flatMap((key) => key.trim() || []);
  const link = opensSubmenu(form, kind) ? form.target || null : null;
  const second = kitchenText(form.printToKitchenSecondLanguage);
  return {
    title,
    description,
    imageUrl: isNote ? "" : imageUrl,
    price: isNote ? null : price,
    behavior,
    default: has("extra") && form.isDefault,
    defaultOffLabel: has("extra") ? form.defaultOffLabel.trim() : "",
    choiceKey: has("options") ? form.choiceKey.trim() : null,
    required: has("options") && rules.minNumber > 0,
    options: has("options") ? filledRows(form).map((row) => ({ id: row.id, ...optionFields(row) })) : null,
    rules: has("options") ? rules : null,
    levels: has("levels") ? levelsOf(form) : null,
    nextAction: has("step") ? form.nextAction : null,
    dependsOnChoiceKeys: has("step") && keys.length > 0 ? keys : null,
    printToKitchen: isNote ? "" : form.printToKitchen,
    ...(second && !isNote && { printToKitchenSecondLanguage: second }),
    prep: isNote ? "" : form.prep,
    ...(form.routes.length > 0 && { extraPrinterRoutes: [...form.routes] }),
    receiptFontScale: readNumber(form.receiptFontScale) || 100,
    targetSubmenuId: link,
    submenuId: link!,
    openSubmenuId: link,
    style: { titleColor: form.titleColor, backgroundColor: form.backgroundColor },
  };
}

function levelsOf({ levels, defaultLevel }: CardForm): MenuCardLevels {
  const fields = MEASURES.flatMap(([id, priced, word]) => [
    [id, levels[id].trim() || word],
    // an empty price is none: at 0 an extra with a price would be had for nothing
    [priced, levels[priced].trim() === "" ? null : readTypedAmount(levels[priced])],
  ]);
  return { ...Object.fromEntries(fields), default: defaultLevel };
}

/**
 * The record with what was changed in its form, and nothing else: somebody may have given it another price while the form was
 * open, and it has more than the form shows.
 */
export function withCardForm<Entry extends MenuCard | MenuCategory>(
  stored: Entry,
  { opened, form, kind }: { opened: CardForm; form: CardForm; kind: CardKind },
): Entry {
  const before = cardFields(opened, kind);
  const after = cardFields(form, kind);
  const gone = goneFields(before, after);
  const { options, style, levels, targetSubmenuId, submenuId, openSubmenuId, ...fields } = changedFields(
    before,
    after,
  );
  const card = stored as MenuCard;
  const next = {
    ...Object.fromEntries(Object.entries(stored).filter(([name]) => !gone.includes(name))),
    ...fields,
    // what the form makes of a price that nobody can read is a number
    ...(priceOf(card) === undefined && { price: after.price }),
    // without a price it would cost what older fields say
    ...(fields.price === null && storedPriceOf({ ...card, price: null }) != null && { price: 0 }),
    ...((options !== undefined || (after.options && card.options?.some(hasUnreadPrice))) && {
      options:
        after.options && before.options && card.options
          ? mergeOptions(card.options, before.options, after.options)
          : after.options,
    }),
    ...(style && { style: { ...card.style, ...changedFields(before.style ?? {}, style) } }),
    ...((levels !== undefined || (after.levels && hasUnreadPrice(card.levels ?? {}))) && {
      levels: after.levels && {
        ...after.levels,
        ...card.levels,
        ...changedFields(before.levels ?? {}, after.levels),
        ...mendedPrices(card.levels ?? {}, after.levels),
      },
    }),
  } as unknown as Entry;
  if (submenuId === undefined) return next;
  return kind === "category" ? { ...next, submenuId } : withLink(next, submenuId);
}

/** A choice under another name takes along the steps that wait for it. */
export function withChoiceKey(cards: readonly MenuCard[], from: string, to: string): MenuCard[] {
  const isShared = cards.some((card) => textOf(card.choiceKey) === from);
  if (from === "" || to === "" || from === to || isShared) return [...cards];
  return cards.map((card) => {
    const keys = card.dependsOnChoiceKeys;
    if (!Array.isArray(keys) || !keys.some((key) => textOf(key) === from)) return card;
    return { ...card, dependsOnChoiceKeys: keys.map((key) => (textOf(key) === from ? to : key)) };
  });
}
