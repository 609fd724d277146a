/*
 * Runs the stock marks in a browser against a signed-in test branch, with the device's store and
 * the cloud both taking part. The first test puts a mark straight into the store and moves a fake
 * clock past its end. The second marks dishes while the connection is closed, then lets the
 * waiting edits meet a newer mark in the cloud.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { HOUR, MINUTE } from "../../base/time";
import { askBranchSettings, entries, saveBranchSettings } from "../cloud/branch-settings";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { followStock, isOutOfStock, saveStock } from "./out-of-stock";

let own: SignedInForTest;
let branch = "";
beforeAll(async () => {
  own = await signInForTest();
  branch = own.branch;
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: branch });
});
/**
 * Title and id are the same text here, so a mark is found by either.
 */
const isOut = (title: string) => isOutOfStock({ kind: "item", id: title, title, prep: "" });

test("a till that has slept through the end of a mark sells the dish a minute after it wakes", () => {
  vi.useFakeTimers();
  const soup = { active: true, untilMs: Date.now() + HOUR };
  // Must be stored before followStock, which reads this copy as it starts.
  localStorage[`ps:oos:all:v1:${branch}`] = JSON.stringify({ outOfStockByItem: { soup } });
  const end = followStock(branch);
  expect(isOut("Soup")).toBe(true);
  // no timer has gone on meanwhile
  vi.setSystemTime(Date.now() + 2 * HOUR);
  // The mark had an hour to go, but take waits at most MINUTE, so its timer fires now and reads
  // the marks against the moved clock.
  vi.advanceTimersByTime(MINUTE);
  expect(isOut("Soup")).toBe(false);
  end();
  vi.useRealTimers();
});

test("what was marked in an outage holds here at once, and undoes no newer mark of another till later", async () => {
  await own.setFaults({ connection: "closed" });
  const mark = (label: string) => saveStock([{ kind: "item", id: label, label, duration: "lifetime" }]);
  expect(await Promise.all([mark("Tea"), mark("Cake")])).toEqual(["later", "later"]);
  expect([isOut("Tea"), isOut("Cake")]).toEqual([true, true]);
  await own.setFaults({});
  const newer = { label: "Tea", active: true, duration: "1h", untilMs: Date.now() + HOUR };
  await saveBranchSettings(branch, { outOfStockByItem: entries({ tea: newer }) });
  // Sends the waiting edits: Tea is refused over the newer mark, Cake goes through.
  dispatchEvent(new Event("online"));
  await expect.element(page.getByText("Tea stays out of stock")).toBeVisible();
  const inCloud = () => askBranchSettings(branch).then(({ outOfStockByItem }) => outOfStockByItem);
  await expect.poll(inCloud).toMatchObject({ tea: { duration: "1h" }, cake: { duration: "lifetime" } });
});
