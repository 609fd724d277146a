import { isRecord } from "../../../base/text";
import { isTime, toMillis } from "./signature";

/** Whether two stored values say the same, whatever form their times have. A field without a value is none. */
export function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (Array.isArray(one) || Array.isArray(other)) {
    if (!Array.isArray(one) || !Array.isArray(other) || one.length !== other.length) return false;
    return one.every((value, index) => isSame(value, other[index]));
  }
  if (!isRecord(one) || !isRecord(other)) return false;
  if (isTime(one) || isTime(other)) return toMillis(one) === toMillis(other);
  for (const name in one) if (!isSame(one[name], other[name])) return false;
  for (const name in other) if (other[name] !== undefined && !(name in one)) return false;
  return true;
}

/**
 * The same as `now`, made of the parts of `before` that have not changed: so a screen draws only the cards that have.
 * Records of a list are found by their ids.
 */
export function keepParts<Value>(before: unknown, now: Value): Value {
  if (isSame(before, now)) return before as Value;
  if (Array.isArray(now) && Array.isArray(before)) {
    const known = new Map(before.map((part, index) => [idOf(part) ?? index, part]));
    return now.map((part, index) => keepParts(known.get(idOf(part) ?? index), part)) as Value;
  }
  if (!isRecord(now) || !isRecord(before) || isTime(now)) return now;
  return Object.fromEntries(
    Object.entries(now).map(([name, part]) => [name, keepParts(before[name], part)]),
  ) as Value;
}

const idOf = (part: unknown) => (isRecord(part) ? part.id : undefined);
