import { minutesOf, WEEK_DAYS, type WeeklySchedule } from "../../../../services/channels/rules/opening-hours";

export interface WorkingDay {
  weekday: number;
  closed: boolean;
  /** Minutes after midnight. */
  opens: number;
  closes: number;
  total: number;
  elapsed: number;
  /** From 0 to 1. */
  part: number;
  /** Nobody has set the hours. */
  isUsual: boolean;
}

/** How much of the day's work is over. A closed day has all of its fixed costs. */
export function workingDay(hours: WeeklySchedule, now: number): WorkingDay {
  const date = new Date(now);
  const weekday = date.getDay();
  const { closed, start, end } = hours[WEEK_DAYS[weekday]!];
  const opens = minutesOf(start) ?? 10 * 60;
  const closes = minutesOf(end) ?? 22 * 60;
  // past midnight
  const total = Math.max(1, closes - opens + (closes > opens ? 0 : 24 * 60));
  const since = date.getHours() * 60 + date.getMinutes() - opens;
  const elapsed = closed ? total : Math.min(total, Math.max(0, since));
  const isUsual = start === "" || end === "";
  return { weekday, closed, opens, closes, total, elapsed, part: elapsed / total, isUsual };
}
