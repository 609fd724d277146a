/*
 * Checks against a test cloud that tickets which share a number count as one order, and that an
 * order counts as voided only when none of its tickets is open any more.
 */
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { countCustomerOrders } from "./customer-orders";

test("a guest's order is voided once nothing of it is left", async () => {
  const { uid, branch, markOrder } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const tickets: [orderNumber: string, fields: object][] = [
    ["20260118-001", { isSplitParent: true }],
    ["20260118-001-A", { status: "voided" }],
    ["20260118-001-B", {}],
    ["20260118-002", {}],
    ["20260118-002-1", { type: "add_after_kitchen", status: "voided" }],
    ["20260118-003", { noshow: true }],
    ["20260118-003-C1", { type: "cancel_after_kitchen" }],
  ];
  for (const [orderNumber, fields] of tickets)
    await markOrder(orderNumber, { orderNumber, phone: "555", ...fields });
  // 001 still has B open and 002 its first ticket, so of the three numbers 003 alone is voided.
  expect(await countCustomerOrders("555", "555")).toMatchObject({ total: 3, voided: 1 });
});
