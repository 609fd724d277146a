import { readTime, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { callCloud } from "../cloud/functions";
import { getRestaurantContext } from "../identity/context";
import { resolveCloudOrderId } from "../orders/cloud-order-id";
import { isEditWaiting } from "../orders/edits/waiting-edit";
import { idsOf } from "../orders/rules/money/taken";
import type { UpdatePaymentResponse } from "../orders/rules/order-document";
import type { OrderRow } from "../orders/rules/order-row";
import { failureOf, NotYetError } from "../outbox/failure";
import { makeRoom } from "../outbox/headroom";
import { startOutbox } from "../outbox/outbox";
import type { PaymentWork } from "../outbox/rules/work";
import { NOT_SAVED, QUEUES, type TaskOf } from "../outbox/tasks";
import { checkTotals } from "./check-totals";
import { sendPayout } from "./payouts";

/** Sends what was taken and given out on this device, from its first call on. */
export const getPaymentOutbox = () => startOutbox(QUEUES.payments, send, 4 * SECOND);

function send(task: TaskOf<typeof QUEUES.payments>): Promise<unknown> {
  if (task.type === "verifyOrderTotals") return checkTotals(task);
  if (task.type === "createPayout") return sendPayout(task.payload);
  // an older version may have left it without its time, and yesterday's cash would count for today
  const paymentDetails = { takenAt: readTime(task.createdAt), ...task.payload.paymentDetails };
  // or without a name, and sent twice it would count twice
  const named = idsOf(paymentDetails).length > 0 ? paymentDetails : { ...paymentDetails, paymentId: task.id };
  return sendPayment({ ...task.payload, paymentDetails: named });
}

/**
 * The cloud records one payment once, by the ids in its details, however often it comes. Nothing marks the order as paid
 * ahead of it: an edit in between would take the mark for money, and the payment would then count twice.
 */
async function sendPayment(work: PaymentWork): Promise<UpdatePaymentResponse> {
  const { orderId: id, clientOrderId, paymentStatus, paymentType, paymentDetails } = work;
  // an account can have several branches, and not every order says its own
  const { branch: branchCode } = getRestaurantContext();
  const orderId = await resolveCloudOrderId({ id, clientOrderId } as OrderRow, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  // once it is paid, an older edit would be refused
  if (isEditWaiting([orderId, id, clientOrderId])) {
    throw new NotYetError("A change of the order has to reach the cloud first.");
  }
  const request = { orderId, branchCode, paymentStatus, paymentType, paymentDetails };
  // not every cloud says which order it was, and by that somebody hears of money that was not owed
  return Object.assign({ orderId }, await callCloud("updateOrderPayment", request));
}

/**
 * For a device that is no till: it learns that the cloud refuses a payment before the drawer opens. Without an answer the
 * payment stands, and the queue sends it on.
 */
export async function askForPayment(work: PaymentWork): Promise<void> {
  // else it would be recorded there, and here be told as failed
  if (!makeRoom()) throw new Error(NOT_SAVED);
  try {
    await withLimit(sendPayment(work), 12 * SECOND);
  } catch (error) {
    const { isFinal, message } = failureOf(error);
    if (isFinal) throw new Error(message, { cause: error });
  }
}
