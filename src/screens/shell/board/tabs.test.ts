/*
 * Checks isOnTab against a fixed clock. The first test lays each row's changes over one plain
 * unpaid order, asks about every tab and compares the joined names, so a row fails when a tab is
 * missing as well as when one is too many. The second keeps to the tab of all orders and moves the
 * creation time across the edges of the picked days.
 */
import { expect, test } from "vitest";
import { DAY, HOUR } from "../../../base/time";
import type { LocalMarks, OrderRow } from "../../../services/orders/rules/order-row";
import { isOnTab } from "./tabs";
import { type BoardTab, TABS } from "./view";

/**
 * Noon in local time: an hour either way stays within the day, while DAY leads to the day before
 * or after.
 */
const now = new Date(2026, 0, 18, 12).getTime();
const unsent = { source: "local_order" } as LocalMarks;
const cancelled = { status: "cancelled", hiddenInRegister: true };
/**
 * A total of 0 never counts as paid in full, so such an order keeps its place among the scheduled
 * ones although it also stands under paid.
 */
const givenAway = { subtotal: 12, discountAmount: 12, total: 0 };
const orderOut = { source: "Order Out", paymentStatus: "paid", amountPaid: 12 };

// The last column names the tabs in the order in which TABS declares them; an empty one means that
// no tab shows the order.
test.each<[what: string, order: object, tabs: string]>([
  ["unpaid", {}, "all unpay"],
  ["paid", { paymentStatus: "paid", amountPaid: 12 }, "all paid"],
  ["partly paid, with its payment", { amountPaid: 5, payments: [{ amount: 5 }] }, "all paid"],
  ["partly paid, without", { cashPaid: 5 }, "all unpay"],
  ["checked out to be paid later", { hiddenInRegister: true }, "all unpay"],
  ["replaced by its split tickets", { hiddenInRegister: true, isSplitParent: true }, ""],
  ["left on the order screen", { status: "UNSENT" }, ""],
  ["without any line", { items: [] }, ""],
  ["never fetched", { ...cancelled, noshow: true }, "voided"],
  ["cancelled without a line", { ...cancelled, items: [] }, "voided"],
  ["deleted", { ...cancelled, isDeletedSource: true }, ""],
  ["deleted after payment", { ...cancelled, isDeletedSource: true, cashPaid: 12 }, "all paid voided"],
  [
    "of which one line was voided",
    { voidStatus: "deleted_after_sent_to_kitchen", items: [{}, { voided: true }] },
    "all unpay edited",
  ],
  [
    "a ticket that takes a line back",
    { type: "cancel_after_kitchen", status: "NEW", total: -4 },
    "all voided",
  ],
  [
    "a ticket that takes a line back, marked as cancelled itself",
    { type: "cancel_after_kitchen", ...cancelled },
    "voided",
  ],
  ["from the delivery service", orderOut, "delivery"],
  ["cancelled by it", { ...orderOut, ...cancelled }, "delivery voided"],
  ["whose guest only mentions it", { notes: "Not OrderOut!" }, "all unpay"],
  ["left unpaid at the kiosk", { source: "zel-kiosk", paymentType: "online" }, ""],
  ["from the kiosk, paid here", { source: "zel-kiosk", paymentType: "cash" }, "all unpay"],
  [
    "from the kiosk, in part paid here in both ways",
    { source: "zel-kiosk", paymentType: "mixed", cashPaid: 5, cardPaid: 5 },
    "all unpay",
  ],
  ["due tomorrow", { scheduledFor: now + DAY }, "scheduled"],
  ["made yesterday, due today", { createdAt: now - DAY, scheduledFor: now - HOUR }, "all unpay scheduled"],
  ["due today, all of it taken off", { ...givenAway, scheduledFor: now + HOUR }, "all paid scheduled"],
  ["due yesterday", { scheduledFor: now - DAY }, ""],
  ["of yesterday", { createdAt: now - DAY }, ""],
  ["of yesterday, still unsent", { createdAt: now - DAY, __v2LocalMeta: unsent }, "all unpay"],
])("an order %s", (_, changes, tabs) => {
  // The changes are spread last, so that a row can also replace the items, the total or the
  // creation time.
  const order = { id: "K1", items: [{ name: "Soup" }], total: 12, createdAt: now, ...changes } as OrderRow;
  const shown = (Object.keys(TABS) as BoardTab[]).filter((tab) => isOnTab(order, { tab }, now));
  expect(shown.join(" ")).toBe(tabs);
});

test("picked days are shown whole, and nothing of today with them", () => {
  const at = (day: number, hour: number) => new Date(2026, 0, day, hour, 59).getTime();
  // Both ends lie at noon, yet 0:59 on the 15th and 23:59 on the 16th have to be shown: the times
  // picked only name their days.
  const days = { from: at(15, 12), to: at(16, 12) };
  const shown = [at(14, 23), at(15, 0), at(16, 23), at(17, 0), now].map((createdAt) =>
    isOnTab({ id: "K1", items: [{}], createdAt }, { tab: "all", days }, now),
  );
  expect(shown).toEqual([false, true, true, false, false]);
});
