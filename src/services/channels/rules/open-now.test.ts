/*
 * Checks the opening state at fixed moments against a week with a night past midnight, a closed
 * day and two holidays. The times are in UTC and the counter is five hours behind: 16:00Z is 11:00
 * there, the very minute Thursday opens.
 */
import { expect, test } from "vitest";
import { openNow } from "./open-now";

const hours = (start: string, end: string) => ({ enabled: true, closed: false, start, end });
/**
 * The null inside `onlineOrder` lets the offset beside it count. Sunday has no entry and so is
 * open all day, until 12:00 AM.
 */
const view = {
  // five hours behind Greenwich, wherever this runs
  onlineOrderTzOffsetMinutes: -300,
  onlineOrder: {
    enabled: true,
    tzOffsetMinutes: null,
    weeklySchedule: {
      thursday: hours("11:00", "21:00"),
      friday: hours("18:00", "02:00"),
      saturday: { ...hours("11:00", "21:00"), enabled: false, closed: true },
    },
  },
};
const holiday = (start_time: string, end_time: string) => ({ open_time_periods: [{ start_time, end_time }] });
/**
 * Both dates are Thursdays: the first opens an hour before the usual 11:00, the second closes the
 * day by equal times.
 */
const settings = {
  onlineOrderHolidayHours: {
    "2026-12-31": holiday("10:00", "14:00"),
    "2027-01-07": holiday("00:00", "00:00"),
  },
};

// December 24 is a Thursday
test.each([
  ["2026-12-24T15:59Z", false, "Closed until 11:00 AM"],
  ["2026-12-24T16:00Z", true, "Open until 9:00 PM"],
  ["2026-12-25T02:00Z", false, "Closed for today"],
  ["2026-12-26T06:59Z", true, "Open until 2:00 AM"],
  ["2026-12-26T17:00Z", false, "Closed today"],
  ["2026-12-27T17:00Z", true, "Open until 12:00 AM"],
  ["2026-12-31T15:30Z", true, "Open until 2:00 PM"],
  ["2027-01-07T17:00Z", false, "Closed for a holiday"],
])("at %s guests read that it is open: %s, %s", (time, isOpen, says) => {
  expect(openNow(view, settings, Date.parse(time))).toEqual({ isOpen, says });
});
