import { newestMenu } from "../../../../services/menu/edits/card-entry";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { linkOf, pageOfTab } from "../../../../services/menu/rules/cards/links";
import { findCard } from "../../../../services/menu/rules/cards/parts";
import type {
  CardHome,
  MenuCard,
  MenuCategory,
  QuickItem,
  QuickLevel,
} from "../../../../services/menu/rules/menu-types";
import { rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import type { CardOnScreen } from "../../menu/tools";
import { getShownRecords } from "../../quick/menu";
import { getState } from "../../state";
import { openPath } from "./menu";

/** Which stored card of a menu of cards stands behind one on screen. */

interface StoredCard extends CardHome {
  card: MenuCard | MenuCategory;
}

function findStored(home: CardHome, menu: Menu | undefined): StoredCard | undefined {
  const card = menu && findCard(menu, home);
  return card && { ...home, card };
}

const homesOf = (id: string): readonly CardHome[] => {
  const { items = [], customizations = [] } = getShownRecords() ?? {};
  return [...customizations, ...items].find((record) => record.id === id)?.madeOf ?? [];
};

/** Menus of the oldest kind are only sold from until they are published. */
export const ONLY_SOLD =
  "❌ This menu is of an older kind. Press Publish once, then its dishes can be changed.";
export const isOnlySold = () => newestMenu(getState().viewId)?.submenus2 !== undefined;

/** For a card that cannot be changed. */
export const saysNoCard = () => (isOnlySold() ? ONLY_SOLD : "❌ Somebody has deleted this card meanwhile.");

/** Of equal cards in several submenus the one in the submenu that is open. */
export function storedCardOf({ id, group = id }: Pick<CardOnScreen, "id" | "group">): StoredCard | undefined {
  const menu = newestMenu(getState().viewId);
  const homes = homesOf(group);
  const open = openSubmenus();
  const home = homes.find(({ page }) => page !== undefined && open.includes(page)) ?? homes[0];
  return home && findStored(home, menu);
}

/** From the category down, or only the one whose cards stand on this level. */
export function openSubmenus(level?: QuickLevel): string[] {
  const menu = newestMenu(getState().viewId);
  const rank = rankOf(level);
  // what a category opens stands on the first level, and all others below a dish
  const isAbove = (item: QuickItem) =>
    rankOf(item.level) < rank && rankOf(item.level) >= Math.min(1, rank - 1);
  const path = level === undefined ? openPath() : openPath().filter(isAbove).slice(-1);
  const links = path.flatMap(({ id }) => {
    const behind = homesOf(id).map((home) => {
      const stored = findStored(home, menu);
      return stored ? linkOf(stored.card, home.page === undefined) : "";
    });
    // a tab that only its category names is no card
    return [pageOfTab(menu?.submenus1?.[id]), ...behind];
  });
  return links.filter((page) => menu?.kioskSubmenus[page]);
}
