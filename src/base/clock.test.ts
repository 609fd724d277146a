/*
 * Checks the corrected time across jumps of the device's clock, and which errors pass for a wrong
 * time zone. The cases share the clock module's state, so each sets its own correction first.
 */
import { afterEach, expect, test, vi } from "vitest";
import { currentTime, mayHaveWrongZone, noteClockSlowBy } from "./clock";
import { DAY, HOUR, MINUTE } from "./time";

// files that come after this one share its process, and the clock
afterEach(() => {
  vi.useRealTimers();
  // Comes after the return to real timers, because it measures the start of the page anew by the
  // clock then in force.
  noteClockSlowBy(0);
});

test.each([
  { what: "a slow clock is put right", slowBy: DAY, jump: DAY - MINUTE, seen: 0 },
  { what: "a right one is set back", slowBy: 0, jump: -DAY, seen: 0 },
  { what: "a fast one is put right", slowBy: -DAY, jump: -DAY, seen: 0 },
  { what: "the device has slept", slowBy: 0, jump: 8 * HOUR, seen: 8 * HOUR },
  { what: "it has slept, and its clock is slow", slowBy: DAY, jump: 8 * HOUR, seen: 8 * HOUR },
])("$what", ({ slowBy, jump, seen }) => {
  vi.useFakeTimers({ toFake: ["Date", "performance"] });
  noteClockSlowBy(slowBy);
  const before = currentTime();
  vi.setSystemTime(Date.now() + jump);
  expect(currentTime() - before).toBe(seen);
  // the cloud has told its time
  noteClockSlowBy(0);
  expect(currentTime()).toBe(Date.now());
});

// 3.5 hours and 5 minutes are 7 half hours with 5 minutes over, just allowed; 72 minutes leave 12
// over, and a day makes 48 half hours, above the limit of 28.
test.each([
  ["no summer time", HOUR - 2 * MINUTE, true],
  ["a zone with half an hour", -(3.5 * HOUR + 5 * MINUTE), true],
  ["the other side of the world", 14 * HOUR, true],
  ["some minutes", 10 * MINUTE, false],
  ["a part of an hour", HOUR + 12 * MINUTE, false],
  ["another day", DAY, false],
])("a clock that is off by %s may have a wrong zone", (_, slowBy, expected) => {
  noteClockSlowBy(slowBy);
  expect(mayHaveWrongZone()).toBe(expected);
});
