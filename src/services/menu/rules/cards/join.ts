import { firstText, isRecord, recordOf, textOf } from "../../../../base/text";
import type { MenuCard, MenuCategory, MenuData, MenuState, MenuSubmenu } from "../menu-types";
import { priceOf } from "../prices";
import { namedPageOf, saysCategory } from "./behavior";

/**
 * A menu of cards stands in several documents, under names of several ages. Whoever reads or changes one has it in one
 * piece: the main menu in `kioskMenuData`, all submenus in `kioskSubmenus`.
 */
export interface Menu extends MenuState {
  kioskMenuData: MenuData;
  kioskSubmenus: Record<string, MenuSubmenu>;
}

export type Fields = Record<string, unknown>;

/**
 * The documents of a view's `menu` collection by their names; null for one that the cloud does not have. `older` is the menu
 * that the branch had before it had views. It counts where there is no "menustate".
 */
export type Documents = Record<string, Fields | null | undefined>;

/** The name of a submenu's own document: this and the submenu's id. */
export const OWN_DOCUMENT = "sub__";

export function isOwnDocument(name: string): boolean {
  return name.startsWith(OWN_DOCUMENT) && name !== OWN_DOCUMENT;
}

/** A submenu's own document holds over the copy in the menu document, which nobody keeps current. */
export function joinMenu(documents: Documents): Menu {
  const stored: MenuState = documents.menustate ?? documents.older ?? {};
  const { menuData, submenus, submenus2, ...others } = stored;
  const inside = Object.entries(recordOf(stored.kioskSubmenus ?? submenus));
  const own = Object.entries(documents)
    .filter(([name]) => isOwnDocument(name))
    .map(([name, fields]): [string, unknown] => [name.slice(OWN_DOCUMENT.length), fields]);
  return {
    ...others,
    ...(submenus2 && { submenus2: soundPages(submenus2) }),
    kioskMenuData: withAllCategories(stored.kioskMenuData ?? menuData ?? {}),
    // a mark that says that a document was deleted hides no submenu that is there
    kioskSubmenus: Object.fromEntries(
      [...inside, ...own].flatMap(([id, fields]) => (isLive(fields) ? [[id, soundSubmenu(fields)]] : [])),
    ),
  };
}

/** Only records that can be told apart: screens look no further. A sound list stays the same, so nothing is drawn anew. */
function soundList<Entry extends { id: string }>(stored: unknown): Entry[] {
  if (!Array.isArray(stored)) return [];
  const ids = new Set<string>();
  const sound = stored.flatMap((entry) => {
    const id = isRecord(entry) ? textOf(entry.id) : "";
    const isNew = id !== "" && !ids.has(id);
    ids.add(id);
    return isNew ? withSoundLists(entry) : [];
  });
  return sound.length === stored.length && sound.every((entry, at) => entry === stored[at]) ? stored : sound;
}

const LISTS = ["options", "submenu1Ids", "submenu1IDs", "dependsOnChoiceKeys"];

/** Other programs leave holes in the options of a card or group, or a text in the place of a list. */
export function withSoundLists<Entry extends object>(entry: Entry): Entry {
  const fields = entry as Fields;
  const broken = LISTS.filter((name) => {
    const list = fields[name] ?? [];
    return !Array.isArray(list) || (name === "options" && !list.every(isRecord));
  });
  if (broken.length === 0) return entry;
  const sound = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : []);
  return { ...entry, ...Object.fromEntries(broken.map((name) => [name, sound(fields[name])])) };
}

function soundSubmenu(fields: Fields): MenuSubmenu {
  const submenu = fields as unknown as MenuSubmenu;
  const cards = soundList<MenuCard>(submenu.cards);
  return submenu.cards === undefined || submenu.cards === cards ? submenu : { ...submenu, cards };
}

/** Those of older menus, which some programs still keep. The oldest have a bare list for each. */
function soundPages(stored: Record<string, MenuSubmenu>): Record<string, MenuSubmenu> {
  return Object.fromEntries(
    Object.entries(stored).map(([id, page]) => [
      id,
      soundSubmenu(isRecord(page) ? page : { id, cards: page }),
    ]),
  );
}

/** Neither a mark in the place of a deleted submenu nor a stub in that of one that has moved out. */
export function isLive(submenu: unknown): submenu is Fields {
  if (!isRecord(submenu)) return false;
  return submenu._deleted !== true && submenu.deleted !== true && submenu._migrated !== true;
}

/** Documents as a collection lists them, by their names. */
export function byName(documents: readonly { id: string; fields: object }[]): Documents {
  return Object.fromEntries(documents.map(({ id, fields }) => [id, fields as Fields]));
}

/** Older menus keep some categories in the flat list of all cards. */
function withAllCategories(main: MenuData): MenuData {
  const [own, cards] = [soundList<MenuCategory>(main.categories), soundList<MenuCard>(main.cards)];
  const added = cards.filter(isCategoryLikeCard) as MenuCategory[];
  if (added.length === 0) {
    const isSound = own === (main.categories ?? own) && cards === (main.cards ?? cards);
    return isSound ? main : { ...main, categories: own, cards };
  }
  return {
    ...main,
    categories: soundList([...own, ...added]),
    cards: cards.filter((card) => !isCategoryLikeCard(card)),
  };
}

/** As a category says so. Every program that reads menus knows it by that. */
export const CATEGORY = { behavior: "CATEGORY", isCategory: true, type: "category" } as const;

/** Whether it is a category: it says so, or it only opens a submenu. */
export function isCategoryLikeCard(entry: MenuCard | MenuCategory): boolean {
  if (!isRecord(entry)) return false;
  if (saysCategory(entry)) return true;
  const { name, title, label, behavior, choiceKey, options, levels }: Fields = entry;
  return (
    firstText(name, title, label) !== "" &&
    namedPageOf(entry) !== "" &&
    (priceOf(entry) ?? 1) <= 0 &&
    !(behavior || choiceKey || options || levels)
  );
}
