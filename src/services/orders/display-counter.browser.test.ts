/*
 * Checks that windows of one device, with its `localStorage` as their common memory, neither
 * repeat nor leave out a number. A claim settles which number is free, and taking it stores the
 * counter; a second later a timer puts right a lower value stored over it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SECOND } from "../../base/time";
import {
  claimDisplayNumber,
  claimEarly,
  takeLocalDisplayNumber,
  updateLocalDisplayCounterFromCloud,
} from "./display-counter";

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
});
afterEach(() => void vi.useRealTimers());

test("orders taken in the same moment in two windows get a number each, and none is left out", async () => {
  const now = Date.now();
  // neither window has stored its number yet when the other asks
  const claims = await Promise.all([claimDisplayNumber(), claimDisplayNumber()]);
  expect(claims.map((claimed) => takeLocalDisplayNumber(now, claimed))).toEqual(["1", "2"]);
  const [[key, first]] = Object.entries(localStorage) as [[string, string]];
  expect(takeLocalDisplayNumber(now, await claimDisplayNumber())).toBe("3");
  // by a window that had not heard of the later ones
  localStorage.setItem(key, first.replace(/"counter":\d+/, '"counter":1'));
  // The late checks of 1, 2 and 3 run in turn and raise the stored 1 to 2 and then 3.
  vi.advanceTimersByTime(SECOND);
  expect(takeLocalDisplayNumber(now)).toBe("4");
});

test("a finger that takes no order after all leaves no number out, and one that rests takes none that was given", async () => {
  const now = Date.now();
  takeLocalDisplayNumber(now, 40);
  claimEarly();
  claimEarly();
  expect(takeLocalDisplayNumber(now, await claimDisplayNumber())).toBe("41");
  claimEarly();
  // by another window, which has heard of more orders
  takeLocalDisplayNumber(now, 43);
  // The early claim had 42. With 43 given the next is 44, so 42 is dropped and claimed anew.
  expect(await claimDisplayNumber()).toBe(44);
});

test("the last order before midnight does not begin the new day's numbers again", () => {
  const [evening, morning] = [new Date(2026, 0, 18, 23, 59, 59), new Date(2026, 0, 19)].map(Number);
  expect(takeLocalDisplayNumber(evening, 57)).toBe("57");
  expect(takeLocalDisplayNumber(morning)).toBe("1");
  // The evening's check runs now. It finds another day's counter, reads that as 0 and leaves it
  // alone.
  vi.advanceTimersByTime(SECOND);
  expect(takeLocalDisplayNumber(morning)).toBe("2");
});

test("past 99 a till calls out no number of the online guests, who have theirs from 100 on", () => {
  const now = Date.now();
  expect([99, 100].map((claimed) => takeLocalDisplayNumber(now, claimed))).toEqual(["99", "A1"]);
  // as another window has sent it, or a till that still calls it 105
  for (const displayNumber of ["A4", "105"])
    updateLocalDisplayCounterFromCloud([{ id: "loc_1", displayNumber, createdAtClient: now }], now);
  // A1 is 100, so A4 is 103. The till's 105 is higher, and 106 is called A7.
  expect(takeLocalDisplayNumber(now)).toBe("A7");
});
