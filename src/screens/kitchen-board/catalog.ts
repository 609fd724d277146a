/*
 * Gathers from a branch's menu documents the names that can stand below a dish, and the dish
 * categories with their counts. `catalogOf` goes through the views one after another and hands
 * each to `collect`, which adds to one shared catalog. Names pass through `registerName`, which
 * merges spellings under a normalized key; categories pass through `touch`, which adds up counts
 * and sources. The order of reading matters: the first spelling of a name stays, and submenus must
 * be tied to categories before their cards are counted.
 */
import { readNumber } from "../../base/money";
import { firstText, isRecord, recordOf, textOf, wordOf } from "../../base/text";
import { behaviorOf, hasPart } from "../../services/menu/rules/cards/behavior";
import { byName, joinMenu } from "../../services/menu/rules/cards/join";
import { tabsOf } from "../../services/menu/rules/cards/links";
import type { MenuDocument } from "../../services/menu/rules/stock/stock-list";
import {
  normalizeKitchenItemCategoryKey,
  UNCATEGORIZED,
} from "../../services/printing/rules/kitchen/category-sort";
import { cleanName, normalizeKitchenSortName } from "../../services/printing/rules/kitchen/names";

/** A name that can stand below a dish on a ticket, or a category of dishes, as the branch's menus have them. */
export interface CatalogEntry {
  /**
   * The normalized name under which the map files the entry. Names and categories are normalized
   * by different functions, so a key of one map need not fit the other.
   */
  key: string;
  /** As it was spelt first. */
  name: string;
  /** Where it was found, in that order. */
  sources: Set<string>;
}

interface CategoryEntry extends CatalogEntry {
  /**
   * A sum over the views: duplicates are sought within one view, so a dish that two views show
   * counts twice.
   */
  itemCount: number;
}

export interface Catalog {
  names: Map<string, CatalogEntry>;
  categories: Map<string, CategoryEntry>;
}

type Stored = Record<string, unknown>;

/** The older menu of a branch counts only where its views say nothing. */
export function catalogOf(documents: readonly MenuDocument[]): Catalog {
  const catalog: Catalog = { names: new Map(), categories: new Map() };
  // A set keeps the order of first appearance, so the documents' order decides which view is read
  // first and whose spelling wins.
  const views = new Set(documents.filter(({ kind }) => kind !== "older").map(viewOf));
  for (const view of views) {
    const own = documents.filter((document) => document.kind !== "older" && viewOf(document) === view);
    const of = (kind: MenuDocument["kind"]) => own.filter((document) => document.kind === kind);
    const menu = joinMenu(byName([...of("menu"), ...of("submenu")]));
    const [items, groups] = [of("quickItem"), of("quickGroup")].map((list) =>
      list.map(({ fields }) => fields),
    );
    collect(catalog, view, { menu: { ...menu }, items: items!, groups: groups! });
  }
  const older = documents.find(({ kind }) => kind === "older")?.fields;
  if (catalog.names.size === 0 && older) {
    // `??` passes over a missing list but not an empty one: an empty `_m2QuickItems` still wins
    // over a filled `m2QuickItems`.
    const items = listOf(older._m2QuickItems ?? older.m2QuickItems);
    const groups = listOf(older._m2QuickCustomizations ?? older.m2QuickCustomizations);
    collect(catalog, "legacy", { menu: { ...joinMenu({ older }) }, items, groups });
  }
  return catalog;
}

/**
 * "branches/B1/views/kiosk/menu/menustate" gives "kiosk". A path that is too short gives "cache".
 */
const viewOf = ({ path }: MenuDocument) => path.split("/")[3] || "cache";
/**
 * Takes an array or a map of entries alike. A map's keys are dropped, and so is whatever is not a
 * record.
 */
const listOf = (value: unknown): Stored[] =>
  (Array.isArray(value) ? value : Object.values(recordOf(value))).filter(isRecord);

interface ViewMenu {
  menu: Stored;
  items: Stored[];
  groups: Stored[];
}

function collect(catalog: Catalog, view: string, { menu, items, groups }: ViewMenu): void {
  const register = (name: unknown, source: string) => registerName(catalog.names, name, `${view}:${source}`);
  const data = { ...recordOf(isRecord(menu.kioskMenuData) ? menu.kioskMenuData : menu.menuData) };
  const topCards = listOf(Array.isArray(data.cards) ? data.cards : menu.cards);
  // Where two maps have the same submenu id, the later one replaces the content: `kioskSubmenus`
  // wins over `submenus2`, and that over `submenus1`.
  const submenus = new Map(
    [menu.submenus1, menu.submenus2, menu.kioskSubmenus].flatMap((map) =>
      Object.entries(recordOf(map)).filter((entry): entry is [string, Stored] => isRecord(entry[1])),
    ),
  );
  for (const [id, { cards }] of submenus) for (const card of listOf(cards)) registerCard(card, id, register);
  for (const card of topCards) registerCard(card, "menu", register);
  for (const group of groups) {
    register(group.title, "m2-group");
    // The number in the source tells the lists apart: an option found in `group.cards` is noted as
    // "m2-option:2".
    [group.options, group.cards, group.items].forEach((list, at) => {
      for (const option of Array.isArray(list) ? list.filter(isRecord) : []) {
        register(optionText(option), `m2-option:${at + 1}`);
        if (isRecord(option.levels)) registerLevels(option, "m2-option-level", register);
        register(option.defaultOffLabel, "m2-option-default-off");
      }
    });
  }
  for (const item of items) {
    // `kitchenLabelOf` passes over a text with slashes and tries the next one. Here the text that
    // `firstText` picks is final, and `registerName` drops it if it starts with slashes.
    register(firstText(item.printToKitchen, item.title, item.name, item.label), "m2-item");
    if (isRecord(item.levels)) registerLevels(item, "m2-item-level", register);
  }
  collectCategories(catalog.categories, view, { data, submenus, topCards, items });
}

/** The slashes are for what the kitchen need not read. */
function registerName(names: Catalog["names"], raw: unknown, source: string): void {
  const name = cleanName(raw);
  if (name === "" || name.startsWith("//")) return;
  const key = normalizeKitchenSortName(name);
  // A known entry keeps its first spelling and merely gains a source; the same source twice counts
  // once.
  const entry = names.get(key) ?? { key, name, sources: new Set() };
  entry.sources.add(source);
  names.set(key, entry);
}

type Register = (name: unknown, source: string) => void;

const optionText = (option: unknown) =>
  isRecord(option)
    ? firstText(option.printToKitchen, option.label, option.name, option.title, option.text)
    : textOf(option);

function registerCard(card: Stored, place: string, register: Register): void {
  const behavior = behaviorOf(card);
  // Nothing but a real `true` counts, not the text "true" or a 1. The marks matter only for a card
  // without a behavior of its own.
  const isMarked = [card.isOptional, card.optional, card.isAddOn].includes(true);
  // other programs have words of their own for an extra
  const isExtra = hasPart(behavior, "extra") || /OPTIONAL|ADDON|ADD_ON/.test(behavior);
  if ((behavior === "" && isMarked) || isExtra) {
    register(kitchenLabelOf(card), place);
    if (behavior.includes("WITH_LEVEL") || isRecord(card.levels)) registerLevels(card, place, register);
    register(card.defaultOffLabel, `${place}:default-off`);
  }
  // Independent of the check above: a card can be an extra and offer options too, and then all its
  // texts are registered.
  if (hasPart(behavior, "options") && Array.isArray(card.options)) {
    for (const [at, option] of card.options.entries()) {
      register(optionText(option), `${place}:choice-option:${at + 1}`);
    }
  }
  if (behavior === "OPEN_SUBMENU") {
    register(firstText(card.printToKitchen, card.title, card.name, card.label), `${place}:open-submenu`);
  }
}

/** The first of its texts that the kitchen reads. */
const kitchenLabelOf = ({ printToKitchen, title, name, label, text }: Stored) =>
  [printToKitchen, title, name, label, text]
    .map(cleanName)
    .find((one) => one !== "" && !one.startsWith("//"));

/** "Onion Light", but not the level that needs no word. */
function registerLevels(option: Stored, source: string, register: Register): void {
  const label = kitchenLabelOf(option);
  if (!label) return;
  const levels = recordOf(option.levels);
  // Without a stated default, level2 is the usual one. Blanks are taken out, so "level 3" matches
  // "level3" below. With the label "Onion", level1 "Light" and no default, "Onion Light" is
  // registered and the text of level2 is skipped.
  const usual = (wordOf(levels.default) || "level2").replace(/\s/g, "");
  for (const level of ["level1", "level2", "level3", "level4", "level5", "level6"]) {
    const text = cleanName(levels[level]);
    if (level !== usual && text !== "") register(`${label} ${text}`, source);
  }
}

interface ViewCards {
  data: Stored;
  submenus: ReadonlyMap<string, Stored>;
  topCards: Stored[];
  items: Stored[];
}

const ownCategory = (entry: Stored) =>
  cleanName(
    firstText(
      entry.categoryTitle,
      entry.categoryName,
      entry.category,
      entry.menuCategoryTitle,
      entry.menuCategoryName,
    ),
  );

function collectCategories(
  categories: Catalog["categories"],
  view: string,
  { data, submenus, topCards, items }: ViewCards,
): void {
  // Expects a normalized key and returns it, so that `register` can pass it on. The name is used
  // only when the entry is created; a count of 0 just adds a source.
  const touch = (key: string, source: string, { count = 0, name = "" } = {}) => {
    const label = name || (key === UNCATEGORIZED ? "UNCATEGORIZED" : key);
    const entry = categories.get(key) ?? { key, name: label, itemCount: 0, sources: new Set() };
    entry.itemCount += count;
    entry.sources.add(`${view}:${source}`);
    categories.set(key, entry);
    return key;
  };
  const register = (name: string, source: string, count = 0) =>
    touch(normalizeKitchenItemCategoryKey(name), source, { count, name });

  const bySubmenu = new Map<string, string>();
  listOf(data.categories).forEach((category, at) => {
    const name = cleanName(firstText(category.title, category.name, category.label)) || `Category ${at + 1}`;
    const key = register(name, "menu-category");
    // Among tabs the last category that lists a submenu gets it. A category's own submenu id,
    // below, yields to whatever has been set before.
    for (const id of tabsOf(category)) bySubmenu.set(id, key);
    const own = firstText(category.submenuId, category.categorySubmenuId);
    if (own !== "" && !bySubmenu.has(own)) bySubmenu.set(own, key);
  });

  const counted = new Set<string>();
  // Asks and marks in one step, since `add` returns the set, which is truthy. A second call for
  // the same card says no.
  const isNew = (key: string) => !counted.has(key) && counted.add(key);
  const titleOf = ({ title, name }: Stored) => firstText(title, name);
  for (const [id, submenu] of submenus) {
    // A submenu that no category claims becomes a category itself, named by its title, its name or
    // at last its id.
    const key =
      bySubmenu.get(id) ??
      register(cleanName(firstText(submenu.title, submenu.name, id)), "submenu-category");
    for (const card of listOf(submenu.cards)) {
      // A card with an id counts once, for the first submenu that has it. Without an id, submenu
      // and title stand in, so two cards of one title in the same submenu count as one.
      if (isNew(`submenu:${textOf(card.id) || `${id}:${titleOf(card)}`}`)) touch(key, id, { count: 1 });
    }
  }
  topCards.forEach((card, at) => {
    if (!isNew(`menu:${textOf(card.id) || `${at}:${titleOf(card)}`}`)) return;
    const key = bySubmenu.get(firstText(card.submenuId, card.parentSubmenuId));
    if (key) touch(key, "menu-cards", { count: 1 });
    else register(ownCategory(card), "menu-cards", 1);
  });

  const byId = new Map(items.map((item) => [firstText(item.id, item.__docId), item]));
  const labelOf = (item: Stored) => cleanName(firstText(item.title, item.name, item.label));
  // Registered with a count of 0 before the dishes, so that a category without dishes is in the
  // catalog too.
  items.filter(isQuickEntryCategory).forEach((item, at) => {
    const key = register(labelOf(item) || `Quick Category ${at + 1}`, "m2-quick-category");
    const id = firstText(item.id, item.__docId);
    if (id !== "") touch(key, `m2-quick-category-id:${id}`);
  });
  for (const item of items.filter(isQuickEntryCountableItem)) {
    register(ownCategory(item) || categoryAbove(item, byId, labelOf), "m2-item", 1);
  }
}

function categoryAbove(
  item: Stored,
  byId: ReadonlyMap<string, Stored>,
  labelOf: (item: Stored) => string,
): string {
  // Ends a circle of parents, and stops the climb after ten entries, the item itself included.
  const seen = new Set<Stored>();
  let dish = "";
  for (let entry: Stored | undefined = item; entry && seen.size < 10; ) {
    seen.add(entry);
    const level = getQuickEntryLevel(entry);
    if (level === "category" && labelOf(entry) !== "") return labelOf(entry);
    // Kept in case no category is found: "Large" below the level1 entry "Cola" counts under
    // "Drinks" if that is the category above, otherwise under "Cola". With neither, the result is
    // empty.
    if (level === "level1") dish ||= labelOf(entry);
    // Follows one parent, the first that is known and not yet visited; `parentId` is tried before
    // `parentIds`.
    entry = getQuickItemParentIds(entry)
      .map((id) => byId.get(id))
      .find((parent) => parent && !seen.has(parent));
  }
  return dish;
}

const getQuickEntryLevel = (entry: Stored) =>
  wordOf(firstText(entry.level, entry.quickLevel, entry.__quickLevel));

const getQuickItemParentIds = ({ parentId, parentIds }: Stored) =>
  [parentId, ...(Array.isArray(parentIds) ? parentIds : [])].map(textOf).filter(Boolean);

function isQuickEntryCategory(entry: Stored): boolean {
  const level = getQuickEntryLevel(entry);
  if (level === "category" || entry.isCategory === true) return true;
  // An opener with a price is sold itself and is no mere heading. A price that cannot be read
  // counts as 0.
  const isOpener =
    ["OPEN_SUBMENU", "NEXT"].includes(behaviorOf(entry)) && !((readNumber(entry.price) ?? 0) > 0);
  return level === "" && getQuickItemParentIds(entry).length === 0 && isOpener;
}

function isQuickEntryCountableItem(entry: Stored): boolean {
  if (isQuickEntryCategory(entry)) return false;
  const behavior = behaviorOf(entry);
  // One of the three is enough: a numbered level, a behavior that does more than lead on, or a
  // price. So a "NEXT" entry without a level still counts if it costs something.
  return (
    /^level[1-6]$/.test(getQuickEntryLevel(entry)) ||
    (behavior !== "" && !["NEXT", "OPEN_LEVEL", "OPEN_SUBMENU"].includes(behavior)) ||
    (readNumber(entry.price) ?? 0) > 0
  );
}
