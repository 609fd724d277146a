/*
 * Works out whether online orders are taken at a given moment and words the answer. The moment is
 * shifted to the counter's clock, then yesterday and today are each turned into a span of minutes,
 * with a holiday taking the place of the weekly hours. Yesterday is asked first, because its span
 * may reach past midnight.
 */
import { readNumber } from "../../../base/money";
import { DAY, MINUTE, twoDigits } from "../../../base/time";
import { readHolidayHours } from "./holidays";
import { takesOnlineOrders } from "./online-order";
import { minutesOf, offsetIn, readHours, WEEK_DAYS } from "./opening-hours";

/** Whether guests can order online at this moment, in words for them and for the restaurant. */
interface OpenNow {
  isOpen: boolean;
  says: string;
}

const DAY_MINUTES = DAY / MINUTE;

/** By the counter's clock, wherever this is asked. `view` and `settings` are the documents as they are stored. */
export function openNow(
  view: Record<string, unknown>,
  settings: Record<string, unknown>,
  now: number,
): OpenNow {
  if (!takesOnlineOrders(view)) return { isOpen: false, says: "Online ordering is off" };
  // `getTimezoneOffset` counts minutes to the west, hence the minus; this machine's clock serves
  // only when the view holds no offset.
  const offset = readNumber(offsetIn(view, "onlineOrder")) ?? -new Date(now).getTimezoneOffset();
  // Shifted so that the UTC date and weekday read below are those at the counter.
  const here = now + offset * MINUTE;
  const minute = Math.floor((here % DAY) / MINUTE);
  const week = readHours(view, "onlineOrder");
  const holidays = readHolidayHours(settings);

  const dayAt = (time: number) => {
    const date = new Date(time);
    const holiday = holidays[date.toISOString().slice(0, 10)]?.open_time_periods[0];
    const { closed, start, end } = week[WEEK_DAYS[date.getUTCDay()]!];
    const [from, until] = holiday ? [holiday.start_time, holiday.end_time] : [start, end];
    const isClosed = holiday ? from === until : closed;
    // A missing start means midnight, a missing end the midnight after.
    const opens = minutesOf(from) ?? 0;
    const closes = minutesOf(until) ?? DAY_MINUTES;
    return {
      isHoliday: holiday !== undefined,
      isClosed,
      opens,
      // a bar closes after midnight
      closes: closes > opens ? closes : closes + DAY_MINUTES,
    };
  };
  const isOpenAt = (day: ReturnType<typeof dayAt>, at: number) =>
    !day.isClosed && at >= day.opens && at < day.closes;
  const [yesterday, today] = [dayAt(here - DAY), dayAt(here)];
  // Friday from 18:00 to 02:00 spans 1080 to 1560. On Saturday at 01:59 the minute is 119, which
  // counts as 1559 for Friday: still open, even if Saturday is closed.
  if (isOpenAt(yesterday, minute + DAY_MINUTES)) return openUntil(yesterday.closes);
  if (isOpenAt(today, minute)) return openUntil(today.closes);
  if (today.isClosed)
    return { isOpen: false, says: today.isHoliday ? "Closed for a holiday" : "Closed today" };
  // Today has hours but is not open now, so the moment lies either before them or after them.
  const says = minute < today.opens ? `Closed until ${clockText(today.opens)}` : "Closed for today";
  return { isOpen: false, says };
}

function openUntil(minutes: number): OpenNow {
  return { isOpen: true, says: `Open until ${clockText(minutes)}` };
}

/** "9:30 PM" */
function clockText(minutes: number): string {
  // Closing times may exceed a day: 1560 minutes are hour 26, which wraps to 2 AM, and 1440 wraps
  // to 0, shown as 12 AM.
  const hour = Math.floor(minutes / 60) % 24;
  return `${hour % 12 || 12}:${twoDigits(minutes % 60)} ${hour < 12 ? "AM" : "PM"}`;
}
