import { textOf } from "../../../base/text";
import type { OrderDoc } from "./order-document";
import { paidCentsOf } from "./order-row";

/** Whether the order says that nothing is due. A part payment leaves it open. */
export function isPaid({ paymentStatus }: OrderDoc): boolean {
  return /^paid/i.test(textOf(paymentStatus));
}

/** Whether any money was taken for the order: then its lines stay as they are, and it cannot be cancelled. */
export function isOrderPaymentLockedForEdit(order: OrderDoc): boolean {
  return (
    isPaid(order) ||
    order.paid === true ||
    Boolean(order.paidAt) ||
    paidCentsOf(order) > 0 ||
    [order.payments, order.paymentsV2].some((payments) => (payments?.length ?? 0) > 0)
  );
}
