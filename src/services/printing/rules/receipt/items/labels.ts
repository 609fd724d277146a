import { readNumber } from "../../../../../base/money";
import { firstText, isRecord, textOf } from "../../../../../base/text";
import { isNoteEntry, noteText } from "../../../../orders/rules/items/notes";
import { type Detail, groupKitchenOptionalDetailEntries } from "../../kitchen/detail-groups";
import {
  getKitchenOptionalSortPlacementForLine,
  type KitchenOptionalLinePlacement,
  type KitchenOptionalSortConfig,
} from "../../kitchen/option-sort";
import { type PrintedEntry, type PrintedItem, pathOf } from "../../order";
import { firstPresent, priceText } from "../../text";

/** How the texts of items are chosen for one ticket. */
export interface LabelRules {
  /** The kitchen's own texts lead, and what is meant for the customer only stays off the ticket. */
  forKitchen: boolean;
  /** Whether the ticket has the kitchen's columns. */
  columns: boolean;
  withPrices: boolean;
  optionSort: KitchenOptionalSortConfig | undefined;
}

/** Menus use this prefix for instructions to kitchen screens. */
export function isPrintToKitchenControl(text: string): boolean {
  return /^\s*printtokitchen:\/\//i.test(text);
}

/** Text that begins with "//" is for the customer, not for the kitchen. */
export function isForCustomerOnly(text: string): boolean {
  return text.startsWith("//");
}

/** "Extra Cheese (+$0.90)" is "Extra Cheese": the price prints by itself. */
export function stripPriceInfo(text: string): string {
  return text
    .trim()
    .replace(/\(\s*\+\s*\$?\s*\d+(?:\.\d{1,2})?\s*\)$/, "")
    .trim()
    .replace(/\+\s*\$?\s*\d+(?:\.\d{1,2})?$/, "")
    .trim();
}

/** What prints for something chosen; empty when it prints nothing. */
export function getEntryLabel(entry: PrintedEntry, forKitchen: boolean): string {
  const kitchenText = textOf(entry.printToKitchen);
  const names = [entry.label, entry.title, entry.name];
  const text = forKitchen ? firstText(kitchenText, ...names) : firstText(...names, kitchenText);
  if (
    isPrintToKitchenControl(kitchenText) ||
    isPrintToKitchenControl(text) ||
    (forKitchen && isForCustomerOnly(text))
  )
    return "";
  return stripPriceInfo(isForCustomerOnly(text) ? text.slice(2) : text);
}

/** Options that come with the item anyway are not worth a line. */
export function chosenOf(item: PrintedItem): PrintedEntry[] {
  return pathOf(item).filter((entry) => entry.isDefault !== true);
}

/** The lines below an item: what was chosen, its level, its note. */
export function buildItemDetailLines(item: PrintedItem, itemName: string, rules: LabelRules): Detail[] {
  const path = chosenOf(item);
  const seen = new Set([itemName.trim().toLowerCase()]);
  const details: Exclude<Detail, "rule">[] = [];
  for (const entry of path) {
    const label = getEntryLabel(entry, rules.forKitchen);
    // by text, not by id: ids of stored orders repeat
    if (label === "" || seen.has(label.toLowerCase())) continue;
    seen.add(label.toLowerCase());
    details.push({
      label: countText(entry) + label + (rules.withPrices ? entryPrice(entry, rules.columns) : ""),
      placement: rules.optionSort && placementOf(entry, label, rules.optionSort),
    });
  }
  const level = textOf(item.level);
  if (level !== "") details.push({ label: `Level: ${level}` });
  const note = path.some(isNoteEntry) ? "" : noteOf(item);
  if (note !== "") details.push({ label: note });
  return rules.optionSort ? groupKitchenOptionalDetailEntries(details, rules.optionSort) : details;
}

function countText(entry: PrintedEntry): string {
  const count = Math.floor(readNumber(firstPresent(entry.count, entry.quantity)) ?? 1);
  return count > 1 ? `${count}x ` : "";
}

function entryPrice(entry: PrintedEntry, columns: boolean): string {
  const price = [
    entry.priceDelta,
    entry.price,
    entry.optionPrice,
    entry.priceAdjust,
    entry.priceAdjustment,
    entry.amount,
    entry.priceChange,
    entry.deltaPrice,
  ]
    .map(readNumber)
    .find((amount) => Math.abs(amount ?? 0) > 0.0001);
  if (price === undefined) return "";
  return columns ? ` ${priceText(price)}` : ` (${priceText(Math.abs(price))})`;
}

function placementOf(
  entry: PrintedEntry,
  label: string,
  sort: KitchenOptionalSortConfig,
): KitchenOptionalLinePlacement | undefined {
  return (
    getKitchenOptionalSortPlacementForLine(entry, sort) ??
    getKitchenOptionalSortPlacementForLine({ label }, sort)
  );
}

function noteOf(item: PrintedItem): string {
  const extra = isRecord(item.extra) ? item.extra.note : undefined;
  return noteText(firstPresent(item.note, extra));
}
