import type { CartLine } from "../../../services/cart/rules/lines";
import { getCachedViewConfig } from "../../../services/menu/place";
import type { QuickItem } from "../../../services/menu/rules/menu-types";
import {
  openDishOf,
  type QuickMenu,
  type QuickPicks,
} from "../../../services/menu/rules/quick/quick-choices";
import { findMissing, type MissingChoice } from "../../../services/menu/rules/quick/quick-missing";
import { shownLevels } from "../layout/areas";
import { getState } from "../state";
import { picksOf } from "./levels";
import { getQuickMenu } from "./menu";

/**
 * What is still to be chosen for a line before its order goes to the kitchen; nothing for what was not sold from the menu
 * on screen.
 */
export function missingOf(line: CartLine): string | undefined {
  const menu = getQuickMenu();
  const picks = menu && picksOf(menu, line);
  return menu && picks && missingIn(menu, picks)[0]?.text;
}

/** On the levels that the category shows. */
export function missingIn(menu: QuickMenu, picks: QuickPicks): MissingChoice[] {
  const { viewId } = getState();
  const shown = shownLevels(menu, viewId, picks.path[0] ?? "");
  const isShown = (level: string) => shown.some((other) => other === level);
  const required = getCachedViewConfig({ viewId })?.m2RequiredLevels ?? [];
  return findMissing(menu, picks, required.filter(isShown)).filter(({ levels }) => levels.every(isShown));
}

/** Tapped, and not in the cart yet. */
export function openDish(): QuickItem | undefined {
  const menu = getQuickMenu();
  return menu && openDishOf(menu, getState().picks);
}
