/*
 * Checks which footer actions are locked for which selected tickets. Each case gives the rows to
 * footerLocks and compares the names of the actions that got a reason with a written list.
 */
import { expect, test } from "vitest";
import { DAY } from "../../../../base/time";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { footerLocks } from "./footer-state";

/**
 * The cases spread these rows and add to them, so each differs from a plain paid or unpaid order
 * only in what it names.
 */
const unpaid: OrderRow = { total: 20, paymentStatus: "pending" };
const paid: OrderRow = { total: 20, paymentStatus: "paid", amountPaid: 20 };

/**
 * A day ahead of the moment the tests run, so it stays in the future whenever that is.
 */
const later: OrderRow = { scheduledFor: Date.now() + DAY };

// The locked actions are written in alphabetical order, because the result is sorted before it is
// compared. An empty string means that nothing is locked.
test.each<[what: string, tickets: OrderRow[], locked: string]>([
  ["nothing selected", [], "discount edit pay split tax-exempt void"],
  ["an unpaid order", [unpaid], ""],
  ["a paid one", [paid], "discount merge pay split tax-exempt void"],
  [
    "a paid one that the kitchen has not begun",
    [{ ...paid, ...later }],
    "discount merge pay split tax-exempt",
  ],
  [
    "such a one of a platform",
    [{ ...paid, ...later, source: "doordash" }],
    "discount edit merge pay split tax-exempt void",
  ],
  [
    "one that was paid at a delivery service, and is not cooked yet",
    [{ ...paid, ...later, source: "orderout" }],
    "discount merge pay split tax-exempt void",
  ],
  ["one whose guest never came", [{ ...unpaid, noshow: true }], "discount edit pay split tax-exempt void"],
  ["a deleted one", [{ ...unpaid, deletedAt: 1 }], "discount edit pay split tax-exempt void"],
  [
    "one for the kitchen alone",
    [{ ...unpaid, isRemainingOrder: true }],
    "discount edit pay split tax-exempt void",
  ],
  ["one that was never sent", [{ ...unpaid, unsent: true }], "discount edit pay split tax-exempt void"],
  ["a platform's", [{ ...unpaid, source: "doordash" }], "discount edit pay split tax-exempt"],
  ["one with nothing left on it", [{ total: 0, items: [{ name: "Soup", voided: true }] }], "pay"],
  ["a part payment", [{ ...unpaid, cashPaid: 5 }], "merge split void"],
  ["paid, but without a total", [{ paymentStatus: "paid", total: 0 }], "merge split void"],
  ["a paid order with an unpaid ticket", [paid, unpaid], "merge split void"],
  [
    "a payment of which only the entry is there",
    [{ ...unpaid, payments: [{ amount: 0 }] }],
    "merge split void",
  ],
])("%s locks: %s", (_, tickets, locked) => {
  // An action counts as locked when its reason is not empty; the wording itself is not tested.
  const reasons = Object.entries(footerLocks(tickets)).filter(([, reason]) => reason);
  expect(
    reasons
      .map(([action]) => action)
      .sort()
      .join(" "),
  ).toBe(locked);
});
