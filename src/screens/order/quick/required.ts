import type { CartLine } from "../../../services/cart/rules/lines";
import { getCachedViewConfig } from "../../../services/menu/place";
import type { QuickMenu, QuickPicks } from "../../../services/menu/rules/quick-choices";
import { openLine } from "../../../services/menu/rules/quick-line";
import { findMissing, type MissingChoice } from "../../../services/menu/rules/quick-missing";
import { getState } from "../state";
import { getQuickMenu } from "./menu";

/** What is still to be chosen for a line: shown beside its level while it is edited, and said at Checkout and Kitchen. */

/** For the line that taps change now. */
export function missingNow(): MissingChoice[] {
  const { picks } = getState();
  const menu = getQuickMenu();
  return menu && picks?.edit ? missing(menu, picks) : [];
}

/** For any line of the cart; nothing for what was not sold from the menu on screen. */
export function missingOf(line: CartLine): string | undefined {
  const menu = getQuickMenu();
  const picks = menu && openLine(menu, line, "");
  return menu && picks && missing(menu, picks)[0]?.text;
}

function missing(menu: QuickMenu, picks: QuickPicks): MissingChoice[] {
  const { viewId } = getState();
  return findMissing(menu, picks, getCachedViewConfig({ viewId })?.m2RequiredLevels ?? []);
}
