import { isRecord, textOf } from "../../../../base/text";
import { toMillis } from "../signature";

/**
 * What the branch has run out of. Dishes, categories and submenus are marked by their id or title, what the kitchen
 * prepares by its name: "6 wings, 1 fries" is out as soon as one of the two is.
 */
export interface StockMarks {
  prep: MarkMap;
  category: MarkMap;
  item: MarkMap;
  submenu: MarkMap;
}

export type MarkMap = Readonly<Record<string, StockMark>>;

export interface StockMark {
  label: string;
  /** Milliseconds; absent for "until further notice". */
  untilMs?: number;
  /** For how long it was meant, as `stock-changes.ts` names it. */
  duration?: string;
}

export const STOCK_FIELDS = {
  prep: "prepOutOfStockByPrep",
  category: "outOfStockByCategory",
  item: "outOfStockByItem",
  submenu: "outOfStockBySubmenu",
} as const satisfies Record<keyof StockMarks, string>;

export const NO_MARKS: StockMarks = { prep: {}, category: {}, item: {}, submenu: {} };

/** The marks in a branch's settings, without those that are over or off. */
export function readStockMarks(settings: Record<string, unknown>, now: number): StockMarks {
  const read = (kind: keyof StockMarks) => readMarks(settings[STOCK_FIELDS[kind]], kind === "prep", now);
  return { prep: read("prep"), category: read("category"), item: read("item"), submenu: read("submenu") };
}

function readMarks(stored: unknown, isPrep: boolean, now: number): MarkMap {
  const marks: Record<string, StockMark> = {};
  for (const [name, mark] of isRecord(stored) ? Object.entries(stored) : []) {
    if (!isRecord(mark) || mark.active !== true) continue;
    const untilMs = endOfMark(mark);
    if (untilMs > 0 && untilMs <= now) continue;
    const duration = textOf(mark.duration);
    const label = textOf(mark.label) || textOf(mark.title) || textOf(mark.name);
    const id = isPrep ? withoutQuantity(textOf(mark.prep) || name) : textOf(mark.id) || name;
    const key = id.trim().toLowerCase();
    if (key === "") continue;
    marks[key] = {
      label: isPrep ? id : label || id,
      ...(untilMs > 0 && { untilMs }),
      ...(duration && { duration }),
    };
  }
  return marks;
}

/** 0 for one that nobody gave an end. */
export function endOfMark({ untilMs, until, endsAt, expiresAt }: Record<string, unknown>): number {
  return toMillis(untilMs ?? until ?? endsAt ?? expiresAt);
}

export interface StockedThing {
  /** An opener is a card that only leads on to its page. */
  kind: "category" | "submenu" | "item" | "opener";
  id: string;
  title: string;
  prep?: string;
}

/** The category "Coffee" stays open when the dish of that name runs out. */
const CLOSED_BY: Record<StockedThing["kind"], (marks: StockMarks) => MarkMap[]> = {
  category: ({ category }) => [category],
  submenu: (marks) => [pageMarks(marks)],
  item: ({ item }) => [item],
  opener: ({ item, submenu }) => [item, submenu],
};

/** The menu editor marks a card under one key among dishes and submenus. Such a mark closes no page that is called so. */
export function pageMarks({ item, submenu }: StockMarks): MarkMap {
  return Object.fromEntries(Object.entries(submenu).filter(([key]) => !Object.hasOwn(item, key)));
}

/** The mark by which a thing cannot be had. Menus share names and not ids, so either will do. */
export function findMark(marks: StockMarks, thing: StockedThing, now: number): StockMark | undefined {
  const names = [thing.id, thing.title].map((name) => textOf(name).toLowerCase()).filter(Boolean);
  const own = CLOSED_BY[thing.kind](marks)
    .flatMap((map) => Object.entries(map))
    .filter(([key, { label }]) => names.includes(key) || names.includes(label.trim().toLowerCase()))
    .map(([, mark]) => mark);
  const ofParts = prepNamesOf(thing.prep).flatMap((name) => marks.prep[name] ?? []);
  return [...own, ...ofParts].find(({ untilMs }) => untilMs === undefined || untilMs > now);
}

/** Each by itself, and the whole text. */
function prepNamesOf(prep: string | undefined): string[] {
  const text = textOf(prep);
  if (text === "") return [];
  return [text, ...partsOfPrep(text)].map((name) => withoutQuantity(name).toLowerCase());
}

/** "6 wings, 1 fries" are two, "0,5 sauce" is one. */
export function partsOfPrep(prep: string): string[] {
  return prep.split(/(?<!\d),|,(?!\d)/).map((part) => part.trim());
}

/** "6 wings" is out when there are no wings. */
export function withoutQuantity(name: string): string {
  const [first = "", ...rest] = name.trim().split(/\s+/);
  return rest.length > 0 && /^\d+([.,]\d+)?$/.test(first) ? rest.join(" ") : name.trim();
}

/** When the next mark ends by itself; nothing when none does. */
export function nextEndOf(marks: StockMarks): number | undefined {
  const ends = Object.values(marks).flatMap((map: MarkMap) =>
    Object.values(map).flatMap(({ untilMs }) => untilMs ?? []),
  );
  return ends.length > 0 ? Math.min(...ends) : undefined;
}
