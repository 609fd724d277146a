import { firstText, isRecord, recordOf, wordOf } from "../../../base/text";
import { readKitchenTexts } from "../../orders/rules/items/kitchen-texts";
import { type OrderLine, type PathEntry, withoutCount } from "../../orders/rules/items/line";
import { lineTexts } from "../../orders/rules/items/line-texts";
import type { PrintedOrder } from "../../printing/rules/order";
import { linesToPrint, withItems } from "../../printing/rules/receipt/items/item-list";
import { beganToTake, GROUP_ALL_ID, groupsNamedBy, type KitchenPrintV2Printer } from "./printers";

/** An order as one kitchen printer prints it: the main one all of it, a station what the menu sends there. */

export type Station = Pick<KitchenPrintV2Printer, "isMain" | "groupIds">;

const takesAll = ({ isMain, groupIds }: Station) => isMain || groupIds.includes(GROUP_ALL_ID);

const goesTo = ({ groupIds }: Station, { extraPrinterRoutes }: { extraPrinterRoutes?: string[] }) =>
  groupsNamedBy(extraPrinterRoutes).some((group) => groupIds.includes(group));

export function hasContentFor(order: PrintedOrder, printer: Station): boolean {
  return takesAll(printer) || itemsFor(order, printer).length > 0;
}

/** A note alone is no work for a station, but news once it has a ticket of the order. */
function itemsFor(order: PrintedOrder, printer: Station, secondTextOf?: SecondTextOf): object[] {
  const lines = linesToPrint(order);
  if (takesAll(printer)) return lines.map((line) => line.stored ?? line);
  const isNews = order.__kitchenAddition === true || order.type === "cancel_after_kitchen";
  const isWork = lines.some((line) => !line.isNote && stationItems([line], printer).length > 0);
  return isNews || isWork ? stationItems(lines, printer, secondTextOf) : [];
}

/**
 * A dish that goes to the station stands on its ticket with everything on it, and so do the notes to the whole order. Of
 * other dishes a station makes only single options: each is a line of its own.
 */
function stationItems(lines: readonly OrderLine[], printer: Station, secondTextOf?: SecondTextOf): object[] {
  return lines
    .filter((line) => !line.voided)
    .flatMap((line): object[] => {
      if (line.isNote || goesTo(printer, line)) return [line.stored ?? line];
      return line.path
        .filter((entry) => goesTo(printer, entry))
        .map((entry) => optionLine(line, entry, secondTextOf))
        .filter(({ title }) => title !== "" && !title.startsWith("//"));
    });
}

export const concerns = (printer: Station, line: OrderLine) =>
  takesAll(printer) || stationItems([{ ...line, voided: false }], printer).length > 0;

/** Since when the printer is asked for such a dish: 0 for always. */
export function takenSince(printer: KitchenPrintV2Printer, line: OrderLine): number {
  const routes = [line, ...line.path].flatMap((entry) => groupsNamedBy(entry.extraPrinterRoutes));
  const ways = [GROUP_ALL_ID, ...routes].filter((group) => printer.groupIds.includes(group));
  return ways.length > 0 ? Math.min(...ways.map((group) => beganToTake(printer, group))) : 0;
}

/** Whether the cook at this printer would make the same of both lines, however many. */
export function readsAlike(one: OrderLine, other: OrderLine, printer: Station): boolean {
  const wordsOf = (line: OrderLine) =>
    takesAll(printer) || line.isNote || goesTo(printer, line)
      ? lineTexts({ ...line, voided: false }, { on: "kitchen" }).map(({ text }) => text.toLowerCase())
      : line.path
          .filter((entry) => goesTo(printer, entry))
          .map((entry) => optionLine({ ...line, quantity: 1 }, entry))
          .map(({ quantity, title }) => `${quantity} ${title.toLowerCase()}`);
  return wordsOf(one).sort().join("\n") === wordsOf(other).sort().join("\n");
}

/** What an option is called in the kitchen's second language. */
export type SecondTextOf = (entry: PathEntry) => string | undefined;

export const storedSecondText: SecondTextOf = (entry) => entry.printToKitchenSecondLanguage;

function optionLine({ quantity }: OrderLine, entry: PathEntry, secondTextOf = storedSecondText) {
  const title = withoutCount(firstText(entry.printToKitchen, entry.label), entry.count);
  const second = secondTextOf(entry);
  return {
    id: `__kv2_mod__${(entry.id || title).replace(/[^A-Za-z0-9_-]/g, "_")}`,
    title,
    name: title,
    printToKitchen: title,
    quantity: quantity * entry.count,
    price: 0,
    totalPrice: 0,
    __isKitchenNote: true,
    __noteItem: true,
    path: [],
    ...(second && { printToKitchenSecondLanguage: second }),
  };
}

/** Nothing when the printer has nothing to do for the order. */
export function ticketFor(
  order: PrintedOrder,
  printer: KitchenPrintV2Printer,
  secondTextOf?: SecondTextOf,
): PrintedOrder | undefined {
  const { name, languageMode, advance } = printer;
  const items = itemsFor(order, printer, secondTextOf);
  if (items.length === 0 && !takesAll(printer)) return undefined;
  return {
    ...withItems(order, items.map(withSecondName)),
    ...(!advance.orderNotes.on && { notes: "", orderNotes: "", note: "" }),
    __printRouteContext: "kitchen",
    __printRouteLabel: name.trim().toUpperCase() || "KITCHEN",
    __forcedRouteLanguageMode: languageMode,
    __kv2ReceiptLayout: true,
    __kv2Advance: advance,
    ...(advance.itemPrice.on && { __forceShowItemPrices: true }),
  };
}

/** Some orders have the dish's second name only where the path names the dish. */
function withSecondName(item: object): object {
  const { path, itemId, name, title, ...texts } = item as Record<string, unknown>;
  if (readKitchenTexts(texts).printToKitchenSecondLanguage) return item;
  const names = [itemId, name, title].map(wordOf).filter(Boolean);
  const dish = [path]
    .flat()
    .filter(isRecord)
    .find(({ id, label }) => [id, label].some((own) => names.includes(wordOf(own))));
  const second = readKitchenTexts(recordOf(dish)).printToKitchenSecondLanguage;
  return second ? { ...item, printToKitchenSecondLanguage: second } : item;
}
