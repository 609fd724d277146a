import { readNumber } from "../../../../base/money";

interface QuickEntry {
  id: string;
  cellNumber?: number;
  startCellNumber?: number;
  createdAt?: number;
}

/**
 * Entries keep the places they had; new ones follow by their cell, then by their age. One that was deleted and is back stands
 * before those that are younger, as on the counters that never heard of it.
 */
export function sortQuickEntries<Entry extends QuickEntry>(
  entries: Entry[],
  former: readonly { id: string }[],
): Entry[] {
  const places = new Map(former.map(({ id }, index) => [id, index]));
  const known: Entry[] = [];
  const added: { entry: Entry; cell: number; age: number }[] = [];
  for (const entry of entries) {
    const place = places.get(entry.id);
    if (place !== undefined) known[place] = entry;
    else added.push({ entry, cell: cellOf(entry), age: readNumber(entry.createdAt) ?? Infinity });
  }
  added.sort(
    (one, other) =>
      compare(one.cell, other.cell) ||
      compare(one.age, other.age) ||
      one.entry.id.localeCompare(other.entry.id, "en"),
  );
  // those that are gone have left holes
  const kept = known.filter(Boolean);
  const placeOf = (age: number) =>
    kept.findLastIndex(({ createdAt }) => (readNumber(createdAt) ?? 0) <= age) + 0.5;
  return [
    ...kept.map((entry, at) => ({ entry, at })),
    ...added.map(({ entry, age }) => ({ entry, at: placeOf(age) })),
  ]
    .sort((one, other) => one.at - other.at)
    .map(({ entry }) => entry);
}

const cellOf = ({ cellNumber, startCellNumber }: QuickEntry) =>
  readNumber(cellNumber ?? startCellNumber) ?? Infinity;

/** Two without a number are both at infinity, whose difference is no number. */
const compare = (one: number, other: number) => (one === other ? 0 : one - other);
