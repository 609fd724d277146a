/*
 * Checks when the store at Uber counts as lacking the current holidays, and which past dates the
 * entered rows may still contain.
 */
import { expect, test } from "vitest";
import { lacksHolidays, listHolidays, readHolidayRows } from "./holidays";

/**
 * Midnight to midnight is how a closed day is stored.
 */
const closed = { open_time_periods: [{ start_time: "00:00", end_time: "00:00" }] };
const newYear = { "2027-01-01": closed };
const sent = { storeId: "pier", holidayHours: newYear };

// After the title come the store, the dates that hold now, the note of what was last sent, and the
// expected answer. A note for another store counts as nothing sent, so "dock" lacks what "pier"
// got.
test.each([
  ["there is no store", "", newYear, undefined, false],
  ["the dates were saved before there was a store", "pier", newYear, undefined, true],
  ["no dates were ever set", "pier", {}, undefined, false],
  ["it has got them", "pier", newYear, sent, false],
  ["the store is another one", "dock", newYear, sent, true],
  ["it refused a further date", "pier", { ...newYear, "2027-07-04": closed }, sent, true],
  ["it refused that the last one was removed", "pier", {}, sent, true],
])("whether Uber lacks the holidays: %s", (_, uberStoreId, dates, uberHolidayHoursLastSent, lacks) => {
  const settings = { uberStoreId, onlineOrderHolidayHours: dates, uberHolidayHoursLastSent };
  expect(lacksHolidays(settings)).toBe(lacks);
});

test("a date that is over is taken only as it was stored: in December somebody enters the old year", () => {
  const today = "2026-12-29";
  const stored = { "2026-01-01": closed };
  const rows = listHolidays({ ...stored, [today]: closed, ...newYear });
  // Only the first row is before `today`, and it passes because it equals its stored entry;
  // `today` itself is not over.
  expect(Object.keys(readHolidayRows(rows, { stored, today }))).toHaveLength(3);
  const slip = "Holiday row 1: this date is over.";
  expect(() => readHolidayRows(rows, { stored: {}, today })).toThrow(slip);
  // Without the tick the rows fall back to 09:00 to 17:00, so the past date no longer matches what
  // was stored.
  const open = rows.map((row) => ({ ...row, closed: false }));
  expect(() => readHolidayRows(open, { stored, today })).toThrow(slip);
});
