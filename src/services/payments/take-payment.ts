import { currentTime } from "../../base/clock";
import { randomUuid } from "../../base/ids";
import { type Cents, centsOf, fromCents, MOST_MONEY, moneyText, readCents } from "../../base/money";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { readResolvedOrder } from "../orders/resolves";
import { isLikelyLocalId } from "../orders/rules/ids";
import { moneyOf } from "../orders/rules/money/money";
import { sharePayment } from "../orders/rules/money/share";
import { getDisplayNumber } from "../orders/rules/numbers";
import type { AppliedServiceFee, PaymentDetails, Tender } from "../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../orders/rules/order-row";
import { makeRoom } from "../outbox/headroom";
import type { PaymentWork } from "../outbox/rules/work";
import { enqueue, NOT_SAVED, QUEUES } from "../outbox/tasks";
import { queueTotalsCheck } from "./check-totals";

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
  /** One is made up for cash; a card's is that of its charge. */
  paymentId?: string;
  /** Which one took the card. */
  reader?: keyof typeof READERS | undefined;
}

/** Without a name of its own, a card's payment would count twice when it is sent twice. */
type NamedPayment = Taken & ({ tender: "cash" } | { tender: "card"; paymentId: string });

/** How the reports know a card's reader by the payment's note. */
const READERS = { till: "v2_local", terminal: "stripe_m2_panelapk" };

/**
 * Keeps a payment on this device, from where it reaches the cloud. Once this returns, the money counts as taken; it fails
 * with a sentence for the cashier when it could not be stored. Then nothing may open the drawer or say "paid".
 */
export function takePayment(taken: NamedPayment, now = currentTime()): PaymentWork {
  const payload = describePayment(taken, now);
  bookPayment(payload, now);
  queueTotalsCheck(taken.order, now);
  return payload;
}

/** One payment of all that an order and its tickets owe: each of them gets its own part. */
export function takeTogether(
  tickets: readonly OrderRow[],
  taken: Pick<Taken, "appliedCents" | "receivedCents" | "serviceFees"> &
    ({ tender: "cash" } | { tender: "card"; paymentId: string }),
  now = currentTime(),
): void {
  const owing = tickets.filter((ticket) => moneyOf(ticket).due > 0);
  const [first] = owing;
  if (!first) return;
  // with only some of the parts stored, the guest would get change for all of it once more
  if (owing.length > 1 && !makeRoom()) throw new Error(NOT_SAVED);
  const { paymentDetails: details = {} } = describePayment({ ...taken, order: first, isFull: true }, now);
  const parts = sharePayment(owing, { tender: taken.tender, details, at: now });
  for (const [place, order] of owing.entries()) {
    const { applyAmount, amountReceived, serviceFees = [], paymentId = "" } = parts[place]!.details;
    const receivedCents = centsOf(amountReceived);
    const appliedCents = readCents(applyAmount) ?? receivedCents;
    const part = { order, appliedCents, receivedCents, serviceFees, paymentId };
    const payAddons = moneyOf(order).addonsDue > 0;
    bookPayment(describePayment({ ...taken, ...part, isFull: true, payAddons }, now), now);
  }
  for (const order of owing) queueTotalsCheck(order, now);
}

/** A charge on a card is described when it begins, and booked once it was made. */
export function bookCard(
  payment: PaymentWork,
  { intentId, amountCents, tipCents }: { intentId: string; amountCents: Cents; tipCents: Cents },
): void {
  const tip = { tipCents, tipAmount: fromCents(tipCents), tipSource: "stripe_terminal_reader" };
  const details = {
    ...payment.paymentDetails,
    paymentId: intentId,
    paymentIntentId: intentId,
    terminalRef: intentId,
    verifiedByStripe: true,
    chargedTotal: fromCents(amountCents + tipCents),
    ...(tipCents > 0 && tip),
  };
  bookPayment({ ...payment, paymentDetails: details }, currentTime());
}

function bookPayment(payload: PaymentWork, now: number): void {
  const id = payload.paymentDetails?.paymentId;
  enqueue(QUEUES.payments, { ...(id && { id }), type: "updateOrderPayment", payload }, now);
}

export function describePayment(taken: Taken, now = currentTime()): PaymentWork {
  const { order, tender, receivedCents, isFull, payAddons = false, reader } = taken;
  // the cloud would refuse the whole payment, long after the guest has left
  if (receivedCents > MOST_MONEY) {
    throw new Error(`${moneyText(receivedCents)} cannot be right. Enter what you were given.`);
  }
  const id = orderIdOf(order);
  const cloudId = isLikelyLocalId(id) ? readResolvedOrder(id)?.orderId : id;
  const isCash = tender === "cash";
  const paymentId = taken.paymentId ?? (isCash ? `cash_${id}_${now}_${randomUuid().slice(0, 8)}` : undefined);
  // the last part of a bill does not settle it alone
  const isPart = !isFull || (isCash && centsOf(order.amountPaid) > 0);
  const way = isPart ? `partial_${tender}` : tender;
  const details: PaymentDetails = {
    partial: isPart,
    amountReceived: fromCents(receivedCents),
    ...(isCash && { applyAmount: fromCents(taken.appliedCents) }),
    ...(payAddons && { payAddons, groupPay: payAddons }),
    ...(paymentId && { paymentId }),
    serviceFees: taken.serviceFees,
    changeDue: fromCents(Math.max(0, receivedCents - taken.appliedCents)),
    takenAt: now,
    note: reader ? `${READERS[reader]}_${way}` : payAddons ? `group_${tender}` : way,
  };
  return {
    ...(cloudId && { orderId: cloudId }),
    clientOrderId: textOf(order.clientOrderId) || id,
    orderNumber: getDisplayNumber(order),
    paymentStatus: isPart ? "pending" : "paid",
    paymentType: tender,
    paymentDetails: details,
    timeoutMs: 12 * SECOND,
  };
}
