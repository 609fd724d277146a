import { pause } from "../../../base/pause";
import { createSignal } from "../../../base/signal";
import { Brain } from "../../../services/menu/brain";
import { brainEvents } from "../../../services/menu/events";
import { isOutOfStock, stockChanged } from "../../../services/menu/out-of-stock";
import type { QuickMenu } from "../../../services/menu/rules/quick-choices";
import { indexQuickMenu } from "../../../services/menu/rules/quick-tree";
import { redraw } from "../state";

/**
 * The quick menu that is on screen. What a tap charges is its price, also when the device has a newer copy already:
 * that one takes its place when its news have settled.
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
    if (event !== "m2_quick_updated") return;
    clearTimeout(settling);
    // on a device without a menu somebody waits for the first one
    settling = setTimeout(() => pause().then(takeMenu), menu ? SETTLES_AFTER : 0);
  });
  stockChanged.listen(tell);
}

/** Also after a choice of another view. */
export function takeMenu(): void {
  const copy = Brain.getM2QuickMenu();
  menu = copy && { ...indexQuickMenu(copy), isSoldOut: isOutOfStock };
  tell();
}

function tell(): void {
  menuChanged.emit();
  redraw();
}
