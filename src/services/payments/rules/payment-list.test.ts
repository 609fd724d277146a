/*
 * Checks that payments written in several shapes come out as the same kind of row. Each case gives
 * an order with just the fields that matter and the rows expected of it, with amounts in cents.
 */
import { expect, test } from "vitest";
import type { OrderDoc } from "../../orders/rules/order-document";
import { type PaymentRow, paymentRowsOf } from "./payment-list";

// What a writer left out is worked out from the rest. Cash of 15 with 20 received gives 2000 -
// 1500 = 500 change; the older cash entry goes the other way, 1500 + 500 = 2000 received. For a
// card the tip is added instead: 1000 + 200 = 1200.
test.each<[what: string, order: object, rows: Partial<PaymentRow>[]]>([
  [
    "one payment in both lists, with its change",
    {
      payments: [{ paymentId: "c", type: "cash", amount: 15, amountReceived: 20, at: 2 }],
      paymentsV2: [{ paymentId: "c", type: "cash", amount: 15, amountReceived: 20, at: 2 }],
    },
    [{ type: "cash", applied: 1500, received: 2000, change: 500, at: 2, paidFrom: "Unknown" }],
  ],
  [
    "a card in cents, with what the guest gave on top",
    {
      source: "new_panel",
      payments: [{ id: "a", method: "card", amountCents: 1000, totalCents: 1200, last4: "44 17" }],
    },
    [{ type: "card", applied: 1000, received: 1200, tip: 200, last4: "4417", paidFrom: "Front" }],
  ],
  [
    "older: no word of what was handed over or charged",
    {
      payments: [
        { id: "a", type: "cash", amount: 15, change: 5, at: 1 },
        { id: "b", type: "card", amount: 10, gratuity: 2, at: 2 },
      ],
    },
    [
      { applied: 1500, received: 2000, change: 500, tip: 0 },
      { applied: 1000, received: 1200, change: 0, tip: 200 },
    ],
  ],
  [
    "the earliest first, additions too",
    {
      payments: [{ paymentId: "b", type: "cash", amount: 1, at: 9 }],
      addons: [{ total: 2, payments: [{ paymentId: "a", type: "card", amount: 2, at: 5, source: "kiosk" }] }],
    },
    [{ applied: 200, last4: "", paidFrom: "M2/Kiosk" }, { applied: 100 }],
  ],
  [
    "only sums",
    { total: 15, cashPaid: 10, cardPaid: 5, cardLast4: "0962" },
    [
      { type: "cash", applied: 1000, note: "summary", paidFrom: "Front" },
      { type: "card", applied: 500, last4: "0962" },
    ],
  ],
  [
    "an older order's own word for cash",
    { payments: [{ paymentType: "كاش", amount: 15, amountReceived: 20 }] },
    [{ type: "cash", applied: 1500, change: 500 }],
  ],
  ["nothing", { total: 15 }, []],
])("%s", (_, order, rows) => {
  // Only the fields that a case names are compared, so a case can stay silent about the others.
  expect(paymentRowsOf(order as OrderDoc)).toMatchObject(rows);
  // A payment that stands in both lists must not give a second row.
  expect(paymentRowsOf(order as OrderDoc)).toHaveLength(rows.length);
});
