import { type QuickCard, type QuickMenu, type QuickPicks, tapCard } from "./quick-choices";
import { rankOf } from "./quick-levels";
import { isStanding, levelsOf } from "./quick-tree";

/**
 * The way through a menu for who changes it: a tap only moves the path. Nothing is sold or chosen, and what has sold out
 * opens like everything else.
 */
export function walkTo(menu: QuickMenu, picks: QuickPicks, { id }: QuickCard): QuickPicks {
  const item = menu.items.get(id);
  const isOnScreen =
    item &&
    (rankOf(item.level) === 0 || levelsOf(menu, picks.path).some(({ items }) => items.includes(item)));
  if (!isOnScreen) return picks;
  const page = item.ofCards?.opens;
  if (page) return walkTo(menu, picks, { id: page });
  // a category may stand for the first of its pages, which a tap finds
  if (rankOf(item.level) === 0)
    return onlyWay(tapCard({ ...menu, isSoldOut: () => false }, picks, { id }).picks);
  const above = picks.path.filter((other) => rankOf(menu.items.get(other)?.level) < rankOf(item.level));
  return { path: [...above, id], chosen: {} };
}

const onlyWay = ({ path }: QuickPicks): QuickPicks => ({ path, chosen: {} });

/** The way in a menu that has changed: it ends before the first card that is gone. */
export function keepWay(menu: QuickMenu, { path }: QuickPicks): QuickPicks {
  const kept: string[] = [];
  for (const id of path) {
    const isThere = kept.length === 0 ? menu.items.has(id) : isStanding(menu, kept, id);
    if (!isThere) break;
    kept.push(id);
  }
  const first = menu.categories.find(({ ofCards }) => !ofCards)?.id;
  return { path: kept.length === 0 && first !== undefined ? [first] : kept, chosen: {} };
}
