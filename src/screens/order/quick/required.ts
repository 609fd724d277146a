import type { CartLine } from "../../../services/cart/rules/lines";
import { getCachedViewConfig } from "../../../services/menu/place";
import type { QuickItem } from "../../../services/menu/rules/menu-types";
import { openLine } from "../../../services/menu/rules/quick/quick-line";
import { findMissing } from "../../../services/menu/rules/quick/quick-missing";
import { getState } from "../state";
import { getQuickMenu } from "./menu";

/**
 * What is still to be chosen for a line before its order goes to the kitchen; nothing for what was not sold from the menu
 * on screen.
 */
export function missingOf(line: CartLine): string | undefined {
  const menu = getQuickMenu();
  const picks = menu && openLine(menu, line, "");
  const required = getCachedViewConfig({ viewId: getState().viewId })?.m2RequiredLevels ?? [];
  return menu && picks && findMissing(menu, picks, required)[0]?.text;
}

/** A dish that was tapped, and that only a size or the like would have put into the cart. */
export function openDish(): QuickItem | undefined {
  const { picks } = getState();
  const dish = picks?.edit ? undefined : getQuickMenu()?.items.get(picks?.path[1] ?? "");
  // a card menu also opens what is no dish
  return dish?.ofCards ? undefined : dish;
}
