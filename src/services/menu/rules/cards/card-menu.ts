import { readFlag, textOf } from "../../../../base/text";
import { normalizeCustomizationRules } from "../customization-rules";
import type { MenuMaps } from "../menu-bundle";
import type {
  CardHome,
  MenuCard,
  MenuCategory,
  MenuSubmenu,
  QuickBehavior,
  QuickCustomization,
  QuickItem,
  QuickLevel,
} from "../menu-types";
import { normalizeEntityPlacement, positionOf } from "../places/placement";
import { priceOf, storedPriceOf } from "../prices";
import { QUICK_LEVELS } from "../quick/quick-levels";
import { categoryNameOf, type Does, doesOf, nameOf, pageOf } from "./behavior";
import { linkOf, pageOfTab, tabsOf } from "./links";

/**
 * A menu made of cards, as a quick menu: so one set of rules says what a tap does, what a line costs and how it is opened
 * again. A category opens a page of dishes, or several behind tabs. What a dish opens stands on the levels below it: its
 * choices, its add-ons, and the step that finishes it.
 */
export interface QuickRecords {
  items: QuickItem[];
  customizations: QuickCustomization[];
}

export function quickRecordsOf(menu: MenuMaps): QuickRecords {
  const submenus: Record<string, MenuSubmenu> = { ...menu.kioskSubmenus, ...menu.submenus2 };
  const items = new Map<string, QuickItem>();
  const customizations = new Map<string, QuickCustomization>();
  /** Which dishes and steps open a submenu. */
  const openers = new Map<string, string[]>();
  const homes = new Map<MenuCard, CardHome>();
  const cardsOf = (id: string) => {
    const cards = inOrder(submenus[id]?.cards ?? []);
    // nobody changes those of the oldest submenus
    if (!menu.submenus2?.[id]) for (const card of cards) homes.set(card, { page: id, id: card.id });
    return cards;
  };
  /** By the records that were made of them. */
  const made = new Map<string, CardHome[]>();
  const noteHome = (record: string, home: CardHome | undefined) => {
    const known = made.get(record) ?? [];
    if (home && !known.some(({ page }) => page === home.page)) made.set(record, [...known, home]);
  };

  function addPage(
    page: QuickItem,
    cards: readonly MenuCard[],
    above: readonly string[],
    opener?: MenuCard,
  ): void {
    items.set(page.id, page);
    const ids = new Map<MenuCard, string>();
    for (const card of cards) {
      const target = targetOf(card);
      if (isFinish(card)) continue;
      if (isDish(card) || target === "") ids.set(card, addRecord(card, [page.id], 1));
      else if (!above.includes(target)) addPageBehind(card, target, page, [...above, target]);
    }
    for (const step of cards.filter(isFinish)) {
      const dish = opener && !cards.some(isDish) ? opener : undefined;
      const { id } = dish ?? step;
      const finishes = { label: nameOf(step), isDish: dish !== undefined };
      const sold = { id, title: nameOf(dish ?? step), price: 0, ...pick(dish ?? step, KEPT) };
      const ofCards = { needs: neededBy(step, ids), finishes };
      const record = { ...sold, level: "level1", behavior: "ADD_TO_CART_DIRECT", ofCards } as const;
      noteHome(hang(items, record, [page.id]).id, homes.get(step));
    }
  }

  /** What has no price of its own only leads on: from a category by a tab, further down by its card. */
  function addPageBehind(card: MenuCard, target: string, page: QuickItem, above: readonly string[]): void {
    const isTab = page.ofCards?.under === undefined;
    const id = isTab && !items.has(card.id) ? card.id : `${page.id}/${card.id}`;
    const behind: QuickItem = {
      id,
      name: nameOf(card),
      level: "category",
      ofCards: { under: page.id, isTab, ...(card.level === "submenu1" && { isNamedTab: true }) },
      ...pick(card, ["prep"]),
    };
    if (!isTab) {
      const door = { id: card.id, title: nameOf(card), ...pick(card, FACE) };
      noteHome(
        hang(items, { ...door, level: "level1", ofCards: { opens: id } }, [page.id]).id,
        homes.get(card),
      );
    }
    noteHome(id, homes.get(card));
    // a tab that only the category names is no card
    addPage(behind, cardsOf(target), above, doesOf(card, "till") === "opens" ? card : undefined);
  }

  function addRecord(card: MenuCard, parents: readonly string[], rank: number, needs?: string[]): string {
    const level = QUICK_LEVELS[rank]!;
    const does = doesOf(card, "till");
    if (does === "choice") {
      const { id } = hang(customizations, choiceOf(card, level), parents);
      noteHome(id, homes.get(card));
      return id;
    }
    const target = targetOf(card);
    const item: QuickItem = {
      id: card.id,
      title: nameOf(card),
      // one that nobody can read stays as it is: the rules sell no such dish
      price: priceOf(card) ?? (storedPriceOf(card) as number),
      level,
      behavior: isFinish(card) ? "ADD_TO_CART_DIRECT" : TAPS[does],
      ...pick(card, KEPT),
      ...(needs && { ofCards: { needs } }),
      ...(does === "leads" && target === "" && { ofCards: { isOnlyRead: true } }),
    };
    const { id } = hang(items, item, parents);
    noteHome(id, homes.get(card));
    if (target !== "") openers.set(target, [...(openers.get(target) ?? []), id]);
    return id;
  }

  function addSubmenu(id: string, rank: number): void {
    const parents = openers.get(id) ?? [];
    const cards = cardsOf(id);
    const ids = new Map(cards.filter(isNoStep).map((card) => [card, addRecord(card, parents, rank)]));
    for (const step of cards.filter((card) => !isNoStep(card))) {
      addRecord(step, parents, rank, neededBy(step, ids));
    }
  }

  const categories = menu.kioskMenuData?.categories ?? [];
  for (const [index, category] of categories.entries()) {
    const { id, imageUrl, fontSize, fontWeight } = category;
    const cellNumber = categoryCell(category, index, categories.length);
    const page: QuickItem = {
      id,
      name: categoryNameOf(category),
      level: "category",
      cellNumber,
    };
    const look = { ...(imageUrl && { imageUrl }), ...(fontSize && { fontSize, fontWeight }) };
    noteHome(id, { page: undefined, id });
    addPage({ ...page, ...look }, entriesOf(category, menu, cardsOf), []);
  }
  const ranks = ranksOf([...openers.keys()], cardsOf);
  for (const [submenu, rank] of [...ranks].sort(([, one], [, other]) => one - other)) {
    addSubmenu(submenu, rank);
  }
  const withCards = <Record extends QuickItem | QuickCustomization>(record: Record): Record => {
    const madeOf = made.get(record.id);
    return madeOf ? { ...record, madeOf } : record;
  };
  return {
    items: [...items.values()].map(withCards),
    customizations: [...customizations.values()].map(withCards),
  };
}

/** Of a card that only leads on: how it looks, and by what it is sold out. */
const FACE = ["imageUrl", "description", "fontSize", "fontWeight", "prep"];

/** Of cards that no quick item spells otherwise. */
const KEPT = [
  ...["imageUrl", "prep", "printToKitchen", "printToKitchenSecondLanguage", "extraPrinterRoutes"],
  ...["levels", "default", "defaultOffLabel", "defaultOffPrintToKitchen", "receiptFontScale", "description"],
  ...["fontSize", "fontWeight"],
] as const;

function pick(card: MenuCard, names: readonly string[]): Partial<QuickItem> {
  return Object.fromEntries(Object.entries(card).filter(([name, value]) => names.includes(name) && value));
}

/** The same card in several submenus is one record, as long as it says and costs the same on the same level. */
function hang<Made extends QuickItem | QuickCustomization>(
  records: Map<string, Made>,
  made: Made,
  parents: readonly string[],
): Made {
  for (let id = made.id; ; id += "'") {
    const before = records.get(id);
    if (before && !isSame(before, { ...made, id })) continue;
    const parentIds = [...new Set([...(before?.parentIds ?? []), ...parents])];
    const record = { ...made, id, parentIds };
    records.set(id, record);
    return record;
  }
}

function isSame({ parentIds, ...before }: QuickItem | QuickCustomization, made: object): boolean {
  return JSON.stringify(before) === JSON.stringify(made);
}

/** The level below all that opens a submenu, so that its cards stand together; nothing leads to itself. */
function ranksOf(opened: readonly string[], cardsOf: (id: string) => MenuCard[]): Map<string, number> {
  const ranks = new Map<string, number>();
  const look = (id: string, rank: number, above: readonly string[]) => {
    if (rank >= QUICK_LEVELS.length || above.includes(id) || (ranks.get(id) ?? 0) >= rank) return;
    ranks.set(id, rank);
    for (const target of cardsOf(id).map(targetOf)) if (target !== "") look(target, rank + 1, [...above, id]);
  };
  for (const id of opened) look(id, 2, []);
  return ranks;
}

/** What a category opens: the tabs that it names, else the cards of its own submenu. */
function entriesOf(
  category: MenuCategory,
  { submenus1 = {} }: MenuMaps,
  cardsOf: (id: string) => MenuCard[],
): MenuCard[] {
  const named = tabsOf(category);
  if (named.length > 0) {
    return named.map((id) => {
      const { title, name } = submenus1[id] ?? {};
      return {
        id,
        title,
        name,
        level: "submenu1",
        targetSubmenuId: pageOfTab(submenus1[id]),
      };
    });
  }
  return cardsOf(linkOf(category, true));
}

/**
 * In columns of twelve, from top to bottom, but where the restaurant has given it a place among them. A card that reaches
 * beyond them was placed on a page of the photo menu.
 */
function categoryCell(category: MenuCategory, index: number, count: number): number {
  const columns = Math.ceil(count / 12);
  const placed = normalizeEntityPlacement(category, "cellNumber").cellNumber;
  const { left = 0, right = 100 } = positionOf(category) ?? {};
  const isAmongThem = (left + 100 - right) / 2 < columns * 10;
  if (placed !== undefined && placed % 10 < columns && isAmongThem) return placed;
  return (index % 12) * 10 + Math.floor(index / 12);
}

function inOrder(cards: readonly MenuCard[]): MenuCard[] {
  const cellOf = (card: MenuCard) => normalizeEntityPlacement(card, "cellNumber").cellNumber ?? 999;
  return cards.filter(({ id }) => textOf(id) !== "").sort((one, other) => cellOf(one) - cellOf(other));
}

/** Below a dish, where a choice has its own records. */
const TAPS: Record<Exclude<Does, "choice">, QuickBehavior> = {
  sells: "ADD_TO_CART_DIRECT",
  extra: "OPTIONAL",
  measures: "OPTIONAL_WITH_LEVEL",
  opens: "OPEN_LEVEL",
  "opens or picks": "OPEN_LEVEL",
  "opens or sells": "OPEN_LEVEL",
  "sells without a page": "OPEN_LEVEL",
  leads: "OPEN_LEVEL",
  step: "OPEN_LEVEL",
  nothing: "OPEN_LEVEL",
};

const targetOf = (card: MenuCard) => pageOf(card, "till");
const isNoStep = (card: MenuCard) => doesOf(card, "till") !== "step";
const isFinish = (card: MenuCard) => !isNoStep(card) && targetOf(card) === "";

/** Whether a card that costs something is a dish of its page. */
const DISHES: Record<Does, boolean> = {
  sells: true,
  opens: true,
  "opens or picks": true,
  "opens or sells": true,
  "sells without a page": true,
  leads: false,
  step: false,
  choice: true,
  extra: false,
  measures: false,
  nothing: true,
};

const isDish = (card: MenuCard) => (priceOf(card) ?? 1) > 0 && DISHES[doesOf(card, "till")];

/** The groups that need a choice before this step, by their cards. */
function neededBy(step: MenuCard, ids: ReadonlyMap<MenuCard, string>): string[] {
  return [...ids].flatMap(([card, group]) => (isNeededBy(step, card) ? [group] : []));
}

/** Whether a step waits for this choice beside it. */
function isNeededBy({ dependsOnChoiceKeys }: MenuCard, card: MenuCard): boolean {
  const key = textOf(card.choiceKey);
  const isRequired =
    doesOf(card, "till") === "choice" && card.required === true && key !== "" && card.options?.length;
  return Boolean(isRequired) && (dependsOnChoiceKeys ?? []).some((other) => textOf(other) === key);
}

function choiceOf(card: MenuCard, level: QuickLevel): QuickCustomization {
  const size = pick(card, ["receiptFontScale"]);
  const all = card.options ?? [];
  const standard = all.find((option) => readFlag(option.default));
  const rules = normalizeCustomizationRules(card.rules);
  return {
    id: card.id,
    title: nameOf(card),
    level,
    isChoice: true,
    ...pick(card, ["prep"]),
    options: all.map((option) => ({ ...size, ...option, default: option === standard })),
    rules: { ...rules, minNumber: readFlag(card.required) ? Math.max(1, rules.minNumber) : rules.minNumber },
  };
}
