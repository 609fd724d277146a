import { firstText, textOf } from "../../../../base/text";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { namedPageOf } from "./behavior";
import type { Menu } from "./join";
import { linkOfId, pageOfTab, tabsOf } from "./links";

/**
 * A menu of cards as programs outside the system read it: each category opens one submenu. One with several tabs opens a
 * submenu that has a card for each of them.
 */
export function asPublished(menu: Menu): Menu {
  const { submenus2 = {}, ...others } = menu;
  const { submenus1 = {}, kioskSubmenus, kioskMenuData } = others;
  // as tills lay them over each other; left in the older place, too, a dish would keep its price there for ever
  const submenus = { ...kioskSubmenus, ...submenus2 };
  const add = (submenu: MenuSubmenu) => {
    submenus[submenu.id] ??= submenu;
  };

  function linked(category: MenuCategory, index: number): MenuCategory {
    if (textOf(category.submenuId) !== "") return category;
    const tabs = tabsOf(category);
    const cards = tabs.flatMap((tab, at): MenuCard | [] => {
      const { title, name } = submenus1[tab] ?? {};
      const target = pageOfTab(submenus1[tab]);
      if (target === "") return [];
      const label = firstText(title, name, tab) || `Menu ${at + 1}`;
      const card = { id: safeMenuId(`nav_${tab}`), title: label, name: label, description: "", price: 0 };
      return { ...card, behavior: "OPEN_SUBMENU", targetSubmenuId: target };
    });
    const [only] = cards;
    if (tabs.length === 1 && only) return { ...category, submenuId: only.targetSubmenuId! };
    if (tabs.length > 0) {
      const id = safeMenuId(`m2_cat_${safeMenuId(firstText(category.id) || `cat_${index}`)}`);
      add({ id, name: nameOf(category) || "Menu", cards });
      return { ...category, submenuId: id };
    }
    const own = textOf(category.id);
    const opened = namedPageOf(category) || (own.startsWith("cat_") ? linkOfId(own) : "");
    return opened === "" ? category : { ...category, submenuId: opened };
  }

  const categories = (kioskMenuData.categories ?? []).map(linked);
  for (const category of categories) {
    const id = textOf(category.submenuId);
    if (id !== "") add({ id, name: nameOf(category) || id, cards: [] });
  }
  return { ...others, kioskMenuData: { ...kioskMenuData, categories }, kioskSubmenus: submenus };
}

const nameOf = ({ name, title }: MenuCategory) => firstText(name, title);

/** Other programs take only these letters in an id. */
function safeMenuId(raw: string): string {
  return (raw.trim() || "id").replace(/[^A-Za-z0-9:_-]+/g, "_").slice(0, 120);
}
