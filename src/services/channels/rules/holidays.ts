import { recordOf, textOf } from "../../../base/text";
import { isSame } from "../../menu/rules/same";
import { readClockTime } from "./opening-hours";
import type { HolidayHours } from "./uber/types";

/** Dates on which other hours hold than in the week: one list for online ordering, the kiosks and Uber. */

/** As somebody enters it. A closed day keeps its times for when the tick is taken back. */
export interface Holiday {
  date: string;
  start: string;
  end: string;
  closed: boolean;
}

export const NEW_HOLIDAY: Holiday = { date: "", start: "09:00", end: "17:00", closed: false };

const CLOSED = "00:00";

/** "2028-02-29"; what is no date of the calendar is none. */
function normalizeHolidayDateValue(value: unknown): string {
  const date = textOf(value);
  if (!/^\d{4}-\d\d-\d\d$/.test(date) || Number(date.slice(0, 4)) < 100) return "";
  const time = new Date(`${date}T00:00:00Z`);
  return !Number.isNaN(time.getTime()) && time.toISOString().startsWith(date) ? date : "";
}

/** A date without a period that can be read is closed: nobody should order for a day on which nobody may be there. */
function normalizeUberHolidayHoursPayload(stored: unknown): HolidayHours {
  const dates = Object.entries(recordOf(stored)).flatMap(([key, value]): [string, HolidayHours[string]][] => {
    const date = normalizeHolidayDateValue(key);
    if (date === "") return [];
    const { open_time_periods: periods } = recordOf(value);
    const [first = periodOf(CLOSED, CLOSED)] = (Array.isArray(periods) ? periods : [])
      .map(recordOf)
      .map(({ start_time, end_time }) => periodOf(readClockTime(start_time), readClockTime(end_time)))
      .filter(({ start_time, end_time }) => start_time !== "" && end_time !== "");
    return [[date, { open_time_periods: [first] }]];
  });
  return Object.fromEntries(dates.sort(([one], [other]) => (one < other ? -1 : 1)));
}

const periodOf = (start_time: string, end_time: string) => ({ start_time, end_time });

/** An emptied list counts as one: older ones beside it are not brought back. */
export function readHolidayHours(settings: Record<string, unknown>): HolidayHours {
  const { onlineOrderHolidayHours, kioskHolidayHours, uberHolidayHours } = settings;
  return normalizeUberHolidayHoursPayload(onlineOrderHolidayHours || kioskHolidayHours || uberHolidayHours);
}

/** Whether the store at Uber lacks the dates that hold now. By the last note of what was sent: another store had none of it. */
export function lacksHolidays(settings: Record<string, unknown>): boolean {
  const storeId = textOf(settings.uberStoreId);
  const sent = recordOf(settings.uberHolidayHoursLastSent);
  const there = sent.storeId === storeId ? recordOf(sent.holidayHours) : {};
  return storeId !== "" && !isSame(there, readHolidayHours(settings));
}

export function listHolidays(hours: HolidayHours): Holiday[] {
  return Object.entries(hours).map(([date, { open_time_periods }]) => {
    const { start_time: start, end_time: end } = open_time_periods[0]!;
    return start === CLOSED && end === CLOSED
      ? { ...NEW_HOLIDAY, date, closed: true }
      : { date, start, end, closed: false };
  });
}

/** What has to change in a stored list for it to say what is wanted. A date without hours goes. */
export function changedDates(
  stored: unknown,
  wanted: Partial<HolidayHours>,
): Record<string, HolidayHours[string] | undefined> {
  const before = recordOf(stored);
  const dates = Object.keys({ ...before, ...wanted }).filter((date) => !isSame(before[date], wanted[date]));
  return Object.fromEntries(dates.map((date) => [date, wanted[date]]));
}

/** Fails with what is wrong in which row. A date that is over by `today` is a slip, unless it was `stored` before it was. */
export function readHolidayRows(
  rows: readonly Holiday[],
  { stored, today }: { stored: HolidayHours; today: string },
): HolidayHours {
  const hours: HolidayHours = {};
  for (const [index, row] of rows.entries()) {
    const [start, end] = row.closed ? [CLOSED, CLOSED] : [row.start.trim(), row.end.trim()];
    const date = normalizeHolidayDateValue(row.date);
    if (date === "") {
      if (row.date.trim() === "" && start === "" && end === "") continue;
      throw new Error(`Holiday row ${index + 1}: select a valid date.`);
    }
    const period = periodOf(readClockTime(start), readClockTime(end));
    if (period.start_time === "" || period.end_time === "") {
      throw new Error(`Holiday row ${index + 1}: enter valid start/end times.`);
    }
    if (date in hours) throw new Error(`Duplicate holiday date: ${date}.`);
    hours[date] = { open_time_periods: [period] };
    if (date < today && !isSame(hours[date], stored[date])) {
      throw new Error(`Holiday row ${index + 1}: this date is over.`);
    }
  }
  if (Object.keys(hours).length === 0) throw new Error("Add at least one holiday date.");
  return hours;
}
