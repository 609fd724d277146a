import { firstText, isRecord, recordOf, textOf, wordOf } from "../../../../base/text";
import { cleanName, normalizeKitchenSortName } from "./names";

/**
 * The menu's categories by all that an order line may know of itself. Older orders and orders from elsewhere often
 * carry only ids or names. Whichever is mapped first stays.
 */
export interface KitchenCategoryMaps {
  /** Category id to category key. */
  byId: Map<string, string>;
  /** Id of a card or quick item to category key. */
  byItemId: Map<string, string>;
  /** Sort name of a card or quick item to category key. */
  byTitle: Map<string, string>;
}

export function emptyMaps(): KitchenCategoryMaps {
  return { byId: new Map(), byItemId: new Map(), byTitle: new Map() };
}

type Stored = Record<string, unknown>;

const LINKS = [
  "submenuId",
  "targetSubmenuId",
  "openSubmenuId",
  "targetSubmenu",
  "subMenuId",
  "categorySubmenuId",
];

/** Maps a menu's categories and every card that can be reached from them through submenus. */
export function mapMenu(maps: KitchenCategoryMaps, state: Stored): void {
  const menu = recordOf(state.kioskMenuData);
  const categories = Array.isArray(menu.categories) ? menu.categories.filter(isRecord) : [];
  const submenus = submenusOf(state);
  const keys = categories.map((category) => {
    const id = textOf(category.id);
    const key = normalizeKitchenSortName(firstText(category.title, category.name, id));
    if (id !== "") keep(maps.byId, id, key);
    return id && key;
  });
  for (const [index, category] of categories.entries()) {
    const key = keys[index]!;
    if (key !== "") for (const link of linksOf(category)) mapSubmenu(maps, submenus, link, key);
  }
}

function mapSubmenu(
  maps: KitchenCategoryMaps,
  submenus: Map<string, Stored>,
  link: string,
  key: string,
): void {
  const queue = new Set([link]);
  // a set hands out what is added while it is read, each id once
  for (const id of queue) {
    const cards = submenus.get(id)?.cards;
    if (!Array.isArray(cards)) continue;
    for (const card of cards.filter(isRecord)) {
      keep(maps.byItemId, textOf(card.id), key);
      keep(maps.byTitle, normalizeKitchenSortName(firstText(card.title, card.name, card.label)), key);
      for (const next of linksOf(card)) queue.add(next);
    }
  }
}

function linksOf(record: Stored): string[] {
  return LINKS.map((field) => textOf(record[field])).filter((id) => id !== "");
}

/** Submenus stand in several maps of a menu and inside one another. */
function submenusOf(state: unknown, found = new Map<string, Stored>()): Map<string, Stored> {
  if (Array.isArray(state)) for (const element of state) submenusOf(element, found);
  if (!isRecord(state)) return found;
  for (const [name, value] of Object.entries(state)) {
    if (isRecord(value) && (Array.isArray(value.cards) || value.id)) {
      found.set(textOf(value.id) || name, value);
    }
    submenusOf(value, found);
  }
  return found;
}

/** Maps a view's quick items, each to the nearest category above it. */
export function mapQuickItems(maps: KitchenCategoryMaps, documents: { id: string; fields: Stored }[]): void {
  const nodes = new Map(documents.map((document) => quickNode(document)).map((node) => [node.id, node]));
  for (const node of nodes.values()) {
    if (node.isCategory) keep(maps.byItemId, node.id, normalizeKitchenSortName(node.label));
  }
  for (const node of nodes.values()) {
    if (maps.byItemId.has(node.id)) continue;
    const category = nearestCategory(node, nodes);
    if (!category) continue;
    keep(maps.byItemId, node.id, normalizeKitchenSortName(category.label));
    keep(maps.byTitle, normalizeKitchenSortName(node.label), normalizeKitchenSortName(category.label));
  }
}

interface QuickNode {
  id: string;
  isCategory: boolean;
  parents: string[];
  label: string;
}

function quickNode({ id: documentId, fields }: { id: string; fields: Stored }): QuickNode {
  const id = firstText(fields.id, documentId);
  const parentIds = Array.isArray(fields.parentIds) ? fields.parentIds : [];
  return {
    id,
    isCategory: wordOf(fields.level) === "category",
    parents: [fields.parentId, ...parentIds].map(textOf).filter((parent) => parent !== ""),
    label: firstText(fields.title, fields.name, id),
  };
}

function nearestCategory(from: QuickNode, nodes: Map<string, QuickNode>): QuickNode | undefined {
  const queue = new Set([from.id]);
  for (const id of queue) {
    const node = nodes.get(id);
    if (node?.isCategory) return node;
    for (const parent of node?.parents ?? []) queue.add(parent);
  }
  return undefined;
}

function keep(map: Map<string, string>, id: string, key: string): void {
  if (id !== "" && !map.has(id)) map.set(id, key);
}

const NAMES = [
  "categoryTitle",
  "categoryName",
  "category",
  "menuCategoryName",
  "menuCategoryTitle",
  "parentCategoryName",
  "parentCategoryTitle",
];
const CATEGORY_IDS = ["categoryId", "categoryID", "category_id", "menuCategoryId", "parentCategoryId"];

/** The category of an order line: as it says itself, else as the menu knows it; empty when neither does. */
export function extractKitchenItemCategoryName(line: Stored, maps: KitchenCategoryMaps): string {
  const category = recordOf(line.category);
  const ids = [...CATEGORY_IDS.map((field) => line[field]), category.id].map(textOf);
  const path = Array.isArray(line.path) ? line.path.filter(isRecord) : [];
  return (
    firstOf([...NAMES.map((field) => line[field]), category.title, category.name], cleanName) ||
    firstOf(ids, lookUp(maps.byId)) ||
    firstOf([line.itemId, line.id, line.baseItemId, line.originItemId], lookUp(maps.byItemId)) ||
    firstOf([line.name, line.title].map(normalizeKitchenSortName), lookUp(maps.byTitle)) ||
    firstOf(path, (entry) => categoryOfEntry(entry, maps)) ||
    firstOf(ids, cleanName)
  );
}

function categoryOfEntry(entry: Stored, maps: KitchenCategoryMaps): string {
  const set = (fields: string[]) => firstText(...fields.map((field) => entry[field]));
  return (
    cleanName(set(NAMES.slice(0, -1))) ||
    lookUp(maps.byId)(set(CATEGORY_IDS)) ||
    lookUp(maps.byItemId)(set(["itemId", "id", "cardId"])) ||
    lookUp(maps.byTitle)(normalizeKitchenSortName(set(["label", "title", "name"])))
  );
}

function lookUp(map: Map<string, string>): (value: unknown) => string {
  return (value) => map.get(textOf(value)) ?? "";
}

function firstOf<Value>(values: Value[], read: (value: Value) => string): string {
  for (const value of values) {
    const text = read(value);
    if (text !== "") return text;
  }
  return "";
}
