import type { DocumentSnapshot } from "firebase/firestore";
import { MENU_CACHE_PREFIX, readCopy, takeOver, writeCopy } from "./copies";
import { legacyMenuPathFor, menuPathFor, readDocument } from "./documents";
import { brainEvents } from "./events";
import { maybeCacheLayoutFromMenustate } from "./layouts";
import { getEffectiveSystemType, type Place, placeOf } from "./place";
import { isOtherMenu, type MenuBundle, makeMenuBundle, menuSignature } from "./rules/menu-bundle";
import { type BrainMenuState, toMenuState } from "./rules/menu-state";
import type { MenuState } from "./rules/menu-types";

/**
 * The menu documents. A view without one shows the menu that the branch had before it had views, but only once the
 * cloud has said that there is none: that menu has old prices.
 */

export interface MenuWanted extends Partial<Place> {
  /** Without it only the older menu of the branch counts. */
  preferView?: boolean;
}

/** The menu as this device has it, never asking the cloud. Nothing when it has none yet. */
export function getMenuState({ preferView = true, ...wanted }: MenuWanted = {}): BrainMenuState | undefined {
  const place = placeOf(wanted);
  const own = readMenuBundleByPath(menuPathFor(place));
  const isOwn = preferView && !(own && isMissing(own));
  const bundle = isOwn ? own : readMenuBundleByPath(legacyMenuPathFor(place.branch));
  if (!bundle || isMissing(bundle)) return undefined;
  return toMenuState(bundle, { ...place, systemType: getEffectiveSystemType(place) });
}

export function readMenuBundleByPath(menuPath: string): MenuBundle | undefined {
  return readCopy(MENU_CACHE_PREFIX + menuPath);
}

/** Shows all screens of this device a menu that is on its way to the cloud. */
export function saveMenuState({ menustate, ...wanted }: Partial<Place> & { menustate: MenuState }): void {
  const place = placeOf(wanted);
  const sourcePath = menuPathFor(place);
  const bundle = makeMenuBundle(menustate, { ...place, sourcePath }, Date.now());
  writeCopy(MENU_CACHE_PREFIX + sourcePath, bundle);
  keepMenu(bundle, "saveMenuState");
}

/** Reads the view's menu from the cloud, or the older one when the view has none. Says which there was. */
export async function refreshMenuFromFirestore(place: Place): Promise<"view" | "legacy" | "none"> {
  const own = await readDocument(menuPathFor(place));
  takeMenu(place, own);
  if (own.exists()) return "view";
  const legacy = await readDocument(legacyMenuPathFor(place.branch));
  takeMenu(place, legacy);
  return legacy.exists() ? "legacy" : "none";
}

/** Keeps a menu document of the view or its branch, and tells this screen when the menu is another one. */
export function takeMenu(place: Place, document: DocumentSnapshot, via?: "snapshot"): void {
  const sourcePath = document.ref.path;
  const viewId = sourcePath === menuPathFor(place) ? place.viewId : "legacy";
  const menustate: MenuState = document.data() ?? {};
  const bundle = makeMenuBundle(menustate, { branch: place.branch, viewId, sourcePath }, Date.now());
  if (!document.exists()) {
    // a menu that was deleted stays on the device until there is another
    if (readMenuBundleByPath(sourcePath)) return;
    writeCopy(MENU_CACHE_PREFIX + sourcePath, bundle);
    // from now on the view shows the older one, which may have come before
    const legacy = readMenuBundleByPath(legacyMenuPathFor(place.branch));
    if (legacy && !isMissing(legacy)) tellOf(legacy, via);
    return;
  }
  maybeCacheLayoutFromMenustate(place, menustate.layout, via ?? "refresh");
  keepMenu(bundle, via);
}

function keepMenu(bundle: MenuBundle, via?: "snapshot" | "saveMenuState"): void {
  const key = MENU_CACHE_PREFIX + bundle.sourcePath;
  if (takeOver(key, bundle, menuSignature, isOtherMenu)) tellOf(bundle, via);
}

function tellOf(
  { branch, viewId, sourcePath: menuPath }: MenuBundle,
  via?: "snapshot" | "saveMenuState",
): void {
  brainEvents.emit({ event: "menu_updated", branch, viewId, menuPath, via });
}

/** The copy of a document that the cloud does not have. */
function isMissing({ raw }: MenuBundle): boolean {
  return Object.keys(raw).length === 0;
}
