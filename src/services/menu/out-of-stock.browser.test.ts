import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { HOUR, MINUTE } from "../../base/time";
import { askBranchSettings, entries, saveBranchSettings } from "../cloud/branch-settings";
import { signInForTest } from "../cloud/test-cloud";
import { followStock, isOutOfStock, saveStock } from "./out-of-stock";

const line = vi.hoisted(() => ({ isCut: false }));
vi.mock(import("../platform/online"), async (load) => ({ ...(await load()), isOnline: () => !line.isCut }));
vi.mock(import("../cloud/branch-settings"), async (load) => ({
  ...(await load()),
  followBranchSettings: () => () => {},
}));

let branch = "";
beforeAll(async () => {
  const restaurant = await signInForTest();
  branch = restaurant.branch;
  Object.assign(localStorage, { restaurantUid: restaurant.uid, restaurantBranch: branch });
});
const isOut = (title: string) => isOutOfStock({ kind: "item", id: title, title, prep: "" });

test("a till that has slept through the end of a mark sells the dish a minute after it wakes", () => {
  vi.useFakeTimers();
  const soup = { active: true, untilMs: Date.now() + HOUR };
  localStorage[`ps:oos:all:v1:${branch}`] = JSON.stringify({ outOfStockByItem: { soup } });
  const end = followStock(branch);
  expect(isOut("Soup")).toBe(true);
  // no timer has gone on meanwhile
  vi.setSystemTime(Date.now() + 2 * HOUR);
  vi.advanceTimersByTime(MINUTE);
  expect(isOut("Soup")).toBe(false);
  end();
  vi.useRealTimers();
});

test("what was marked in an outage holds here at once, and undoes no newer mark of another till later", async () => {
  line.isCut = true;
  const mark = (label: string) => saveStock([{ kind: "item", id: label, label, duration: "lifetime" }]);
  expect(await Promise.all([mark("Tea"), mark("Cake")])).toEqual(["later", "later"]);
  expect([isOut("Tea"), isOut("Cake")]).toEqual([true, true]);
  const newer = { label: "Tea", active: true, duration: "1h", untilMs: Date.now() + HOUR };
  await saveBranchSettings(branch, { outOfStockByItem: entries({ tea: newer }) });
  line.isCut = false;
  dispatchEvent(new Event("online"));
  await expect.element(page.getByText("Tea stays out of stock")).toBeVisible();
  const inCloud = () => askBranchSettings(branch).then(({ outOfStockByItem }) => outOfStockByItem);
  await expect.poll(inCloud).toMatchObject({ tea: { duration: "1h" }, cake: { duration: "lifetime" } });
});
