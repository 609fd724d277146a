import { fromCents, roundToCents } from "../../../../base/money";
import { getCartItemLineTotal, namedLines, readLine, readLines, takeUnits, voidedUnits } from "../items/line";
import { toOrderItem } from "../items/written-line";
import type { OrderItem } from "../order-document";

/** "C1", "C2", … the first that no ticket of the order has. */
export function nextCancelSubId(taken: readonly string[]): string {
  const known = new Set(taken.map((subId) => subId.trim().toUpperCase()));
  let number = 1;
  while (known.has(`C${number}`)) number++;
  return `C${number}`;
}

interface Void {
  reason: string;
  by: string;
  at: number;
}

/** A line of a ticket that takes units back from the kitchen. */
interface CancelledLine extends OrderItem {
  menuItemId: string;
  qty: number;
  /** Below 0. */
  lineTotal: number;
}

/**
 * Takes units of one line back: the order without them, and the line that tells the kitchen. Nothing when the order
 * has none of them any more. A line that others have changed stays: they may have taken back the same units.
 */
export function cancelUnits(
  stored: readonly OrderItem[],
  item: OrderItem,
  count: number,
  details: Void,
): { items: OrderItem[]; cancelled: CancelledLine } | undefined {
  const items = namedLines(stored);
  const place = items.findIndex(({ lineId }) => lineId === item.lineId);
  const line = readLines(items)[place];
  if (!line || line.voided || !(count > 0)) return undefined;
  if (line.quantity !== readLine(item).quantity)
    throw new Error(`${line.name} was changed meanwhile: it is ${line.quantity} now. Nothing was cancelled.`);
  const { taken, left } = takeUnits(line, count);
  const changed =
    left.quantity > 0
      ? [...items.with(place, toOrderItem(left)), { ...toOrderItem(voidedUnits(taken)), ...marksOf(details) }]
      : items.with(place, applyVoidToLine(line.stored!, details));
  const cancelled = {
    ...toOrderItem(taken),
    menuItemId: taken.itemId,
    qty: taken.quantity,
    lineTotal: -fromCents(getCartItemLineTotal(taken)) || 0,
  };
  return { items: changed, cancelled };
}

const marksOf = ({ reason, by, at }: Void) => ({ voidedAt: at, voidedBy: by, voidReason: reason });

/** A voided line stays in the order, with the units that it still had. */
export function applyVoidToLine(line: OrderItem, details: Void): OrderItem {
  const { quantity, unitPrice } = readLine(line);
  return {
    ...line,
    voided: true,
    ...marksOf(details),
    // the stored one can be for units that were cancelled before
    totalPrice: roundToCents(unitPrice * quantity),
    quantity: 0,
    activeQty: 0,
    cancelledQty: quantity,
    originalQty: quantity,
    itemStatus: "cancelled",
  };
}
