import { parseMoney } from "../../../../../base/money";
import { isRecord, recordOf, textOf } from "../../../../../base/text";
import { type OrderLine, readLines } from "../../../../orders/rules/items/line";
import type { PrintedOrder } from "../../order";

/** The lines of an order, which callers keep under different names: the list that says most about them. */
export function linesToPrint(order: PrintedOrder): OrderLine[] {
  const payload = recordOf(order.payload);
  const [cart, sentCart] = [recordOf(order.cart), recordOf(payload.cart)];
  const candidates = [
    order.items,
    payload.items,
    order.orderItems,
    order.receiptItems,
    order.displayItems,
    order.lineItems,
    cart.items,
    cart.displayItems,
    cart.lineItems,
    order.cartItems,
    sentCart.items,
    sentCart.displayItems,
  ];
  let best: { items: unknown; score: number } = { items: [], score: 0 };
  for (const candidate of candidates) {
    const items = Array.isArray(candidate) ? candidate.filter(isRecord) : [];
    const score = Math.min(100, items.length) + items.map(detailScore).reduce((sum, one) => sum + one, 0);
    if (score > best.score) best = { items, score };
  }
  return readLines(best.items).filter(({ stored }) => !isBelowNothing(recordOf(stored)));
}

/** Other programs take a dish off with a line of its own: nobody must cook that. */
function isBelowNothing({ activeQty, quantity }: Record<string, unknown>): boolean {
  return (parseMoney(activeQty ?? quantity) ?? 1) < 0;
}

/** The same order with other lines. */
export function withItems(order: PrintedOrder, items: readonly object[]): PrintedOrder {
  const { payload, orderItems, receiptItems, displayItems, lineItems, cart, cartItems, ...rest } = order;
  return { ...rest, items };
}

function detailScore({ path, printToKitchen, prep }: Record<string, unknown>): number {
  const chosen = Array.isArray(path) && path.length > 0 ? 50 : 0;
  return chosen + (textOf(printToKitchen) === "" ? 0 : 10) + (textOf(prep) === "" ? 0 : 5);
}
