import type { Cents } from "../../../../base/money";
import { firstText, isRecord, readFlag, recordOf, textOf } from "../../../../base/text";
import { namedPageOf } from "../../../menu/rules/cards/behavior";
import { tabsOf } from "../../../menu/rules/cards/links";
import type { MenuCard, MenuCategory, QuickItem } from "../../../menu/rules/menu-types";
import { readMenuPrice, storedPriceOf } from "../../../menu/rules/prices";
import { addOnGroup, MEASURES, ownPriceIn } from "../../../menu/rules/quick/quick-tree";
import { fnv1a32 } from "../../../menu/rules/signature";
import type { StockedThing } from "../../../menu/rules/stock/out-of-stock";
import { isOpener } from "../../../menu/rules/stock/stock-list";
import { readKitchenTexts } from "../../../orders/rules/items/kitchen-texts";
import { choicesOfQuickGroups, pagesOfQuickMenu, sellsQuickItems } from "./from-quick-menu";
import {
  type Card,
  countOf,
  doesOnline,
  fieldOf,
  isDish,
  type OptionKind,
  onlyNextPage,
  optionKindOf,
  type Pages,
  pageOf,
  titleOf,
  type ViewMenu,
} from "./pages";
import {
  addGroup,
  addItem,
  type Draft,
  entityOf,
  finishDraft,
  type GroupDraft,
  type ItemDraft,
  type KnownItem,
  packExternalData,
  SUNDAY_FIRST,
  startDraft,
  takeId,
  textIn,
  toUberMinorPrice,
} from "./payload";
import type { UberCategory, UberEntity, UberItem, UberMenuPayload } from "./types";

/** The menu of a view as a platform takes it, and what its form has no words for. */
export interface UberMenu {
  payload: UberMenuPayload;
  unsaid: Unsaid[];
  /** By the ids of the payload's items. */
  known: ReadonlyMap<string, KnownItem>;
  /** Dishes that are left out, as nobody can read what they cost. */
  unreadable: string[];
}

/** The dish is sold there without it. */
export interface Unsaid {
  dish: string;
  what: "defaults" | "choices of one pick" | "a page behind NEXT" | "a deeper page";
}

interface Work extends Pages {
  draft: Draft;
  /** Dishes with a price that could be anything, once for each such price. */
  unreadable: string[];
  isAsAtTill: boolean;
  unsaid: Map<string, Unsaid>;
}

/** Fails when there is nothing to sell. */
export function buildUberMenuPayloadFromViewState(view: ViewMenu): UberMenu {
  const work: Work = {
    ...pagesOf(view),
    draft: startDraft(),
    unreadable: [],
    isAsAtTill: view.isAsAtTill === true,
    unsaid: new Map(),
  };
  const { draft, unreadable, unsaid } = work;
  for (const [index, category] of work.categories.entries()) addCategory(work, category, index + 1);
  if (draft.items.length === 0) addLooseDishes(work);
  if (draft.categories.length === 0) {
    refuseUnreadable(unreadable);
    throw new Error("No valid items found in selected view for Uber menu upload.");
  }
  return {
    payload: finishDraft(draft, { viewId: view.viewId, name: "POS", days: SUNDAY_FIRST }),
    unsaid: [...unsaid.values()],
    known: draft.known,
    unreadable: [...new Set(unreadable)],
  };
}

/** Without them a store would lose these dishes, so their owner corrects them first. */
export function refuseUnreadable(dishes: readonly string[]): void {
  if (dishes.length > 0) throw new Error(`Unreadable price: ${[...new Set(dishes)].join(", ")}`);
}

const knownOf = (card: Card): KnownItem => ({
  kind: isOpener(card) ? "opener" : "item",
  id: textOf(card.id),
  title: titleOf(card),
  ...(card.tab && { tab: card.tab }),
  ...readKitchenTexts({ ...card }),
});

type OfAnOption = Pick<MenuCard, "default" | "defaultOffLabel" | "defaultOffPrintToKitchen">;

/** Platforms cannot show it, and what belongs to one pick only is not on for everybody. */
function usualOf(work: Work, card: Card, option: OfAnOption = card): Pick<KnownItem, "usual"> {
  if (!work.isAsAtTill || card.isOfOnePick || !readFlag(option.default)) return {};
  const label = textOf(option.defaultOffLabel);
  return { usual: { label, printToKitchen: firstText(option.defaultOffPrintToKitchen, label) } };
}

function pagesOf(view: ViewMenu): Pages {
  const { kioskMenuData, kioskSubmenus, submenus1 = {}, submenus2 } = view.menu;
  // as the till lays them over each other
  const submenus = { ...kioskSubmenus, ...recordOf(submenus2) } as Pages["submenus"];
  const ids = new Set<string>();
  const categories = (kioskMenuData.categories ?? []).filter((category) => {
    const id = isRecord(category) ? textOf(category.id) : "";
    const isNew = id !== "" && !ids.has(id);
    ids.add(id);
    return isNew;
  });
  if (sellsQuickItems(view, { categories, submenus })) {
    return pagesOfQuickMenu(view, view.systemType === "m2" ? [] : categories);
  }
  const tabbed = categories.map((category) => {
    const tabs = tabsOf(category);
    if (tabs.length === 0) return category;
    const pages = new Map<string, StockedThing>();
    for (const id of tabs) {
      const tab = submenus1[id] ?? {};
      const page = fieldOf(tab, "targetSubmenu2Id", "targetSubmenuId");
      if (!pages.has(page)) pages.set(page, { kind: "submenu", id, title: fieldOf(tab, "title", "name") });
    }
    const submenuId = `tabs of ${category.id}`;
    const cards = [...pages].flatMap(([page, tab]) =>
      cardsOf(submenus, page).map((card) => ({ ...card, tab })),
    );
    submenus[submenuId] = { cards };
    return { ...category, submenuId };
  });
  return { categories: tabbed, submenus, choicesOf: choicesOfQuickGroups(view) };
}

function cardsOf(submenus: Pages["submenus"], page: string): Card[] {
  const submenu: unknown = Object.hasOwn(submenus, page) ? submenus[page] : undefined;
  // the oldest menus have the bare list
  const cards = Array.isArray(submenu) ? submenu : recordOf(submenu).cards;
  return Array.isArray(cards) ? (cards.filter(isRecord) as unknown as Card[]) : [];
}

/** "cat_soups" and "soups" open "sub_soups", unless they name another page. */
function pageOfCategory(category: MenuCategory): string {
  const named = fieldOf(
    category,
    ...["submenuId", "targetSubmenuId", "targetSubmenu", "submenu", "openSubmenuId"],
  );
  const id = textOf(category.id).replace(/^cat_/i, "sub_");
  return named || (id.toLowerCase().startsWith("sub_") ? id : `sub_${id}`);
}

function addCategory(work: Work, category: MenuCategory, place: number): void {
  const id = takeId(work.draft, "cat", textOf(category.id));
  const title = firstText(category.name, category.title, category.id) || `Category ${place}`;
  const cards = cardsOf(work.submenus, pageOfCategory(category));
  const entities = cards.flatMap((card, index) => {
    noteNext(work, card, titleOf(card));
    if (!isDish(card)) return [];
    const seed = textOf(card.id) || `${id}_${markOf(work, index + 1, titleOf(card))}`;
    const source = packExternalData(
      `source_card:${seed}`,
      `category:${id}`,
      fieldOf(category, "note", "notes"),
      fieldOf(card, "note", "notes"),
    );
    return addDish(work, card, seed, source);
  });
  closeCategory(work.draft, { id, title: textIn(title, 120), entities });
}

/**
 * Part of an id. Stores know much by its place; our own guests may read a menu that has changed since, and would get what stands
 * at that place by now.
 */
function markOf({ isAsAtTill }: Work, place: string | number, ...names: string[]): string {
  return isAsAtTill ? fnv1a32(firstText(...names)) : String(place);
}

function closeCategory({ categories }: Draft, category: UberCategory): void {
  if (category.entities.length > 0) categories.push(category);
}

/** A menu whose categories lead nowhere has its dishes in pages that no card opens. */
function addLooseDishes(work: Work): void {
  const pages = Object.keys(work.submenus);
  const opened = new Set(pages.flatMap((page) => cardsOf(work.submenus, page).map(namedPageOf)));
  const ids = new Set<string>();
  const dishes = pages
    .filter((page) => !opened.has(page))
    .flatMap((page) => cardsOf(work.submenus, page))
    .filter((card) => {
      const id = textOf(card.id);
      const isNew = id !== "" && !ids.has(id);
      ids.add(id);
      return isNew && isDish(card);
    });
  const entities = dishes.flatMap((card) => {
    const id = textOf(card.id);
    return addDish(work, card, id, packExternalData(`source_card:${id}`, "fallback"));
  });
  if (entities.length === 0) return;
  const id = takeId(work.draft, "cat", "cat_pos_fallback");
  closeCategory(work.draft, { id, title: textIn("POS Items"), entities });
}

const DELIVERY_PRICES = ["deliveryPrice", "priceDelivery", "uberDeliveryPrice", "delivery_price"];
const PICKUP_PRICES = [
  ...["pickupPrice", "pricePickup", "uberPickupPrice", "pickup_price"],
  ...["inStorePrice", "in_store_price"],
];

/** In cents. `dish` is named when nobody can read it. */
function priceOf({ unreadable }: Work, dish: string, stored: unknown): Cents {
  const price = readMenuPrice(stored);
  if (price === undefined) unreadable.push(dish);
  return toUberMinorPrice(price ?? 0);
}

/** The first price of its own that a card has for this way of selling; an emptied field is none. Our own page has the till's. */
function ownPrice(work: Work, dish: string, card: Card, names: readonly string[]): Cents | undefined {
  if (work.isAsAtTill) return undefined;
  const fields = recordOf(card);
  const name = names.find((each) => textOf(fields[each]) !== "" && !((readMenuPrice(fields[each]) ?? 0) < 0));
  return name === undefined ? undefined : priceOf(work, dish, fields[name]);
}

function cardPrice(work: Work, dish: string, card: Card): Cents {
  return ownPrice(work, dish, card, DELIVERY_PRICES) ?? priceOf(work, dish, storedPriceOf(card));
}

const pictureOf = (card: Card) => fieldOf(card, "imageUrl", "image", "photo");

/**
 * Nothing for a dish with a price that nobody can read, and for a card that only opens a page with nothing but extras on it:
 * guests would get it for nothing.
 */
function addDish(work: Work, card: Card, seed: string, source: string): UberEntity | [] {
  const { draft, unreadable } = work;
  const title = titleOf(card);
  const [items, groups, unread] = [draft.items.length, draft.groups.length, unreadable.length];
  const item = addItem(work.draft, {
    seed,
    title,
    source,
    price: cardPrice(work, title, card),
    pickupPrice: ownPrice(work, title, card, PICKUP_PRICES),
    description: textOf(card.description),
    imageUrl: pictureOf(card),
    known: knownOf(card),
  })!;
  const page = cardsOf(work.submenus, pageOf(card));
  const cards = work.choicesOf ? [...page, ...work.choicesOf(card, page)] : page;
  for (const below of cards) noteUnsaid(work, below, title);
  // the till always has one of these chosen
  if (work.choicesOf && page.some(isOptionalChoice)) note(work, title, "defaults");
  const ids = [{ page: pageOf(card), cards }, ...pagesBehind(work, pageOf(card))]
    .flatMap((each) => groupsOf(work, { item, title, ...each }))
    .flatMap((group) => addGroup(draft, group) ?? []);
  if (ids.length > 0) item.modifier_group_ids = { ids };
  const isFree = item.price_info.price === 0;
  const onlyOpens = doesOnline(card) === "opens" && !cards.some(isStep);
  // a free quick dish with extras looks the same, and a tap sells it
  const isUnsold = work.choicesOf !== undefined && !cards.some(makesDish);
  const isEmpty = isFree && onlyOpens && (ids.length === 0 || isUnsold);
  if (unreadable.length === unread && !isEmpty) return entityOf(item);
  draft.items.length = items;
  draft.groups.length = groups;
  return [];
}

/** What a guests' screen asks for after the first page, our own page does, too. Stores know their dishes without it. */
function pagesBehind(work: Work, first: string): Pick<Dish, "page" | "cards">[] {
  const pages = new Map<string, readonly Card[]>();
  let page = work.isAsAtTill ? first : "";
  while (page !== "" && !pages.has(page)) {
    const cards = cardsOf(work.submenus, page);
    pages.set(page, cards);
    page = onlyNextPage(cards);
  }
  return [...pages].slice(1).map(([page, cards]) => ({ page, cards }));
}

const isOptionalChoice = (card: Card) => optionKindOf(card) === "choice" && leastOf(card) === 0;
/** Extras alone finish nothing at the till. */
const makesDish = (card: Card) => ["choice", "picked"].includes(optionKindOf(card));
const isStep = (card: Card) => optionKindOf(card) === "step";

function leastOf({ rules, required }: Card): number {
  const least = countOf(recordOf(rules).minNumber) ?? 0;
  return readFlag(required) ? Math.max(1, least) : least;
}

interface Dish {
  item: UberItem;
  title: string;
  page: string;
  cards: readonly Card[];
}

/** First the choices, then what is had in three measures, then all single cards. Positions count all cards. */
function groupsOf(work: Work, dish: Dish): GroupDraft[] {
  const placed = dish.cards.map((card, index) => ({
    card,
    place: markOf(work, index + 1, card.id, titleOf(card)),
  }));
  const those = (kind: OptionKind) => placed.filter(({ card }) => optionKindOf(card) === kind);
  const groups: Record<OptionKind, GroupDraft[]> = {
    choice: those("choice").map(({ card, place }) => choiceGroup(work, dish, card, place)),
    measures: those("measures").map(({ card, place }) => measureGroup(work, dish, card, place)),
    ...singleGroups(work, dish),
    step: [],
    nothing: [],
  };
  return Object.values(groups).flat();
}

function choiceGroup(work: Work, { item, title }: Dish, card: Card, place: string): GroupDraft {
  const key = textOf(card.choiceKey);
  const seed = `${item.id}_choice_${place}`;
  const options = (Array.isArray(card.options) ? card.options : []).flatMap((option, index): ItemDraft[] => {
    const label = isRecord(option) ? fieldOf(option, "label", "title") : "";
    if (label === "") return [];
    const id = textOf(option.id);
    const source = packExternalData(`choice:${textOf(card.id) || key || place}`, `option:${id || label}`);
    const price = priceOf(work, title, option.price);
    const known: KnownItem = {
      ...{ kind: "item", id, title: label, ...readKitchenTexts({ ...option }) },
      ...(!card.isQuickGroup && { choice: knownOf(card) }),
      ...usualOf(work, card, option),
    };
    const mark = markOf(work, id || index + 1, label);
    return [{ seed: `${seed}_${mark}`, title: label, price, source, known }];
  });
  return {
    seed,
    options,
    title: fieldOf(card, "title", "name", "choiceKey"),
    source: packExternalData(`item:${item.id}`, `choice_key:${key}`),
    ...limitsOf(card.rules, options.length),
    least: leastOf(card),
  };
}

type Limits = Pick<GroupDraft, "least" | "most" | "mostKinds" | "mostOfOne">;

/** Here a limit that is set to 0 is none. */
function limitsOf(stored: unknown, count: number): Omit<Limits, "least"> {
  const rules = recordOf(stored);
  const allowMultiple = Boolean(rules.allowMultiple);
  const usual = allowMultiple ? 0 : 1;
  const maxOptions = rules.maxOptions === null ? usual : (countOf(rules.maxOptions) ?? usual);
  const maxQuantity = countOf(rules.maxQuantity) ?? 1;
  const isUnlimited =
    ("maxQuantity" in rules && maxQuantity === 0) || ("maxOptions" in rules && maxOptions === 0);
  const portions = isUnlimited ? count : Math.max(1, maxQuantity);
  if (allowMultiple) {
    return { most: portions, mostOfOne: portions, ...(maxOptions > 0 && { mostKinds: maxOptions }) };
  }
  const most = isUnlimited ? count : maxOptions || portions;
  return { most, mostKinds: most, mostOfOne: 1 };
}

const AT_MOST_ONE: Limits = { least: 0, most: 1, mostKinds: 1, mostOfOne: 1 };
const EXACTLY_ONE: Limits = { ...AT_MOST_ONE, least: 1 };

function measureGroup(work: Work, { item, title }: Dish, card: Card, place: string): GroupDraft {
  const levels = card.levels ?? {};
  // as tickets name them
  const measures = addOnGroup({
    ...card,
    level: "level1",
    behavior: "OPTIONAL_WITH_LEVEL",
  } as QuickItem).options;
  const options = MEASURES.map(([measure, priced, word], index): ItemDraft => {
    const source = packExternalData(
      ...[`item:${item.id}`, `level_source:${textOf(card.id) || place}`, `level:${measure}`],
    );
    return {
      seed: `${item.id}_lvl_${place}_${measure}`,
      title: firstText(levels[measure], work.isAsAtTill ? word : `Level ${index + 1}`),
      // a measure without a price of its own costs what the extra does
      price: priceOf(work, title, ownPriceIn(levels, priced) ?? storedPriceOf(card)),
      source,
      known: {
        ...{ ...knownOf(card), ...readKitchenTexts({ ...measures[index] }) },
        ...(measures[index]!.isDefault && usualOf(work, card)),
      },
    };
  });
  return {
    seed: `${item.id}_levels_${place}`,
    options,
    ...AT_MOST_ONE,
    title: textOf(card.title) || "Select level",
    source: packExternalData(`item:${item.id}`, "group:optional_with_level"),
  };
}

/** What is picked, and beside it what may be added. Of a quick dish one is picked on each level. */
function singleGroups(
  work: Work,
  { item, title, page, cards }: Dish,
): Record<"picked" | "added", GroupDraft[]> {
  const picks = new Map<string, { options: ItemDraft[]; limits: Limits }>();
  const extras: ItemDraft[] = [];
  // beside a step the dish can be had without any of them
  const isFinished = cards.some(isStep);
  let place = 0;
  for (const card of cards) {
    const kind = optionKindOf(card);
    if (kind !== "picked" && kind !== "added") continue;
    place++;
    const id = textOf(card.id);
    const option: ItemDraft = {
      seed: `${item.id}_direct_${markOf(work, place, id, titleOf(card))}_${id || "opt"}`,
      title: titleOf(card),
      price: cardPrice(work, title, card),
      description: textOf(card.description),
      imageUrl: pictureOf(card),
      source: packExternalData(`item:${item.id}`, `source_card:${id || place}`),
      known: knownOf(card),
    };
    const { level = "", isRequired = !isFinished } = card.pick ?? {};
    if (kind === "added") extras.push({ ...option, known: { ...knownOf(card), ...usualOf(work, card) } });
    else if (picks.has(level)) picks.get(level)!.options.push(option);
    else picks.set(level, { options: [option], limits: isRequired ? EXACTLY_ONE : AT_MOST_ONE });
  }
  const group = (options: ItemDraft[], limits: Limits): GroupDraft => ({
    seed: `${item.id}_lvl1_fallback`,
    title: `${title} Customizations`,
    options,
    ...limits,
    source: packExternalData(`item:${item.id}`, `submenu:${page}`),
  });
  return {
    picked: [...picks.values()].map(({ options, limits }) => group(options, limits)),
    added: [group(extras, { least: 0, most: extras.length, mostKinds: extras.length, mostOfOne: 1 })],
  };
}

function noteUnsaid(work: Work, card: Card, dish: string): void {
  noteNext(work, card, dish);
  const isDefault = [card, ...(card.options ?? [])].some((each) => readFlag(each?.default));
  if (isDefault) note(work, dish, "defaults");
  if (card.isOfOnePick) note(work, dish, "choices of one pick");
  if (optionKindOf(card) === "nothing" && leadsOn(work, card)) note(work, dish, "a deeper page");
}

function noteNext(work: Work, card: Card, dish: string): void {
  if (isStep(card) && leadsOn(work, card)) note(work, dish, "a page behind NEXT");
}

const leadsOn = ({ submenus }: Work, card: Card) => cardsOf(submenus, pageOf(card)).length > 0;

function note({ unsaid }: Work, dish: string, what: Unsaid["what"]): void {
  unsaid.set(JSON.stringify([dish, what]), { dish, what });
}
