import { readNumber } from "../../../../base/money";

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
  return [...known.filter(Boolean), ...added.map(({ entry }) => entry)];
}

const cellOf = ({ cellNumber, startCellNumber }: QuickEntry) =>
  readNumber(cellNumber ?? startCellNumber) ?? Infinity;

/** Two without a number are both at infinity, whose difference is no number. */
const compare = (one: number, other: number) => (one === other ? 0 : one - other);
