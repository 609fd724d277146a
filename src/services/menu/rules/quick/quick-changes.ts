import { isRecord, textOf } from "../../../../base/text";
import { keyed } from "../keyed";
import type { QuickCustomization, QuickItem } from "../menu-types";
import { stableStringifyForSig } from "../signature";

/**
 * Changes of quick records as data: kept on the device, sent later, and laid over the record as it then is. So two people
 * who change one dish undo each other only in the very field that both have changed.
 */

export interface QuickRecords {
  items: readonly QuickItem[];
  customizations: readonly QuickCustomization[];
}

type Fields = Record<string, unknown>;

export type QuickChange = { kind: keyof QuickRecords; id: string } & (
  | { made: Fields }
  /** Only the fields that differ. One that is undefined is not there. */
  | { from: Fields; to: Fields }
  | { removed: true }
);

/** What has to be done to `shown` to make it `wanted`. A record that was left alone has to be the same object. */
export function quickChangesOf(shown: QuickRecords, wanted: QuickRecords): QuickChange[] {
  return (["items", "customizations"] as const).flatMap((kind) => {
    const left = new Map<string, object>(shown[kind].map((record) => [record.id, record]));
    const changes = wanted[kind].flatMap((record): QuickChange[] => {
      const before = left.get(record.id);
      left.delete(record.id);
      if (before === record) return [];
      if (!before) return [{ kind, id: record.id, made: { ...record } }];
      const change = fieldChanges({ ...before }, { ...record });
      return Object.keys(change.to).length > 0 ? [{ kind, id: record.id, ...change }] : [];
    });
    return [...changes, ...[...left.keys()].map((id): QuickChange => ({ kind, id, removed: true }))];
  });
}

function fieldChanges(before: Fields, after: Fields): { from: Fields; to: Fields } {
  const names = [...new Set([...Object.keys(before), ...Object.keys(after)])];
  const changed = names.filter((name) => !isSame(before[name], after[name]));
  const pick = (fields: Fields) => Object.fromEntries(changed.map((name) => [name, fields[name]]));
  return { from: pick(before), to: pick(after) };
}

const isSame = (one: unknown, other: unknown) =>
  one === other || stableStringifyForSig(one) === stableStringifyForSig(other);

/**
 * The record as the change leaves it; nothing for one that is gone, and what somebody has deleted stays so. A late change was
 * made long before it arrives: what others have set since stays theirs.
 */
export function withQuickChange(
  stored: Fields | undefined,
  change: QuickChange,
  { isLate = false } = {},
): Fields | undefined {
  if ("removed" in change) return undefined;
  if ("made" in change) return change.made;
  if (!stored) return undefined;
  const { from, to } = change;
  const fields = { ...stored };
  for (const name of Object.keys(to)) {
    const value = merged(stored[name], from[name], to[name], isLate);
    if (value === undefined) delete fields[name];
    else fields[name] = value;
  }
  return fields;
}

/** Whether the outcome depends on what is stored: only lists are joined, all else is replaced. */
export function needsStored(change: QuickChange): boolean {
  return "to" in change && Object.values({ ...change.from, ...change.to }).some(Array.isArray);
}

/** All records of a menu, with these changes laid over them. Those that nobody has changed stay the same objects. */
export function withQuickChanges(menu: QuickRecords, changes: readonly QuickChange[]): QuickRecords {
  const change = <Entry extends { id: string }>(kind: keyof QuickRecords, entries: readonly Entry[]) => {
    const own = changes.filter((other) => other.kind === kind);
    if (own.length === 0) return entries;
    const next = new Map(entries.map((entry) => [entry.id, entry]));
    for (const one of own) {
      const record = withQuickChange(next.get(one.id) as Fields | undefined, one);
      if (record) next.set(one.id, { ...record, id: one.id } as unknown as Entry);
      else next.delete(one.id);
    }
    return [...next.values()];
  };
  return {
    items: change("items", menu.items),
    customizations: change("customizations", menu.customizations),
  };
}

/** Whether others have set since what this late change was to set. */
export function isOvertaken(stored: Fields, change: QuickChange): boolean {
  return !isSame(withQuickChange(stored, change, { isLate: true }), withQuickChange(stored, change));
}

const replaced = (stored: unknown, from: unknown, to: unknown, isLate: boolean) =>
  isLate && !isSame(stored, from) ? stored : to;

function merged(stored: unknown, from: unknown, to: unknown, isLate: boolean): unknown {
  const isList = Array.isArray(to) || (to === undefined && Array.isArray(from));
  if (isSame(stored, from) || !Array.isArray(stored) || !isList) return replaced(stored, from, to, isLate);
  const read = (list: unknown) => keyed<unknown>(Array.isArray(list) ? list : [], keyOf);
  const [was, is, there] = [read(from), read(to), read(stored)];
  for (const key of was.keys()) if (!is.has(key)) there.delete(key);
  for (const [key, entry] of is) {
    const [old, current] = [was.get(key), there.get(key)];
    // what somebody else has taken away stays away
    if (old !== undefined && current === undefined) continue;
    if (isRecord(old) && isRecord(entry) && isRecord(current))
      there.set(key, mergedEntry(current, old, entry, isLate));
    else there.set(key, entry);
  }
  const common = (list: Map<string, unknown>, other: Map<string, unknown>) =>
    [...list.keys()].filter((key) => other.has(key)).join("\n");
  if (common(was, is) === common(is, was)) return [...there.values()];
  const place = [...is.keys()];
  const placeOf = (key: string) => (is.has(key) ? place.indexOf(key) : place.length);
  return [...there].sort(([one], [other]) => placeOf(one) - placeOf(other)).map(([, entry]) => entry);
}

function mergedEntry(stored: Fields, from: Fields, to: Fields, isLate: boolean): Fields {
  const changed = Object.keys(fieldChanges(from, to).to).map((name) => [
    name,
    replaced(stored[name], from[name], to[name], isLate),
  ]);
  return Object.fromEntries(
    Object.entries({ ...stored, ...Object.fromEntries(changed) }).filter(([, value]) => value !== undefined),
  );
}

/** An option without an id goes by its label, as in orders. */
function keyOf(entry: unknown, at: number): string {
  if (!isRecord(entry)) return JSON.stringify(entry);
  return textOf(entry.id) || textOf(entry.label) || `#${at}`;
}

/** The same menu with one record changed; with one more when there was none, or without it when `change` answers nothing. */
export function withQuickRecord<Kind extends keyof QuickRecords>(
  menu: QuickRecords,
  kind: Kind,
  id: string,
  change: (record: QuickRecords[Kind][number] | undefined) => QuickRecords[Kind][number] | undefined,
): QuickRecords {
  const records: readonly QuickRecords[Kind][number][] = menu[kind];
  const at = records.findIndex((record) => record.id === id);
  const next = change(records[at]);
  const others = at < 0 ? [...records] : records.filter((_, index) => index !== at);
  if (next) others.splice(at < 0 ? others.length : at, 0, next);
  return { ...menu, [kind]: others };
}
