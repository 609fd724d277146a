import { isRecord, recordOf, textOf } from "../../../../base/text";

/** When a restaurant is open on a day, as its view has it: "11:00" */
export interface DayHours {
  closed: boolean;
  start: string;
  end: string;
}

const DAYS = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

/** From Sunday on. Views keep their hours in one of two ways; a day without any takes the view's own. */
export function readHours(view: unknown): DayHours[] {
  const stored = recordOf(view);
  const online = recordOf(stored.onlineOrder);
  const week = isRecord(online.weeklySchedule)
    ? online.weeklySchedule
    : recordOf(stored.onlineOrderWeeklySchedule);
  const start = textOf(online.start) || textOf(stored.onlineOrderStart);
  const end = textOf(online.end) || textOf(stored.onlineOrderEnd);
  return DAYS.map((name) => {
    const day = recordOf(week[name]);
    return {
      closed: day.closed === true || day.enabled === false,
      start: textOf(day.start) || start,
      end: textOf(day.end) || end,
    };
  });
}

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
export function workingDay(hours: readonly DayHours[], now: number): WorkingDay {
  const date = new Date(now);
  const weekday = date.getDay();
  const { closed, start, end } = hours[weekday]!;
  const opens = readMinutes(start) ?? 10 * 60;
  const closes = readMinutes(end) ?? 22 * 60;
  // past midnight
  const total = Math.max(1, closes - opens + (closes > opens ? 0 : 24 * 60));
  const since = date.getHours() * 60 + date.getMinutes() - opens;
  const elapsed = closed ? total : Math.min(total, Math.max(0, since));
  const isUsual = start === "" || end === "";
  return { weekday, closed, opens, closes, total, elapsed, part: elapsed / total, isUsual };
}

function readMinutes(text: string): number | undefined {
  const [, hours, minutes] = /^(\d{1,2}):(\d\d)$/.exec(text) ?? [];
  if (hours === undefined || Number(hours) > 24 || Number(minutes) > 59) return undefined;
  return Number(hours) * 60 + Number(minutes);
}
