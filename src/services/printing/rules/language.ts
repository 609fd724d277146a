import { firstText, isRecord, wordOf } from "../../../base/text";
import { type PrintedEntry, type PrintedItem, type PrintedOrder, pathOf } from "./order";
import { quantityOf, totalOf } from "./receipt/items/item-list";

/** In which language kitchen texts print: the menu's first, its second where it has one, or both below each other. */
export type RouteLanguageMode = "default" | "second" | "both";

export function sanitizeRouteLanguageMode(value: unknown): RouteLanguageMode {
  const mode = wordOf(value);
  return mode === "second" || mode === "both" ? mode : "default";
}

/** The text of an item or option in the menu's second language; empty when it has none. */
export function pickSecondLanguageText(record: unknown): string {
  if (!isRecord(record)) return "";
  return firstText(
    record.printToKitchenSecondLanguage,
    record.kitchenTextSecondLanguage,
    record.kitchenLabelSecondLanguage,
    record.printToKitchen2,
    record.printToKitchenSecond,
    record.secondLanguage,
    record.nameSecondLanguage,
    record.titleSecondLanguage,
  );
}

/** A copy of the order whose items carry the texts of this mode; the order itself in the first language. */
export function applyRouteLanguageModeToOrder(order: PrintedOrder, mode: RouteLanguageMode): PrintedOrder {
  if (mode === "default") return order;
  const items: PrintedItem[] = Array.isArray(order.items) ? order.items.filter(isRecord) : [];
  return {
    ...order,
    items: mode === "second" ? items.map(translated) : items.flatMap(twoLines),
    __printRouteLanguageMode: mode,
  };
}

function translated(item: PrintedItem): PrintedItem {
  return { ...withSecondText(item), path: pathOf(item).map(withSecondText) };
}

function withSecondText<Part extends PrintedItem | PrintedEntry>(part: Part): Part {
  const text = pickSecondLanguageText(part);
  return text === "" ? part : { ...part, printToKitchen: text };
}

/** The second language first, with the price; below it the first, as a note to whoever reads that one. */
function twoLines(item: PrintedItem): PrintedItem[] {
  if (pickSecondLanguageText(item) === "") return [item];
  const path = pathOf(item).filter((entry) => pickSecondLanguageText(entry) !== "");
  // the options that leave this line still cost what they cost
  const totalPrice = totalOf(item, quantityOf(item));
  return [
    { ...translated({ ...item, path }), totalPrice, __secondLanguageItem: true },
    { ...item, __hideItemPrice: true, __primaryWithSecond: true, __blankQty: true },
  ];
}
