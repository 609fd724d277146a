import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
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
