import { firstText, wordOf } from "../../../../base/text";
import { dateText, MINUTE, readTime, SECOND } from "../../../../base/time";

/** What a kiosk writes down about its card reader: one record an event. */
export interface LogRecord {
  id: string;
  fields: Readonly<Record<string, unknown>>;
}

/** A figure that is missing counts as none. */
export function numberIn({ fields }: LogRecord, field: string): number {
  const value = fields[field];
  return typeof value === "number" && Number.isFinite(value) ? value : 0;
}

/** By the kiosk's clock. */
export const timeOf = (record: LogRecord): number => numberIn(record, "at");

export const eventOf = ({ fields }: LogRecord): string => wordOf(fields.event);

/** What went wrong, in the words of the kiosk or of its reader. */
export function errorIn({ fields }: LogRecord): string {
  return firstText(fields.error, fields.bridgeError, fields.nativeError, fields.message);
}

/** "2026-03-05 07:04:09" */
export function logTime(value: unknown): string {
  const time = readTime(value);
  if (!time || Number.isNaN(new Date(time).getTime())) return "—";
  return `${dateText(time)} ${new Date(time).toTimeString().slice(0, 8)}`;
}

/** "850ms", "12.3s", "12m 34s" */
export function durationText(ms: number): string {
  if (!Number.isFinite(ms) || ms <= 0) return "—";
  if (ms < SECOND) return `${Math.round(ms)}ms`;
  if (ms < MINUTE) return `${(ms / SECOND).toFixed(1)}s`;
  return `${Math.floor(ms / MINUTE)}m ${Math.floor((ms % MINUTE) / SECOND)}s`;
}
