/*
 * Checks when an order can still be taken back at the counter: which money holds it, and how old
 * its unsent work may be. Orders are supplied through showPastOrders and unsent work through the
 * outbox queues, and hasPayment and withdrawOrder then draw on both. Order ids differ between the
 * tests, so work queued under one name does not count for another.
 */
import { expect, test } from "vitest";
import { DAY, SECOND } from "../../base/time";
import { queueEdit } from "../orders/edits/send-edit";
import type { TodayOrderRow } from "../orders/today";
import type { PaymentWork } from "../outbox/rules/work";
import { enqueue, listTasks, QUEUES } from "../outbox/tasks";
import { showPastOrders } from "./orders";
import { hasPayment, withdrawOrder } from "./withdraw";

const row = (id: string, fields: object) => ({ id, screenKey: id, total: 10, ...fields }) as TodayOrderRow;

test("cash for an addition alone keeps its order from being cancelled, and no other one", () => {
  const soup = row("soup", { orderNumber: "20260101-001" });
  const tea = row("tea", { orderNumber: "20260101-002" });
  // The additions point to their orders by different fields: "added" by the number of soup,
  // "unpaid" by the id of tea. Only "added" has cash, so soup gives true and tea false.
  const orders = [
    soup,
    tea,
    row("added", { type: "add_after_kitchen", parentOrderNumber: soup.orderNumber, cashPaid: 10 }),
    row("unpaid", { type: "add_after_kitchen", orderId: "tea" }),
  ];
  showPastOrders({ state: "ready", orders });
  expect([soup, tea].map((order) => hasPayment(order))).toEqual([true, false]);
  showPastOrders(undefined);
});

test("an order for later that has paid can be cancelled, but not while a payment waits on this till", () => {
  Object.assign(localStorage, { restaurantUid: "ann", restaurantBranch: "MAIN" });
  const later = row("later", { amountPaid: 5, scheduledFor: Date.now() + DAY });
  // The 5 already paid do not count by this time, since the order is for tomorrow.
  expect(hasPayment(later, Date.now())).toBe(false);
  const payload = { orderId: "later", paymentType: "cash", paymentDetails: { applyAmount: 5 } };
  enqueue(QUEUES.payments, { type: "updateOrderPayment", payload: payload as PaymentWork });
  // A queued payment counts whatever the time, unless it is a refused card.
  expect(hasPayment(later, Date.now())).toBe(true);
});

test.each([
  ["just taken is changed and taken back without a trace", 5, 0, true],
  ["whose receipt is in the kitchen leaves work that the cooks hear of", 30, 1, false],
])("without the cloud, an order %s", (_, seconds, edits, isGone) => {
  Object.assign(localStorage, { restaurantUid: "ann", restaurantBranch: "MAIN" });
  const [id, soup, tea] = [
    `loc_${seconds}`,
    { lineId: "soup", name: "Soup" },
    { lineId: "tea", name: "Tea" },
  ];
  // Nothing was attempted, so age decides: after 5 seconds the order can go, after 30 isLate holds
  // it back.
  const createdAt = new Date(Date.now() - seconds * SECOND).toISOString();
  const payload = { clientOrderId: id, cartItems: [soup] };
  enqueue(QUEUES.checkout, { id, type: "m2_placeOrder", payload, createdAt });
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  queueEdit({ clientOrderId: id, startItems: [soup], items: [soup, tea], ...said });
  expect(listTasks(QUEUES.orderEdits)).toHaveLength(edits);
  const order = row(id, { clientOrderId: id, __v2LocalMeta: { source: "local_order" } });
  expect(withdrawOrder(order)).toBe(isGone);
});
