import { type Documents, joinMenu } from "./cards/join";
import { extractMenu, type MenuBundle, type MenuMaps } from "./menu-bundle";
import type { MenuData, MenuState, MenuSubmenu } from "./menu-types";
import { normalizeKioskMenuData, normalizeSubmenuMap } from "./places/placement";
import { toMillis } from "./signature";

/** A view's menu as the screens read it. It is shared: whoever changes something makes copies. */
export interface BrainMenuState extends MenuMaps, Pick<MenuBundle, "manifest" | "savedAt" | "sourcePath"> {
  branch: string;
  viewId: string;
  systemType: string;
  publishedAt?: number;
  kioskMenuData: MenuData;
  /** Empty in quick views, which keep their cards in `submenus2`. */
  kioskSubmenus: Record<string, MenuSubmenu>;
  /** As it is stored, without the places that are made for its cards; of a card view in one piece. */
  raw: MenuState;
}

/** `submenus` are those of a card view that have documents of their own. */
export function toMenuState(
  { raw: stored, manifest, savedAt, sourcePath }: MenuBundle,
  view: Pick<BrainMenuState, "branch" | "viewId" | "systemType">,
  submenus?: Documents,
): BrainMenuState {
  const raw = submenus ? joinMenu({ ...submenus, menustate: { ...stored } }) : stored;
  const publishedAt = toMillis(raw.publishedAt) || undefined;
  return {
    ...view,
    sourcePath,
    savedAt,
    publishedAt,
    manifest,
    ...adapt(extractMenu(raw), view.systemType),
    raw,
  };
}

function adapt(menu: MenuMaps, systemType: string) {
  if (systemType === "m2") {
    return {
      kioskMenuData: normalizeKioskMenuData(menu.kioskMenuData, "cellNumber"),
      kioskSubmenus: {},
      submenus1: menu.submenus1,
      submenus2: menu.submenus2 && normalizeSubmenuMap(menu.submenus2, "cellNumber"),
    };
  }
  return {
    kioskMenuData: normalizeKioskMenuData(menu.kioskMenuData, "position"),
    kioskSubmenus: normalizeSubmenuMap(menu.kioskSubmenus, "position"),
  };
}
