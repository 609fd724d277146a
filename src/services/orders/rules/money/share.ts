import { centsOf, fromCents, readCents, shareCents } from "../../../../base/money";
import type { OrderDoc, PaymentDetails } from "../order-document";
import { moneyOf } from "./money";
import { appliedCents, type Payment } from "./pay";

/**
 * A payment for an order that was split since, as one for each ticket that took its place: each gets what it owes, and
 * the last what is left over. `isRecorded` knows the parts as the one payment that they are.
 */
export function sharePayment(tickets: readonly OrderDoc[], payment: Payment): Payment[] {
  if (tickets.length === 1) return [payment];
  const { tender, details } = payment;
  const owed = tickets.map((ticket) => moneyOf(ticket).due);
  const fees = (details.serviceFees ?? []).map((fee) =>
    shareCents(centsOf(fee.amount), owed).map((cents) => ({ ...fee, amount: fromCents(cents) })),
  );
  const dues = owed.map((due, at) => fees.reduce((sum, parts) => sum + centsOf(parts[at]!.amount), due));
  let left = appliedCents(
    payment,
    dues.reduce((sum, due) => sum + due, 0),
  );
  const change = Math.max(0, (readCents(details.amountReceived) ?? left) - left);
  let isTipGiven = false;
  return tickets.map((_, at) => {
    const isLast = at === tickets.length - 1;
    const part = isLast ? left : Math.min(left, dues[at]!);
    left -= part;
    // with the first that gets any money: the reports count no other
    const hasTip = !isTipGiven && (part > 0 || isLast);
    isTipGiven ||= hasTip;
    const own: PaymentDetails = {
      ...details,
      ...partOf(details, tender, String.fromCharCode(65 + at)),
      applyAmount: fromCents(part),
      amountReceived: fromCents(part + (isLast ? change : 0)),
      serviceFees: fees.map((parts) => parts[at]!).filter(({ amount }) => amount > 0),
      ...(!hasTip && { tipCents: 0, tipAmount: 0 }),
    };
    return { ...payment, details: own };
  });
}

/** Each part has an id of its own; a refund needs the card's own. */
function partOf({ paymentId, paymentIntentId }: PaymentDetails, tender: Payment["tender"], letter: string) {
  return {
    paymentId: paymentId && `${paymentId}_${letter}`,
    paymentIntentId: paymentIntentId ?? (tender === "card" ? paymentId : undefined),
  };
}
