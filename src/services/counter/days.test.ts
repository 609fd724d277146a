/*
 * Checks the wait in local time, at its edges: from 4:59:59.500 only 500 ms are left, which the
 * lower limit raises to one second.
 */
import { expect, test } from "vitest";
import { HOUR, SECOND } from "../../base/time";
import { msUntilNextFiveAm } from "./days";

test.each([
  ["in the evening", [23, 0, 0, 0], 6 * HOUR],
  ["at five, which is the next day's", [5, 0, 0, 0], 24 * HOUR],
  ["a moment before five", [4, 59, 59, 500], SECOND],
] as const)("the wait %s", (_, [hour, minute, second, ms], wait) => {
  expect(msUntilNextFiveAm(new Date(2026, 0, 18, hour, minute, second, ms).getTime())).toBe(wait);
});
