/*
 * Checks `receiptAmounts` with orders as different writers leave them; a row compares only the
 * fields it names, so the rest of the result may change without failing it.
 */
import { expect, test } from "vitest";
import type { PrintedOrder } from "../order";
import { type ReceiptAmounts, receiptAmounts } from "./amounts";

// The older order's fee is 3 percent of subtotal and tax together: 11 × 0.03 = 0.33. The card's
// tip is its charge above the order's amount, 1150 − 1000 cents, and the second record of payment
// "a" does not add its 900. Change is 10 − 7.50 = 2.50, as the later card payment has no say in
// it.
test.each<[string, PrintedOrder, Partial<ReceiptAmounts>]>([
  [
    "typed amounts",
    { subtotal: "$1,234.50", tax: "abc", total: "-$3" },
    { subtotal: 1234.5, tax: 0, due: 0 },
  ],
  [
    "without a total, its parts make one",
    { total: "", subtotal: 10, tax: 0.8, serviceFees: [{ amount: 0 }, { amount: 1 }] },
    { due: 11.8, fees: [{ name: "Fee 2", amount: 1 }] },
  ],
  [
    "without any amount, its lines make one under its own terms",
    { items: [{ totalPrice: 10 }], taxRate: 10, taxExempt: true, serviceFeeAmount: 1 },
    { subtotal: 10, tax: 0, due: 11 },
  ],
  [
    "an older order has the rate of its fee",
    { subtotal: 10, tax: 1, serviceFeeApplied: "true", serviceFeeType: "percent", serviceFeeValue: 3 },
    { fees: [{ name: "Service Fee", amount: 0.33 }] },
  ],
  ["paid by its tenders", { total: 20, amountPaid: 0, cashPaid: 5, cardPaid: 2 }, { due: 13 }],
  ["paid by its status", { total: 20, paymentStatus: "PAID", addons: [{ total: 5 }] }, { due: 5 }],
  ["a tip of 0 is an answer", { tipAmount: 0, tip: 5 }, { tips: 0 }],
  [
    "a tip within the card's charge",
    {
      paymentsV2: [
        { id: "a", totalCents: 1150, amountCents: 1000 },
        { id: "a", tipCents: 900 },
      ],
    },
    { tips: 1.5 },
  ],
  [
    "change of the last cash payment",
    { payments: [{ changeDue: 1 }, { amount: 7.5, amountReceived: 10 }, { method: "card", changeDue: 9 }] },
    { change: 2.5 },
  ],
])("%s", (_, order, expected) => {
  expect(receiptAmounts(order)).toMatchObject(expected);
});
