import { centsOf, fromCents } from "../../base/money";
import { SECOND } from "../../base/time";
import { calculateCartTotalCloud } from "../orders/place-order";
import { readResolvedOrder } from "../orders/resolves";
import { orderDiscountOf } from "../orders/rules/discount";
import { isLikelyLocalId } from "../orders/rules/ids";
import { moneyOf } from "../orders/rules/money/money";
import { getDisplayNumber } from "../orders/rules/numbers";
import { type OrderRow, orderIdOf, viewOf } from "../orders/rules/order-row";
import { failureOf } from "../outbox/failure";
import type { OutboxTask } from "../outbox/rules/task";
import type { TotalsWork } from "../outbox/rules/work";
import { enqueue, QUEUES } from "../outbox/tasks";

/** Before the order's id in that of its check. */
const CHECK = "verify_";

/** Has the cloud work out what a paid order costs. The payment stands, whatever becomes of this. */
export function queueTotalsCheck(order: OrderRow, now: number): void {
  // it was compared as it arrived, and the menu's prices may have risen since
  if (order.savedEdits?.length === 0) return;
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
    taxExempt: order.taxExempt === true,
    discountType: discount?.type ?? null,
    discountValue: discount?.value ?? 0,
    timeoutMs: 12 * SECOND,
  };
  try {
    // one for all parts of a split bill
    enqueue(QUEUES.payments, { id: CHECK + orderIdOf(order), type: "verifyOrderTotals", payload }, now);
  } catch (error) {
    console.warn("[PAYMENT] The totals will not be checked:", error);
  }
}

/** What the shell tells when the two differ. A menu that cannot price the order any more says nothing about it. */
export async function checkTotals({ id, payload }: OutboxTask & { payload: TotalsWork }) {
  const { items, viewId, taxExempt, discountType, discountValue, localSubtotal, localTax, localTotal } =
    payload;
  const order = id.slice(CHECK.length);
  // the cloud may have given it another one than the guest was told
  const placed = readResolvedOrder(order);
  const orderNumber = placed?.displayNumber ?? payload.orderNumber;
  // its prices are compared as it arrives
  if (isLikelyLocalId(order) && !placed) return { orderNumber };
  try {
    const cloud = await calculateCartTotalCloud(items, {
      viewId,
      taxExemptOverride: taxExempt,
      ...(discountType && { orderDiscount: { type: discountType, value: discountValue } }),
    });
    // before tax: the cloud goes by the branch's rate of today, which this device may not have heard of yet
    const priceMismatch = [
      [localSubtotal, cloud.subtotal],
      [localTotal - localTax, cloud.total - cloud.tax],
    ].some(([here, there]) => Math.abs(centsOf(here) - centsOf(there)) > 1);
    return { orderNumber, priceMismatch, total: localTotal, cloudTotal: cloud.total };
  } catch (error) {
    if (failureOf(error).unanswered) throw error;
    return { orderNumber };
  }
}
