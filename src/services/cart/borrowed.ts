import type { FrameMessages, KioskCart } from "../frames/messages";
import { calculateCartTotalsFromCart, type OrderTerms, storedTotals } from "../orders/rules/totals";
import type { Cart } from "./cart";
import { type CartLine, isLocked, orderItemsOf, replaceLine, takeAway } from "./rules/lines";

/** A cart that one screen has and another shows: the menu knows what can be done with its lines, the register ends it. */

export function describeCart(
  { lines, mode }: Pick<Cart, "lines" | "mode">,
  terms: OrderTerms,
): Pick<KioskCart, "cart" | "totals" | "mode"> {
  const { subtotal, tax, total } = storedTotals(calculateCartTotalsFromCart(lines, terms));
  const cart = orderItemsOf(lines).items.map((item, place) => {
    const line = lines[place]!;
    const marks = { isLocked: isLocked(line, mode), isOrdered: line.stored !== undefined };
    return { ...item, price: line.unitPrice, ...marks };
  });
  return { cart, mode, totals: { subtotal, tax, total } };
}

/** − and +, as the screen that shows the lines has asked for them. */
export function changeBorrowed(
  cart: Cart,
  { lineId, by, voidReason, voidedBy = "" }: FrameMessages["register:changeLine"],
  mayAdd: (line: CartLine) => boolean,
): void {
  const line = cart.lines.find((other) => other.lineId === lineId);
  if (!line || line.voided || isLocked(line, cart.mode)) return;
  const voidNote = voidReason ? { voidReason, voidedBy } : undefined;
  if (by < 0) cart.set(takeAway(cart.lines, lineId, -by, cart.mode, voidNote));
  else if (mayAdd(line)) cart.set(replaceLine(cart.lines, { ...line, quantity: line.quantity + by }));
}
