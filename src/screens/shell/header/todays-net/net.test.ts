/*
 * Runs each case of the JSON table through the whole calculation: order rows become sales, sales
 * become net figures, and these together with the stored costs become expenses.
 */
import { expect, test } from "vitest";
import { expensesOf, readCosts } from "../../../../services/expenses/rules/costs";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { saleOf } from "../../../../services/orders/rules/sales/takings";
import cases from "./cases.json";
import { todaysNet } from "./net";

test.each(cases)("$shows", ({ orders, figures, stored, part, expenses }) => {
  const net = todaysNet((orders as OrderRow[]).map(saleOf));
  expect(net).toMatchObject(figures);
  const { salesBase, card, lostSubtotal: lost } = net;
  // The expenses are fed from the computed figures, not from the table, so a wrong figure shows up
  // here too.
  const made = expensesOf(readCosts(stored), { days: [{ weekday: 1, part }], salesBase, card, lost });
  for (const [name, cents] of Object.entries(expenses)) {
    expect(made[name as keyof typeof made], name).toBeCloseTo(cents, 6);
  }
});
