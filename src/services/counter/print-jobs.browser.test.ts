import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { signInForTest } from "../cloud/test-cloud";
import { type TicketTrouble, ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { TodayOrdersStore } from "../orders/today";
import { showOrders } from "./orders";
import { startPrintJobs } from "./print-jobs";

test("once there is paper again, nothing is printed for an order that was cancelled meanwhile", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const store = await TodayOrdersStore.open({ uid, branch });
  const createdAt = new Date().toISOString();
  const cancelled = ["unheard", "told late", "heard", "heard elsewhere", "in doubt"];
  const takeOrders = (more = {}) =>
    store.upsertFromCloudList([
      { id: "stands", createdAt },
      ...cancelled.map((id) => ({ id, createdAt, ...more })),
    ]);
  takeOrders();
  showOrders(store);
  startPrintJobs(branch);
  const printed: string[] = [];
  const fail = (orderId: string, kind: NonNullable<TicketTrouble["kind"]>, more = {}) => {
    const jobId = `${orderId}: ${kind}`;
    ticketTroubles.emit({
      jobId,
      order: "1",
      orderId,
      kind,
      sentence: "Out of paper.",
      printAgain: async (isWanted) => void (isWanted && printed.push(jobId)),
      ...more,
    });
  };
  fail("stands", "first");
  fail("unheard", "first");
  fail("heard", "more");
  fail("heard elsewhere", "first", { printer: "fryer" });
  takeOrders({ status: "cancelled" });
  for (const id of cancelled) fail(id, "taken back");
  fail("told late", "first");
  fail("in doubt", "first", { isInDoubt: true });
  const again = () => document.querySelector<HTMLButtonElement>(".warning-banner-action");
  await expect.poll(again).not.toBeNull();
  again()!.click();
  expect(printed).toEqual([
    "stands: first",
    ...["heard", "heard elsewhere", "in doubt"].map((id) => `${id}: taken back`),
  ]);

  const doubtful = { isInDoubt: true, sentence: "Look whether it came out." };
  for (const order of ["8", "9"]) {
    const printAgain = async () => void printed.push(order);
    ticketTroubles.emit({ ...doubtful, jobId: order, order, orderId: order, printAgain });
  }
  await expect.element(page.getByText("Order #9: Look")).toBeVisible();
  again()!.click();
  await expect.element(page.getByText("Order #8: Look")).toBeVisible();
  expect(printed.slice(4), "the other one may be out").toEqual(["9"]);
  await page.getByRole("button", { name: "Dismiss" }).click();
  ticketTroubles.emit({ ...doubtful, jobId: "8", order: "8", orderId: "8" });
  expect(document.querySelector(".warning-banner"), "somebody has looked").toBeNull();

  const ofAnotherTill = { jobId: "of another till", printAgain: async () => {} };
  ticketTroubles.emit({ ...ofAnotherTill, order: "2", sentence: "Still waiting." });
  await expect.element(page.getByText("Order #2: Still waiting.")).toBeVisible();
  expect(JSON.stringify(localStorage), "by the next start it may be out").not.toContain("Still waiting.");
  ticketTroubles.emit({ jobId: "printed elsewhere", order: "3", sentence: "Tap Print again at the bar." });
  await expect.element(page.getByText("1 more notice")).toBeVisible();
  expect(again(), "what this till can print stays on top").not.toBeNull();
});
