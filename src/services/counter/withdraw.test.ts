/*
 * Checks, with orders supplied through showPastOrders, that hasPayment counts the cash of an
 * addition for the order it belongs to and for no other.
 */
import { expect, test } from "vitest";
import type { TodayOrderRow } from "../orders/today";
import { showPastOrders } from "./orders";
import { hasPayment } from "./withdraw";

test("cash for an addition alone keeps its order from being cancelled, and no other one", () => {
  const row = (id: string, fields: object) => ({ id, screenKey: id, total: 10, ...fields }) as TodayOrderRow;
  const soup = row("soup", { orderNumber: "20260101-001" });
  const tea = row("tea", { orderNumber: "20260101-002" });
  const orders = [
    soup,
    tea,
    row("added", { type: "add_after_kitchen", parentOrderNumber: soup.orderNumber, cashPaid: 10 }),
    row("unpaid", { type: "add_after_kitchen", orderId: "tea" }),
  ];
  showPastOrders({ state: "ready", orders });
  expect([soup, tea].map((order) => hasPayment(order))).toEqual([true, false]);
  // The list outlives the test, so it is taken away again.
  showPastOrders(undefined);
});
