import { endOfDay, startOfDay } from "../../../base/time";

/** Days that somebody has picked, each by any moment of it. One day alone has no `to`. */
export interface Days {
  from: number;
  to?: number;
}

/** The first and the last moment that the board shows. */
export function windowOf(days: Days | undefined, now: number): { start: number; end: number } {
  const from = days?.from ?? now;
  return { start: startOfDay(from), end: endOfDay(days?.to ?? from) };
}

/** "Today", "Yesterday", "Jan 5, 2026" or "Jan 5, 2026 → Today" */
export function daysText(days: Days | undefined, now: number): string {
  if (!days) return "Today";
  const { from, to } = days;
  return (to === undefined ? [from] : [from, to]).map((day) => dayText(day, now)).join(" → ");
}

function dayText(day: number, now: number): string {
  const start = startOfDay(day);
  if (start === startOfDay(now)) return "Today";
  if (start === startOfDay(startOfDay(now) - 1)) return "Yesterday";
  return new Date(day).toLocaleDateString("en-US", { year: "numeric", month: "short", day: "numeric" });
}
