/*
 * Runs seven orders through boardTimeOf and comparePlaces as placeOrders does, with a lookup that
 * knows only their three origins.
 */
import { expect, test } from "vitest";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { boardTimeOf, comparePlaces } from "./order-times";

test("tickets of one order stay together at its place, whenever they were made", () => {
  const order = (displayNumber: string, createdAt: number, more = {}) =>
    ({ id: displayNumber, displayNumber, createdAt, ...more }) as OrderRow;
  const orders = [
    order("12-B", 950, { subId: "B", parentOrderId: "12" }),
    order("30", 300),
    order("12-A", 900, { subId: "A", parentOrderId: "12" }),
    order("40+41", 990, { mergedFrom: ["40", "41"] }),
    order("20", 200),
    order("19", 201),
    order("50", 100, { scheduledFor: 800 }),
  ];
  // Both tickets of 12 take 250 from it and so fall below 30; 40+41 takes the later of 400 and
  // 410.
  const gone = [order("12", 250), order("40", 400), order("41", 410)];
  const find = ({ orderId }: { orderId?: string }) => gone.find(({ id }) => id === orderId);
  const placed = orders.map((each) => ({ order: each, time: boardTimeOf(each, find) })).sort(comparePlaces);
  // 19 is 1 ms newer than 20, too little to count, so the higher number leads.
  expect(placed.map((place) => place.order.id)).toEqual(["50", "40+41", "30", "12-A", "12-B", "20", "19"]);
});
