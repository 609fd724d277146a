import type { DocumentSnapshot } from "firebase/firestore/lite";
import { pause } from "../../base/pause";
import { readCopy, renewCopies, takeOver, writeCopy } from "./copies";
import { legacyMenuPathFor, menuPathFor, readSoon, viewPathFor } from "./documents";
import { brainEvents } from "./events";
import { maybeCacheLayoutFromMenustate } from "./layouts";
import { getEffectiveSystemType, mayHaveCards, type Place, placeOf } from "./place";
import type { Documents } from "./rules/cards/join";
import {
  isOtherMenu,
  MENU_CACHE_PREFIX,
  type MenuBundle,
  makeMenuBundle,
  menuSignature,
} from "./rules/menu-bundle";
import { type BrainMenuState, toMenuState } from "./rules/menu-state";
import type { MenuState } from "./rules/menu-types";
import { isSame, keepParts } from "./rules/same";
import { forgetJoined, getSubmenus, isJustChanged, keepSubmenus, refreshSubmenus } from "./submenus";

/**
 * The menu documents. A view without one shows the menu that the branch had before it had views, but only once the
 * cloud has said that there is none: that menu has old prices.
 */

/** Documents that are kept between two taps. */
const PART = 10;

interface MenuWanted extends Partial<Place> {
  /** Without it only the older menu of the branch counts. */
  preferView?: boolean;
}

/**
 * The menu as this device has it, never asking the cloud. Nothing when it has none yet. Until something changes it is the
 * same record, and a card that has not changed is the same after that, too.
 */
export function getMenuState({ preferView = true, ...wanted }: MenuWanted = {}): BrainMenuState | undefined {
  const place = placeOf(wanted);
  const own = readMenuBundleByPath(menuPathFor(place));
  const isOwn = preferView && !(own && isMissing(own));
  const bundle = isOwn ? own : readMenuBundleByPath(legacyMenuPathFor(place.branch));
  if (!bundle || isMissing(bundle)) return undefined;
  const systemType = getEffectiveSystemType(place);
  const submenus = mayHaveCards(place) ? (preferView ? getSubmenus(place) : NONE) : undefined;
  const key = `${menuPathFor(place)}:${preferView}`;
  const last = lastStates.get(key);
  if (last?.bundle === bundle && last.submenus === submenus && last.state.systemType === systemType) {
    return last.state;
  }
  const state = toMenuState(bundle, { ...place, systemType }, submenus);
  lastStates.set(key, { bundle, submenus, state });
  return state;
}

const NONE: Documents = {};
const lastStates = new Map<
  string,
  { bundle: MenuBundle; submenus: Documents | undefined; state: BrainMenuState }
>();

export function readMenuBundleByPath(menuPath: string): MenuBundle | undefined {
  return readCopy(MENU_CACHE_PREFIX + menuPath);
}

/** Shows all screens of this device a menu that is on its way to the cloud. Answers whether it was another one. */
export function saveMenuState({ menustate, ...wanted }: Partial<Place> & { menustate: MenuState }): boolean {
  const place = placeOf(wanted);
  const sourcePath = menuPathFor(place);
  const changedAt = Date.now();
  const bundle = { ...makeMenuBundle(menustate, { ...place, sourcePath }, changedAt), changedAt };
  writeCopy(MENU_CACHE_PREFIX + sourcePath, bundle);
  return keepMenu(bundle, "saveMenuState");
}

/** A menu in the documents of which it is made, for who changes it. Asks the cloud when the device has none. */
export async function readMenuDocuments(place: Place): Promise<Documents> {
  const path = menuPathFor(place);
  renewCopies(MENU_CACHE_PREFIX + path);
  forgetJoined(place);
  if (!readMenuBundleByPath(path)) await refreshMenuFromFirestore(place);
  const own = readMenuBundleByPath(path);
  const older = readMenuBundleByPath(legacyMenuPathFor(place.branch));
  return {
    ...getSubmenus(place),
    menustate: own && !isMissing(own) ? { ...own.raw } : null,
    older: older && !isMissing(older) ? { ...older.raw } : null,
  };
}

/** The copies as they are now: another one later on is newer than what is read from here on. */
export function copiesOf(place: Place): Record<string, unknown> {
  return { ...getSubmenus(place), menustate: readMenuBundleByPath(menuPathFor(place)) };
}

/**
 * Shows all screens of this device what the cloud had when `before` were its copies. Where one has changed since, somebody else
 * was faster than this answer: that document is read once more.
 */
export async function keepMenuDocuments(
  place: Place,
  documents: Documents,
  before: Record<string, unknown>,
): Promise<void> {
  const now = copiesOf(place);
  const isNewer = (name: string) => name !== "older" && now[name] !== before[name];
  const names = Object.keys(documents);
  await keepAll(
    place,
    Object.fromEntries(names.filter((name) => !isNewer(name)).map((name) => [name, documents[name]])),
  );
  const newer = names.filter(isNewer);
  if (newer.length === 0) return;
  const read = async (name: string) => [
    name,
    (await readSoon(`${viewPathFor(place)}/menu/${name}`)).data() ?? null,
  ];
  await Promise.all(newer.map(read)).then(
    (fields) => keepMenuDocuments(place, Object.fromEntries(fields), now),
    // it is saved; the next look finds the rest
    (error) => console.warn("[MENU] Not read once more:", error),
  );
}

async function keepAll(place: Place, { menustate, older, ...submenus }: Documents): Promise<void> {
  const names = Object.keys(submenus);
  let isNews = false;
  for (let at = 0; at < names.length; at += PART) {
    if (at > 0) await pause(100);
    const part = names.slice(at, at + PART).map((name) => [name, submenus[name]]);
    isNews = keepSubmenus(place, Object.fromEntries(part)) || isNews;
  }
  const isTold = menustate && saveMenuState({ ...place, menustate });
  if (isNews && !isTold) tellOfSubmenus(place, "saveMenuState");
}

export function tellOfSubmenus(place: Place, via?: "snapshot" | "saveMenuState"): void {
  brainEvents.emit({ event: "menu_updated", ...place, menuPath: menuPathFor(place), via });
}

/** Reads the view's menu from the cloud, or the older one when the view has none. Says which there was. */
export async function refreshMenuFromFirestore(place: Place): Promise<"view" | "legacy" | "none"> {
  // first: nobody sells from the old copies inside the menu document
  const hasNews = mayHaveCards(place) && (await refreshSubmenus(place));
  const own = await refresh(place, menuPathFor(place));
  if (hasNews && !own.isTold) tellOfSubmenus(place);
  if (own.isThere) return "view";
  const legacy = await refresh(place, legacyMenuPathFor(place.branch));
  return legacy.isThere ? "legacy" : "none";
}

/** Keeps live news of the view's menu document, unless they are older than what this device has saved since. */
export async function takeMenuNews(place: Place, document: DocumentSnapshot): Promise<void> {
  const path = menuPathFor(place);
  const before = readMenuBundleByPath(path);
  const isKnown = () => isSame({ ...before?.raw, updatedAt: null }, { ...document.data(), updatedAt: null });
  // without an answer the news hold: newer ones would follow, and nobody would tell of these again
  const read = isJustChanged(place) && !isKnown() ? await readSoon(path).catch(() => document) : document;
  const now = readMenuBundleByPath(path);
  // another window may have it already, and this screen has not been told
  if (now && now !== before) keepMenu(now, "snapshot");
  else takeMenu(place, read, "snapshot");
}

async function refresh(place: Place, path: string): Promise<{ isThere: boolean; isTold: boolean }> {
  const before = readMenuBundleByPath(path);
  const document = await readSoon(path);
  // what has come meanwhile is newer, and nobody would tell of it again
  const isTold = readMenuBundleByPath(path) === before && takeMenu(place, document);
  return { isThere: document.exists(), isTold };
}

/**
 * Keeps a menu document of the view or its branch, and tells this screen when the menu is another one. Answers whether it
 * was.
 */
export function takeMenu(place: Place, document: DocumentSnapshot, via?: "snapshot"): boolean {
  const sourcePath = document.ref.path;
  const viewId = sourcePath === menuPathFor(place) ? place.viewId : "legacy";
  const { raw, changedAt } = readMenuBundleByPath(sourcePath) ?? {};
  const menustate: MenuState = keepParts(raw, document.data() ?? {});
  const about = { branch: place.branch, viewId, sourcePath };
  const bundle = { ...makeMenuBundle(menustate, about, Date.now()), changedAt };
  if (!document.exists()) {
    // a menu that was deleted stays on the device until there is another
    if (readMenuBundleByPath(sourcePath)) return false;
    writeCopy(MENU_CACHE_PREFIX + sourcePath, bundle);
    // from now on the view shows the older one, which may have come before, or is known to have none
    const legacy = readMenuBundleByPath(legacyMenuPathFor(place.branch));
    if (!legacy || (isMissing(legacy) && !hasNoMenu(place))) return false;
    tellOf(
      { ...legacy, branch: place.branch, viewId: "legacy", sourcePath: legacyMenuPathFor(place.branch) },
      via,
    );
    return true;
  }
  maybeCacheLayoutFromMenustate(place, menustate.layout, via ?? "refresh");
  return keepMenu(bundle, via);
}

/** Tells this screen when it is another menu. Answers whether it was. */
export function keepMenu(bundle: MenuBundle, via?: "snapshot" | "saveMenuState"): boolean {
  const key = MENU_CACHE_PREFIX + bundle.sourcePath;
  const isNews = takeOver(key, bundle, menuSignature, isOtherMenu);
  if (isNews) tellOf(bundle, via);
  return isNews;
}

function tellOf(
  { branch, viewId, sourcePath: menuPath }: MenuBundle,
  via?: "snapshot" | "saveMenuState",
): void {
  brainEvents.emit({ event: "menu_updated", branch, viewId, menuPath, via });
}

/** The cloud has said that there is no menu yet, neither the view's nor an older one. */
export function hasNoMenu(place: Place): boolean {
  const copies = [menuPathFor(place), legacyMenuPathFor(place.branch)].map(readMenuBundleByPath);
  return copies.every((copy) => copy !== undefined && isMissing(copy));
}

/** The copy of a document that the cloud does not have. */
function isMissing({ raw }: MenuBundle): boolean {
  return Object.keys(raw).length === 0;
}
