/*
 * Checks how minutes from now or a raw moment become a choice on the five-minute grid, how stored
 * ready times are read, and when cooking starts. Each case passes its own moment, so the machine's
 * clock plays no part.
 */
import { afterEach, expect, test, vi } from "vitest";
import { startOfCooking } from "./order-row";
import { choiceIn, choiceOf, chosenTime, clockText, readReadyTime, readyTimeText } from "./ready-time";

afterEach(() => vi.unstubAllEnvs());

const at = (text: string) => new Date(text).getTime();

// 14:07 plus 20 minutes is 14:27, nearer to 14:25; 14:28 is nearer to 14:30.
test.each([
  ["rounded down", "2026-12-18T14:07", 20, "2026-12-18 14:25"],
  ["rounded up", "2026-12-18T14:08", 20, "2026-12-18 14:30"],
  ["for a breakfast", "2026-12-18T07:30", 30, "2026-12-18 08:00"],
  ["late in the evening", "2026-12-18T22:30", 45, "2026-12-18 23:15"],
  ["in the next year", "2026-12-31T21:58", 240, "2027-01-01 02:00"],
])("a time from now on: %s", (_, now, minutes, expected) => {
  expect(readyTimeText(chosenTime(choiceIn(minutes, at(now)))!)).toBe(expected);
});

test("a time that the choices do not have becomes the nearest one, also across midnight", () => {
  expect(chosenTime(choiceOf(at("2026-12-31T23:58")))).toBe(at("2027-01-01T00:00"));
  expect(clockText(at("2026-12-31T14:30"))).toBe("2 PM:30");
  expect(chosenTime({ day: 0, hour: 10 })).toBeUndefined();
});

// 05:40Z is 1:40 in summer time, and 45 minutes later it is 1:25 in winter time. Hour and minute
// alone would give the earlier 1:25, so the kept moment must win.
test("in the hour that comes twice when summer time ends, a guest is told the right one", () => {
  vi.stubEnv("TZ", "America/New_York");
  expect(chosenTime(choiceIn(45, at("2026-11-01T05:40Z")))).toBe(at("2026-11-01T06:25Z"));
});

test.each([1_766_400_000, "1766400000", 1_766_400_000_000, "1766400000000", { seconds: 1_766_400_000 }])(
  "the ready time %j is the same moment",
  (stored) => expect(readReadyTime(stored)).toBe(1_766_400_000_000),
);

// Without a lead 30 minutes count, and a huge one is cut to a day.
test("an order for later is cooked so long before it is fetched as it takes", () => {
  const scheduledFor = new Date(2026, 0, 18, 18).getTime();
  const leads = [{ kitchenLeadTimeMin: 45 }, {}, { kitchenLeadTimeMin: 1e6 }];
  const starts = leads.map((order) => startOfCooking({ scheduledFor, ...order }));
  expect(starts).toEqual(["2026-01-18T17:15", "2026-01-18T17:30", "2026-01-17T18:00"].map(at));
});
