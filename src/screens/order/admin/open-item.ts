import { rankOf } from "../../../services/menu/rules/quick/quick-levels";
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

/** What was just made stays in view. Where it shows only below further choices, the first such ones are opened. */
export function keepInView(id: string): void {
  whenShown(() => openAbove(id) || openItem(id));
}

function whenShown(show: () => boolean): void {
  if (show()) return;
  const unlisten = menuChanged.listen(() => {
    if (!getState().isAdminMode || show()) unlisten();
  });
}

function openAbove(id: string): boolean {
  const menu = getQuickMenu();
  const path = getState().picks?.path ?? [];
  if (!menu) return false;
  const below = (path: readonly string[]) => {
    const last = rankOf(menu.items.get(path.at(-1) ?? "")?.level);
    const levels = levelsOf(menu, path);
    return {
      isShown: levels.some(({ items, groups }) => [...items, ...groups].some((shown) => shown.id === id)),
      next: levels.find(({ level, items }) => rankOf(level) > last && items.length > 0)?.items ?? [],
    };
  };
  const { isShown, next } = below(path);
  if (isShown) return true;
  for (const item of next) {
    const way = [...path, item.id];
    for (let step = below(way); !step.isShown && step.next[0]; step = below(way)) way.push(step.next[0].id);
    if (!below(way).isShown) continue;
    change({ picks: { path: way, chosen: {} } });
    return true;
  }
  return false;
}
