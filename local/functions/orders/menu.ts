import { joinSubmenus } from "../../../src/services/menu/rules/cards/submenus";
import type { MenuCard, MenuCategory, MenuState } from "../../../src/services/menu/rules/menu-types";
import {
  type FindPrice,
  listCards,
  listPrices,
  readMenuPrice,
} from "../../../src/services/menu/rules/prices";
import type { Reader } from "../../database/types";

/** The prices of a view's menu. Its cards are read only when an id is no quick item. */
export function openMenu(reader: Reader, branch: string, viewId: string): FindPrice {
  let cards: Map<string, number> | undefined;
  return (id) => {
    const quickItem = `${menuPath(branch, viewId)}/menustate/m2QuickItems/${id}`;
    const quick = id.includes("/") ? undefined : reader.get(quickItem);
    if (quick) return readMenuPrice(quick.fields.price);
    cards ??= listPrices(readCards(reader, branch, viewId));
    return cards.get(id);
  };
}

function menuPath(branch: string, viewId: string): string {
  return `branches/${branch}/views/${viewId}/menu`;
}

/** A view without a menu of its own shows another's, so that one prices it too. */
function readCards(reader: Reader, branch: string, viewId: string): (MenuCard | MenuCategory)[] {
  for (const view of [viewId, "main", "m2"]) {
    const found = reader.query({ collection: menuPath(branch, view) });
    const documents = found.map(({ path, fields }) => ({
      id: path.slice(path.lastIndexOf("/") + 1),
      fields,
    }));
    const menu = documents.find(({ id }) => id === "menustate");
    if (!menu) continue;
    return listCards(joinSubmenus(menu.fields as MenuState, documents));
  }
  const older = reader.get(`branches/${branch}/newmenu/menustate`);
  return listCards((older?.fields ?? {}) as MenuState);
}
