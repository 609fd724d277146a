import { fromCents } from "../../../../base/money";
import { getCartItemLineTotal, readLines, takeUnits } from "../items/line";
import { toOrderItem } from "../items/written-line";
import type { OrderItem } from "../order-document";
import { applyVoidToLine, findLine, type Void } from "./lines";

/** "C1", "C2", … the first that no ticket of the order has. */
export function nextCancelSubId(taken: readonly string[]): string {
  const known = new Set(taken.map((subId) => subId.trim().toUpperCase()));
  let number = 1;
  while (known.has(`C${number}`)) number++;
  return `C${number}`;
}

/** A line of a ticket that takes units back from the kitchen. */
export interface CancelledLine extends OrderItem {
  menuItemId: string;
  qty: number;
  /** Below 0. */
  lineTotal: number;
}

/**
 * Takes units of one line back: the order without them, and the line that tells the kitchen. Nothing when the order
 * has none of them any more.
 */
export function cancelUnits(
  items: readonly OrderItem[],
  item: OrderItem,
  count: number,
  details: Void,
): { items: OrderItem[]; cancelled: CancelledLine } | undefined {
  const place = findLine(items, item);
  const line = readLines(items)[place];
  if (!line || line.voided || !(count > 0)) return undefined;
  const { taken, left } = takeUnits(line, count);
  const changed = left.quantity > 0 ? toOrderItem(left) : applyVoidToLine(line.stored!, details);
  const cancelled = {
    ...toOrderItem(taken),
    menuItemId: taken.itemId,
    qty: taken.quantity,
    lineTotal: -fromCents(getCartItemLineTotal(taken)) || 0,
  };
  return { items: items.with(place, changed), cancelled };
}
