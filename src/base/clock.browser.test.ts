/*
 * Checks that a late storage event does not undo the handling of a clock that was set back
 * meanwhile.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { currentTime, noteClockSlowBy } from "./clock";
import { DAY } from "./time";

test("a window that was frozen while its fast clock was put right takes no orders into an earlier day", () => {
  vi.useFakeTimers({ toFake: ["Date", "performance"] });
  onTestFinished(() => {
    vi.useRealTimers();
    noteClockSlowBy(0);
  });
  noteClockSlowBy(-3 * DAY);
  const before = currentTime();
  vi.setSystemTime(Date.now() - 3 * DAY);
  // another window had found the same before
  localStorage.setItem("clockSlowBy", String(200 - 3 * DAY));
  // The stored value differs by 200 ms, less than the 30 seconds that count as news, so the jump
  // is still taken out.
  dispatchEvent(new StorageEvent("storage", { key: "clockSlowBy", storageArea: localStorage }));
  expect(currentTime()).toBe(before);
});
