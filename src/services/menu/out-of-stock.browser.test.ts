import { expect, test, vi } from "vitest";
import { HOUR, MINUTE } from "../../base/time";
import { followStock, isOutOfStock } from "./out-of-stock";

vi.mock(import("../cloud/branch-settings"), async (load) => ({
  ...(await load()),
  followBranchSettings: () => () => {},
}));

test("a till that has slept through the end of a mark sells the dish a minute after it wakes", () => {
  vi.useFakeTimers();
  const soup = { active: true, untilMs: Date.now() + HOUR };
  localStorage["ps:oos:all:v1:MAIN"] = JSON.stringify({ outOfStockByItem: { soup } });
  const end = followStock("MAIN");
  const isOut = () => isOutOfStock({ kind: "item", id: "soup", title: "Soup", prep: "" });
  expect(isOut()).toBe(true);
  // no timer has gone on meanwhile
  vi.setSystemTime(Date.now() + 2 * HOUR);
  vi.advanceTimersByTime(MINUTE);
  expect(isOut()).toBe(false);
  end();
  vi.useRealTimers();
});
