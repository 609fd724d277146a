/*
 * Checks `factsOf` against a table of small orders, each written as the difference from a plain
 * one. The expected facts are one string per row, so that a whole case can be read in one line.
 */
import { expect, test } from "vitest";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { factsOf } from "./order-facts";

const cancelled = { status: "cancelled" };

test.each<[what: string, order: object, facts: string]>([
  ["nothing paid", {}, "walkin unpaid 1200"],
  ["a part", { cashPaid: 5 }, "walkin partly-paid 700 cash"],
  [
    "all, by an older total",
    { paymentStatus: "paid", amountPaid: 10, cardPaid: 10, orderType: "Pickup" },
    "pickup paid 0",
  ],
  ["paid twice", { payments: [12, 12].map((amount, id) => ({ id: `p${id}`, amount })) }, "walkin overpaid 0"],
  ["without a total yet", { total: 0 }, "walkin unpaid 0"],
  [
    "with nothing left on it",
    { total: 0, items: [{ name: "Soup", price: 8, quantity: 1, voided: true }] },
    "walkin free 0",
  ],
  ["a kiosk's, sent on by the counter", { source: "register", type: "kiosk" }, "kiosk unpaid 1200"],
  [
    "a platform's, paid there",
    { source: "doordash", orderType: "delivery", paid: true },
    "doordash paid 0 doordash",
  ],
  ["a platform's, cancelled", { source: "doordash", ...cancelled }, "doordash paid 0 cancelled"],
  [
    "the delivery service's, cancelled",
    { source: "orderout", orderType: "delivery", ...cancelled },
    "delivery paid 0 cancelled-delivery",
  ],
])("%s", (_, changes, facts) => {
  // The plain order costs 12 dollars, and a row's changes come last, so they can replace even the
  // total. With 5 in cash, 700 of 1200 cents remain due. The tab is "all", where "kitchen-done"
  // cannot arise.
  const { type, paid, due, special, isCash } = factsOf(
    { id: "K1", total: 12, ...changes } as OrderRow,
    "all",
  );
  // Absent facts drop out of the string, but a due of 0 has to stay although it is falsy: "walkin
  // overpaid 0".
  expect([type, paid, due, special, isCash && "cash"].filter((fact) => fact || fact === 0).join(" ")).toBe(
    facts,
  );
});
