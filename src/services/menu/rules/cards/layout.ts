import type { MenuCard, MenuCategory } from "../menu-types";
import { placeCard } from "../places/card-places";
import { END, layOut, orderByPlace } from "../places/layout";
import { positionOf } from "../places/placement";
import { CATEGORY, type Menu } from "./join";
import { withSubmenu } from "./parts";

/** New places for all cards of a page, or of a whole view. */

export interface LaidOut {
  menu: Menu;
  categories: number;
  /** Of submenus. */
  cards: number;
  notes: number;
  steps: number;
}

/** The main menu, or a submenu. */
export function layOutPage(menu: Menu, page: string | undefined, gap: number): LaidOut {
  if (page === undefined) {
    const categories = layOutCategories(menu, gap);
    const counts = { categories: categories.length, cards: 0, notes: 0, steps: 0 };
    return { menu: { ...menu, kioskMenuData: { ...menu.kioskMenuData, categories } }, ...counts };
  }
  const { cards = [] } = menu.kioskSubmenus[page] ?? {};
  const { positions, notes, steps } = layOut(cards, gap, END - gap);
  const placed = cards.map((card, at) => placeCard(card, positions[at]!));
  const next = withSubmenu(menu, page, (submenu) => submenu && { ...submenu, cards: placed });
  return { menu: next, categories: 0, cards: cards.length, notes, steps };
}

/** Without gaps, and each page's cards in the order in which they stood. */
export function layOutView(menu: Menu): LaidOut {
  const counts = { cards: 0, notes: 0, steps: 0 };
  const pages = Object.entries(menu.kioskSubmenus).map(([id, submenu]) => {
    const cards = byPlace(submenu.cards ?? []);
    const { positions, notes, steps } = layOut(cards, 0, END);
    counts.cards += cards.length;
    counts.notes += notes;
    counts.steps += steps;
    return [id, { ...submenu, cards: cards.map((card, at) => placeCard(card, positions[at]!)) }];
  });
  const categories = byPlace(layOutCategories(menu, 0));
  return {
    menu: {
      ...menu,
      kioskMenuData: { ...menu.kioskMenuData, categories },
      kioskSubmenus: Object.fromEntries(pages),
    },
    categories: categories.length,
    ...counts,
  };
}

/**
 * All cards where they stood in `before`, for who does not like the new places, and in their old order: of two that overlap the
 * later one lies on top. What was not there stays, after them.
 */
export function withPlacesOf(menu: Menu, before: Menu): Menu {
  const putBack = <Card extends MenuCard | MenuCategory>(
    cards: readonly Card[] = [],
    old: readonly Card[] = [],
  ) => {
    const places = new Map(old.map((card, at) => [card.id, { at, place: positionOf(card) }]));
    const rankOf = ({ id }: Card) => places.get(id)?.at ?? old.length;
    return cards
      .map((card) => {
        const place = places.get(card.id)?.place;
        return place ? { ...card, position: place } : card;
      })
      .sort((one, other) => rankOf(one) - rankOf(other));
  };
  const pages = Object.entries(menu.kioskSubmenus).map(([id, submenu]) => {
    const old = before.kioskSubmenus[id]?.cards;
    return [id, old && submenu.cards ? { ...submenu, cards: putBack(submenu.cards, old) } : submenu];
  });
  const categories = putBack(menu.kioskMenuData.categories, before.kioskMenuData.categories);
  return {
    ...menu,
    kioskMenuData: { ...menu.kioskMenuData, categories },
    kioskSubmenus: Object.fromEntries(pages),
  };
}

/** Whatever they say of themselves, none is a note or a step. */
function layOutCategories({ kioskMenuData: { categories = [] } }: Menu, gap: number): MenuCategory[] {
  const plain = categories.map(({ behavior, ...category }) => category);
  const { positions } = layOut(plain, gap);
  return categories.map((category, at) => placeCard({ ...category, ...CATEGORY }, positions[at]!));
}

const byPlace = <Card extends MenuCard | MenuCategory>(cards: readonly Card[]) =>
  orderByPlace(cards).map((at) => cards[at]!);
