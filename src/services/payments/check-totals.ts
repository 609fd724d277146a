import { centsOf, fromCents } from "../../base/money";
import { SECOND } from "../../base/time";
import { calculateCartTotalCloud } from "../orders/place-order";
import { orderDiscountOf } from "../orders/rules/discount";
import { moneyOf } from "../orders/rules/money/money";
import { getDisplayNumber } from "../orders/rules/numbers";
import { type OrderRow, orderIdOf, viewOf } from "../orders/rules/order-row";
import { getTaxRate } from "../orders/tax-rate";
import { failureOf } from "../outbox/failure";
import type { TotalsWork } from "../outbox/rules/work";
import { enqueue, QUEUES } from "../outbox/tasks";

/** Has the cloud work out what a paid order costs. The payment stands, whatever becomes of this. */
export function queueTotalsCheck(order: OrderRow, now: number): void {
  // a line of another menu would be priced by the order's own one
  if (order.items?.some(({ viewId, voided }) => viewId && !voided && viewId !== viewOf(order))) return;
  const { subtotal, tax, total, fees } = moneyOf({ ...order, addons: [] });
  const discount = orderDiscountOf(order);
  const payload: TotalsWork = {
    orderNumber: getDisplayNumber(order),
    viewId: viewOf(order),
    items: (order.items ?? []).filter(({ voided }) => !voided),
    localSubtotal: fromCents(subtotal),
    localTax: fromCents(tax),
    localTotal: fromCents(total - fees),
    taxRate: order.taxRate,
    taxExempt: order.taxExempt === true,
    discountType: discount?.type ?? null,
    discountValue: discount?.value ?? 0,
    timeoutMs: 12 * SECOND,
  };
  try {
    // one for all parts of a split bill
    enqueue(QUEUES.payments, { id: `verify_${orderIdOf(order)}`, type: "verifyOrderTotals", payload }, now);
  } catch (error) {
    console.warn("[PAYMENT] The totals will not be checked:", error);
  }
}

/** What the shell tells when the two differ. A menu that cannot price the order any more says nothing about it. */
export async function checkTotals(work: TotalsWork) {
  const { items, viewId, taxExempt, discountType, discountValue, orderNumber } = work;
  const { taxRate = getTaxRate() } = work;
  try {
    const cloud = await calculateCartTotalCloud(items, {
      viewId,
      taxExemptOverride: taxExempt,
      ...(discountType && { orderDiscount: { type: discountType, value: discountValue } }),
    });
    const taxed = [
      [work.localTax, cloud.tax],
      [work.localTotal, cloud.total],
    ];
    const priceMismatch = [
      [work.localSubtotal, cloud.subtotal],
      // the cloud goes by the branch's rate of today
      ...(taxRate === getTaxRate() ? taxed : []),
    ].some(([here, there]) => Math.abs(centsOf(here) - centsOf(there)) > 1);
    return { orderNumber, priceMismatch, total: work.localTotal, cloudTotal: cloud.total };
  } catch (error) {
    if (failureOf(error).unanswered) throw error;
    return { orderNumber };
  }
}
