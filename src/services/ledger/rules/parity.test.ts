/*
 * Checks which fields `findMismatch` reports when an order's row and the operations recorded for
 * it disagree. Each case changes one fully paid row, adds operations, and expects the field names
 * in order, or none.
 */
import { expect, test } from "vitest";
import type { OrderRow } from "../../orders/rules/order-row";
import { makeStripeCardOpId } from "./op-ids";
import type { NewOp, OrderOp } from "./operations";
import { findMismatch } from "./parity";

const cash = { paymentId: "cash_1", method: "cash" as const, amountCents: 1080 };
const order: OrderRow = {
  id: "K1",
  orderNumber: "20260118-7",
  updatedAt: 100,
  items: [{ lineId: "1", totalPrice: 10 }],
  subtotal: 10,
  tax: 0.8,
  total: 10.8,
  taxRate: 8,
  payments: [cash],
  amountPaid: 10.8,
  cashPaid: 10.8,
  cardPaid: 0,
  paidCents: 1080,
  balanceDueCents: 0,
  paymentStatus: "paid",
};

/**
 * The 500 differs from the row's 1080, yet `cash_1` is expected to match: the payment id decides,
 * not the amount.
 */
const cashOp = (paymentId: string): NewOp => ({
  type: "RECORD_CASH_PAYMENT",
  payload: { paymentId, amountReceivedCents: 500, applyAmountCents: 500 },
});
const cardOp: NewOp = {
  type: "RECORD_CARD_PAYMENT",
  payload: { paymentIntentId: "pi_1", amountCents: 500 },
};
/**
 * This names `stripe_pi_1`, while the test records the card payment as `op_0`, so the operation
 * ids cannot be what ties the two together.
 */
const takenBack: NewOp = { type: "VOID_PAYMENT", payload: { paymentOpId: makeStripeCardOpId("pi_1") } };

test.each<[string, Partial<OrderRow>, NewOp[], string[]]>([
  ["all is well", {}, [cashOp("cash_1")], []],
  ["somebody has changed what was paid", { amountPaid: 5 }, [], ["paidCents"]],
  ["cash of this till is missing", {}, [cashOp("cash_2")], ["paidCents", "cashCents", "paymentsCount"]],
  ["a card payment is missing", {}, [cardOp], ["paidCents", "cardCents", "paymentsCount"]],
  ["the order is older than the card payment", { updatedAt: 1 }, [cardOp], []],
  ["the card payment was taken back", {}, [cardOp, takenBack], []],
])("%s", (_, change, ops, fields) => {
  // Time 50 lies before the row's `updatedAt` of 100, so the row should know these operations
  // already; the case with `updatedAt` 1 turns that round and expects no report.
  const recorded = ops.map((op, at) => ({ ...op, opId: `op_${at}`, emittedAt: 50 }) as OrderOp);
  expect(findMismatch({ ...order, ...change }, recorded, 8)?.fields ?? []).toEqual(fields);
});
