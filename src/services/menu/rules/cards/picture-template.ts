import { textOf } from "../../../../base/text";
import type { MenuCard, MenuCategory } from "../menu-types";
import type { Menu } from "./join";

/** For pictures that are called like their dishes: one address for all of them, with "{title}" in it. */

export function buildImageUrlFromTemplate(template: string, title: string): string {
  const [address, name] = [template.trim(), title.trim()];
  if (address === "" || name === "") return "";
  return address.replace(/\{title\}/gi, () => encodeURIComponent(name));
}

/** The menu with that picture on each card that has a name, and how many those are. */
export function withPicturesOf(template: string, menu: Menu): { menu: Menu; count: number } {
  let count = 0;
  const draw = <Entry extends MenuCard | MenuCategory>(cards: readonly Entry[] = []) =>
    cards.map((card) => {
      const imageUrl = buildImageUrlFromTemplate(template, textOf(card.title || card.name || card.id));
      if (imageUrl === "") return card;
      count++;
      return { ...card, imageUrl };
    });
  const { categories, cards } = menu.kioskMenuData;
  const submenus = Object.entries(menu.kioskSubmenus).map(([id, submenu]) => [
    id,
    submenu.cards ? { ...submenu, cards: draw(submenu.cards) } : submenu,
  ]);
  const next = {
    ...menu,
    kioskMenuData: {
      ...menu.kioskMenuData,
      ...(categories && { categories: draw(categories) }),
      ...(cards && { cards: draw(cards) }),
    },
    kioskSubmenus: Object.fromEntries(submenus),
  };
  return { menu: next, count };
}
