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
  const before = new Map<number, Entry[]>();
  for (const { entry, age } of added) {
    let at = kept.length;
    while (at > 0 && (readNumber(kept[at - 1]!.createdAt) ?? 0) > age) at--;
    const there = before.get(at);
    if (there) there.push(entry);
    else before.set(at, [entry]);
  }
  return [
    ...kept.flatMap((entry, at) => [...(before.get(at) ?? []), entry]),
    ...(before.get(kept.length) ?? []),
  ];
}

const cellOf = ({ cellNumber, startCellNumber }: QuickEntry) =>
  readNumber(cellNumber ?? startCellNumber) ?? Infinity;

/** Two without a number are both at infinity, whose difference is no number. */
const compare = (one: number, other: number) => (one === other ? 0 : one - other);
