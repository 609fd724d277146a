/*
 * Checks which fields `findDifferences` names when one figure of an order no longer follows from
 * its lines or payments. A settled order of 13.20, paid by one card, is the base, and most cases
 * spread it and change what the case is about. The expected arrays also fix the sequence of the
 * names, which is that of the record built inside the function.
 */
import { expect, test } from "vitest";
import type { CloudOrderId, OrderDoc } from "../order-document";
import { findDifferences } from "./differences";

const line = { lineId: "line_1", name: "Soup", quantity: 2, totalPrice: 12 };
const totals = { subtotal: 12, tax: 1.2, total: 13.2, taxRate: 10, items: [line] };
const card = { paymentIntentId: "pi_1", method: "card" as const, amount: 13.2 };
const paid: OrderDoc = {
  ...totals,
  amountPaid: 13.2,
  cardPaid: 13.2,
  cashPaid: 0,
  paidCents: 1320,
  balanceDueCents: 0,
  payments: [card],
  paymentsV2: [card],
  paymentStatus: "paid",
};
/**
 * Matches the card by its id. An order that lists no payment `pi_1` gives `paymentRefs`.
 */
const noted = [{ paymentIntentId: "pi_1", amountCents: 1320 }];
/**
 * A parent allows 2 cents of slack, so a total of 1321 against 1320 passes here but is named
 * without it.
 */
const split = { parentOrderId: "ord_1" as CloudOrderId };

test.each<[string, OrderDoc, string[]]>([
  ["nothing", paid, []],
  [
    "a line of an unpaid order",
    { ...totals, items: [{ ...line, totalPrice: 14 }] },
    ["totalCents", "subtotalCents", "taxCents", "paymentRefs"],
  ],
  ["a cent of the total", { ...paid, total: 13.21 }, ["totalCents"]],
  ["a cent that a split has left", { ...paid, ...split, total: 13.21 }, []],
  ["a discount", { ...paid, discountAmount: 3 }, ["discountCents"]],
  ["a fee", { ...paid, serviceFeesTotal: 0.5 }, ["serviceFeeCents"]],
  ["what was paid", { ...paid, amountPaid: 5 }, ["paidCents"]],
  ["by which way", { ...paid, cashPaid: 13.2, cardPaid: 0 }, ["cashCents", "cardCents"]],
  ["what is due", { ...paid, balanceDueCents: 500 }, ["balanceDueCents"]],
  ["that it is paid", { ...paid, paymentStatus: "pending" }, ["paymentStatus"]],
  [
    "the payment, and all that follows from it",
    {
      ...paid,
      payments: [],
      paymentsV2: [],
      amountPaid: 0,
      cardPaid: 0,
      paidCents: 0,
      balanceDueCents: 1320,
    },
    ["paymentRefs", "paymentStatus"],
  ],
  [
    "that it was never paid",
    { ...totals, paymentStatus: "paid", balanceDueCents: 0 },
    ["paymentRefs", "balanceDueCents", "paymentStatus"],
  ],
])("somebody has changed %s", (_, order, differences) => {
  // The order's own rate of 10 has to win over the branch's 8: tax on 12.00 is 1.20, while 8 would
  // make 0.96 and report the tax.
  expect(findDifferences(order, 8, noted)).toEqual(differences);
});
