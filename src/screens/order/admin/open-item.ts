import { levelsOf, wayTo } from "../../../services/menu/rules/quick/quick-tree";
import { getQuickMenu, menuChanged } from "../quick/menu";
import { change, getState } from "../state";
import { selectItem } from "./state";

/** Opens the way to a dish or category, and chooses it for the header's tools. Answers whether it shows anywhere. */
function openItem(id: string): boolean {
  const menu = getQuickMenu();
  const path = menu && wayTo(menu, id, getState().picks?.path[0]);
  if (!path) return false;
  change({ picks: { path, chosen: {} } });
  selectItem(id);
  return true;
}

/** The same for one that was just made: the screen has it in a moment. */
export function openNewItem(id: string): void {
  whenShown(() => openItem(id));
}

/** What was just made stays in view. Where its level shows only after another choice, that is opened. */
export function keepInView(id: string): void {
  whenShown(() => isInView(id) || openItem(id));
}

function whenShown(show: () => boolean): void {
  if (show()) return;
  const unlisten = menuChanged.listen(() => {
    if (!getState().isAdminMode || show()) unlisten();
  });
}

function isInView(id: string): boolean {
  const menu = getQuickMenu();
  const levels = menu ? levelsOf(menu, getState().picks?.path ?? []) : [];
  return levels.some(({ items, groups }) => [...items, ...groups].some((shown) => shown.id === id));
}
