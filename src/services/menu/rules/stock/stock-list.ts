import { firstText, isRecord, recordOf, textOf, wordOf } from "../../../../base/text";
import { behaviorOf, nameOf } from "../cards/behavior";
import { linkOf, pageOfTab, tabsOf } from "../cards/links";
import type { MenuCard, MenuCategory, MenuState } from "../menu-types";
import { priceOf } from "../prices";
import { partsOfPrep, type StockMarks, withoutQuantity } from "./out-of-stock";
import { keyOf, markOf, type StockedRow, TWIN } from "./stock-changes";

/** A document of any of the branch's menus. */
export interface MenuDocument {
  path: string;
  kind: "menu" | "submenu" | "quickItem" | "quickGroup" | "older";
  id: string;
  fields: Record<string, unknown>;
}

export interface StockRow extends StockedRow {
  /** Where it stands in the menu. */
  parent: string;
  imageUrl?: string;
}

export type StockList = Record<keyof StockMarks, StockRow[]>;

/** Everything that the branch sells or prepares, each once, whichever of its menus holds it. */
export function listStock(documents: readonly MenuDocument[], marks: StockMarks): StockList {
  const rows = { category: newBucket(), item: newBucket(), submenu: newBucket(), prep: newBucket() };
  const add = (said: StockRow) => {
    // menus of other programs have some without an id
    const row = { ...said, id: textOf(said.id) || said.label };
    const key = keyOf(row.kind, row.id);
    const before = rows[row.kind].get(key);
    if (key !== "" && (!before || (!before.imageUrl && row.imageUrl))) {
      rows[row.kind].set(key, { ...before, ...row, parent: before?.parent || row.parent });
    }
  };
  const categories = new Map(
    documents
      .filter(({ kind, fields }) => kind === "quickItem" && wordOf(fields.level) === "category")
      .map(({ id, fields }) => [id, firstText(fields.name, fields.title, id)]),
  );
  for (const { kind, fields } of documents) {
    if (kind === "menu") addMenu(fields as MenuState, add);
    if (kind === "submenu") addDishes(fields.cards, firstText(fields.title, fields.name), add);
    if (kind === "quickItem") addQuickItem(fields, categories, add);
    eachPrep(fields, (prep) => {
      for (const name of partsOfPrep(prep).map(withoutQuantity))
        add({ kind: "prep", id: name, label: name, parent: "" });
    });
  }
  // a mark that nothing stands for any more has to be taken away somewhere
  for (const kind of ["category", "item", "submenu", "prep"] as const) {
    const known = new Set(
      Object.values(rows).flatMap((bucket) => [...bucket.values()].map((row) => markOf(marks, row))),
    );
    for (const [key, mark] of Object.entries(marks[kind])) {
      const twin = TWIN[kind] && marks[TWIN[kind]][key];
      const isKnown = known.has(mark) || (twin && known.has(twin));
      if (!isKnown) add({ kind, id: mark.label, label: mark.label, parent: "" });
    }
  }
  const inOrder = (bucket: Map<string, StockRow>) =>
    [...bucket.values()].sort(
      (one, other) => one.parent.localeCompare(other.parent) || one.label.localeCompare(other.label),
    );
  return {
    category: inOrder(rows.category),
    item: inOrder(rows.item),
    submenu: inOrder(rows.submenu),
    prep: inOrder(rows.prep),
  };
}

const newBucket = () => new Map<string, StockRow>();

type Add = (row: StockRow) => void;

function addMenu(menu: MenuState, add: Add): void {
  const { categories } = menu.kioskMenuData ?? menu.menuData ?? {};
  const submenus = { ...(menu.kioskSubmenus ?? menu.submenus), ...menu.submenus2 };
  for (const category of (listOf(categories) as MenuCategory[]).filter(isRecord)) {
    const parent = firstText(category.title, category.name, category.id);
    const picture = category.imageUrl ? { imageUrl: category.imageUrl } : {};
    add({ kind: "category", id: category.id, label: parent, parent: "", ...picture });
    for (const id of tabsOf(category)) {
      const tab = menu.submenus1?.[id];
      const label = firstText(tab?.title, tab?.name, id);
      add({ kind: "submenu", id, label, parent });
      addDishes(submenus[pageOfTab(tab)]?.cards, `${parent} / ${label}`, add);
    }
    const own = submenus[linkOf(category, true)]?.cards;
    for (const card of cardsOf(own).filter(isOpener)) {
      add({ kind: "submenu", id: card.id, label: nameOf(card), parent, isCard: true });
    }
    addDishes(own, parent, add);
  }
  for (const [id, submenu] of Object.entries(submenus)) {
    addDishes(submenu?.cards, firstText(submenu?.title, submenu?.name, id), add);
  }
}

/** Of all dishes with one name none can be had, so that is what they are known by. */
function addDishes(cards: unknown, parent: string, add: Add): void {
  for (const card of cardsOf(cards).filter((each) => !isOpener(each) && behaviorOf(each) !== "NEXT")) {
    const label = nameOf(card);
    add({ kind: "item", id: label, label, parent, ...(card.imageUrl && { imageUrl: card.imageUrl }) });
  }
}

function addQuickItem(item: Record<string, unknown>, categories: Map<string, string>, add: Add): void {
  const level = wordOf(item.level);
  const picture = textOf(item.imageUrl) ? { imageUrl: textOf(item.imageUrl) } : {};
  if (level === "category") {
    const label = firstText(item.name, item.title, item.id);
    add({ kind: "category", id: textOf(item.id), label, parent: "", ...picture });
  }
  if (level !== "level1") return;
  const label = firstText(item.title, item.name, item.label, item.id);
  const above = [item.parentId, item.parentIds].flat().map((id) => categories.get(textOf(id)));
  const parent = firstText(
    ...above,
    item.parentLabel,
    item.parentName,
    item.categoryName,
    item.categoryLabel,
  );
  add({ kind: "item", id: label, label, parent, ...picture });
}

/** One menu of another program must not keep all others out of the list. */
const listOf = (stored: unknown): unknown[] => (Array.isArray(stored) ? stored : []);
const cardsOf = (cards: unknown) => listOf(cards).filter(isRecord) as unknown as MenuCard[];
/** It only leads on to its page. */
export const isOpener = (card: MenuCard) =>
  ["OPEN_SUBMENU", "CATEGORY"].includes(behaviorOf(card)) && priceOf(card) === 0;

/** Every preparation that is named anywhere in a document. */
function eachPrep(tree: unknown, found: (prep: string) => void): void {
  if (Array.isArray(tree)) for (const part of tree) eachPrep(part, found);
  if (!isRecord(tree)) return;
  const prep = textOf(tree.prep);
  if (prep !== "") found(prep);
  for (const part of Object.values(tree)) if (typeof part === "object") eachPrep(part, found);
}

/** The same tree with this preparation under another name, wherever it stands; quantities in front of it stay. */
export function renamePrepIn<Tree>(tree: Tree, key: string, to: string): { tree: Tree; count: number } {
  const name = withoutQuantity(to);
  // the kitchen would no longer know what to prepare, and nobody could find the dishes again
  if (name === "") throw new Error("Prep name cannot be empty.");
  const isMeant = (prep: string) => keyOf("prep", prep) === key;
  const rename = (prep: string) => {
    if (!isMeant(prep)) return prep;
    // a name can stand there with more blanks than it has here
    const [quantity] = prep.split(/\s/);
    return withoutQuantity(prep) === prep ? name : `${quantity} ${name}`;
  };
  let count = 0;
  const copy = (part: unknown): unknown => {
    if (Array.isArray(part)) return part.map(copy);
    // times and references of the cloud are no plain records
    if (!isRecord(part) || Object.getPrototypeOf(part) !== Object.prototype) return part;
    const changed = Object.fromEntries(Object.entries(part).map(([field, value]) => [field, copy(value)]));
    const prep = textOf(part.prep);
    const parts = partsOfPrep(prep);
    const next = parts.some(isMeant) ? parts.map(rename).join(", ") : rename(prep);
    if (prep !== "" && next !== prep) {
      changed.prep = next;
      count++;
    }
    return changed;
  };
  return { tree: copy(recordOf(tree)) as Tree, count };
}
