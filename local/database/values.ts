import { isRecord } from "../../src/base/text";
import { DatabaseRefusal } from "./refusal";
import { DocumentReference, type Fields, GeoPoint, Timestamp, type Value } from "./types";

/** Stands for the document's own path where a field is named. */
export const NAME = "__name__";

/** "meta.source" leads to ["meta", "source"]. A name with other signs than letters and digits has backticks. */
export function fieldNames(path: string): string[] {
  const names = path.match(/`(?:\\.|[^`\\])*`|[^.]+/g) ?? [];
  return names.map((name) => (name.startsWith("`") ? name.slice(1, -1).replace(/\\(.)/g, "$1") : name));
}

/** Tells a record from the other kinds of values that are objects. */
export function isFields(value: unknown): value is Fields {
  return isRecord(value) && !SPECIAL.some((kind) => value instanceof kind);
}

const SPECIAL = [Timestamp, Uint8Array, DocumentReference, GeoPoint];

/**
 * Such names belong to the cloud. A record that takes "__proto__" for one of its own also seems to have fields that are
 * not stored, and the access rules would go by them.
 */
export function checkField(name: string): void {
  if (!name.startsWith("__") || !/^__.*__$/s.test(name)) return;
  throw new DatabaseRefusal("INVALID_ARGUMENT", `Field name "${name}" is reserved.`);
}

export function fieldAt(fields: Fields, names: string[]): Value | undefined {
  let value: Value | undefined = fields;
  for (const name of names) {
    if (!isFields(value) || !Object.hasOwn(value, name)) return undefined;
    value = value[name];
  }
  return value;
}

/** A copy of a record, to be changed field by field. The record itself stays as it is. */
interface EditedCopy {
  fields: Fields;
  /** Without a value the field goes. */
  set(names: string[], value: Value | undefined): void;
}

/** Each record on the way to a field is copied once, however many fields change. */
export function editCopy(original: Fields): EditedCopy {
  const copies = new Set<Fields>();
  const copyOf = (record: Fields) => {
    const copy = copies.has(record) ? record : { ...record };
    copies.add(copy);
    return copy;
  };
  const change = (copy: Fields, [name = "", ...deeper]: string[], value: Value | undefined) => {
    if (deeper.length > 0) {
      const inner = Object.hasOwn(copy, name) ? copy[name] : undefined;
      if (value === undefined && !isFields(inner)) return;
      const innerCopy = copyOf(isFields(inner) ? inner : {});
      copy[name] = innerCopy;
      change(innerCopy, deeper, value);
    } else if (value === undefined) delete copy[name];
    else copy[name] = value;
  };
  const fields = copyOf(original);
  const set: EditedCopy["set"] = (names, value) => {
    names.forEach(checkField);
    change(fields, names, value);
  };
  return { fields, set };
}

/** Values of different kinds are ordered by their kind. */
export function kindOf(value: Value): number {
  if (value === null) return 1;
  if (typeof value === "boolean") return 2;
  if (typeof value === "number") return Number.isNaN(value) ? 3 : 4;
  if (value instanceof Timestamp) return 5;
  if (typeof value === "string") return 6;
  if (value instanceof Uint8Array) return 7;
  if (value instanceof DocumentReference) return 8;
  if (value instanceof GeoPoint) return 9;
  return Array.isArray(value) ? 10 : 11;
}

export function compareValues(one: Value, other: Value): number {
  const kind = kindOf(one);
  if (kind !== kindOf(other)) return kind - kindOf(other);
  if (typeof one === "number" || typeof one === "boolean") return compareNumbers(+one, +(other as number));
  if (typeof one === "string") return compareTexts(one, other as string);
  if (one instanceof Timestamp) return compareTimes(one, other as Timestamp);
  if (one instanceof Uint8Array) return Buffer.compare(one, other as Uint8Array);
  if (one instanceof DocumentReference) return comparePaths(one.path, (other as DocumentReference).path);
  if (one instanceof GeoPoint) {
    const { latitude, longitude } = other as GeoPoint;
    return compareNumbers(one.latitude, latitude) || compareNumbers(one.longitude, longitude);
  }
  if (Array.isArray(one)) return compareLists(one, other as Value[]);
  return one === null ? 0 : compareLists(listOf(one as Fields), listOf(other as Fields));
}

/** The same text for equal values and for no others, so that one can be found among thousands. */
export function keyOf(value: Value): string {
  if (Array.isArray(value)) return `[${value.map(keyOf)}]`;
  if (isFields(value)) {
    const names = Object.keys(value).sort();
    return `{${names.map((name) => JSON.stringify(name) + keyOf(value[name]!))}}`;
  }
  const plain = value instanceof Uint8Array ? Buffer.from(value).toString("base64") : value;
  // JSON has no infinite numbers
  return kindOf(value) + (typeof plain === "number" ? String(plain) : JSON.stringify(plain));
}

/** By code point, as keys are ordered on disk; JavaScript's own order differs beyond the first 65,536 signs. */
function compareTexts(one: string, other: string): number {
  const length = Math.min(one.length, other.length);
  for (let at = 0; at < length; at++) {
    const difference = codeOrder(one.charCodeAt(at)) - codeOrder(other.charCodeAt(at));
    if (difference !== 0) return difference;
  }
  return one.length - other.length;
}

export function comparePaths(one: string, other: string): number {
  return compareLists(one.split("/"), other.split("/"));
}

export function compareTimes(one: Timestamp, other: Timestamp): number {
  return one.seconds - other.seconds || one.nanos - other.nanos;
}

function codeOrder(code: number): number {
  if (code < 0xd800) return code;
  return code < 0xe000 ? code + 0x2000 : code - 0x800;
}

function compareNumbers(one: number, other: number): number {
  return one < other ? -1 : one > other ? 1 : 0;
}

function compareLists(one: Value[], other: Value[]): number {
  const length = Math.min(one.length, other.length);
  for (let at = 0; at < length; at++) {
    const difference = compareValues(one[at]!, other[at]!);
    if (difference !== 0) return difference;
  }
  return one.length - other.length;
}

/** A record as the list of its names and values, in the order of the names. */
function listOf(fields: Fields): Value[] {
  return Object.keys(fields)
    .sort(compareTexts)
    .flatMap((name) => [name, fields[name]!]);
}
