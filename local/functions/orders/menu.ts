import { byName, joinMenu } from "../../../src/services/menu/rules/cards/join";
import type { MenuCard, MenuCategory } from "../../../src/services/menu/rules/menu-types";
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

/** A view without a menu of its own shows the one that the branch had before it had views. */
function readCards(reader: Reader, branch: string, viewId: string): (MenuCard | MenuCategory)[] {
  const found = reader.query({ collection: menuPath(branch, viewId) });
  const documents = byName(
    found.map(({ path, fields }) => ({ id: path.slice(path.lastIndexOf("/") + 1), fields })),
  );
  const older = documents.menustate ? undefined : reader.get(`branches/${branch}/newmenu/menustate`)?.fields;
  return listCards(joinMenu({ ...documents, older }));
}
