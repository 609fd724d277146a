import type { StockMark, StockMarks } from "../../../../services/menu/rules/stock/out-of-stock";
import {
  type Duration,
  keyOf,
  markOf,
  type StockChange,
} from "../../../../services/menu/rules/stock/stock-changes";
import {
  listStock,
  type MenuDocument,
  type StockRow,
} from "../../../../services/menu/rules/stock/stock-list";

/**
 * What the branch can run out of, while somebody ticks it off. Whatever happens makes a new list of the former one. Nothing
 * that is ticked counts before it is saved.
 */
export interface OpenList {
  documents: readonly MenuDocument[];
  marks: StockMarks;
  /** They keep their places. What other menus add comes below them: a finger may be on its way. */
  rows: readonly StockRow[];
  places: ReadonlyMap<string, number>;
  /** What was ticked or chosen here and is not saved yet, by the rows' names; empty for "can be had again". */
  drafts: ReadonlyMap<string, Duration | "">;
}

export const KINDS: Record<keyof StockMarks, string> = {
  category: "Category",
  item: "Item",
  submenu: "Submenu",
  prep: "Prep",
};

export const nameOf = ({ kind, id }: StockRow) => `${kind}:${keyOf(kind, id)}`;

export function openList(documents: readonly MenuDocument[], marks: StockMarks): OpenList {
  const rows = Object.values(listStock(documents, marks)).flat();
  const places = new Map(rows.map((row, at) => [nameOf(row), at]));
  return { documents, marks, rows, places, drafts: new Map() };
}

/** The menus or the branch's marks have changed. What is ticked here stays. */
export function withNews(list: OpenList, news: Partial<Pick<OpenList, "documents" | "marks">>): OpenList {
  const { documents, marks } = { ...list, ...news };
  const placed = Object.values(listStock(documents, marks))
    .flat()
    .map((row) => ({ row, place: placeOf(list, row) }));
  const rows = placed.sort((one, other) => one.place - other.place).map(({ row }) => row);
  return { ...list, documents, marks, rows };
}

const placeOf = ({ places }: OpenList, row: StockRow) => places.get(nameOf(row)) ?? places.size;

/** For how long a thing is out, as its row shows it. Marks of other applications can lack a duration. */
export function durationOf({ duration, untilMs }: StockMark): Duration {
  return (duration || (untilMs ? "end_of_day" : "lifetime")) as Duration;
}

/** What is chosen as the branch has it already is no draft. */
export function choose(list: OpenList, row: StockRow, duration: Duration | ""): OpenList {
  const mark = markOf(list.marks, row);
  const drafts = new Map(list.drafts);
  if (duration === (mark ? durationOf(mark) : "")) drafts.delete(nameOf(row));
  else drafts.set(nameOf(row), duration);
  return { ...list, drafts };
}

/** All that is ticked, as it is saved. */
export function changesOf(list: OpenList): StockChange[] {
  return list.rows.flatMap((row) => {
    const duration = list.drafts.get(nameOf(row));
    if (duration === undefined) return [];
    const { kind, id, label } = row;
    return [{ kind, id, label, ...(duration && { duration }) }];
  });
}

/** These drafts were not saved, or not all of them. What was chosen since is newer. */
export function withUnsaved(list: OpenList, unsaved: OpenList["drafts"]): OpenList {
  return list.rows.reduce((next, row) => {
    const duration = unsaved.get(nameOf(row));
    return duration === undefined || next.drafts.has(nameOf(row)) ? next : choose(next, row, duration);
  }, list);
}

/** A row has another name: it stays where it was, with what is ticked on it. */
export function withRenamed(list: OpenList, row: StockRow, id: string): OpenList {
  const [before, after] = [nameOf(row), nameOf({ ...row, id })];
  const drafts = new Map(list.drafts);
  const draft = drafts.get(before);
  drafts.delete(before);
  if (draft !== undefined) drafts.set(after, draft);
  return { ...list, drafts, places: new Map(list.places).set(after, placeOf(list, row)) };
}

/** A search goes over everything, whichever tab is open. */
export function findRows(
  { rows }: OpenList,
  kinds: readonly (keyof StockMarks)[],
  search: string,
): StockRow[] {
  const words = search.trim().toLowerCase();
  if (words === "") return rows.filter(({ kind }) => kinds.includes(kind));
  return rows.filter(({ kind, label, parent }) =>
    `${label} ${KINDS[kind]} ${parent}`.toLowerCase().includes(words),
  );
}
