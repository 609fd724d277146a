import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { signInForTest } from "../cloud/test-cloud";
import { ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { TodayOrdersStore } from "../orders/today";
import { showOrders } from "./orders";
import { startPrintJobs } from "./print-jobs";

test("once there is paper again, nothing is printed for an order that was cancelled meanwhile", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const store = await TodayOrdersStore.open({ uid, branch });
  const createdAt = new Date().toISOString();
  store.upsertFromCloudList([
    { id: "stands", createdAt },
    { id: "cancelled", createdAt, status: "cancelled" },
  ]);
  showOrders(store);
  startPrintJobs(branch);
  const printed: string[] = [];
  const fail = (jobId: string, orderId?: string) =>
    ticketTroubles.emit({
      jobId,
      order: "1",
      ...(orderId && { orderId }),
      sentence: "Out of paper.",
      printAgain: async () => void printed.push(jobId),
    });
  fail("first", "stands");
  fail("second", "cancelled");
  fail("taken back");
  const again = () => document.querySelector<HTMLButtonElement>(".warning-banner-action");
  await expect.poll(again).not.toBeNull();
  again()!.click();
  expect(printed).toEqual(["first", "taken back"]);

  const ofAnotherTill = { jobId: "of another till", printAgain: async () => {} };
  ticketTroubles.emit({ ...ofAnotherTill, order: "2", sentence: "Still waiting." });
  await expect.element(page.getByText("Order #2: Still waiting.")).toBeVisible();
  expect(JSON.stringify(localStorage), "by the next start it may be out").not.toContain("Still waiting.");
});
