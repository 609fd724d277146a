import { isRecord, recordOf } from "../../../src/base/text";
import { newLineId, type OrderLine, readLines } from "../../../src/services/orders/rules/items/line";
import { Refusal } from "../types";
import { readAmount } from "./amounts";

interface RequestedLine extends OrderLine {
  /** Whether it says what the guest was told. Older screens leave the prices to the menu, and name no lines. */
  isPriced: boolean;
}

/** More would not fit into one document, and everybody else would wait until they are priced. */
const MOST_LINES = 1_000;
const MOST_OPTIONS = 10_000;

export function refuseTooMany(lines: readonly unknown[]): void {
  const options = lines.reduce<number>((sum, line) => sum + [recordOf(line).path].flat().length, 0);
  if (lines.length <= MOST_LINES && options <= MOST_OPTIONS) return;
  throw new Refusal("invalid-argument", "These are too many lines.");
}

const PRICES = ["price", "basePrice", "pathPrices", "optionalPrices", "modifiersPrice", "totalPrice"];

/**
 * The lines of a request, whatever was sent. Its `price` is that of the dish alone. By `stored` their choices are priced, and
 * no order may keep it.
 */
export function readItems(sent: unknown): RequestedLine[] {
  const items = (Array.isArray(sent) ? sent : []).filter(isRecord);
  refuseTooMany(items);
  for (const item of items) {
    for (const price of PRICES) readAmount(item[price], "price");
    for (const entry of [item.path].flat()) readAmount(recordOf(entry).price, "price");
  }
  return readLines(items.map(({ price, ...item }) => ({ basePrice: price, ...item }))).map((line) => {
    const lineId = line.stored?.lineId ? line.lineId : newLineId();
    const unitPrice = Math.max(0, line.unitPrice);
    return { ...line, lineId, unitPrice, isPriced: line.stored?.pathPrices !== undefined };
  });
}
