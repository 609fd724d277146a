/*
 * Sorts by three keys in turn, the first that differs deciding, and falls back on the id when they
 * are equal.
 */
import { readNumber } from "../../../base/money";

interface QuickEntry {
  id: string;
  cellNumber?: number;
  startCellNumber?: number;
  createdAt?: number;
}

/** Entries keep the places they had; new ones follow by their cell, then by their age. */
export function sortQuickEntries<Entry extends QuickEntry>(
  entries: Entry[],
  before: readonly { id: string }[],
): Entry[] {
  const places = new Map(before.map(({ id }, index) => [id, index]));
  // A new entry without a cell gets Infinity for its first two keys, so it follows the known ones
  // and those with a cell. Infinity equals itself, which passes the choice on to `createdAt`.
  const keysOf = ({ id, cellNumber, startCellNumber, createdAt }: Entry) =>
    [places.get(id), cellNumber ?? startCellNumber, createdAt].map((key) => readNumber(key) ?? Infinity);
  const sorted = entries.map((entry) => ({ entry, keys: keysOf(entry) }));
  sorted.sort((one, other) => {
    const index = one.keys.findIndex((key, at) => key !== other.keys[at]);
    if (index === -1) return one.entry.id.localeCompare(other.entry.id, "en");
    return one.keys[index]! < other.keys[index]! ? -1 : 1;
  });
  return sorted.map(({ entry }) => entry);
}
