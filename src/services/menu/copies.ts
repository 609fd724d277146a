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
  if (!atHand.has(key) && menuOf(key)) noteUse(key);
  atHand.set(key, copy);
  if (!known.has(key)) known.set(key, copy);
  return copy as Copy;
}

/** Says whether other screens will find it too. */
export function writeCopy(key: string, copy: object): boolean {
  atHand.set(key, copy);
  const text = JSON.stringify(copy);
  if (menuOf(key) && !makeRoom(key, text.length)) return false;
  return writeText(key, text) === "stored";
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

/** The menu that an entry of the store belongs to. A quick menu has several. */
function menuOf(key: string): string | undefined {
  return key.startsWith(MENU_CACHE_PREFIX) ? key : /^.*:m2QuickMenu/.exec(key)?.[0];
}

/** When a screen has last read or taken over each menu. */
const MENU_USES = "zel:menuUses:v1";
const usesOf = () => readJson(MENU_USES, asRecord) ?? {};

export function noteUse(menu: string): void {
  const others = Object.entries(usesOf()).filter(
    ([other]) => other !== menu && readText(other) !== undefined,
  );
  writeJson(MENU_USES, { ...Object.fromEntries(others), [menu]: Date.now() });
}

/**
 * Removes the menus that find no room beside this one: those of other branches first, then the older kind that a
 * branch has without views, then those that nobody has used for longest. Answers whether there is room for this one
 * itself.
 */
export function makeRoom(menu: string, size: number): boolean {
  noteUse(menu);
  const uses = usesOf();
  const entries = new Map<string, string[]>([[menu, []]]);
  for (const key of keysWith("zel:")) {
    const other = menuOf(key);
    if (other) entries.set(other, [...(entries.get(other) ?? []), key]);
  }
  const branch = branchOf(menu);
  const worthOf = (other: string) => (branchOf(other) !== branch ? 0 : isLegacy(other) ? 1 : 2);
  const menus = [...entries].sort(
    ([a], [b]) => worthOf(b) - worthOf(a) || Number(uses[b] ?? 0) - Number(uses[a] ?? 0),
  );
  let room = ROOM_FOR_MENUS;
  let fits = true;
  for (const [other, keys] of menus) {
    const length = other === menu ? size : keys.reduce((sum, key) => sum + (readText(key)?.length ?? 0), 0);
    if (length <= room) room -= length;
    else if (other === menu) fits = false;
    else for (const key of keys) remove(key);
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
