import { keysWith, onStoreChange, readJson, readText, remove, writeText } from "../../base/store";
import { asRecord } from "../../base/text";
import { stableSig } from "./rules/signature";

/**
 * This device's copies of the branch's menu documents, in the store that all its screens share. A screen also has at
 * hand what it has read and written: a store without room takes no menu off it.
 */

export const MENU_CACHE_PREFIX = "zel:menuBundle:v1:";
export const BRAIN_PREFIX = "zel:brain:v1:";
/** Where the cards and areas of the order screen stand, kept under names of several ages. */
export const LAYOUT_KEYS =
  /m2CellPlacementsV1|m2CellPlacementsMetaV1|m2pRectPositionsV2|m2GridStepPctV1|submenuBlockMapV1/;

const atHand = new Map<string, object>();

/** What this screen has read or been told of. Another screen's newer copy is news to it all the same. */
const known = new Map<string, object>();

for (const prefix of [MENU_CACHE_PREFIX, BRAIN_PREFIX]) {
  onStoreChange(prefix, ({ key, value, foreign }) => {
    // a copy that another screen has removed stays good here
    if (foreign && key !== undefined && value !== undefined) atHand.delete(key);
  });
}

/** Shared by all who read it: whoever changes something makes a copy. */
export function readCopy<Copy extends object>(key: string): Copy | undefined {
  const copy = atHand.get(key) ?? readJson(key, asRecord);
  if (!copy) return undefined;
  atHand.set(key, copy);
  if (!known.has(key)) known.set(key, copy);
  return copy as Copy;
}

/** Says whether other screens will find it too. */
export function writeCopy(key: string, copy: object): boolean {
  atHand.set(key, copy);
  const text = JSON.stringify(copy);
  return makeRoom(key, text.length) && writeText(key, text) === "stored";
}

/** For a start that reads menus and layouts anew. Answers how many copies there were. */
export function forgetMenus(): number {
  const keys = keysWith("").filter((key) => key.startsWith(MENU_CACHE_PREFIX) || LAYOUT_KEYS.test(key));
  for (const key of keys) remove(key);
  return keys.length;
}

/** Keeps what the cloud has. Answers whether that is news to this screen. */
export function takeOver<Copy extends object>(
  key: string,
  copy: Copy,
  signature: (copy: Copy) => string = stableSig,
  isChange: (before: Copy, now: Copy) => boolean = () => true,
): boolean {
  const stored = readText(key) === undefined ? undefined : readCopy<Copy>(key);
  if (!stored || signature(stored) !== signature(copy)) writeCopy(key, copy);
  const before = known.get(key) as Copy | undefined;
  if (before && signature(before) === signature(copy)) return false;
  known.set(key, copy);
  return !before || isChange(before, copy);
}

/** Menus can take half of the store. The other half is for orders that wait for the cloud. */
const ROOM_FOR_MENUS = 2_600_000;

/**
 * Removes the menus that find no room beside this one: those of other branches first, then the older kind that a
 * branch has without views. Answers whether there is room for this one itself.
 */
function makeRoom(key: string, size: number): boolean {
  if (!key.startsWith(MENU_CACHE_PREFIX)) return true;
  // "zel:menuBundle:v1:branches/MAIN/"
  const branch = `${key.split("/", 2).join("/")}/`;
  const worthOf = (menu: string) =>
    [branch, `${branch}views/`].filter((beginning) => menu.startsWith(beginning)).length;
  // of equal worth, this one comes first
  const menus = [...new Set([key, ...keysWith(MENU_CACHE_PREFIX)])].sort((a, b) => worthOf(b) - worthOf(a));
  let room = ROOM_FOR_MENUS;
  let fits = true;
  for (const menu of menus) {
    const length = menu === key ? size : (readText(menu)?.length ?? 0);
    if (length <= room) room -= length;
    else if (menu === key) fits = false;
    else remove(menu);
  }
  return fits;
}
