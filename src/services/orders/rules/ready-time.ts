import { MINUTE, readTime, SECOND, startOfDay, twoDigits } from "../../../base/time";

/** When a guest fetches an order, and how long before the kitchen sees it. */

/** Also in seconds, and as digits, as other programs of the restaurant note it. */
export function readReadyTime(value: unknown): number | undefined {
  const digits = typeof value === "string" ? /^\s*(\d{10,13})\s*$/.exec(value)?.[1] : undefined;
  if (digits !== undefined) return Number(digits) * (digits.length === 10 ? SECOND : 1);
  const time = readTime(value);
  return typeof value === "number" && time !== undefined && time < 1e12 ? time * SECOND : time;
}

export const DEFAULT_LEAD_MINUTES = 20;

/** Minutes that can be chosen; hours are said as such. */
export const LEAD_CHOICES = [20, 30, 45, 60, 90, 120];
export const QUICK_CHOICES = [20, 30, 45, 60, 90, 120, 180, 240, 300, 360, 420, 480, 540, 600];

/** "45 min", "1.5 hour" */
export function durationText(minutes: number): string {
  return minutes < 60 ? `${minutes} min` : `${Number((minutes / 60).toFixed(1))} hour`;
}

/** Those that can be tapped: 10 AM until 10 PM. */
export const HOURS = Array.from({ length: 13 }, (_, index) => 10 + index);
export const MINUTES = Array.from({ length: 12 }, (_, index) => index * 5);

/** What somebody has chosen so far. */
export interface ReadyChoice {
  /** The beginning of the day. */
  day?: number | undefined;
  hour?: number | undefined;
  minute?: number | undefined;
  /** The moment itself, unless somebody has tapped it piece by piece: when summer time ends, an hour comes twice. */
  time?: number | undefined;
}

export function chosenTime({ day, hour, minute, time }: ReadyChoice): number | undefined {
  if (time !== undefined) return time;
  if (day === undefined || hour === undefined || minute === undefined) return undefined;
  return new Date(day).setHours(hour, minute);
}

/** The choice nearest to a time. */
export function choiceOf(time: number): ReadyChoice {
  const date = new Date(Math.round(time / (5 * MINUTE)) * 5 * MINUTE);
  return { day: startOfDay(date), hour: date.getHours(), minute: date.getMinutes(), time: date.getTime() };
}

/** "In 45 minutes", at any hour: a guest is told just that, also before the hours that can be tapped and after them. */
export function choiceIn(minutes: number, now: number): ReadyChoice {
  return choiceOf(now + minutes * MINUTE);
}

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];
export const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];

/** "2 PM" */
export function hourText(hour: number): string {
  return `${hour % 12 || 12} ${hour < 12 ? "AM" : "PM"}`;
}

/** "Dec 19" */
export function dayText(time: number): string {
  const date = new Date(time);
  return `${MONTHS[date.getMonth()]} ${date.getDate()}`;
}

/** "2 PM:30" */
export function clockText(time: number): string {
  const date = new Date(time);
  return `${hourText(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "2026-12-22 17:30" */
export function readyTimeText(time: number): string {
  const date = new Date(time);
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join("-");
  return `${day} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}
