import { DatabaseRefusal } from "./refusal";
import { DocumentReference, type Fields, GeoPoint, type Timestamp, type Value } from "./types";
import { isFields } from "./values";

const LARGEST = 1_048_576;
const DEEPEST = 20;

/** The real cloud's limits, counted as it counts. Screens tell the refusal of a large document by its words. */
export function checkSize(path: string, fields: Fields): void {
  // the client kit cannot read what is nested very deeply, and fails for all documents then
  if (isDeeperThan(DEEPEST, fields)) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", `Document '${path}' has more than ${DEEPEST} levels.`);
  }
  const size = sizeOfPath(path) + sizeOf(fields) + 32;
  if (size <= LARGEST) return;
  throw new DatabaseRefusal(
    "INVALID_ARGUMENT",
    `Document '${path}' cannot be written because its size (${size.toLocaleString("en")} bytes) ` +
      `exceeds the maximum allowed size of ${LARGEST.toLocaleString("en")} bytes.`,
  );
}

const FIRST_SECOND = Date.parse("0001-01-01T00:00:00Z") / 1_000;
const LAST_SECOND = Date.parse("9999-12-31T23:59:59Z") / 1_000;

/** The client kit can read no other, and then no screen gets any document of the query. */
export function checkTime(time: Timestamp): Timestamp {
  if (time.seconds >= FIRST_SECOND && time.seconds <= LAST_SECOND) return time;
  throw new DatabaseRefusal("INVALID_ARGUMENT", "A time lies between the years 1 and 9999.");
}

function isDeeperThan(levels: number, value: Value): boolean {
  if (!Array.isArray(value) && !isFields(value)) return false;
  return levels < 0 || Object.values(value).some((entry) => isDeeperThan(levels - 1, entry));
}

function sizeOf(value: Value): number {
  if (typeof value === "string") return Buffer.byteLength(value) + 1;
  if (value === null || typeof value === "boolean") return 1;
  if (value instanceof Uint8Array) return value.length;
  if (value instanceof DocumentReference) return sizeOfPath(value.path);
  if (value instanceof GeoPoint) return 16;
  if (Array.isArray(value)) return value.reduce<number>((sum, entry) => sum + sizeOf(entry), 0);
  if (!isFields(value)) return 8;
  let size = 0;
  for (const name in value) size += Buffer.byteLength(name) + 1 + sizeOf(value[name]!);
  return size;
}

function sizeOfPath(path: string): number {
  return Buffer.byteLength(path) + 1 + 16;
}
