import { ORDER_NOTE_LINE } from "../../../services/orders/rules/items/item-lines";
import { type OrderLine, readLine, readLines } from "../../../services/orders/rules/items/line";
import { ownNotesOf } from "../../../services/orders/rules/items/notes";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import type { OrderRow } from "../../../services/orders/rules/order-row";

/** The lines of an order and of what older orders keep as additions inside them. */
export function allLinesOf(order: OrderRow): OrderLine[] {
  return readLines([order, ...(order.addons ?? [])].flatMap(collectItemsFromTicket));
}

/** The same as the panel lists them, with the order's own notes as the last one. */
export function shownLines(order: OrderRow & { note?: string }): OrderLine[] {
  const lines = allLinesOf(order);
  const own = ownNotesOf(order, lines);
  if (own.length === 0) return lines;
  return [...lines, readLine({ itemId: ORDER_NOTE_LINE, note: own.join("\n"), __isKitchenNote: true })];
}
