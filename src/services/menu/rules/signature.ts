import { readTime, SECOND } from "../../../base/time";

/**
 * The cloud delivers the same document again and again, its fields in another order and its times in another
 * shape. Equal content has equal signatures, so that only a real change is stored and announced.
 */

/** Fields that move although nothing has changed for anybody. */
const DEFAULT_SIG_IGNORE_KEYS = new Set([
  "savedAt",
  "updatedAt",
  "updatedAtMs",
  "createdAt",
  "createdAtMs",
  "lastSyncAt",
  "lastSeenAt",
]);

/** Milliseconds of any form of time that documents and stored records have; 0 when it is none. */
export function toMillis(value: unknown): number {
  const digits = typeof value === "string" ? /^\d{10,13}$/.exec(value.trim())?.[0] : undefined;
  if (digits) return Number(digits) * (digits.length === 10 ? SECOND : 1);
  return readTime(value) ?? 0;
}

export function stableSig(value: unknown): string {
  return `fnv:${fnv1a32(stableStringifyForSig(value))}`;
}

/** Over whole UTF-16 units, not bytes. */
export function fnv1a32(text: string): string {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  }
  return (hash >>> 0).toString(16).padStart(8, "0");
}

export function stableStringifyForSig(value: unknown): string {
  if (value === null) return "null";
  if (value === undefined) return "u:";
  if (typeof value === "string") return `s:${JSON.stringify(value)}`;
  if (typeof value === "number") return `n:${value}`;
  if (typeof value === "boolean") return value ? "b:1" : "b:0";
  if (Array.isArray(value)) return `a:[${value.map(stableStringifyForSig).join()}]`;
  const time = isTime(value) ? toMillis(value) : 0;
  if (time !== 0) return `ts:${time}`;
  const record = value as Record<string, unknown>;
  let fields = "";
  for (const name of Object.keys(record).sort()) {
    if (record[name] === undefined || DEFAULT_SIG_IGNORE_KEYS.has(name)) continue;
    fields += `${fields && ","}${JSON.stringify(name)}:${stableStringifyForSig(record[name])}`;
  }
  return `o:{${fields}}`;
}

export function isTime(value: object): boolean {
  return value instanceof Date || "toMillis" in value || ("seconds" in value && "nanoseconds" in value);
}
