import { currentTime } from "../../base/clock";
import { randomUuid } from "../../base/ids";
import { type Cents, fromCents } from "../../base/money";
import { firstText, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { readResolvedOrder } from "../orders/resolves";
import { isLikelyLocalId } from "../orders/rules/ids";
import { getDisplayNumber } from "../orders/rules/numbers";
import type { AppliedServiceFee, PaymentDetails, Tender } from "../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../orders/rules/order-row";
import type { PaymentWork } from "../outbox/rules/work";
import { enqueue, QUEUES } from "../outbox/tasks";

/** Money that somebody has just handed over, or that a card has paid. */
export interface Taken {
  /** As it was before: once this payment is stored, the order's row already holds it. */
  order: OrderRow;
  tender: Tender;
  /** What of it the order gets; the rest is change. */
  appliedCents: Cents;
  /** Change included. */
  receivedCents: Cents;
  /** Charged with this payment, whatever the branch charges by the time it arrives. */
  serviceFees: AppliedServiceFee[];
  /** Nothing is due after it. */
  isFull: boolean;
  /** It also pays what was added to the order later. */
  payAddons?: boolean;
  /** Of a card: one charge is one payment, however often it is told. */
  paymentIntentId?: string;
  tipCents?: Cents;
}

/**
 * Keeps a payment on this device, from where it reaches the cloud. Once this returns, the money counts as taken; it fails
 * with a sentence for the cashier when it could not be stored. Then nothing may open the drawer or say "paid".
 */
export function takePayment(taken: Taken, now = currentTime()): PaymentWork {
  const { order, tender, isFull, payAddons = false, paymentIntentId, tipCents = 0 } = taken;
  const id = orderIdOf(order);
  const cloudId = isLikelyLocalId(id) ? readResolvedOrder(id)?.orderId : id;
  const paymentId = paymentIntentId ?? `cash_${id}_${now}_${randomUuid().slice(0, 8)}`;
  const way = isFull ? tender : `partial_${tender}`;
  const details: PaymentDetails = {
    partial: !isFull,
    amountReceived: fromCents(taken.receivedCents),
    ...(tender === "cash" && { applyAmount: fromCents(taken.appliedCents) }),
    ...(payAddons && { payAddons, groupPay: payAddons }),
    paymentId,
    ...(paymentIntentId && { paymentIntentId, terminalRef: paymentIntentId, verifiedByStripe: true }),
    serviceFees: taken.serviceFees,
    changeDue: fromCents(Math.max(0, taken.receivedCents - taken.appliedCents - tipCents)),
    ...(tipCents > 0 && { tipCents, tipAmount: fromCents(tipCents) }),
    takenAt: now,
    note: payAddons ? `group_${tender}` : way,
  };
  const branchCode = firstText(order.branch);
  const payload: PaymentWork = {
    ...(cloudId && { orderId: cloudId }),
    clientOrderId: textOf(order.clientOrderId) || id,
    orderNumber: getDisplayNumber(order),
    ...(branchCode && { branchCode }),
    paymentStatus: isFull ? "paid" : "pending",
    paymentType: tender,
    paymentDetails: details,
    timeoutMs: 12 * SECOND,
  };
  enqueue(QUEUES.payments, { id: paymentId, type: "updateOrderPayment", payload }, now);
  return payload;
}
