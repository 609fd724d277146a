import { isRecord, recordOf } from "../../../base/text";
import type { MenuData, MenuState, MenuSubmenu, Submenu1Tab } from "./menu-types";
import { stableSig, toMillis } from "./signature";

/** Where a device keeps its copies, each under the path of its document. */
export const MENU_CACHE_PREFIX = "zel:menuBundle:v1:";

/** A device's copy of one menu document. */
export interface MenuBundle {
  /** The document itself. */
  raw: MenuState;
  manifest: MenuManifest;
  savedAt: number;
  /** When this device has last changed the view's menu itself, also a submenu that has a document of its own. */
  changedAt?: number | undefined;
  branch: string;
  /** "legacy" for the menu that the branch had before it had views. */
  viewId: string;
  /** The document's path in the cloud. */
  sourcePath: string;
}

/** By which a change of the document is noticed without looking through the whole menu. */
export interface MenuManifest {
  bundleVersion?: string | number;
  bundleHash?: string | number;
  updatedAt?: number;
}

export interface MenuMaps {
  kioskMenuData?: MenuData;
  kioskSubmenus?: Record<string, MenuSubmenu>;
  submenus1?: Record<string, Submenu1Tab>;
  submenus2?: Record<string, MenuSubmenu>;
}

export function makeMenuBundle(
  raw: MenuState,
  place: Pick<MenuBundle, "branch" | "viewId" | "sourcePath">,
  savedAt: number,
): MenuBundle {
  const { bundleVersion, bundleHash } = raw;
  const updatedAt = toMillis(raw.updatedAt) || undefined;
  return { raw, manifest: { bundleVersion, bundleHash, updatedAt }, savedAt, ...place };
}

/**
 * A copy as it is stored. The restaurant's older applications store theirs in the same place, with times of another form;
 * what has no document in it is none.
 */
export function asMenuCopy(value: unknown): object | undefined {
  if (!isRecord(value) || !isRecord(value.raw)) return undefined;
  const manifest = recordOf(value.manifest);
  return { ...value, manifest: { ...manifest, updatedAt: toMillis(manifest.updatedAt) || undefined } };
}

/** The menu inside a document, under whichever of its names. */
export function extractMenu(menustate: MenuState): MenuMaps {
  const { submenus1, submenus2 } = menustate;
  return {
    kioskMenuData: menustate.kioskMenuData ?? menustate.menuData,
    kioskSubmenus: menustate.kioskSubmenus ?? menustate.submenus,
    submenus1,
    submenus2,
  };
}

export function menuSignature({ manifest, raw }: MenuBundle): string {
  const { bundleHash, bundleVersion, updatedAt } = manifest;
  const state = updatedAt ? `upd:${updatedAt}` : `sig:${contentSignature(raw)}`;
  const hash = String(bundleHash || "").trim();
  if (hash !== "") return `hash:${hash}:${state}`;
  return bundleVersion === undefined || bundleVersion === null ? state : `ver:${bundleVersion}:${state}`;
}

/** Whether a copy whose signature has moved holds another menu, or only a time where there was none. */
export function isOtherMenu(before: MenuBundle, now: MenuBundle): boolean {
  const areDated = before.manifest.updatedAt !== undefined && now.manifest.updatedAt !== undefined;
  return areDated || contentSignature(before.raw) !== contentSignature(now.raw);
}

function contentSignature(menustate: MenuState): string {
  const {
    kioskMenuData = null,
    kioskSubmenus = null,
    submenus1 = null,
    submenus2 = null,
  } = extractMenu(menustate);
  return stableSig({ kioskMenuData, kioskSubmenus, submenus1, submenus2 });
}
