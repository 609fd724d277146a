import { recordOf } from "../../../base/text";

/**
 * How operations are read. They come from other devices and older versions, so a value of another form is read
 * by one fixed rule everywhere: the same operation must make the same order on every device.
 */

export function toText(value: unknown): string {
  return String(value || "").trim();
}

/** An empty text, null and false are 0; nothing for what is no number at all. */
export function readAmount(value: unknown): number | undefined {
  if (typeof value === "object" && value !== null) return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

export function toFiniteNumber(value: unknown): number {
  return readAmount(value) ?? 0;
}

/** Whole cents, counts and times: rounded, half up, and never below 0. */
export function wholeAmount(value: unknown): number {
  return Math.max(0, Math.round(toFiniteNumber(value)));
}

/** The records of a list. */
export function readRecords(value: unknown): Record<string, unknown>[] {
  return (Array.isArray(value) ? value : []).map(recordOf);
}
