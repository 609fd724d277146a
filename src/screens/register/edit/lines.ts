import { textOf } from "../../../base/text";
import { CART_MODES, type CartLine, type CartMode } from "../../../services/cart/rules/lines";
import type { KioskCart } from "../../../services/frames/messages";
import { readLine } from "../../../services/orders/rules/items/line";
import type { OrderItem } from "../../../services/orders/rules/order-document";

/** The lines that the menu has told of. */

export const modeOf = ({ mode }: KioskCart): CartMode =>
  CART_MODES.find((known) => known === mode) ?? "remove";

let known = new Map<string, { text: string; line: CartLine }>();

/** A line stays the same record until something of it changes, so that only its row is drawn. */
export function readCart({ cart }: KioskCart): CartLine[] {
  const next: typeof known = new Map();
  const lines = cart.map((item) => {
    const text = JSON.stringify(item);
    const before = known.get(textOf(item.lineId));
    const { isOrdered, isLocked, price, ...stored } = item;
    const { stored: own, ...read } = readLine(stored);
    const voidNote = { voidReason: textOf(item.voidReason), voidedBy: textOf(item.voidedBy) };
    const line =
      before?.text === text ? before.line : { ...read, voidNote, ...(isOrdered && { stored: own }) };
    next.set(line.lineId, { text, line });
    return line;
  });
  known = next;
  return lines;
}

/** As orders keep them. */
export function itemsOf(cart: KioskCart["cart"]): OrderItem[] {
  return cart.map(({ isOrdered, isLocked, price, ...item }) => item as OrderItem);
}
