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

/** Where else an order's lines can stand. */
export const OTHER_LISTS = [
  "displayItems",
  "lineItems",
  "cart",
  "cartItems",
  "orderItems",
  "receiptItems",
  "payload",
];

/**
 * These lists, each with the mark that deletes it, for a change that writes all lines to `items`: else they would count
 * twice.
 */
export const otherListsAs = <Mark>(gone: Mark): Record<string, Mark> =>
  Object.fromEntries(OTHER_LISTS.map((name) => [name, gone]));

/** The order with its lines in `items`, where every change leaves them, also when it has them elsewhere alone. */
export function withOwnItems<Order extends OrderDoc>(order: Order): Order {
  if (order.items?.length) return order;
  const items = collectItemsFromTicket(order);
  if (items.length === 0) return order;
  return { ...order, ...otherListsAs(undefined), items };
}

function listsOf(record: unknown, names: string[]): OrderItem[][] {
  return names.map((name) => recordOf(record)[name]).filter(Array.isArray);
}
