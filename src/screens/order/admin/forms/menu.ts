import { getM2QuickMenu } from "../../../../services/menu/quick-menu";
import type { QuickItem } from "../../../../services/menu/rules/menu-types";
import type { QuickRecords } from "../../../../services/menu/rules/quick/quick-changes";
import { showToast } from "../../../../ui/overlays/toast";
import { getQuickMenu, getShownRecords } from "../../quick/menu";
import { getState } from "../../state";

/** What a form of Admin Mode knows of the menu on screen. */

/** The newest records that this device has. */
export function currentRecords(): QuickRecords {
  const { viewId } = getState();
  return getM2QuickMenu({ viewId }) ?? getShownRecords() ?? { items: [], customizations: [] };
}

/** The cards that are open, from the category down. */
export function openPath(): QuickItem[] {
  const menu = getQuickMenu();
  return (getState().picks?.path ?? []).flatMap((id) => menu?.items.get(id) ?? []);
}

/** Says so when the device has no menu yet: nobody could know where something new belongs. */
export function hasMenu(): boolean {
  // a form that has loaded late must not stand over an order
  if (!getState().isAdminMode) return false;
  if (getQuickMenu()) return true;
  showToast("The menu is being loaded. Try again in a moment.");
  return false;
}
