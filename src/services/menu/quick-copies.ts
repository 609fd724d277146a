import { pause } from "../../base/pause";
import { keysWith, readJson, readText, remove, writeText } from "../../base/store";
import { asRecord } from "../../base/text";
import { makeRoom, noteUse } from "./copies";
import type { Place } from "./place";
import type { QuickCustomization, QuickItem } from "./rules/menu-types";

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

/** Records in a part. */
const PART = { items: 60, customizations: 20 };

const atHand = new Map<string, BrainQuickMenu>();

export function quickCopyAtHand(key: string): BrainQuickMenu | undefined {
  return atHand.get(key);
}

/** Shared by all who read it: whoever changes something makes a copy. */
export function readQuickCopy(key: string): BrainQuickMenu | undefined {
  return atHand.get(key) ?? readStoredQuickCopy(key);
}

/** The copy as another screen may have stored it meanwhile. */
export function readStoredQuickCopy(key: string): BrainQuickMenu | undefined {
  const stored = readJson(key, asRecord) as StoredQuickMenu | undefined;
  const items = stored && readParts<QuickItem>(key, stored.items);
  const customizations = stored && readParts<QuickCustomization>(key, stored.customizations);
  // another screen is just replacing it, and tells of it when it is whole
  if (!items || !customizations) return undefined;
  const copy = { ...stored, items, customizations };
  atHand.set(key, copy);
  noteUse(key);
  return copy;
}

function readParts<Entry>(key: string, parts: readonly string[]): Entry[] | undefined {
  const read = parts.map((part) =>
    readJson(`${key}:${part}`, (value) => (Array.isArray(value) ? value : undefined)),
  );
  return read.includes(undefined) ? undefined : (read.flat() as Entry[]);
}

/** This screen has it from now on. */
export function holdQuickCopy(key: string, copy: BrainQuickMenu): void {
  atHand.set(key, copy);
}

/** Gives it to the other screens, and to this one after a reload. Where there is no room they read the cloud themselves. */
export async function storeQuickCopy(key: string, copy: BrainQuickMenu): Promise<void> {
  const before = readJson(key, asRecord) as StoredQuickMenu | undefined;
  const changed: [part: string, text: string][] = [];
  let size = 0;
  const split = async (kind: keyof typeof PART): Promise<string[]> => {
    const parts: string[] = [];
    for (let at = 0; at < copy[kind].length; at += PART[kind]) {
      await pause();
      const text = JSON.stringify(copy[kind].slice(at, at + PART[kind]));
      const old = before?.[kind][parts.length];
      const isSame = old !== undefined && readText(`${key}:${old}`) === text;
      const part = isSame ? old : `${kind}:${copy.savedAt}:${parts.length}`;
      if (!isSame) changed.push([part, text]);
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
  if (!makeRoom(key, size)) return;
  for (const [part, text] of changed) {
    await pause();
    writeText(`${key}:${part}`, text);
  }
  writeText(key, JSON.stringify(stored));
  const parts = new Set([...stored.items, ...stored.customizations].map((part) => `${key}:${part}`));
  for (const other of keysWith(`${key}:`)) if (!parts.has(other)) remove(other);
}
