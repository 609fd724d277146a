/*
 * Turns sales into the figures that the expenses are based on. Platform sales are split from the
 * restaurant's own: the former count by their dishes whether paid or not, the latter only when
 * paid in full or refunded. Both meet again in the sales base.
 */
import type { Cents } from "../../../../base/money";
import { PLATFORM_SHARE, type Sale } from "../../../../services/orders/rules/sales/takings";

export interface NetFigures {
  /** Dishes of the orders paid in full, less refunds and tips. */
  subtotal: Cents;
  orders: number;
  card: Cents;
  /** Of delivery platforms, paid there or not. */
  deliverySubtotal: Cents;
  deliveryOrders: number;
  deliveryAfterDeduction: Cents;
  /** Cancelled there after it was made. */
  lostSubtotal: Cents;
  lostOrders: number;
  salesBase: Cents;
}

export function todaysNet(sales: readonly Sale[]): NetFigures {
  const platform = sales.filter(({ isPlatform }) => isPlatform);
  const delivered = platform.filter(({ kind }) => kind === "sale" || kind === "refund");
  // Platform orders that came to nothing add no sales, yet their dishes are summed apart as a
  // loss.
  const lost = platform.filter(({ kind }) => ["cancelled", "deleted", "no-show"].includes(kind));
  // a missing cent is rounding
  const paid = sales.filter(
    ({ isPlatform, kind, money }) =>
      !isPlatform && (kind === "refund" || (kind === "sale" && money.paid > 0 && money.due <= 1)),
  );
  const sum = <Entry>(entries: readonly Entry[], centsOf: (entry: Entry) => Cents) =>
    entries.reduce((all, entry) => all + centsOf(entry), 0);
  // Refunds of earlier orders can outweigh what was sold today; the subtotal then stays at 0
  // instead of lowering the sales base.
  const subtotal = Math.max(
    0,
    sum(paid, ({ takings }) => takings.subtotal - takings.tips),
  );
  const deliverySubtotal = sum(delivered, ({ dishes }) => dishes);
  // Not rounded, so it may hold a fraction of a cent. With a share of 0.65, 1999 cents become
  // 1299.35.
  const deliveryAfterDeduction = deliverySubtotal * PLATFORM_SHARE;
  return {
    subtotal,
    orders: paid.filter(({ kind }) => kind === "sale").length,
    card: sum(paid, ({ takings }) => takings.card),
    deliverySubtotal,
    deliveryOrders: delivered.filter(({ kind }) => kind === "sale").length,
    deliveryAfterDeduction,
    lostSubtotal: sum(lost, ({ dishes }) => dishes),
    lostOrders: lost.length,
    salesBase: subtotal + deliveryAfterDeduction,
  };
}
