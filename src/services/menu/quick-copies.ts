import { pause } from "../../base/pause";
import { keysWith, readJson, readText, remove, writeText } from "../../base/store";
import { isRecord } from "../../base/text";
import { BRAIN_PREFIX, makeRoom, noteUse } from "./copies";
import type { Place } from "./place";
import { withSoundLists } from "./rules/cards/join";
import type { QuickCustomization, QuickItem } from "./rules/menu-types";
import { fnv1a32 } from "./rules/signature";

/**
 * The copies of quick menus in the device's store. Such a menu has thousands of records, and a browser takes 30 ms to
 * store a MB, on a slow till 100: so they stand in small parts beside the copy's own entry, each written in a pause and
 * only when something in it has changed.
 */

export interface BrainQuickMenu extends Place {
  systemType: "m2";
  /** By which a change is noticed; empty for a menu whose writers tell of none. */
  version: string;
  items: QuickItem[];
  customizations: QuickCustomization[];
  savedAt: number;
}

interface StoredQuickMenu extends Omit<BrainQuickMenu, "items" | "customizations"> {
  /** The ends of their keys. A part never changes: others may be reading. */
  items: string[];
  customizations: string[];
}

/** What names no parts is no menu, whoever has written it. */
function asStored(value: unknown): StoredQuickMenu | undefined {
  const isWhole = isRecord(value) && Array.isArray(value.items) && Array.isArray(value.customizations);
  return isWhole ? (value as unknown as StoredQuickMenu) : undefined;
}

/** Records in a part, more or less. */
const PART = { items: 60, customizations: 20 };

/** Records that begin a part do so by their ids: where one comes or goes, all other parts stay as they are. */
function partsOf<Entry extends { id: string }>(records: readonly Entry[], size: number): Entry[][] {
  const parts: Entry[][] = [];
  for (const record of records) {
    const isFirst = parts.length === 0 || Number.parseInt(fnv1a32(record.id), 16) % size === 0;
    if (isFirst) parts.push([record]);
    else parts.at(-1)!.push(record);
  }
  return parts;
}

const atHand = new Map<string, BrainQuickMenu>();

/** Shared by all who read it: whoever changes something makes a copy. */
export function readQuickCopy(key: string): BrainQuickMenu | undefined {
  const copy = atHand.get(key);
  if (copy) return copy;
  const stored = readJson(key, asStored);
  return stored && join(key, stored);
}

/**
 * Takes the copy that another screen has stored meanwhile, and answers whether there was one. One that is older than what
 * this screen has is left alone: storing and reading wait for pauses, and somebody may have changed the menu here since.
 */
export async function renewQuickCopy(key: string): Promise<boolean> {
  for (;;) {
    const stored = readJson(key, asStored);
    const copy = atHand.get(key);
    if (!stored || (copy && stored.savedAt <= copy.savedAt)) return false;
    const unread = [...stored.items, ...stored.customizations].find((part) => !known.has(`${key}:${part}`));
    if (unread === undefined) return join(key, stored) !== undefined;
    await pause(100);
    // another screen is just replacing it, and tells of it when it is whole
    if (!readPart(`${key}:${unread}`)) return false;
  }
}

/** Parts that were read, by their keys: after another price all but one are still the same. */
const known = new Map<string, unknown[]>();

function readPart(key: string): unknown[] | undefined {
  const part = known.get(key) ?? readJson(key, (value) => (Array.isArray(value) ? value : undefined));
  if (part) known.set(key, part);
  return part;
}

function join(key: string, stored: StoredQuickMenu): BrainQuickMenu | undefined {
  // an older program kept the records themselves there, and without the cloud there is no other menu
  const read = (parts: readonly unknown[]) =>
    parts.map((part) => (isRecord(part) ? [withSoundLists(part)] : readPart(`${key}:${part}`)));
  const [items, customizations] = [read(stored.items), read(stored.customizations)];
  // another screen is just replacing it, and tells of it when it is whole
  if (items.includes(undefined) || customizations.includes(undefined)) return undefined;
  const copy = {
    ...stored,
    items: items.flat() as QuickItem[],
    customizations: customizations.flat() as QuickCustomization[],
  };
  atHand.set(key, copy);
  forgetParts(key, stored);
  noteUse(key);
  return copy;
}

function forgetParts(key: string, { items, customizations }: StoredQuickMenu): void {
  const parts = new Set([...items, ...customizations].map((part) => `${key}:${part}`));
  for (const other of known.keys()) if (other.startsWith(`${key}:`) && !parts.has(other)) known.delete(other);
}

/** This screen has it from now on. */
export function holdQuickCopy(key: string, copy: BrainQuickMenu): void {
  atHand.set(key, copy);
}

/** For a start that reads them anew, whatever the cloud says of their versions. Until then there is something to sell from. */
export function forgetQuickVersions(): void {
  for (const key of keysWith(BRAIN_PREFIX)) {
    const stored = key.endsWith(":m2QuickMenu") && readJson(key, asStored);
    if (stored) writeText(key, JSON.stringify({ ...stored, version: "" }));
  }
}

/**
 * Gives it to the other screens, and to this one after a reload. Where there is no room they read the cloud themselves.
 * Answers whether there was.
 */
export async function storeQuickCopy(key: string, copy: BrainQuickMenu): Promise<boolean> {
  const before = readJson(key, asStored);
  const changed: [part: string, text: string][] = [];
  let size = 0;
  const split = async (kind: keyof typeof PART): Promise<string[]> => {
    const there = new Map(before?.[kind].map((part) => [readText(`${key}:${part}`), part]));
    const parts: string[] = [];
    for (const records of partsOf<{ id: string }>(copy[kind], PART[kind])) {
      await pause(100);
      const text = JSON.stringify(records);
      const old = there.get(text);
      const part = old ?? `${kind}:${copy.savedAt}:${parts.length}`;
      if (old === undefined) changed.push([part, text]);
      parts.push(part);
      size += text.length;
    }
    return parts;
  };
  const stored: StoredQuickMenu = {
    ...copy,
    items: await split("items"),
    customizations: await split("customizations"),
  };
  if (!makeRoom(key, size)) return false;
  const write = async () => {
    for (const [part, text] of changed) {
      await pause(100);
      if (writeText(`${key}:${part}`, text) !== "stored") return false;
    }
    return writeText(key, JSON.stringify(stored)) === "stored";
  };
  if (!(await write())) {
    // half of it is of no use, and takes the room of orders
    for (const [part] of changed) remove(`${key}:${part}`);
    return false;
  }
  const parts = new Set([...stored.items, ...stored.customizations].map((part) => `${key}:${part}`));
  for (const other of keysWith(`${key}:`)) if (!parts.has(other)) remove(other);
  return true;
}
