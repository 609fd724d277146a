import { doc, serverTimestamp } from "firebase/firestore";
import { centsOf } from "../../base/money";
import { textOf } from "../../base/text";
import { branchCollection, changeTogether } from "../cloud/branch";
import { callCloud } from "../cloud/functions";
import { resolveCloudOrderId } from "../orders/cloud-order-id";
import { costOf } from "../orders/rules/money/money";
import type { CloudOrderId, OrderDoc, UpdatePaymentResponse } from "../orders/rules/order-document";
import type { OrderRow } from "../orders/rules/order-row";
import { NotYetError } from "../outbox/failure";
import { startOutbox } from "../outbox/outbox";
import type { PaymentWork } from "../outbox/rules/work";
import { QUEUES, type TaskOf, tasksOfOrder } from "../outbox/tasks";

/** Sends the payments that were taken on this device, from its first call on. */
export const getPaymentOutbox = () => startOutbox(QUEUES.payments, sendPayment);

/** The cloud records one payment once, by the ids in its details, however often it comes. */
async function sendPayment({ payload }: TaskOf<typeof QUEUES.payments>): Promise<UpdatePaymentResponse> {
  const { orderId: id, clientOrderId, branchCode, paymentStatus, paymentType, paymentDetails } = payload;
  const orderId = await resolveCloudOrderId({ id, clientOrderId } as OrderRow, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  // once it is paid, an older edit would be refused
  if (isEditWaiting([orderId, id, clientOrderId])) {
    throw new NotYetError("A change of the order has to reach the cloud first.");
  }
  markPaid(orderId, payload).catch(() => {
    // the payment itself follows, and says the same
  });
  const request = { orderId, paymentStatus, paymentType, paymentDetails, ...(branchCode && { branchCode }) };
  return callCloud("updateOrderPayment", request);
}

/** One that the queue has given up holds up nobody's money. */
function isEditWaiting(ids: (string | undefined)[]): boolean {
  const names = ids.map(textOf).filter((name) => name !== "");
  return [QUEUES.orderEdits, QUEUES.checkout]
    .flatMap((queue) => tasksOfOrder(queue, names) as TaskOf[])
    .some(({ deadAt, payload }) => !deadAt && "items" in payload);
}

/**
 * Every device that follows the order sees at once that it is paid, while the payment is still being recorded. Only cash
 * that covers all of the order is told ahead, and only while it still costs what the guest has paid.
 */
async function markPaid(orderId: CloudOrderId, payment: PaymentWork): Promise<void> {
  const { paymentStatus, paymentType, paymentDetails: details = {} } = payment;
  if (paymentStatus !== "paid" || paymentType !== "cash" || details.partial) return;
  const fees = (details.serviceFees ?? []).reduce((sum, { amount }) => sum + centsOf(amount), 0);
  const reference = doc(branchCollection("orders", payment.branchCode), orderId);
  await changeTogether(async (transaction) => {
    const order = (await transaction.get(reference)).data() as OrderDoc | undefined;
    if (!order || order.paidAt || order.amountPaid) return;
    const { total } = costOf(order);
    if (total === 0 || ![total, total + fees].includes(centsOf(details.applyAmount))) return;
    const paidAt = details.takenAt ? new Date(details.takenAt) : serverTimestamp();
    transaction.update(reference, { paymentStatus, paymentType, paidAt, updatedAt: serverTimestamp() });
  });
}
