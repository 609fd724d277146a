import { firstText, textOf } from "../../../../base/text";
import { createSafeDocumentId } from "../document-id";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { priceOf } from "../prices";
import { emptyList } from "./changes";
import { CATEGORY, isCategoryLikeCard, type Menu } from "./join";
import { linkOf, linkOfId, relink } from "./links";
import { asPublished } from "./published";

/** Cards and submenus that are had a second time, or once instead of twice. A copy has ids of its own throughout. */

type Submenus = Record<string, MenuSubmenu>;

/** Makes the id of a copy. Called once for each, before anything is written. */
export type NewId = (kind: "cat" | "card" | "opt" | "sub", old: string) => string;

/** Cards with all submenus that they lead to. */
export interface CopiedCards {
  cards: (MenuCard | MenuCategory)[];
  submenus: Submenus;
}

export function copyCards(menu: Menu, chosen: CopiedCards["cards"]): CopiedCards {
  const submenus: Submenus = {};
  const { kioskMenuData, kioskSubmenus } = asPublished(menu);
  const categories = new Map<CopiedCards["cards"][number], MenuCategory>(
    menu.kioskMenuData.categories?.map((category, at) => [category, kioskMenuData.categories![at]!]),
  );
  const cards = chosen.map((card) => {
    const category = categories.get(card);
    if (!category) return card;
    // its tabs stand in this menu alone, and elsewhere nothing else would say that it is a category
    const { submenu1Ids, submenu1IDs, ...others } = category;
    return { ...others, ...CATEGORY };
  });
  const collect = (entry: MenuCard | MenuCategory) => {
    const id = linkOf(entry);
    const submenu = kioskSubmenus[id];
    if (!submenu || submenus[id]) return;
    submenus[id] = submenu;
    submenu.cards?.forEach(collect);
  };
  cards.forEach(collect);
  return { cards, submenus };
}

/** Into the main menu as categories, or into a submenu as cards. `title` names one that is made anew by that. */
export function pasteCards(
  menu: Menu,
  { cards, submenus }: CopiedCards,
  place: "main" | { submenuId: string; title: string },
  newId: NewId,
): Menu {
  const isMain = place === "main";
  const entries = cards.map((card) => ({ card, id: newId(isMain ? "cat" : "card", card.id) }));
  // all new ids first: submenus may lead back to each other
  const ids = new Map<string, string>();
  for (const { card, id } of isMain ? entries : []) {
    const opened = linkOf(card);
    if (submenus[opened] && onlyOpens(card) && !ids.has(opened)) ids.set(opened, linkOfId(id));
  }
  for (const id of Object.keys(submenus)) if (!ids.has(id)) ids.set(id, newId("sub", id));
  const copies = Object.entries(submenus).map(([old, submenu]): [string, MenuSubmenu] => {
    const id = ids.get(old)!;
    const name = firstText(submenu.name, submenu.title, id);
    const title = firstText(submenu.title, name);
    const copied = submenu.cards?.map((card) => copyCard(card, ids, newId)) ?? [];
    return [id, { ...submenu, id, name, title, cards: copied }];
  });
  const withCopies = { ...menu, kioskSubmenus: { ...menu.kioskSubmenus, ...Object.fromEntries(copies) } };
  if (!isMain) {
    const { submenuId, title } = place;
    const into = menu.kioskSubmenus[submenuId] ?? { id: submenuId, name: title };
    const there = into.cards ?? [];
    const pasted = entries.map(({ card, id }) => asCard(card, id, ids, newId));
    const cards = [...there, ...withOwnKeys(pasted, there)];
    withCopies.kioskSubmenus[submenuId] = { ...into, cards };
    return withCopies;
  }
  const categories = entries.map(({ card, id }) => {
    const opened = onlyOpens(card) ? ids.get(linkOf(card)) : undefined;
    const submenuId = opened ?? linkOfId(id);
    if (!opened) {
      // nobody could order a dish that stands on the main menu itself
      const name = firstText(card.title, card.name, submenuId);
      // a category whose submenu is gone gets an empty one: inside itself it would lead nowhere
      const dishes = isCategoryLikeCard(card) ? [] : [copyCard(card as MenuCard, ids, newId)];
      withCopies.kioskSubmenus[submenuId] = { id: submenuId, name, title: name, cards: dishes };
    }
    return asCategory(card, id, submenuId);
  });
  const emptied = emptyList(withCopies);
  const { kioskMenuData: main } = emptied;
  return {
    ...emptied,
    kioskMenuData: { ...main, categories: [...(main.categories ?? []), ...categories] },
  };
}

/** What has a price is ordered, also where it opens something first. */
function onlyOpens(card: MenuCard | MenuCategory): boolean {
  return isCategoryLikeCard(card) || priceOf(card) === 0;
}

/** Options too: the cloud finds their prices by their ids. */
function copyCard(card: MenuCard, ids: ReadonlyMap<string, string>, newId: NewId): MenuCard {
  const options = card.options?.map((option, index) => {
    return { ...option, id: newId("opt", firstText(option.id, option.label, index)) };
  });
  return { ...relink(card, ids), id: newId("card", card.id), ...(options && { options }) };
}

/** Choices with one key are one: a second side would take the place of the first. */
function withOwnKeys(pasted: readonly MenuCard[], there: readonly MenuCard[]): MenuCard[] {
  const keys = new Map(
    pasted.map(({ choiceKey }) => [textOf(choiceKey), freeChoiceKey(there, choiceKey, pasted)]),
  );
  return pasted.map((card) => ({
    ...card,
    ...(card.choiceKey && { choiceKey: keys.get(textOf(card.choiceKey))! }),
    ...(card.dependsOnChoiceKeys && {
      dependsOnChoiceKeys: card.dependsOnChoiceKeys.map((key) => keys.get(textOf(key)) ?? key),
    }),
  }));
}

/** The key, or one like it that no card of the page has, nor any that comes with it. */
export function freeChoiceKey(
  cards: readonly MenuCard[],
  wanted: unknown,
  beside: readonly MenuCard[] = [],
): string {
  const key = textOf(wanted);
  const keysOf = (list: readonly MenuCard[]) => list.map(({ choiceKey }) => textOf(choiceKey));
  if (key === "" || !keysOf(cards).includes(key)) return key;
  const taken = new Set(keysOf([...cards, ...beside]));
  let count = 2;
  while (taken.has(`${key}_${count}`)) count++;
  return `${key}_${count}`;
}

function asCard(
  entry: MenuCard | MenuCategory,
  id: string,
  ids: ReadonlyMap<string, string>,
  newId: NewId,
): MenuCard {
  const { isCategory, type, ...card } = copyCard(entry as MenuCard, ids, newId) as MenuCard & MenuCategory;
  if (!isCategoryLikeCard(entry)) return { ...card, id } as MenuCard;
  // a category only shows its price; as a card it would be charged on top of its dishes
  return { ...card, id, behavior: "OPEN_SUBMENU", ...(priceOf(entry) !== 0 && { price: 0 }) } as MenuCard;
}

function asCategory(entry: MenuCard | MenuCategory, id: string, submenuId: string): MenuCategory {
  const { targetSubmenuId, openSubmenuId, targetSubmenu, ...shown } = entry as MenuCard;
  const { choiceKey, options, levels, rules, ...category } = shown;
  return { ...category, id, submenuId, ...CATEGORY } as MenuCategory;
}

/** An id for a new submenu, from its name. */
export function newSubmenuId({ kioskSubmenus, submenus2 }: Menu, name: string, now = Date.now()): string {
  const safe = createSafeDocumentId(name, now);
  const id = safe.startsWith("sub_") ? safe : `sub_${safe}`;
  let free = id;
  const taken = { ...kioskSubmenus, ...submenus2 };
  for (let count = 2; taken[free]; count++) free = `${id}_${count}`;
  return free;
}

/** As a copy of a submenu is called. */
export function nameOfDuplicate({ id, name, title }: MenuSubmenu): string {
  return `dup-${firstText(name, title, id)}`;
}

/** A second submenu with the same cards. What led back to the first leads to this one; all other submenus are shared. */
export function duplicateSubmenu(menu: Menu, from: string, to: string, newId: NewId): Menu {
  const submenu = menu.kioskSubmenus[from];
  if (!submenu) return menu;
  const name = nameOfDuplicate(submenu);
  const ids = new Map([[from, to]]);
  const cards = submenu.cards?.map((card) => copyCard(card, ids, newId)) ?? [];
  const duplicate = { ...submenu, id: to, name, title: name, cards };
  return { ...menu, kioskSubmenus: { ...menu.kioskSubmenus, [to]: duplicate } };
}

/** One submenu in the place of several: the keys of `kept` go with their cards, and what opened them opens their values. */
export function mergeSubmenus(menu: Menu, kept: ReadonlyMap<string, string>): Menu {
  const submenus = Object.entries(menu.kioskSubmenus)
    .filter(([id]) => !kept.has(id))
    .map(([id, submenu]) => {
      const cards = submenu.cards?.map((card) => relink(card, kept));
      return [
        id,
        cards?.some((card, index) => card !== submenu.cards?.[index]) ? { ...submenu, cards } : submenu,
      ];
    });
  const categories = menu.kioskMenuData.categories?.map((category) => relink(category, kept, true));
  return {
    ...menu,
    kioskMenuData: { ...menu.kioskMenuData, ...(categories && { categories }) },
    kioskSubmenus: Object.fromEntries(submenus),
  };
}
