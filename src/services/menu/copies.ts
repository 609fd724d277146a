import { keysWith, onStoreChange, readJson, readText, remove, writeJson, writeText } from "../../base/store";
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

/** A quick menu is one copy with all of its records. It is large: whoever has it at hand takes a newer one in a pause. */
export const QUICK_MENU_COPY = /:m2QuickMenu$/;

const atHand = new Map<string, object>();

/** What this screen has read or been told of. Another screen's newer copy is news to it all the same. */
const known = new Map<string, object>();

for (const prefix of [MENU_CACHE_PREFIX, BRAIN_PREFIX]) {
  onStoreChange(prefix, ({ key, value, foreign }) => {
    // a copy that another screen has removed stays good here
    if (foreign && key !== undefined && value !== undefined && !QUICK_MENU_COPY.test(key)) atHand.delete(key);
  });
}

/** Shared by all who read it: whoever changes something makes a copy. */
export function readCopy<Copy extends object>(key: string): Copy | undefined {
  const copy = atHand.get(key) ?? readStored(key);
  if (!copy) return undefined;
  if (!known.has(key)) known.set(key, copy);
  return copy as Copy;
}

export function copyAtHand<Copy extends object>(key: string): Copy | undefined {
  return atHand.get(key) as Copy | undefined;
}

/** The copy as another screen may have stored it meanwhile. */
export function readStored<Copy extends object>(key: string): Copy | undefined {
  const copy = readJson(key, asRecord);
  if (!copy) return undefined;
  atHand.set(key, copy);
  if (isMenu(key)) noteUse(key);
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

const isMenu = (key: string) => key.startsWith(MENU_CACHE_PREFIX) || QUICK_MENU_COPY.test(key);

/** When a screen has last read or taken over each menu. */
const MENU_USES = "zel:menuUses:v1";
const usesOf = () => readJson(MENU_USES, asRecord) ?? {};

export function noteUse(key: string): void {
  const others = Object.entries(usesOf()).filter(([menu]) => menu !== key && readText(menu) !== undefined);
  writeJson(MENU_USES, { ...Object.fromEntries(others), [key]: Date.now() });
}

/**
 * Removes the menus that find no room beside this one: those of other branches first, then the older kind that a
 * branch has without views, then those that nobody has used for longest. Answers whether there is room for this one
 * itself.
 */
function makeRoom(key: string, size: number): boolean {
  if (!isMenu(key)) return true;
  noteUse(key);
  const uses = usesOf();
  const branch = branchOf(key);
  const worthOf = (menu: string) => (branchOf(menu) !== branch ? 0 : isLegacy(menu) ? 1 : 2);
  const menus = [...new Set([key, ...keysWith("zel:").filter(isMenu)])].sort(
    (a, b) => worthOf(b) - worthOf(a) || Number(uses[b] ?? 0) - Number(uses[a] ?? 0),
  );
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

/** From "zel:menuBundle:v1:branches/MAIN/…" and "zel:brain:v1:MAIN:counter:m2QuickMenu". */
function branchOf(menu: string): string {
  return menu.startsWith(MENU_CACHE_PREFIX)
    ? menu.split("/")[1]!
    : menu.slice(BRAIN_PREFIX.length).split(":")[0]!;
}

const isLegacy = (menu: string) => menu.startsWith(MENU_CACHE_PREFIX) && !menu.includes("/views/");
