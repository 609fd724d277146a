import { DatabaseRefusal } from "./refusal";
import { DocumentReference, type Fields, GeoPoint, type Value } from "./types";
import { isFields } from "./values";

const LARGEST = 1_048_576;

/** The real cloud's limit, counted as it counts. Screens tell this refusal by its words. */
export function checkSize(path: string, fields: Fields): void {
  const size = sizeOfPath(path) + sizeOf(fields) + 32;
  if (size <= LARGEST) return;
  throw new DatabaseRefusal(
    "INVALID_ARGUMENT",
    `Document '${path}' cannot be written because its size (${size.toLocaleString("en")} bytes) ` +
      `exceeds the maximum allowed size of ${LARGEST.toLocaleString("en")} bytes.`,
  );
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
