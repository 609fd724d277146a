import type { QuickItem } from "../menu-types";
import type { QuickRecords } from "../quick/quick-changes";
import { isDirect, rankOf } from "../quick/quick-levels";
import { indexQuickMenu, parentsOf, type QuickTree, wayTo } from "../quick/quick-tree";

/** Dishes that stay in a menu where no tap sells them. */

/** Whether taps lead to an item, and sell it or something below it. */
function createIsSold(menu: QuickTree): (id: string) => boolean {
  const known = new Map<string, boolean>();
  const isSold = (id: string): boolean => {
    const item = menu.items.get(id);
    const before = known.get(id);
    if (!item || before !== undefined) return before ?? false;
    // a menu can go round in circles
    known.set(id, false);
    const sells = isDirect(item) || (menu.below.get(id) ?? []).some(({ record }) => isSold(record.id));
    const answer = sells && wayTo(menu, id) !== undefined;
    known.set(id, answer);
    return answer;
  };
  return isSold;
}

/** Of these dishes, those that nobody can order. */
export function findUnsold(menu: QuickRecords, ids: readonly string[]): QuickItem[] {
  const tree = indexQuickMenu(menu);
  const isSold = createIsSold(tree);
  return ids.flatMap((id) => {
    const item = tree.items.get(id);
    return item && rankOf(item.level) === 1 && !isSold(id) ? item : [];
  });
}

/** What a change of one record takes out of sale besides that. What stands below such a dish is not named too. */
export function findLost(menu: QuickRecords, changed: QuickRecords, id: string): QuickItem[] {
  const [wasSold, isSold] = [createIsSold(indexQuickMenu(menu)), createIsSold(indexQuickMenu(changed))];
  const lost = changed.items.filter(
    (item) => item.id !== id && rankOf(item.level) > 0 && wasSold(item.id) && !isSold(item.id),
  );
  const ids = new Set(lost.map((item) => item.id));
  return lost.filter((item) => !parentsOf(item).some((one) => ids.has(one)));
}
