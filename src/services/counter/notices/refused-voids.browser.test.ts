/*
 * Plants a refused void in the outbox and then changes its order step by step to see which change
 * ends the warning. The task is removed once it is told, so from then on only the banner and its
 * entry in localStorage carry the news. The steps build on each other: one order, one warning and
 * its first time run through all of them.
 */
import { expect, test } from "vitest";
import { MINUTE } from "../../../base/time";
import type { OrderRow } from "../../orders/rules/order-row";
import { TodayOrdersStore } from "../../orders/today";
import { writeTask } from "../../outbox/entries";
import { enqueue, QUEUES } from "../../outbox/tasks";
import { showOrders } from "../orders";
import { tellOfRefusedVoids } from "./refused-voids";
import { initPanelWarningBanner } from "./warning-banner";

test("a refused void is told until the order is voided after all, or paid since", async () => {
  const context = { uid: "ann", branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  const put = (updatedAt: number, fields: object = {}) => {
    const order = { id: "K1", orderNumber: "44", total: 8, items: [{ name: "Soup" }], createdAt: Date.now() };
    store.upsertFromCloudList([{ ...order, updatedAt, ...fields } as OrderRow]);
  };
  put(1);
  showOrders(store);
  tellOfRefusedVoids();
  const payload = { orderId: "K1", orderNumber: "44", employeeId: "ann", employeeName: "Ann" };
  const task = enqueue(QUEUES.voids, { type: "voidOrder", payload });
  // Overwrites the queued task with a dead, refused one, so the notice finds it without any answer
  // from a cloud.
  writeTask(QUEUES.voids, {
    ...task,
    deadAt: task.createdAt,
    deadReason: "This order is settled.",
    isRefused: true,
  });
  const banner = () => document.querySelector(".warning-banner")?.textContent ?? "";
  await expect.poll(banner).toContain("Order #44 was not voided: This order is settled.");
  // the till hears late of the money for which it was refused
  const paid = { amountPaid: 8, paymentStatus: "paid" };
  // Paid now is less than a minute after the warning, so it counts as the money for which the void
  // was refused.
  put(2, { ...paid, paidAt: Date.now() });
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(banner()).toContain("#44");
  // a page that is loaded anew has only what the device keeps
  const [key, kept] = Object.entries(localStorage).find(([name]) => name.startsWith("ps:warningBanner"))!;
  // A window gets no storage event for its own writes, so the banner is started again by hand to
  // read the entry: first without it, then with it.
  for (const change of [() => localStorage.removeItem(key), () => localStorage.setItem(key, kept)]) {
    change();
    initPanelWarningBanner(document.body);
    expect(banner().includes("#44")).toBe(localStorage.getItem(key) !== null);
  }
  put(3, { ...paid, paidAt: Date.now() + 2 * MINUTE });
  await expect.poll(banner).toBe("");
  localStorage.setItem(key, kept);
  initPanelWarningBanner(document.body);
  // This payment is again too early to end the warning, so only the cancelled state can.
  put(4, { ...paid, paidAt: Date.now(), noshow: true });
  await expect.poll(banner).toBe("");
});
