export const SECOND = 1_000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export const twoDigits = (value: number) => String(value).padStart(2, "0");

/** The local calendar day as YYYYMMDD: the business day. */
export function dayKey(time: number | Date): string {
  const date = new Date(time);
  return `${date.getFullYear()}${twoDigits(date.getMonth() + 1)}${twoDigits(date.getDate())}`;
}

/** The same for addresses and date fields: "2026-01-18" */
export function dateText(time: number | Date): string {
  return dayKey(time).replace(/(\d{4})(..)(..)/, "$1-$2-$3");
}

export function startOfDay(time: number | Date): number {
  return new Date(time).setHours(0, 0, 0, 0);
}

/** Where the clock is set back at midnight, the last hour comes twice. */
export function endOfDay(time: number | Date): number {
  return new Date(time).setHours(24, 0, 0, 0) - 1;
}

/**
 * Whether a pause until that time is still on. One that would last longer than any pause was begun before the clock
 * was set back, and is over.
 */
export function isPausing(until: number, now: number, longestPause: number): boolean {
  return until > now && until <= now + longestPause;
}

/**
 * Milliseconds since the epoch from whatever a document, a message or a stored record holds: a number, a
 * Date, a cloud timestamp (or what JSON leaves of one, in either spelling) or a date text. Nothing when it names no time.
 */
export function readTime(value: unknown): number | undefined {
  if (value instanceof Date) return validTime(value.getTime());
  if (typeof value === "number") return value > 0 ? validTime(value) : undefined;
  if (typeof value === "string") return timeOfText(value.trim());
  if (typeof value !== "object" || value === null) return undefined;
  if ("toMillis" in value && typeof value.toMillis === "function") return readTime(value.toMillis());
  const stored = value as { [field: string]: unknown };
  const { seconds = stored._seconds, nanoseconds = stored._nanoseconds } = stored;
  if (typeof seconds !== "number") return undefined;
  return validTime(seconds * SECOND + Math.floor((typeof nanoseconds === "number" ? nanoseconds : 0) / 1e6));
}

/** A later time makes no date: one order that names it would end the drawing of all. */
const LATEST = 8.64e15;

function validTime(time: number): number | undefined {
  return Math.abs(time) <= LATEST ? time : undefined;
}

/** Older records hold seconds or milliseconds as text. */
function timeOfText(text: string): number | undefined {
  if (/^\d{10,13}$/.test(text)) return Number(text) * (text.length === 10 ? SECOND : 1);
  return text === "" ? undefined : validTime(Date.parse(text));
}
