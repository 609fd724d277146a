/*
 * Checks day lengths across clock changes and the limit on readable times.
 */
import { afterEach, expect, test, vi } from "vitest";
import { endOfDay, HOUR, readTime, startOfDay } from "./time";

afterEach(() => vi.unstubAllEnvs());

test.each([
  ["Africa/Cairo", "2026-10-29", 25],
  ["America/Santiago", "2026-09-06", 23],
  ["America/New_York", "2026-11-01", 25],
])("in %s no hour of %s is left out", (zone, day, hours) => {
  vi.stubEnv("TZ", zone);
  const noon = new Date(`${day}T12:00`);
  // `endOfDay` is the day's last millisecond, so adding 1 reaches the next midnight and gives
  // whole hours.
  expect((endOfDay(noon) + 1 - startOfDay(noon)) / HOUR).toBe(hours);
});

test("a time that no calendar has is none", () => {
  expect([1e20, { seconds: 1e15 }, Number.NaN].map(readTime)).toEqual([undefined, undefined, undefined]);
});
