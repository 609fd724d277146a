import {
  DocumentReference,
  type Fields,
  GeoPoint,
  type StoredDocument,
  Timestamp,
  type Value,
} from "../types";
import { isFields } from "../values";

/**
 * How a document lies in the store, whose encoding knows texts, numbers, lists, records and bytes. Moments are
 * whole microseconds as big integers, which no document holds otherwise; the two rare kinds are records with a
 * name that no document may use. Each document can be read by itself: a table of field names shared by all would
 * be smaller still, and its loss would lose them all.
 */
export interface PackedDocument {
  created: bigint;
  updated: bigint;
  fields: unknown;
}

const REFERENCE = "__reference__";
const PLACE = "__place__";

export function packDocument({ createTime, updateTime, fields }: StoredDocument): PackedDocument {
  return { created: packTime(createTime), updated: packTime(updateTime), fields: pack(fields) };
}

export function unpackDocument(path: string, { created, updated, fields }: PackedDocument): StoredDocument {
  return {
    path,
    fields: unpack(fields) as Fields,
    createTime: unpackTime(created),
    updateTime: unpackTime(updated),
  };
}

export function packTime({ seconds, nanos }: Timestamp): bigint {
  return BigInt(seconds) * 1_000_000n + BigInt(Math.floor(nanos / 1_000));
}

export function unpackTime(micros: bigint): Timestamp {
  const rest = ((micros % 1_000_000n) + 1_000_000n) % 1_000_000n;
  return new Timestamp(Number((micros - rest) / 1_000_000n), Number(rest) * 1_000);
}

function pack(value: Value): unknown {
  if (typeof value !== "object" || value === null || value instanceof Uint8Array) return value;
  if (value instanceof Timestamp) return packTime(value);
  if (value instanceof DocumentReference) return { [REFERENCE]: value.path };
  if (value instanceof GeoPoint) return { [PLACE]: [value.latitude, value.longitude] };
  if (Array.isArray(value)) return value.map(pack);
  const packed: Record<string, unknown> = {};
  for (const name in value) packed[name] = pack((value as Fields)[name]!);
  return packed;
}

/** Changes the freshly decoded value in place. */
function unpack(value: unknown): Value {
  if (typeof value === "bigint") return unpackTime(value);
  if (Array.isArray(value)) {
    for (let at = 0; at < value.length; at++) value[at] = unpack(value[at]);
  } else if (isFields(value)) {
    const { [REFERENCE]: reference, [PLACE]: place } = value;
    if (typeof reference === "string") return new DocumentReference(reference);
    if (Array.isArray(place)) return new GeoPoint(Number(place[0]), Number(place[1]));
    for (const name in value) value[name] = unpack(value[name]);
  }
  return value as Value;
}
