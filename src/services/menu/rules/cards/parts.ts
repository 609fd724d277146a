import type { CardHome, MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { namesOf } from "../quick/quick-tree";
import { emptyList } from "./changes";
import type { Menu } from "./join";

/**
 * The menu with one part of it changed. `change` is given nothing for a part that is not there, and makes one by its answer;
 * nothing back takes the part away. All others stay the same objects.
 */
type Change<Part> = (part: Part | undefined) => Part | undefined;

export function withCategory(menu: Menu, id: string, change: Change<MenuCategory>): Menu {
  const { kioskMenuData: main } = menu;
  return { ...menu, kioskMenuData: { ...main, categories: withPart(main.categories, id, change) } };
}

export function withSubmenu(menu: Menu, id: string, change: Change<MenuSubmenu>): Menu {
  const { [id]: before, ...others } = menu.kioskSubmenus;
  const next = change(before);
  return { ...menu, kioskSubmenus: next ? { ...menu.kioskSubmenus, [id]: next } : others };
}

/** A card of a submenu that is there. */
export function withCard(menu: Menu, submenuId: string, id: string, change: Change<MenuCard>): Menu {
  const before = cardsOf(menu, submenuId);
  const next = withPart(before, id, change);
  // a card that comes or goes ends the flat list of older menus, from which it would come back
  const base = next.length === before.length ? menu : emptyList(menu);
  const cards =
    base === menu ? next : withPart(cardsOf(base, submenuId), id, () => next.find((card) => card.id === id));
  return withSubmenu(base, submenuId, (submenu) => submenu && { ...submenu, cards });
}

/** A card, or a category. */
export function findCard(
  { kioskMenuData, kioskSubmenus }: Menu,
  { page, id }: CardHome,
): MenuCard | MenuCategory | undefined {
  const cards = page === undefined ? kioskMenuData.categories : kioskSubmenus[page]?.cards;
  return cards?.find((card) => card.id === id);
}

/** Without a card or category, or without one option of a choice. What it opens stays in the menu. */
export function withoutCard(menu: Menu, { page, id }: CardHome, option?: string): Menu {
  if (page === undefined) return withCategory(emptyList(menu), id, () => undefined);
  if (option === undefined) return withCard(menu, page, id, () => undefined);
  return withCard(menu, page, id, (card) => {
    const names = namesOf(card?.options ?? []);
    return card && { ...card, options: card.options?.filter((_, at) => names[at] !== option) ?? null };
  });
}

const cardsOf = (menu: Menu, submenuId: string) => menu.kioskSubmenus[submenuId]?.cards ?? [];

function withPart<Part extends { id: string }>(
  parts: readonly Part[] = [],
  id: string,
  change: Change<Part>,
): Part[] {
  const isThere = parts.some((part) => part.id === id);
  if (isThere) return parts.flatMap((part) => (part.id === id ? (change(part) ?? []) : part));
  const made = change(undefined);
  return made ? [...parts, made] : [...parts];
}
