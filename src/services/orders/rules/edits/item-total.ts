/*
 * Prices a list of lines afresh under an order's own terms: the cart calculation gives totals in
 * cents, and the order's service fee goes on top afterwards.
 */
import { readNumber } from "../../../../base/money";
import { orderDiscountOf } from "../discount";
import { readLines } from "../items/line";
import { serviceFeeCentsOf } from "../money/fees";
import type { OrderDoc, OrderItem } from "../order-document";
import { calculateCartTotalsFromCart, type StoredTotals, storedTotals } from "../totals";

interface RecalculatedTotals extends StoredTotals {
  taxRate: number;
}

/** The order's totals with these lines, under its own discount, tax and fees. */
export function recalcOrderTotalsFromItems(
  items: readonly OrderItem[],
  order: OrderDoc,
  branchTaxRate: number,
): RecalculatedTotals {
  const taxRate = readNumber(order.taxRate) ?? branchTaxRate;
  const totals = storedTotals(
    calculateCartTotalsFromCart(readLines(items), {
      discount: orderDiscountOf(order),
      taxRate,
      taxExempt: order.taxExempt === true,
    }),
  );
  // The fee comes after the stored totals, so `total` has to be derived again: 1000 and 150 cents
  // give 1150, or 11.5.
  const totalCents = totals.totalCents + serviceFeeCentsOf(order);
  return { ...totals, totalCents, total: totalCents / 100, taxRate };
}
