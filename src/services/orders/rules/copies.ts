import { isRecord } from "../../../base/text";
import { readTime } from "../../../base/time";

/** A document as the device stores it: plain values, moments in milliseconds, nothing that is absent. */
export function plainCopy<Doc>(value: Doc): Doc {
  return plain(value) as Doc;
}

function plain(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(plain);
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Date || "toMillis" in value) return readTime(value);
  const copy: Record<string, unknown> = {};
  for (const [name, field] of Object.entries(value)) {
    if (field !== undefined) copy[name] = plain(field);
  }
  return copy;
}

/** Whether two such copies say the same, whatever the order of their fields. */
export function haveSameContent(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((value, index) => haveSameContent(value, other[index]));
  }
  if (!isRecord(one) || !isRecord(other)) return false;
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => name in other && haveSameContent(one[name], other[name]))
  );
}
