import type { Cents } from "../../../base/money";
import { makeStripeCardOpId } from "./op-ids";
import type { CardPayment, OrderOp } from "./operations";
import { derivePaymentState, type LedgerPaymentEntry, type OrderSnapshot } from "./snapshot";
import { readRecords, toText, wholeAmount } from "./values";

/** What operations do to the money of an order. Amounts due follow afterwards, by `withPaymentState`. */

/** Cash covers what is due and no more; on an order without anything due it shows as overpaid. */
export function coveredByCash({ balanceDueCents }: OrderSnapshot, requested: Cents): Cents {
  return balanceDueCents > 0 ? Math.min(requested, balanceDueCents) : requested;
}

export function recordCash(order: OrderSnapshot, op: OrderOp<"RECORD_CASH_PAYMENT">): OrderSnapshot {
  const { payload } = op;
  const amountReceivedCents = wholeAmount(payload.amountReceivedCents);
  const requested = wholeAmount(payload.applyAmountCents);
  const amountCents = Math.max(wholeAmount(payload.appliedCents), coveredByCash(order, requested));
  if (amountCents === 0) return order;
  const change = payload.changeDueCents ?? amountReceivedCents - requested;
  return {
    ...order,
    cashCents: order.cashCents + amountCents,
    paidCents: order.paidCents + amountCents,
    payments: [
      ...order.payments,
      {
        ...originOf(op),
        method: "cash",
        amountCents,
        amountReceivedCents,
        changeDueCents: wholeAmount(change),
        note: toText(payload.note),
      },
    ],
  };
}

/** One payment for each id of the card processor, also after it was voided. */
export function recordCard(order: OrderSnapshot, op: OrderOp, payment: CardPayment): OrderSnapshot {
  const paymentIntentId = toText(payment.paymentIntentId);
  const amountCents = wholeAmount(payment.amountCents);
  const tipCents = wholeAmount(payment.tipCents);
  const isKnown = order.payments.some(
    (entry) => entry.method === "card" && entry.paymentIntentId === paymentIntentId,
  );
  if (isKnown || amountCents === 0 || paymentIntentId === "") return order;
  return {
    ...order,
    cardCents: order.cardCents + amountCents,
    paidCents: order.paidCents + amountCents,
    tipCents: order.tipCents + tipCents,
    payments: [
      ...order.payments,
      {
        ...originOf(op),
        method: "card",
        amountCents,
        tipCents,
        paymentIntentId,
        cardLast4: toText(payment.cardLast4),
        verifiedByStripe: payment.verifiedByStripe === true,
      },
    ],
  };
}

const PAID_BY = { cash: "cashCents", card: "cardCents" } as const;

/** Takes a payment back, once. Its tip was given all the same. */
export function voidPayment(order: OrderSnapshot, op: OrderOp<"VOID_PAYMENT">): OrderSnapshot {
  const paymentOpId = toText(op.payload.paymentOpId);
  const voided = order.payments.find((entry) => entry.opId === paymentOpId);
  if (!voided || voided.method === "void" || order.voidedPaymentOpIds.includes(paymentOpId)) return order;
  const { method, amountCents } = voided;
  const field = PAID_BY[method];
  return {
    ...order,
    [field]: Math.max(0, order[field] - amountCents),
    paidCents: Math.max(0, order.paidCents - amountCents),
    voidedPaymentOpIds: [...order.voidedPaymentOpIds, paymentOpId],
    payments: [
      ...order.payments,
      {
        ...originOf(op),
        method: "void",
        amountCents: -amountCents,
        paymentOpId,
        reason: toText(op.payload.reason),
      },
    ],
  };
}

/** What the order had paid before the ledger heard of it. */
export function withKnownPayments(order: OrderSnapshot, op: OrderOp<"CREATE_ORDER">): OrderSnapshot {
  const cash = wholeAmount(op.payload.cashCents);
  const payload = { amountReceivedCents: cash, applyAmountCents: cash, appliedCents: cash };
  let paid = recordCash(order, { ...op, type: "RECORD_CASH_PAYMENT", payload });
  for (const payment of readRecords(op.payload.cardPayments) as unknown as CardPayment[]) {
    if (toText(payment.paymentIntentId) === "") continue;
    // by the id of the payment's own operation, so that it can be voided
    paid = recordCard(paid, { ...op, opId: makeStripeCardOpId(payment.paymentIntentId) }, payment);
  }
  return paid;
}

/** What is due now. A mark to pay later stands until something is paid. */
export function withPaymentState(order: OrderSnapshot): OrderSnapshot {
  const state = derivePaymentState(order);
  const paysLater = order.paymentType === "pay_later" && state.paidCents === 0;
  return {
    ...order,
    ...state,
    paymentType: paysLater ? "pay_later" : state.paymentType,
    paidAt: state.paid ? order.paidAt || order.updatedAt : 0,
  };
}

function originOf({
  opId,
  emittedAt,
  deviceId,
}: OrderOp): Pick<LedgerPaymentEntry, "opId" | "at" | "deviceId"> {
  return { opId, at: emittedAt, deviceId };
}
