import { createSignal } from "../../../base/signal";
import { isOutOfStock, stockChanged } from "../../../services/menu/out-of-stock";
import { isCardView } from "../../../services/menu/place";
import type { QuickRecords } from "../../../services/menu/rules/quick/quick-changes";
import type { QuickMenu } from "../../../services/menu/rules/quick/quick-choices";
import { indexQuickMenu } from "../../../services/menu/rules/quick/quick-tree";
import { readSoldMenu } from "../../../services/menu/sold-menu";
import { getState, redraw } from "../state";

/**
 * The menu that is on screen. What a tap charges is its price, also when the device has a newer copy already:
 * `menu/update-gate.ts` says when that takes its place.
 */

/** Fires when another menu is on screen, or something has sold out. */
export const menuChanged = createSignal();

let menu: QuickMenu | undefined;
let records: QuickRecords | undefined;

/** Nothing until the device has its first copy. */
export function getQuickMenu(): QuickMenu | undefined {
  return menu;
}

/** What it was made of. */
export function getShownRecords(): QuickRecords | undefined {
  return records;
}

export function followSoldOut(): void {
  stockChanged.listen(tell);
}

let isOfCards = false;

/** Whether the view has turned out to be of the other kind. */
export const isOtherKind = () => isCardView(getState().viewId) !== isOfCards;

/** The newest one that the device has. */
export function takeMenu(): void {
  const { viewId } = getState();
  isOfCards = isCardView(viewId);
  showMenu(readSoldMenu(viewId));
}

export function showMenu(next: QuickRecords | undefined): void {
  records = next;
  menu = next && { ...indexQuickMenu(next), isSoldOut: isOutOfStock };
  tell();
}

function tell(): void {
  menuChanged.emit();
  redraw();
}
