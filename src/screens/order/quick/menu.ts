import { pause } from "../../../base/pause";
import { createSignal } from "../../../base/signal";
import { Brain } from "../../../services/menu/brain";
import { brainEvents } from "../../../services/menu/events";
import { isOutOfStock, stockChanged } from "../../../services/menu/out-of-stock";
import { isCardView } from "../../../services/menu/place";
import { quickRecordsOf } from "../../../services/menu/rules/cards/card-menu";
import { extractMenu } from "../../../services/menu/rules/menu-bundle";
import type { QuickMenu } from "../../../services/menu/rules/quick/quick-choices";
import { indexQuickMenu } from "../../../services/menu/rules/quick/quick-tree";
import { getState, redraw } from "../state";

/**
 * The menu that is on screen. What a tap charges is its price, also when the device has a newer copy already. That of a
 * quick menu takes its place when its news have settled; that of a menu of cards waits for the next guest, as it may put
 * other cards under the finger.
 */

/** Somebody who changes a menu saves many records one after the other. */
const SETTLES_AFTER = 250;

/** Fires when another menu is on screen, or something has sold out. */
export const menuChanged = createSignal();

let menu: QuickMenu | undefined;
let settling: ReturnType<typeof setTimeout> | undefined;

/** Nothing until the device has its first copy. */
export function getQuickMenu(): QuickMenu | undefined {
  return menu;
}

export function followQuickMenu(): void {
  takeMenu();
  brainEvents.listen(({ event }) => {
    // only now it may be known which kind of view it is
    if (event === "view_config_updated" && isCardView(getState().viewId) !== isOfCards) takeMenu();
    if (event !== "m2_quick_updated" || isOfCards) return;
    clearTimeout(settling);
    // on a device without a menu somebody waits for the first one
    settling = setTimeout(() => pause().then(takeMenu), menu ? SETTLES_AFTER : 0);
  });
  stockChanged.listen(tell);
}

let isOfCards = false;

/** Also after a choice of another view. */
export function takeMenu(): void {
  isOfCards = isCardView(getState().viewId);
  const copy = isOfCards ? readCards() : Brain.getM2QuickMenu();
  menu = copy && { ...indexQuickMenu(copy), isSoldOut: isOutOfStock };
  tell();
}

function readCards() {
  const cards = Brain.getMenuState({ viewId: getState().viewId });
  return cards && quickRecordsOf({ ...extractMenu(cards.raw), kioskMenuData: cards.kioskMenuData });
}

function tell(): void {
  menuChanged.emit();
  redraw();
}
