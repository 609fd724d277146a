/*
 * Turns stored documents and their values into the typed JSON of the wire, and what a client sends
 * back into stored values. Going out, typedValue and typedFields call each other down through
 * lists and records, and documentText keeps the finished text for the next screen. Coming in,
 * readValue and readFields do the reverse, and throw a DatabaseRefusal at a kind, place or name
 * they cannot take. The caller passes the root along, as names are whole on the wire and mere
 * paths inside.
 */
import { isRecord, recordOf } from "../../../src/base/text";
import { checkPath } from "../database";
import { DatabaseRefusal } from "../refusal";
import { checkTime } from "../size";
import {
  DocumentReference,
  type Fields,
  GeoPoint,
  type StoredDocument,
  Timestamp,
  type Value,
} from "../types";
import { checkField } from "../values";

/** A value with its type's name around it: {"stringValue": "Ann"}. */
export type TypedValue = Record<string, unknown>;

/**
 * `root` is the name of the whole database on the wire, "projects/…/databases/(default)/documents"; a document's
 * name there is the root and its path.
 */
export function typedValue(root: string, value: Value): TypedValue {
  if (value === null) return { nullValue: null };
  if (typeof value === "string") return { stringValue: value };
  if (typeof value === "boolean") return { booleanValue: value };
  if (typeof value === "number") return typedNumber(value);
  if (value instanceof Timestamp) return { timestampValue: timeText(value) };
  if (value instanceof Uint8Array) return { bytesValue: Buffer.from(value).toString("base64") };
  if (value instanceof DocumentReference) return { referenceValue: `${root}/${value.path}` };
  if (value instanceof GeoPoint) {
    return { geoPointValue: { latitude: value.latitude, longitude: value.longitude } };
  }
  if (Array.isArray(value)) return { arrayValue: { values: value.map((entry) => typedValue(root, entry)) } };
  // Whatever passed none of the checks above goes out as a record. A new class of values needs its
  // own check before this line, or it would be sent as a map of its properties.
  return { mapValue: { fields: typedFields(root, value as Fields) } };
}

function typedNumber(value: number): TypedValue {
  // Whole numbers travel as text: 5 becomes {"integerValue": "5"}, while 0.5 and 2 ** 53 go on as
  // doubles. Minus zero counts as a safe integer too, but String(-0) is "0" and would lose the
  // sign.
  if (Number.isSafeInteger(value) && !Object.is(value, -0)) return { integerValue: String(value) };
  const isPlain = Number.isFinite(value) && value !== 0;
  // JSON has no NaN, no infinity and no minus zero: JSON.stringify would write null or 0. They go
  // as text, which Number() in readValue turns back.
  return { doubleValue: isPlain ? value : Object.is(value, -0) ? "-0" : String(value) };
}

function typedFields(root: string, fields: Fields): Record<string, TypedValue> {
  const typed: Record<string, TypedValue> = {};
  for (const name in fields) typed[name] = typedValue(root, fields[name]!);
  return typed;
}

/**
 * Keyed by the document object itself, so an entry goes when the document does. A stored document
 * must not be changed in place, or its old text would still be sent; a copy with another
 * updateTime gets a text of its own.
 */
const written = new WeakMap<StoredDocument, { root: string; text: string }>();

/** The document as JSON text. A changed document is written once, however many screens follow it. */
export function documentText(root: string, document: StoredDocument): string {
  const known = written.get(document);
  if (known?.root === root) return known.text;
  const text = JSON.stringify(typedDocument(root, document));
  written.set(document, { root, text });
  return text;
}

export function typedDocument(
  root: string,
  { path, fields, createTime, updateTime }: StoredDocument,
): object {
  return {
    name: `${root}/${path}`,
    fields: typedFields(root, fields),
    createTime: timeText(createTime),
    updateTime: timeText(updateTime),
  };
}

export function timeText({ seconds, nanos }: Timestamp): string {
  // Whole seconds end in ".000Z", which is cut off to make room for six digits: 5,000 nanos give
  // ".000005Z". The fixed width lets two such texts be compared as times.
  const whole = new Date(seconds * 1_000).toISOString().slice(0, -".000Z".length);
  return `${whole}.${String(Math.floor(nanos / 1_000)).padStart(6, "0")}Z`;
}

/** Refuses what the client kit cannot read: one such value ends the live queries of every screen that gets it. */
export function readValue(root: string, typed: unknown): Value {
  // Only the first entry counts. An empty object, or something that is no record, leaves the kind
  // undefined and ends in the refusal at the bottom.
  const [kind, value] = isRecord(typed) ? (Object.entries(typed)[0] ?? []) : [];
  switch (kind) {
    case "nullValue":
      return null;
    case "booleanValue":
      return value === true;
    case "stringValue":
      return String(value);
    case "integerValue":
    case "doubleValue":
      return Number(value);
    case "timestampValue":
      return readTime(value);
    case "bytesValue":
      return new Uint8Array(Buffer.from(String(value), "base64"));
    case "referenceValue": {
      const path = readName(root, value);
      checkPath(path);
      return new DocumentReference(path);
    }
    case "geoPointValue": {
      const { latitude, longitude } = recordOf(value);
      const place = new GeoPoint(Number(latitude ?? 0), Number(longitude ?? 0));
      // Asks for what is right, not for what is wrong: NaN fails both comparisons and so is
      // refused as well.
      if (Math.abs(place.latitude) <= 90 && Math.abs(place.longitude) <= 180) return place;
      throw new DatabaseRefusal("INVALID_ARGUMENT", `${latitude}, ${longitude} is no place on earth.`);
    }
    case "arrayValue":
      return listAt(value, "values").map((entry) => readValue(root, entry));
    case "mapValue":
      return readFields(root, value);
  }
  throw new DatabaseRefusal("INVALID_ARGUMENT", `A value of the kind "${kind}" is not known.`);
}

/** Reads what has `fields`: a document or a record. */
export function readFields(root: string, holder: unknown): Fields {
  const fields: Fields = {};
  for (const [name, value] of Object.entries(recordAt(holder, "fields"))) {
    checkField(name);
    fields[name] = readValue(root, value);
  }
  return fields;
}

/** Documents keep microseconds. */
export function readTime(value: unknown): Timestamp {
  // The fraction is filled up on the right, as its digits are decimal places: ".5" becomes
  // "500000" and then 500,000,000 nanos. Digits after the sixth are dropped, and no fraction means
  // 0.
  const [whole, fraction = ""] = String(value).replace(/Z$/, "").split(".");
  const seconds = Date.parse(`${whole}Z`) / 1_000;
  return checkTime(new Timestamp(seconds, Number(fraction.padEnd(6, "0").slice(0, 6)) * 1_000));
}

const LONGEST_FIELD_PATH = 1_500;

/** Where a field stands in its document: "meta.source". */
export function readFieldPath(path: unknown): string {
  if (typeof path === "string" && path.length <= LONGEST_FIELD_PATH) return path;
  throw new DatabaseRefusal("INVALID_ARGUMENT", `"${String(path).slice(0, 100)}" names no field.`);
}

/** The path of a document or collection in the database. */
export function readName(root: string, name: unknown): string {
  if (name === root) return "";
  // The slash belongs to the test, as a longer name may begin with the same letters as the root.
  // The root itself gives the empty path above.
  if (typeof name === "string" && name.startsWith(`${root}/`)) return name.slice(root.length + 1);
  throw new DatabaseRefusal("INVALID_ARGUMENT", `"${name}" is not in this database.`);
}

export function recordAt(holder: unknown, name: string): Record<string, unknown> {
  return recordOf(recordOf(holder)[name]);
}

export function listAt(holder: unknown, name: string): unknown[] {
  // Anything but a list counts as an empty one. readTarget in listen.ts relies on this: without a
  // first document name it goes on to read a query.
  const value = recordOf(holder)[name];
  return Array.isArray(value) ? value : [];
}
