import { keysWith, onStoreChange, readJson, readText, remove, writeJson, writeText } from "../../base/store";
import { asRecord } from "../../base/text";
import { asMenuCopy, MENU_CACHE_PREFIX } from "./rules/menu-bundle";
import { keepParts } from "./rules/same";
import { stableSig } from "./rules/signature";

/**
 * This device's copies of the branch's menu documents, in the store that all its screens share. A screen also has at
 * hand what it has read and written: a store without room takes no menu off it.
 */

export const BRAIN_PREFIX = "zel:brain:v1:";
/** Where the cards and areas of the order screen stand, kept under names of several ages. */
export const LAYOUT_KEYS =
  /m2CellPlacementsV1|m2CellPlacementsMetaV1|m2pRectPositionsV2|m2GridStepPctV1|submenuBlockMapV1/;

const atHand = new Map<string, object>();

/** What this screen has read or been told of. Another screen's newer copy is news to it all the same. */
const known = new Map<string, object>();

/** What this screen had to do without so far: the first copy is news, whichever screen has stored it. */
const missed = new Set<string>();

/** Those of which another screen has stored a newer one. */
const stale = new Set<string>();
/** Those for which the store had no room: what it has of them is older. */
const unstored = new Set<string>();

for (const prefix of [MENU_CACHE_PREFIX, BRAIN_PREFIX]) {
  onStoreChange(prefix, ({ key, value, foreign }) => {
    // a copy that another screen has removed stays good here
    if (!foreign || key === undefined || value === undefined) return;
    stale.add(key);
    unstored.delete(key);
  });
}

/** Shared by all who read it: whoever changes something makes a copy. */
export function readCopy<Copy extends object>(key: string): Copy | undefined {
  const before = atHand.get(key);
  if (before && !stale.has(key)) return before as Copy;
  stale.delete(key);
  const stored = readJson<object>(key, key.startsWith(MENU_CACHE_PREFIX) ? asMenuCopy : asRecord);
  const copy = stored ? keepParts(before, stored) : before;
  if (!copy) {
    missed.add(key);
    return undefined;
  }
  const menu = menuOf(key);
  if (menu && !atHand.has(menu)) noteUse(menu);
  atHand.set(key, copy);
  if (!known.has(key) && !missed.has(key)) known.set(key, copy);
  return copy as Copy;
}

/** Says whether other screens will find it too. */
export function writeCopy(key: string, copy: object): boolean {
  return writeCopies([[key, copy]]);
}

/** Entries of one menu. It is kept whole or not at all, as nobody can sell from half of one. */
export function writeCopies(copies: readonly (readonly [key: string, copy: object])[]): boolean {
  const texts = new Map<string, string>();
  for (const [key, copy] of copies) {
    atHand.set(key, copy);
    stale.delete(key);
    unstored.add(key);
    texts.set(key, JSON.stringify(copy));
  }
  const menu = menuOf(copies[0]?.[0] ?? "");
  if (menu) {
    const others = entriesOf(menu).filter((key) => !texts.has(key));
    const lengths = [...texts.values(), ...others.map((key) => readText(key) ?? "")];
    if (
      !makeRoom(
        menu,
        lengths.reduce((sum, { length }) => sum + length, 0),
      )
    ) {
      if (others.length > 0) for (const key of entriesOf(menu)) remove(key);
      return false;
    }
  }
  for (const [key, text] of texts) if (writeText(key, text) === "stored") unstored.delete(key);
  return ![...texts.keys()].some((key) => unstored.has(key));
}

/** Whether other screens, and this one after a reload, find what was written last. */
export function isStored(key: string): boolean {
  return readText(key) !== undefined && !unstored.has(key);
}

/** For a document that the cloud no longer has. */
export function dropCopy(key: string): void {
  for (const copies of [atHand, known, missed, stale, unstored]) copies.delete(key);
  remove(key);
}

/** Takes up what other screens have stored of a menu, also when their news is still on its way. */
export function renewCopies(menu: string): void {
  for (const key of entriesOf(menu)) if (atHand.has(key) && !unstored.has(key)) stale.add(key);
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
  missed.delete(key);
  return !before || isChange(before, copy);
}

/** Menus can take half of the store. The other half is for orders that wait for the cloud. */
const ROOM_FOR_MENUS = 2_600_000;

/** The menu that an entry of the store belongs to, by the key of its first one. */
function menuOf(key: string): string | undefined {
  if (key.startsWith(MENU_CACHE_PREFIX)) return key.replace(/\/menu\/[^/]+$/, "/menu/menustate");
  return /^.*:m2QuickMenu/.exec(key)?.[0];
}

/** All entries of a menu of cards: its submenus can have documents of their own. */
function entriesOf(menu: string): string[] {
  return menu.startsWith(MENU_CACHE_PREFIX) ? keysWith(menu.replace(/menustate$/, "")) : [menu];
}

/** Filled by who knows from which views this device sells. */
export const soldHere: { views: () => readonly string[] } = { views: () => [] };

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
 * branch has without views, then those that nobody has used for longest. What the counter sells from never goes. Answers
 * whether there is room for this one itself.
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
  const sold = soldHere.views();
  const worthOf = (other: string) => {
    if (branchOf(other) !== branch) return 0;
    if (isLegacy(other)) return 1;
    return sold.includes(viewOf(other)) ? 3 : 2;
  };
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

function viewOf(menu: string): string {
  return (menu.startsWith(MENU_CACHE_PREFIX) ? menu.split("/")[3] : menu.split(":")[4]) ?? "";
}

const isLegacy = (menu: string) => menu.startsWith(MENU_CACHE_PREFIX) && !menu.includes("/views/");
