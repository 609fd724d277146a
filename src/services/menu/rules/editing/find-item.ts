import { firstText, wordOf } from "../../../../base/text";
import type { QuickItem } from "../menu-types";
import { isAddOn, rankOf } from "../quick/quick-levels";
import { parentsOf, type QuickTree, titleOf, wayTo } from "../quick/quick-tree";

/** Finds dishes, categories and whatever else a quick menu has, by name, id or kitchen text. */

const MOST = 60;

export const LEAST_LETTERS = 2;

export function findItems(typed: string, items: readonly QuickItem[]): QuickItem[] {
  const query = wordOf(typed);
  if (query.length < LEAST_LETTERS) return [];
  return items
    .map((item) => ({
      item,
      score: scoreOf(item, query),
      label: wordOf(firstText(item.title, item.name, item.id)),
    }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || one.label.localeCompare(other.label))
    .slice(0, MOST)
    .map(({ item }) => item);
}

function scoreOf({ id, title, name, printToKitchen }: QuickItem, query: string): number {
  const label = wordOf(firstText(title, name));
  if (label === query || wordOf(id) === query) return 100;
  if (label.startsWith(query)) return 80;
  if (label.includes(query)) return 65;
  if (wordOf(id).includes(query)) return 55;
  return wordOf(printToKitchen).includes(query) ? 45 : 0;
}

export function levelBadge(level: unknown): string {
  const word = wordOf(level);
  if (word === "category") return "Category";
  return word.replace(/^level(\d+)$/, "Level $1") || "Item";
}

/** What has to be opened for an item to be on screen, from its category down; nothing when it shows nowhere. */
export function pathTo(menu: QuickTree, item: QuickItem): QuickItem[] | undefined {
  // an add-on is chosen like an option, so it is never open itself
  const ids = isAddOn(item) && rankOf(item.level) > 0 ? parentsOf(item) : [item.id];
  for (const one of ids) {
    const way = wayTo(menu, one);
    if (way) return way.flatMap((step) => menu.items.get(step) ?? []);
  }
  return undefined;
}

export const pathText = (path: readonly QuickItem[]) => path.map(titleOf).join(" › ");
