import { readCents } from "../../../base/money";
import { wordOf } from "../../../base/text";
import { serviceFeeCentsOf } from "../../orders/rules/money/fees";
import { paymentsOf } from "../../orders/rules/money/taken";
import type { OrderDoc } from "../../orders/rules/order-document";
import { isCancelled, isMergedSource, isSplitSource } from "../../orders/rules/state";
import { makeStripeCardOpId } from "./op-ids";
import type { CardPayment, NewOp, OpType } from "./operations";

/**
 * What a change of an order's document means to the devices' ledgers. Cash is left out: the device that took it
 * has recorded it, and the others see it in the document.
 */
export function opsOfChange(before: OrderDoc | undefined, after: OrderDoc | undefined): NewOp[] {
  const ops: NewOp[] = [];
  const [had, has] = [cardPaymentsOf(before), cardPaymentsOf(after)];
  const fee = serviceFeeCentsOf(after ?? {});
  // with the first document the fee is in the order's total; later it comes with a payment, and counts first
  if (before && after && fee !== serviceFeeCentsOf(before)) {
    ops.push({ type: "APPLY_SERVICE_FEE", payload: { serviceFeeCents: fee } });
  }
  for (const payment of has) {
    if (!isAmong(had, payment)) ops.push({ type: "RECORD_CARD_PAYMENT", payload: payment });
  }
  for (const payment of after ? had : []) {
    const paymentOpId = makeStripeCardOpId(payment.paymentIntentId);
    if (!isAmong(has, payment)) ops.push({ type: "VOID_PAYMENT", payload: { paymentOpId } });
  }
  const state = after ? stateOf(after) : "CANCEL_ORDER";
  if (state && state !== (before && stateOf(before))) ops.push({ type: state, payload: {} });
  return ops;
}

/** The card payments that count towards the order, each under the id by which everybody knows it. */
export function cardPaymentsOf(order: OrderDoc = {}): CardPayment[] {
  return paymentsOf(order).flatMap(({ ids: [id], way, cents, entry }) => {
    if (way !== "card" || id === undefined || cents <= 0) return [];
    const tipCents = entry.tipCents ?? readCents(entry.tipAmount);
    return { paymentIntentId: id, amountCents: cents, tipCents, cardLast4: entry.cardLast4 };
  });
}

function isAmong(payments: CardPayment[], { paymentIntentId }: CardPayment): boolean {
  return payments.some((payment) => payment.paymentIntentId === paymentIntentId);
}

type StateOp = Extract<
  OpType,
  "MARK_READY" | "MARK_DONE" | "CANCEL_ORDER" | "SPLIT_SOURCE" | "MERGED_SOURCE"
>;

const KITCHEN_STATES: Record<string, StateOp> = {
  ready: "MARK_READY",
  done: "MARK_DONE",
  completed: "MARK_DONE",
};

function stateOf(order: OrderDoc): StateOp | undefined {
  if (isSplitSource(order)) return "SPLIT_SOURCE";
  if (isMergedSource(order)) return "MERGED_SOURCE";
  return isCancelled(order) ? "CANCEL_ORDER" : KITCHEN_STATES[wordOf(order.orderStatus ?? order.status)];
}
