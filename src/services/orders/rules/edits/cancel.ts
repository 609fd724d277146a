import { readNumber, roundToCents } from "../../../../base/money";
import { firstText } from "../../../../base/text";
import type { OrderItem } from "../order-document";

/** A line of a ticket that takes something back from the kitchen. */
export interface CancelledLine {
  name?: string;
  menuItemId?: string;
  itemId?: string;
  id?: string;
  /** Of the line in the order; tickets of older screens have none. */
  lineId?: string;
  qty?: number;
  quantity?: number;
  /** Below 0. */
  lineTotal?: number;
}

/** "C1", "C2", … the first that no ticket of the order has. */
export function nextCancelSubId(taken: readonly string[]): string {
  const known = new Set(taken.map((subId) => subId.trim().toUpperCase()));
  let number = 1;
  while (known.has(`C${number}`)) number++;
  return `C${number}`;
}

/** How many units of a line the kitchen still makes, after the tickets that there are. */
export function unitsLeft(item: OrderItem, tickets: readonly { items?: CancelledLine[] }[]): number {
  const taken = tickets
    .flatMap(({ items = [] }) => items)
    .filter((line) => isOf(line, item))
    .reduce((sum, { qty, quantity }) => sum + (readNumber(qty ?? quantity) ?? 0), 0);
  return Math.max(0, (item.quantity || 1) - taken);
}

function isOf(line: CancelledLine, item: OrderItem): boolean {
  if (line.lineId && item.lineId) return line.lineId === item.lineId;
  return firstText(line.menuItemId, line.itemId, line.id) === firstText(item.itemId, item.id);
}

export function cancelledTicketLine(item: OrderItem, qty: number) {
  const ordered = item.quantity || 1;
  const total = readNumber(item.totalPrice);
  const each = total !== undefined ? total / ordered : (readNumber(item.price ?? item.basePrice) ?? 0);
  return {
    name: firstText(item.title, item.name) || "Item",
    menuItemId: firstText(item.itemId, item.id),
    ...(item.lineId && { lineId: item.lineId }),
    qty,
    lineTotal: -Math.abs(roundToCents(each * qty)) || 0,
  };
}
