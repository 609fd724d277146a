import { timedId } from "../../../../base/ids";
import { readNumber } from "../../../../base/money";
import { readFlag, textOf } from "../../../../base/text";
import { priceField, readTypedAmount, UNREADABLE_PRICE } from "../../../../base/typed-amount";
import { kitchenText } from "../../../orders/rules/items/kitchen-texts";
import { mostSelections, normalizeCustomizationRules } from "../customization-rules";
import type { CustomizationRules, QuickCustomization, QuickCustomizationOption } from "../menu-types";
import { namesOf } from "../quick/quick-tree";
import { changedFields, goneFields, hasUnreadPrice, type KitchenForm, mendedPrices } from "./item-form";
import { type MenuPlace, placeFields, placeOfRecord } from "./places";

/** A group of options as its form has it. */
export interface GroupForm {
  place: MenuPlace;
  title: string;
  rows: readonly OptionRow[];
  minNumber: string;
  maxOptions: string;
  maxQuantity: string;
  allowMultiple: boolean;
}

export interface OptionRow extends KitchenForm {
  /** Of its option, from the start: orders name an option by it. */
  id: string;
  label: string;
  price: string;
  prep: string;
  printToKitchenSecondLanguage: string;
  routes: readonly string[];
  isDefault: boolean;
  defaultOffLabel: string;
}

export function newRow(option: Partial<QuickCustomizationOption> = {}): OptionRow {
  return {
    id: textOf(option.id) || timedId("opt"),
    label: textOf(option.label),
    price: option.price === undefined ? "" : priceField(option.price),
    prep: textOf(option.prep),
    printToKitchen: kitchenText(option.printToKitchen),
    printToKitchenSecondLanguage: kitchenText(option.printToKitchenSecondLanguage),
    routes: Array.isArray(option.extraPrinterRoutes) ? option.extraPrinterRoutes : [],
    isDefault: readFlag(option.default),
    defaultOffLabel: textOf(option.defaultOffLabel),
  };
}

export function newGroupForm(place: MenuPlace): GroupForm {
  const rules = { minNumber: "0", maxOptions: "1", maxQuantity: "1", allowMultiple: false };
  return { place, title: "", rows: [newRow(), newRow()], ...rules };
}

export function groupFormOf(group: QuickCustomization): GroupForm {
  const rules = normalizeCustomizationRules(group.rules);
  const options = Array.isArray(group.options) ? group.options : [];
  return {
    place: placeOfRecord(group),
    title: textOf(group.title),
    rows: options.length > 0 ? rowsOf(options) : [newRow(), newRow()],
    minNumber: String(rules.minNumber),
    maxOptions: String(rules.maxOptions),
    maxQuantity: String(rules.maxQuantity),
    allowMultiple: rules.allowMultiple,
  };
}

/** By the names that orders, and whoever changes the same options elsewhere, have for them. */
export function rowsOf(options: readonly QuickCustomizationOption[]): OptionRow[] {
  const names = namesOf(options);
  return options.map((option, at) => newRow({ ...option, id: names[at]! }));
}

export function rulesOf({
  minNumber,
  maxOptions,
  maxQuantity,
  allowMultiple,
}: GroupForm): CustomizationRules {
  const whole = (typed: string, least: number) => Math.max(least, Math.floor(readNumber(typed) ?? least));
  return {
    minNumber: whole(minNumber, 0),
    maxOptions: whole(maxOptions, 0),
    maxQuantity: allowMultiple ? whole(maxQuantity, 1) : 1,
    allowMultiple,
  };
}

const filledRows = ({ rows }: GroupForm) => rows.filter(({ label }) => label.trim() !== "");

export interface GroupErrors {
  parents?: string;
  options?: string;
  minNumber?: string;
  /** By the options' ids. */
  prices: Readonly<Record<string, string>>;
}

export function checkGroup(form: GroupForm): GroupErrors | undefined {
  const options = filledRows(form);
  const rules = rulesOf(form);
  // a minimum above the most different options raises these
  const most = mostSelections(withRoom(rules), options.length);
  const unread = options.filter(({ price }) => readTypedAmount(price) === undefined);
  const errors: GroupErrors = {
    ...((!form.place.attach || form.place.parents.length === 0) && { parents: "Please select parent(s)." }),
    ...(options.length === 0 && { options: "Please add at least one option." }),
    ...(options.length > 0 &&
      rules.minNumber > most && {
        minNumber: `Only ${most} can be chosen. Lower "Minimum number" to ${most}, or add options.`,
      }),
    prices: Object.fromEntries(unread.map(({ id }) => [id, UNREADABLE_PRICE])),
  };
  return Object.keys(errors).length > 1 || unread.length > 0 ? errors : undefined;
}

const withRoom = (rules: CustomizationRules): CustomizationRules =>
  rules.maxOptions > 0 ? { ...rules, maxOptions: Math.max(rules.maxOptions, rules.minNumber) } : rules;

export function groupFields(form: GroupForm): Omit<QuickCustomization, "id"> {
  return {
    ...placeFields(form.place),
    title: form.title.trim() || null,
    options: filledRows(form).map((row) => ({ id: row.id, ...optionFields(row) })),
    rules: withRoom(rulesOf(form)),
  };
}

/** Only what there is: an order carries the fields of its options along. */
export function optionFields(row: OptionRow): QuickCustomizationOption {
  const texts = {
    prep: row.prep.trim(),
    printToKitchen: kitchenText(row.printToKitchen),
    printToKitchenSecondLanguage: kitchenText(row.printToKitchenSecondLanguage),
    defaultOffLabel: row.defaultOffLabel.trim(),
  };
  return {
    label: row.label.trim(),
    price: readTypedAmount(row.price) ?? 0,
    ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== "")),
    ...(row.routes.length > 0 && { extraPrinterRoutes: [...row.routes] }),
    default: row.isDefault,
  };
}

/** The record with what was changed in its form; whatever else its options have stays. */
export function withGroupForm(
  stored: QuickCustomization,
  { opened, form }: { opened: GroupForm; form: GroupForm },
): QuickCustomization {
  const before = groupFields(opened);
  const after = groupFields(form);
  const { options, ...fields } = changedFields(before, after);
  if (!options && !stored.options?.some(hasUnreadPrice)) return { ...stored, ...fields };
  const merged = mergeOptions(stored.options ?? [], before.options!, after.options!);
  return { ...stored, ...fields, options: merged };
}

/**
 * The options as they are wanted, each with whatever else is stored of it. What somebody else has added since the form was
 * opened stays, and what somebody else has taken away does not come back.
 */
export function mergeOptions<Option extends { id?: string; label: string }>(
  stored: readonly Option[],
  before: readonly Option[],
  wanted: readonly Option[],
): Option[] {
  const left = [...stored];
  const take = (isIt: (option: Option) => boolean) => {
    const at = left.findIndex(isIt);
    return at < 0 ? undefined : left.splice(at, 1)[0];
  };
  // all by their ids first: one that is gone would take another that has got its label since
  const named = before.map((was) => take(({ id }) => textOf(id) === was.id));
  // the form has given an id of their own to those without one, and to the second of equal ones
  const known = new Map(
    before.map((was, at) => [
      was.id,
      { was, there: named[at] ?? take(({ label }) => textOf(label) === was.label) },
    ]),
  );
  const merged = wanted.flatMap((option) => {
    const { was, there } = known.get(option.id) ?? {};
    if (!was) return option;
    if (!there) return [];
    const gone = goneFields(was, option);
    const kept = Object.entries(there).filter(([name]) => !gone.includes(name));
    // orders, and others who change it at the same time, know one without an id by its label
    const isByLabel = textOf(there.id) === "" && option.label === was.label;
    const changed = { ...changedFields(was, option), ...mendedPrices(there, option) };
    return { ...Object.fromEntries(kept), ...(!isByLabel && { id: option.id }), ...changed } as Option;
  });
  const isNew = ({ id, label }: Option) =>
    textOf(label) !== "" && !wanted.some((option) => option.id === textOf(id));
  return [...merged, ...left.filter(isNew)];
}
