import { recordOf } from "../../../../base/text";
import type { OrderDoc, OrderItem } from "../order-document";

/**
 * The lines of an order. Other writers, and older orders, keep some or all of them in lists of other names. The same
 * list under two names counts once.
 */
export function collectItemsFromTicket(ticket: OrderDoc | undefined): OrderItem[] {
  const { cart, payload, ...order } = recordOf(ticket);
  const { cart: sentCart, ...sent } = recordOf(payload);
  const lists = new Set([
    ...listsOf(order, ["items", "displayItems", "lineItems"]),
    ...listsOf(cart, ["items", "displayItems", "lineItems"]),
    ...listsOf(order, ["cartItems", "orderItems", "receiptItems"]),
    ...listsOf(sent, ["items"]),
    ...listsOf(sentCart, ["items", "displayItems"]),
  ]);
  return [...lists].flat();
}

function listsOf(record: unknown, names: string[]): OrderItem[][] {
  return names.map((name) => recordOf(record)[name]).filter(Array.isArray);
}
