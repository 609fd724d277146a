import { type Cents, readCents, readNumber } from "../../../base/money";
import { textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import {
  type Difference,
  findDifferences,
  isChecked,
  isOfOlderForm,
  withoutSums,
} from "../../orders/rules/money/differences";
import { isRecorded, paidFigures } from "../../orders/rules/money/pay";
import { paymentsOf, recordsOf } from "../../orders/rules/money/taken";
import { getDisplayNumber } from "../../orders/rules/numbers";
import type { OrderDoc, PaymentEntry, Tender } from "../../orders/rules/order-document";
import { hasUnsentWork, type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { makeStripeCardOpId } from "./op-ids";
import type { CardPayment, OrderOp } from "./operations";

/** What an order says of its payments, beside what they make one by one. */
export interface ParityMismatch {
  orderId: string;
  orderNumber: string;
  fields: (keyof PaidValues)[];
  /** As the order's document says. */
  old: PaidValues;
  /** As it follows from its payments, and from those that the ledger has heard of. */
  next: PaidValues;
}

interface PaidValues extends Record<`${Tender}Cents`, Cents> {
  paidCents: Cents;
  balanceDueCents: Cents;
  paymentStatus: string;
  paymentsCount: number;
}

/** What on a document is not as it has to be when one of the values is wrong. */
const FOUND_BY: Record<keyof PaidValues, Difference> = {
  paidCents: "paidCents",
  cashCents: "cashCents",
  cardCents: "cardCents",
  balanceDueCents: "balanceDueCents",
  paymentStatus: "paymentStatus",
  paymentsCount: "paymentRefs",
};

/** Whether there is anything to compare: what waits on this device is still to change the order's document. */
export function isComparable(order: OrderRow): boolean {
  return !hasUnsentWork(order) && isChecked(order) && !isOfOlderForm(order);
}

/**
 * Holds what an order says of its payments against these, and against the ledger's operations. The ledger's own order
 * would agree with anything, as it follows the document.
 */
export function findMismatch(
  order: OrderRow,
  ops: readonly OrderOp[],
  branchTaxRate: number,
): ParityMismatch | undefined {
  const cards = cardsIn(ops, readTime(order.updatedAt) ?? 0);
  const missing = [...cards.map(toEntry), ...cashIn(ops)].filter((payment) => !isRecorded(order, payment));
  const whole: OrderDoc = { ...order, payments: [...recordsOf(order.payments), ...missing] };
  const found = findDifferences(whole, branchTaxRate, cards);
  if (missing.length > 0) found.push("paymentRefs");
  const fields = (Object.keys(FOUND_BY) as (keyof PaidValues)[]).filter((name) =>
    found.includes(FOUND_BY[name]),
  );
  if (fields.length === 0) return undefined;

  const next = valuesOf(whole);
  const { amountPaid, paidCents, cashPaid, cardPaid, remainingDue, balanceDueCents, paymentStatus } = order;
  const old: PaidValues = {
    paidCents: stated(next.paidCents, readCents(amountPaid), readNumber(paidCents)),
    cashCents: stated(next.cashCents, readCents(cashPaid)),
    cardCents: stated(next.cardCents, readCents(cardPaid)),
    balanceDueCents: stated(next.balanceDueCents, readNumber(balanceDueCents), readCents(remainingDue)),
    paymentStatus: textOf(paymentStatus) || "pending",
    paymentsCount: paymentsOf(order).length,
  };
  return { orderId: orderIdOf(order), orderNumber: getDisplayNumber(order), fields, old, next };
}

/** A document says the same in several fields: the one that is off is of interest. */
function stated(expected: Cents, ...said: (Cents | undefined)[]): Cents {
  const known = said.filter((cents) => cents !== undefined);
  return known.find((cents) => cents !== expected) ?? expected;
}

function valuesOf(order: OrderDoc): PaidValues {
  const paid = paidFigures(withoutSums(order));
  return {
    paidCents: paid.paidCents,
    cashCents: readCents(paid.cashPaid) ?? 0,
    cardCents: readCents(paid.cardPaid) ?? 0,
    balanceDueCents: paid.balanceDueCents,
    paymentStatus: paid.paymentStatus ?? "pending",
    paymentsCount: paymentsOf(order).length,
  };
}

/** What the cloud has told of cards before it changed the document last, as far as it was not taken back. */
function cardsIn(ops: readonly OrderOp[], changedAt: number): CardPayment[] {
  const takenBack = new Set(ops.map((op) => op.type === "VOID_PAYMENT" && op.payload.paymentOpId));
  return ops.flatMap((op) => {
    if (op.type !== "RECORD_CARD_PAYMENT" || op.emittedAt > changedAt) return [];
    return takenBack.has(makeStripeCardOpId(op.payload.paymentIntentId)) ? [] : [op.payload];
  });
}

function toEntry({ paymentIntentId, amountCents }: CardPayment): PaymentEntry {
  return { paymentIntentId, method: "card", amountCents };
}

/** What was taken at this device, once the cloud is said to have it. */
function cashIn(ops: readonly OrderOp[]): PaymentEntry[] {
  return ops.flatMap((op) => {
    if (op.type !== "RECORD_CASH_PAYMENT" || !op.payload.paymentId) return [];
    const { paymentId, appliedCents, applyAmountCents } = op.payload;
    return [{ paymentId, method: "cash", amountCents: appliedCents ?? applyAmountCents }];
  });
}
