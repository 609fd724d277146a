/*
 * Checks paymentFigures against a table of orders, each row with a name, its tickets and the
 * figures expected. Orders give amounts in whole units unless the field's name ends in Cents,
 * while the expected figures are in cents.
 */
import { expect, test } from "vitest";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { type PaymentFigures, paymentFigures } from "./payment-figures";

/**
 * Received 20 less 15.5 makes the 450 of change that the rows expect, unless changeDue or cashPaid
 * on the order says otherwise.
 */
const cash = { method: "cash", amount: 15.5, amountReceived: 20 } as const;

// Tickets are summed: 10 paid by card beside 5 unpaid gives total 1500, card 1000, due 500.
// Repeats must not add up: the same cash twice on a total of 20 shows 2000, not 3100, and tip p1
// listed three times stays 150.
test.each<[what: string, tickets: OrderRow[], shown: Partial<PaymentFigures>]>([
  ["a new order that says 0 is due", [{ total: 20, balanceDueCents: 0, amountPaid: 0 }], { due: 2000 }],
  ["cash with change", [{ total: 15.5, payments: [cash] }], { cash: 1550, change: 450, due: 0 }],
  [
    "change that was put down as none",
    [{ total: 15.5, payments: [{ ...cash, changeDue: 0 }] }],
    { cash: 1550, change: 0 },
  ],
  [
    "the same, summed up on the order",
    [{ total: 15.5, cashPaid: 15.5, payments: [cash] }],
    { cash: 1550, change: 0, due: 0 },
  ],
  ["both tenders", [{ total: 10, cashPaid: 6, cardPaid: 4 }], { cash: 600, card: 400, due: 0 }],
  [
    "an unpaid ticket beside a paid one",
    [{ total: 10, cardPaid: 10 }, { total: 5 }],
    { total: 1500, card: 1000, due: 500, isPaidInFull: false },
  ],
  [
    "only marked as paid",
    [{ total: 12, paymentStatus: "paid", paymentType: "card" }],
    { card: 1200, due: 0, isPaidInFull: true },
  ],
  ["a payment that stands there twice", [{ total: 20, payments: [cash, cash] }], { cash: 2000, due: 0 }],
  [
    "a total from before an edit",
    [{ total: 30, paymentStatus: "paid", amountPaid: 25 }],
    { due: 0, isPaidInFull: false },
  ],
  [
    "a refunded line",
    [{ subtotal: 18, tax: 2, total: 20, items: [{ refunds: [{ subtotal: 4.5, tax: 0.5, total: 5 }] }] }],
    { subtotal: 1350, tax: 150, total: 1500, due: 1500 },
  ],
  [
    "one tip in both lists of payments",
    [
      {
        total: 10,
        payments: [
          { paymentId: "p1", tipCents: 150 },
          { paymentId: "p1", tipCents: 150 },
        ],
        paymentsV2: [{ paymentId: "p1", tipCents: 150 }],
      },
    ],
    { tips: 150, due: 1000 },
  ],
  [
    "a tip that only the charge shows",
    [{ total: 10, paymentsV2: [{ amountCents: 1000, totalCents: 1150 }] }],
    { tips: 150 },
  ],
])("%s", (_, tickets, shown) => {
  // Compares only the fields a row names, so a figure left out of a row is not checked there.
  expect(paymentFigures(tickets)).toMatchObject(shown);
});
