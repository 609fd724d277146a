import { readNumber } from "../../../../../base/money";
import { isRecord, recordOf, textOf } from "../../../../../base/text";
import { type PrintedItem, type PrintedOrder, pathOf } from "../../order";
import { firstPresent, moneyNum } from "../../text";

/** The items of an order, which callers keep under different names: the list that says most about them. */
export function itemsOf(order: PrintedOrder): PrintedItem[] {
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
  let best: { items: PrintedItem[]; score: number } = { items: [], score: 0 };
  for (const candidate of candidates) {
    const items = Array.isArray(candidate) ? candidate.filter(isRecord) : [];
    const score = Math.min(100, items.length) + items.map(detailScore).reduce((sum, one) => sum + one, 0);
    if (score > best.score) best = { items, score };
  }
  return best.items;
}

function detailScore({ path, printToKitchen, prep }: PrintedItem): number {
  const chosen = Array.isArray(path) && path.length > 0 ? 50 : 0;
  return chosen + (textOf(printToKitchen) === "" ? 0 : 10) + (textOf(prep) === "" ? 0 : 5);
}

/** What is still wanted of a line: 0 or less is nothing. */
export function quantityOf(item: PrintedItem): number {
  const active = firstPresent(item.activeQty);
  return active === undefined ? readNumber(item.quantity) || 1 : (readNumber(active) ?? 1);
}

export function totalOf(item: PrintedItem, quantity: number): number {
  const total = firstPresent(item.totalPrice);
  if (total !== undefined) return moneyNum(total);
  const chosen = pathOf(item).reduce((sum, entry) => sum + moneyNum(entry.price), 0);
  return (moneyNum(firstPresent(item.price, item.basePrice)) + chosen) * quantity;
}
