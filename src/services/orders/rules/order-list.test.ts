/*
 * Checks which orders the list shows, which tickets count as refunds, how tickets are gathered
 * under their order, and on which day an order stands. Orders are plain literals holding just the
 * fields a rule reads, and the day tests pass in their own clock, so results don't hang on when
 * they run.
 */
import { expect, test } from "vitest";
import { DAY, endOfDay, startOfDay } from "../../../base/time";
import type { OrderDoc } from "./order-document";
import { groupOrders, isListed, isMadeOrDueOn } from "./order-list";
import type { OrderRow } from "./order-row";
import { isRefundTicket } from "./state";

/**
 * Noon leaves room on both sides: a whole DAY added or taken away lands in the neighbouring date,
 * even across a clock change.
 */
const TODAY = new Date(2026, 0, 18, 12).getTime();

// The addon is listed although hidden, because isListed lets sub-tickets through before it looks
// at any other field.
test.each<[string, OrderDoc, boolean]>([
  ["an open order", { orderStatus: "NEW" }, true],
  ["one that was never sent", { status: "Unsent" }, false],
  ["a guest who never came", { noshow: true }, false],
  ["what was added to an order that is hidden now", { type: "addon", hiddenInRegister: true }, true],
  ["what the kitchen makes after a refund", { isRemainingOrder: true }, false],
])("in the list: %s (%o) is %s", (_, order, listed) => {
  expect(isListed(order)).toBe(listed);
});

test("cash that is still to be taken", () => {
  const orders: OrderDoc[] = [
    { paymentType: "cash", paymentStatus: "pending" },
    { paymentType: "cash", paymentStatus: "paid" },
    { paymentType: "card", paymentStatus: "pending" },
  ];
  const filters = { payment: "all", pendingCashOnly: true };
  expect(orders.map((order) => isListed(order, filters))).toEqual([true, false, false]);
});

test.each<[OrderDoc, boolean]>([
  [{ orderNumber: "1059-R069" }, true],
  [{ orderNumber: "1059-R" }, true],
  [{ orderNumber: "WEB-ROMA-12" }, false],
  [{ type: "refund", isRefundDisplayOnly: true }, false],
])("%o is a refund: %s", (order, isRefund) => {
  expect(isRefundTicket(order)).toBe(isRefund);
});

// The addon "b" comes first and represents the group until "a" replaces it. Group "f" holds
// nothing but a cancel_after_kitchen ticket, so it is dropped.
test("tickets stand with their order, under its number", () => {
  const tickets = [
    { id: "b", type: "addon", orderId: "a" },
    { id: "a", type: "order" },
    { id: "c", type: "cancel_after_kitchen", parentOrderId: "a" },
    { id: "d" },
    { id: "f", type: "cancel_after_kitchen", orderId: "cancelled" },
  ] as OrderRow[];
  const groups = groupOrders(tickets).map(({ orderId, representative, tickets }) => [
    orderId,
    representative.id,
    tickets.map(({ id }) => id).join(),
  ]);
  expect(groups).toEqual([
    ["a", "a", "b,a,c"],
    ["d", "d", "d"],
  ]);
});

// Forty days is within the sixty that begunAt accepts, so the device's time wins over today's
// createdAt.
test.each<[string, OrderRow, boolean]>([
  ["made today for tomorrow", { createdAt: TODAY, scheduledFor: TODAY + DAY }, true],
  [
    "sold weeks ago at a till that is online again",
    { createdAt: TODAY, createdAtClient: TODAY - 40 * DAY },
    false,
  ],
  ["made yesterday for today", { createdAt: TODAY - DAY, scheduledFor: TODAY }, true],
  ["made yesterday for tomorrow", { createdAt: TODAY - DAY, scheduledFor: TODAY + DAY }, false],
])("an order %s (%o) stands in the list of today: %s", (_, order, isThere) => {
  expect(isMadeOrDueOn(order, { start: startOfDay(TODAY), end: endOfDay(TODAY) }, TODAY)).toBe(isThere);
});
