/*
 * Checks which settings make the board use the ledger's rows, by writing them to the browser's own
 * localStorage and asking read-mode. Before each test the store is emptied and given branch "Main"
 * and device "DEV-1", which the lists are matched against.
 */
import { beforeEach, expect, test } from "vitest";
import { chooseOrderSource, getEventStoreReadMode, shouldUseEventStoreRows } from "./read-mode";

const set = (settings: Record<string, string>) => {
  for (const [name, value] of Object.entries(settings))
    localStorage.setItem(`ps:v2:eventStore${name}`, value);
};

beforeEach(() => {
  localStorage.clear();
  Object.assign(localStorage, { restaurantUid: "owner", restaurantBranch: "Main", deviceId: "DEV-1" });
});

// Words are compared without regard to case or outer spaces. "legacy" is no known mode and so
// counts as "canary", and " , ;" parses to an empty list, which holds for everybody.
test.each<[Record<string, string>, boolean]>([
  [{}, true],
  [{ ReadMode: " SHADOW " }, false],
  [{ ReadMode: "legacy" }, true],
  [{ ReadMode: "all", ReadKillBranches: "north; MAIN" }, false],
  [{ CanaryDevices: "dev-2\ndev-3" }, false],
  [{ CanaryDevices: "dev-2,Dev-1", CanaryBranches: " , ;" }, true],
  [{ ReadMode: "all", CanaryBranches: "north" }, true],
])("%j", (settings, isUsed) => {
  set(settings);
  expect(shouldUseEventStoreRows()).toBe(isUsed);
});

test("the switch leaves other branches as they are", () => {
  set({ ReadKillBranches: "NORTH" });
  chooseOrderSource("OLD");
  expect([shouldUseEventStoreRows(), localStorage["ps:v2:eventStoreReadKillBranches"]]).toEqual([
    false,
    "north,main",
  ]);
  // Going back removes "main" alone from the stored "north,main", so the other branch stays
  // switched off.
  chooseOrderSource("NEW");
  expect([shouldUseEventStoreRows(), getEventStoreReadMode()]).toEqual([true, "canary"]);
  expect(localStorage["ps:v2:eventStoreReadKillBranches"]).toBe("north");
});
