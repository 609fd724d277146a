import { firstText, isRecord, recordOf, textOf } from "../../../../base/text";
import { DAY, endOfDay, HOUR } from "../../../../base/time";
import { isSame } from "../same";
import { toMillis } from "../signature";
import {
  endOfMark,
  NO_MARKS,
  pageMarks,
  readStockMarks,
  STOCK_FIELDS,
  type StockMark,
  type StockMarks,
  withoutQuantity,
} from "./out-of-stock";

/** Something that can be sold out, as people look for it. */
export interface StockedRow {
  kind: keyof StockMarks;
  /** The menu's id; of a dish and of a preparation the name, which all menus share. */
  id: string;
  label: string;
  /** A submenu that is known by the card that opens it. */
  isCard?: boolean;
}

/** Without a duration it can be had again. */
export interface StockChange extends StockedRow {
  duration?: Duration;
  /** Which application has marked it; the shell's own marks say what kind of thing they are about. */
  source?: string;
}

const LENGTHS = {
  "1h": HOUR,
  "3h": 3 * HOUR,
  "6h": 6 * HOUR,
  "12h": 12 * HOUR,
  "1d": DAY,
  "2d": 2 * DAY,
  "1w": 7 * DAY,
  end_of_day: endOfDay,
  week: 7 * DAY,
  lifetime: null,
  indefinite: null,
};

export type Duration = keyof typeof LENGTHS;

export const DURATIONS: Record<Duration, string> = {
  "1h": "1 hour",
  "3h": "3 hours",
  "6h": "6 hours",
  "12h": "12 hours",
  "1d": "1 day",
  "2d": "2 days",
  "1w": "1 week",
  end_of_day: "End of day",
  week: "1 week",
  lifetime: "Lifetime",
  indefinite: "Indefinite",
};

/** What the shell's list offers, and what a card in the menu editor does. Each can show the marks of the other. */
export const LIST_DURATIONS = ["1h", "3h", "6h", "12h", "end_of_day", "week", "lifetime"] as const;
export const CARD_DURATIONS = ["1h", "6h", "1d", "2d", "1w", "indefinite"] as const;

/** Nothing for a mark that somebody has to take away. */
function endOfDuration(duration: Duration, now: number): number | null {
  const length = LENGTHS[duration];
  return typeof length === "number" ? now + length : (length?.(now) ?? null);
}

/** By the settings' fields: entries to write, and nothing for those to remove. */
export type StockPatch = Record<string, Record<string, object | undefined>>;

/** A card of the menu editor is marked under one key in both, and stays sold out while one of them is left. */
export const TWIN: Partial<Record<keyof StockMarks, keyof StockMarks>> = { item: "submenu", submenu: "item" };

/** No till comes back from an outage later than that. */
const FREED_FOR = 60 * DAY;

/**
 * What these changes write. All other marks stay as they are, whoever has set them; those whose time is over go along. A
 * mark can stand under several names of the same thing: they all make way for one. Of a thing that can be had again stays
 * since when: else a till that had marked it before, and comes back from an outage, would take it off sale once more.
 */
export function changeStock(
  settings: Record<string, unknown>,
  changes: readonly StockChange[],
  now: number,
): StockPatch {
  const patch: StockPatch = {};
  for (const { kind, id, label, duration, source } of changes) {
    const field = STOCK_FIELDS[kind];
    patch[field] ??= endedMarks(settings[field], now);
    const own = new Set([id, label].map((name) => keyOf(kind, name)));
    const twin = TWIN[kind] && STOCK_FIELDS[TWIN[kind]];
    const about = kind === "prep" ? { prep: withoutQuantity(label) } : { id, label };
    const freed = duration ? undefined : { ...about, active: false, updatedAt: now };
    for (const [name, mark] of Object.entries(recordOf(settings[field]))) {
      if (!namesOf(kind, name, mark).some((other) => own.has(other))) continue;
      patch[field][name] = freed;
      if (twin && name in recordOf(settings[twin])) patch[twin] = { [name]: freed, ...patch[twin] };
    }
    if (!duration) continue;
    const untilMs = endOfDuration(duration, now);
    const by = source ? { source } : { mode: kind };
    const mark = kind === "prep" ? about : { ...about, ...by };
    // the time tells two marks apart that say the same: a change that was made over the older one must not end the newer
    patch[field][keyOf(kind, id)] = { ...mark, active: true, duration, untilMs, updatedAt: now };
  }
  return patch;
}

export interface Renaming {
  kind: keyof StockMarks;
  from: string;
  to: string;
  /** Some menus have the old name until later: what has sold out stays so under both. */
  keepsOld?: boolean;
}

/**
 * Something gets another name: its mark goes along with its end, and one that the new name already has stays. A preparation
 * is renamed in all menus, so its old name is free. A dish of the old name may stand in another menu and stays sold out, by a
 * mark that goes as soon as somebody takes away the new name's: it is the same dish to them.
 */
export function moveStockMark(
  settings: Record<string, unknown>,
  { kind, from, to, keepsOld = false }: Renaming,
  now: number,
): StockPatch {
  const marks = readStockMarks(settings, now)[kind];
  const [old, next] = [keyOf(kind, from), keyOf(kind, to)];
  const mark = markOf({ ...NO_MARKS, [kind]: marks }, { kind, id: from, label: from });
  if (!mark) return {};
  const field = STOCK_FIELDS[kind];
  const marked = (about: object, { duration = "", untilMs }: StockMark) => {
    return { ...about, active: true, duration, untilMs: untilMs ?? null };
  };
  if (kind !== "prep") {
    const named = Object.entries(marks).filter(
      ([key, { label }]) => key === next || keyOf(kind, label) === old,
    );
    const all = Object.entries({ [old]: mark, [next]: mark, ...Object.fromEntries(named) });
    return {
      [field]: Object.fromEntries(all.map(([id, each]) => [id, marked({ id, label: to, mode: kind }, each)])),
    };
  }
  const patch = keepsOld ? {} : changeStock(settings, [{ kind, id: from, label: from }], now);
  if (marks[next] && next !== old) return patch;
  return { ...patch, [field]: { ...patch[field], [next]: marked({ prep: withoutQuantity(to) }, mark) } };
}

export function withPatch(settings: Record<string, unknown>, patch: StockPatch): Record<string, unknown> {
  const changed = Object.entries(patch).map(([field, marks]) => {
    const next = Object.entries({ ...recordOf(settings[field]), ...marks });
    return [field, Object.fromEntries(next.filter(([, mark]) => mark !== undefined))];
  });
  return { ...settings, ...Object.fromEntries(changed) };
}

/** A patch on its way, and by the same names the marks over which it was made. */
export interface StockEdit {
  patch: StockPatch;
  over: StockPatch;
}

export function editOver(settings: Record<string, unknown>, patch: StockPatch): StockEdit {
  const over = Object.entries(patch).map(([field, marks]) => {
    const there = recordOf(settings[field]);
    return [field, Object.fromEntries(Object.keys(marks).map((name) => [name, there[name]]))];
  });
  return { patch, over: Object.fromEntries(over) };
}

/**
 * What still holds of an edit that comes late: a thing that was marked elsewhere since stays as it is there. `disputed` has
 * the names of those, and whether they are out.
 */
export function stockOnTop(
  settings: Record<string, unknown>,
  { patch, over }: StockEdit,
  now: number,
): { patch: StockPatch; disputed: Map<string, boolean> } {
  const left: StockPatch = {};
  const disputed = new Map<string, boolean>();
  for (const [field, marks] of Object.entries(patch)) {
    left[field] = {};
    for (const [name, wish] of Object.entries(marks)) {
      const [there, was] = [recordOf(settings[field])[name], over[field]?.[name]];
      const [isOut, wasOut, isWanted] = [there, was, wish].map((mark) => isActive(mark, now));
      const saysSame = isOut === isWanted && durationIn(there) === durationIn(wish);
      const isFreed = recordOf(there).active === false && timeOf(there) > timeOf(wish);
      const isNew = !isOut && !wasOut && !isFreed;
      const isLonger = isOut && saysSame && timeOf(there) < timeOf(wish);
      if (isSame(there, was) || isNew || isLonger) left[field][name] = wish;
      // nobody has to hear of a change that only tidied up, or whose own time is over
      else if ((wasOut || isWanted) && !saysSame) {
        const { label, title, prep } = recordOf(there ?? wish ?? was);
        disputed.set(firstText(label, title, prep, name), isOut === true);
      }
    }
  }
  return { patch: left, disputed };
}

const timeOf = (mark: unknown) => toMillis(recordOf(mark).updatedAt);
const durationIn = (mark: unknown) => textOf(recordOf(mark).duration);

/** The mark that this very row shows. Another thing that it needs can be sold out all the same. */
export function markOf(marks: StockMarks, { kind, id, label, isCard }: StockedRow): StockMark | undefined {
  const own = kind === "submenu" && !isCard ? pageMarks(marks) : marks[kind];
  const named = own[keyOf(kind, id)] ?? own[keyOf(kind, label)];
  return named ?? Object.values(own).find((mark) => keyOf(kind, mark.label) === keyOf(kind, label));
}

export function keyOf(kind: keyof StockMarks, name: string): string {
  return (kind === "prep" ? withoutQuantity(name) : name.trim()).toLowerCase();
}

function endedMarks(stored: unknown, now: number): Record<string, undefined> {
  const isLongFree = (mark: unknown) =>
    recordOf(mark).active === false && timeOf(mark) > 0 && timeOf(mark) < now - FREED_FOR;
  const ended = Object.entries(recordOf(stored)).filter(([, mark]) => isOver(mark, now) || isLongFree(mark));
  return Object.fromEntries(ended.map(([name]) => [name, undefined]));
}

function isOver(mark: unknown, now: number): boolean {
  const end = isRecord(mark) ? endOfMark(mark) : 0;
  return end > 0 && end <= now;
}

const isActive = (mark: unknown, now: number) => recordOf(mark).active === true && !isOver(mark, now);

function namesOf(kind: keyof StockMarks, stored: string, mark: unknown): string[] {
  const { id, prep, label, title, name } = recordOf(mark);
  return [stored, id, prep, label, title, name].map((text) => keyOf(kind, textOf(text))).filter(Boolean);
}
