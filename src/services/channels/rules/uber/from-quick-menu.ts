import { roundToCents } from "../../../../base/money";
import { firstText, naturalOrder, textOf } from "../../../../base/text";
import type {
  CustomizationRules,
  MenuCategory,
  MenuChoiceOption,
  QuickCustomization,
  QuickItem,
} from "../../../menu/rules/menu-types";
import { readMenuPrice } from "../../../menu/rules/prices";
import { isAddOn, isDirect, levelOf, quickBehaviorOf, rankOf } from "../../../menu/rules/quick/quick-levels";
import { readKitchenTexts } from "../../../orders/rules/items/kitchen-texts";
import { type Card, type Pages, titleOf, type ViewMenu } from "./pages";
import { normalizeUberEntityId } from "./payload";
import {
  isUnlimited,
  labelOf,
  onlyLabel,
  priceOf,
  type QuickRules,
  rulesOf,
  signatureOfCard,
  signatureOfGroup,
  signatureOfOptions,
} from "./quick-groups";
import { inIdOrder, isLeftBehind, parentsOf } from "./quick-records";

/**
 * A quick menu as pages of cards. Its categories become pages of dishes; what stands below a dish on any level, and each
 * group of options that a guest can meet on the way, becomes a card of that dish. `before` are categories that are there.
 */
export function pagesOfQuickMenu(view: ViewMenu, before: readonly MenuCategory[]): Pages {
  const quick = indexQuick(view);
  const pages: Pages = { categories: [...before], submenus: {} };
  const taken = new Set(before.map(({ id }) => textOf(id)));
  const listed = new Set<string>();
  const dishes = quick.items.filter(({ level }) => rankOf(level) === 1);
  const add = (seed: Seed, below: readonly QuickItem[], place: number) => {
    const id = textOf(seed.id) || `quick_cat_${place}`;
    const name = firstText(seed.name, seed.title) || `Quick Category ${place}`;
    const ownId = taken.has(id) ? `${id}_quick` : id;
    taken.add(ownId);
    const submenuId = `qcat_${normalizeUberEntityId(ownId, "qcat")}`;
    const cards = below.flatMap((dish): Card | [] => {
      if (listed.has(dish.id) && !view.isAsAtTill) return [];
      listed.add(dish.id);
      // a guest of ours chooses what belongs to the category in which the dish stands
      const above = view.isAsAtTill ? [id] : [...parentsOf(dish), id];
      return dishCard(quick, pages, dish, above) ?? [];
    });
    if (cards.length === 0) return;
    pages.submenus[submenuId] = { cards };
    pages.categories.push({ id: ownId, name, title: name, submenuId });
  };
  const entries = quick.items.filter(({ level }) => rankOf(level) === 0);
  const seeds: Seed[] = entries.length > 0 ? entries : [{ id: "quick_root", name: "Quick Items" }];
  for (const [index, seed] of seeds.entries()) {
    add(
      seed,
      dishes.filter((dish) => parentsOf(dish).includes(seed.id)),
      index + 1,
    );
  }
  const known = new Set([...taken, ...quick.items.map(({ id }) => id)]);
  const left = dishes.filter(
    (dish) => !listed.has(dish.id) && !(entries.length > 0 && isLeftBehind(dish, known)),
  );
  if (left.length > 0) add({ id: "quick_unassigned", name: "Quick Items" }, left, seeds.length + 1);
  return pages;
}

type Seed = Pick<MenuCategory, "id" | "name" | "title">;

/** Whether the view is sold from its quick items alone. */
export function sellsQuickItems({ items, systemType }: ViewMenu, cards: Pages): boolean {
  if (items.length === 0) return false;
  return systemType === "m2" || cards.categories.length === 0 || Object.keys(cards.submenus).length === 0;
}

/** The records in one order, whatever that of a device's copy. */
interface Quick {
  items: readonly QuickItem[];
  requiredLevels: readonly string[];
  below: ReadonlyMap<string, readonly QuickItem[]>;
  groupsOf: ReadonlyMap<string, readonly QuickCustomization[]>;
  /** These go with every dish. */
  global: readonly QuickCustomization[];
  /** Limits that are none, by the options that they were set for. */
  unlimited: ReadonlyMap<string, QuickRules>;
  isAsAtTill: boolean;
}

function indexQuick({ items, groups, requiredLevels = [], isAsAtTill = false }: ViewMenu): Quick {
  const sorted = inIdOrder(groups);
  const inOrder = inIdOrder(items);
  const unlimited = new Map<string, QuickRules>();
  for (const { options, rules } of sorted) {
    const read = rulesOf(rules);
    const signature = signatureOfOptions(options);
    if (isUnlimited(read) && signature !== "" && !unlimited.has(signature)) unlimited.set(signature, read);
  }
  return {
    items: inOrder,
    requiredLevels,
    below: byParent(inOrder),
    groupsOf: byParent(sorted),
    global: sorted.filter((group) => parentsOf(group).length === 0),
    unlimited,
    isAsAtTill,
  };
}

function byParent<Made extends QuickItem | QuickCustomization>(records: readonly Made[]) {
  const found = new Map<string, Made[]>();
  for (const record of records) {
    for (const parent of parentsOf(record)) {
      const others = found.get(parent);
      if (others) others.push(record);
      else found.set(parent, [record]);
    }
  }
  return found;
}

/** All items below this one, the nearer first. */
function itemsBelow({ below }: Quick, root: string): QuickItem[] {
  const found = new Set<QuickItem>();
  const queue = [root];
  for (const id of queue) {
    for (const item of below.get(id) ?? []) {
      if (found.has(item) || item.id === root) continue;
      found.add(item);
      queue.push(item.id);
    }
  }
  return [...found];
}

const nameOf = ({ name, title }: QuickItem) => firstText(name, title);
const behaves = (item: QuickItem, as: string) => quickBehaviorOf(item) === as;

/** What it costs above a price that the guest pays anyway. What nobody can read stays, for the dish to be named. */
function priceAbove({ price }: QuickItem, paid: number): number | undefined {
  const read = readMenuPrice(price);
  return read === undefined || paid === 0 ? price : roundToCents(Math.max(0, read - paid));
}

/** Nothing for a dish that no tap sells at the till, as it has neither a price nor sizes. */
function dishCard(quick: Quick, pages: Pages, dish: QuickItem, above: readonly string[]): Card | undefined {
  const title = nameOf(dish);
  const below = itemsBelow(quick, dish.id);
  const opens = behaves(dish, "OPEN_LEVEL");
  const isUnpriced = !isDirect(dish) && (readMenuPrice(dish.price) ?? 1) <= 0;
  if (title === "" || (isUnpriced && below.every(isAddOn))) return undefined;
  const levels = levelsBelow(quick, dish, below, above);
  const sizes = levels.get(2);
  // without a price of its own it costs what its lowest size does
  const isDerived = opens && priceOf(dish) <= 0 && sizes?.isRequired === true;
  const paid = isDerived ? Math.max(0, Math.min(...sizes.items.map(priceOf))) : 0;
  const own = (price: number | null | undefined) =>
    isDerived && !((readMenuPrice(price) ?? 1) > 0) ? undefined : price;
  const card: Card = {
    id: dish.id,
    title,
    description: textOf(dish.description),
    imageUrl: textOf(dish.imageUrl),
    price: isDerived ? paid : dish.price,
    deliveryPrice: own(dish.deliveryPrice),
    pickupPrice: own(dish.pickupPrice ?? dish.inStorePrice),
    behavior: "ADD_TO_CART",
    ...readKitchenTexts({ ...dish }),
  };
  const cards = cardsBelow(quick, { dish, below, levels, paid, above });
  if (cards.length === 0) return card;
  let submenuId = `qbase_${normalizeUberEntityId(dish.id, "qbase")}`;
  while (Object.hasOwn(pages.submenus, submenuId)) submenuId += "'";
  pages.submenus[submenuId] = { cards };
  return { ...card, behavior: "OPEN_SUBMENU", submenuId };
}

interface Level {
  items: QuickItem[];
  isRequired: boolean;
}

interface Below {
  dish: QuickItem;
  below: readonly QuickItem[];
  levels: ReadonlyMap<number, Level>;
  /** What the guest pays for the lowest size anyway. */
  paid: number;
  /** The categories in which it is offered. */
  above: readonly string[];
}

/** What is picked below a dish, by the rank of its level. What is added belongs to none. */
function levelsBelow(
  quick: Quick,
  dish: QuickItem,
  below: readonly QuickItem[],
  above: readonly string[],
): Map<number, Level> {
  const found = new Map<number, QuickItem[]>();
  for (const item of below) {
    const rank = rankBelow(item);
    if (rank >= 2 && !isAddOn(item) && nameOf(item) !== "")
      found.set(rank, [...(found.get(rank) ?? []), item]);
  }
  const isLast = ({ id }: QuickItem) => !quick.below.get(id)?.some((item) => !isAddOn(item));
  const levels = new Map<number, Level>();
  let isSold = isDirect(dish) || found.size === 0;
  for (const [rank, items] of [...found].sort(([one], [other]) => one - other)) {
    const isAsked = !isSold || quick.requiredLevels.includes(levelOf(items[0]!.level) ?? "");
    const isRequired = isAsked && isMetByAll(items.flatMap(parentsOf), { dish, levels, above });
    levels.set(rank, { items, isRequired });
    isSold ||= items.some((item) => isDirect(item) || isLast(item));
  }
  return levels;
}

/** What has no level that anybody knows comes last. */
function rankBelow({ level }: QuickItem): number {
  const rank = rankOf(level);
  return rank < 0 ? 99 : rank;
}

/**
 * Whether each order of the dish comes by what stands under these: the dish itself, what is above it, or each item of a
 * level of which one is always picked.
 */
function isMetByAll(
  parents: readonly string[],
  { dish, levels, above }: Pick<Below, "dish" | "levels" | "above">,
): boolean {
  if (parents.length === 0) return true;
  const under = new Set(parents);
  if ([dish.id, ...above].some((id) => under.has(id))) return true;
  return [...levels.values()].some(
    ({ items, isRequired }) => isRequired && items.every(({ id }) => under.has(id)),
  );
}

function cardsBelow(quick: Quick, around: Below): Card[] {
  const { dish, below, levels, above } = around;
  const reachable = new Set([dish.id, ...above]);
  for (const item of below) for (const id of [item.id, ...parentsOf(item)]) reachable.add(id);
  const groups = groupsFor(quick, reachable, around);
  const selector = selectorOf(quick, around);
  const cards = [
    ...groups.map((group, index) => groupCard(group, group.id, index + 2)),
    ...(selector ? [selector] : []),
    ...below
      .filter((item) => rankBelow(item) >= 2 && nameOf(item) !== "")
      .filter((item) => !(selector && levels.get(2)?.items.includes(item)))
      .filter((item) => !isOnlyWay(quick, item, levels.get(rankBelow(item))))
      .sort((one, other) => rankBelow(one) - rankBelow(other) || naturalOrder(nameOf(one), nameOf(other)))
      .map((item) => directCard(item, around)),
  ];
  const known = new Set<string>();
  return cards.filter((card) => {
    const signature = signatureOfCard(card);
    const isNew = !known.has(signature);
    known.add(signature);
    return isNew || (quick.isAsAtTill && card.isQuickGroup);
  });
}

/** A free item that only leads on is nothing to choose, unless it spares the guest what else its level asks for. */
function isOnlyWay({ below }: Quick, item: QuickItem, level: Level | undefined): boolean {
  const isFree = priceOf(item) <= 0 && (behaves(item, "OPEN_LEVEL") || behaves(item, ""));
  const isAlternative = level?.isRequired === true && level.items.length > 1;
  return isFree && below.has(item.id) && !isAlternative;
}

function directCard(item: QuickItem, around: Below): Card {
  const paid = rankBelow(item) === 2 && !isAddOn(item) ? around.paid : 0;
  const level = around.levels.get(rankBelow(item));
  return {
    id: item.id,
    title: nameOf(item),
    price: priceAbove(item, paid),
    description: textOf(item.description),
    imageUrl: textOf(item.imageUrl),
    behavior: (textOf(item.behavior) || "ADD_TO_CART") as Card["behavior"],
    levels: item.levels,
    default: item.default,
    defaultOffLabel: item.defaultOffLabel,
    defaultOffPrintToKitchen: item.defaultOffPrintToKitchen,
    ...readKitchenTexts({ ...item }),
    isOfOnePick: !isMetByAll(parentsOf(item), around),
    ...(!isAddOn(item) && {
      pick: { level: levelOf(item.level) ?? item.level, isRequired: level?.isRequired === true },
    }),
  };
}

/** Two sizes or more are one choice. */
function selectorOf(quick: Quick, { dish, levels, paid }: Below): Card | undefined {
  const { items = [], isRequired = false } = levels.get(2) ?? {};
  const isVariant = (item: QuickItem) =>
    behaves(item, "OPEN_LEVEL") || priceOf(item) <= 0 || quick.below.has(item.id);
  const isSelector = behaves(dish, "OPEN_LEVEL") || items.filter(isVariant).length > 1;
  if (items.length < 2 || !isSelector) return undefined;
  const options = items.map((item): MenuChoiceOption => {
    const { id, default: isDefault } = item;
    const kitchen = readKitchenTexts({ ...item });
    return { id, label: nameOf(item), price: priceAbove(item, paid), default: isDefault, ...kitchen };
  });
  const usual = { maxQuantity: 1, allowMultiple: false, maxOptions: 1 };
  const rules = { minNumber: 1, ...(quick.unlimited.get(signatureOfOptions(options)) ?? usual) };
  return {
    id: `qchoice_l2_selector_${normalizeUberEntityId(dish.id, "qchoice_l2_selector")}`,
    title: "cuztization 1",
    behavior: "CHOICE",
    choiceKey: `qchoice_l2_selector_${dish.id}`,
    options,
    rules: { ...rules, minNumber: isRequired ? Math.max(1, rules.minNumber) : 0 },
  };
}

/** A group as one dish offers it. */
type OfferedGroup = QuickCustomization & { isOfOnePick: boolean };

/**
 * The groups that these ids lead to, then those of every dish. Of equal ones platforms get the first. The restaurant's own
 * page asks as often as the till does, or "two sides" would be one; but what each size has of its own is asked once.
 */
function groupsFor(quick: Quick, ids: Iterable<string>, around: Pick<Below, "dish" | "levels" | "above">) {
  const found = new Set<QuickCustomization>();
  for (const id of ids) for (const group of quick.groupsOf.get(id) ?? []) found.add(group);
  for (const group of quick.global) found.add(group);
  const known = new Set<string>();
  return [...found].flatMap((group): OfferedGroup | [] => {
    const rules = rulesOf(group.rules);
    const isOfOnePick = !isMetByAll(parentsOf(group), around);
    // what belongs to one pick binds no other order
    const offered = {
      ...group,
      rules: { ...rules, minNumber: isOfOnePick ? 0 : rules.minNumber },
      isOfOnePick,
    };
    const signature = signatureOfGroup(offered, textOf(group.title) || onlyLabel(group));
    if (known.has(signature) && (isOfOnePick || !quick.isAsAtTill)) return [];
    known.add(signature);
    return offered;
  });
}

function groupCard(group: OfferedGroup, key: string, place: number): Card {
  const options = (Array.isArray(group.options) ? group.options : []).map((option, index) => ({
    id: textOf(option?.id) || `${key}_${index + 1}`,
    label: labelOf(option),
    price: option?.price,
    default: option?.default,
    defaultOffLabel: option?.defaultOffLabel,
    defaultOffPrintToKitchen: option?.defaultOffPrintToKitchen,
    ...readKitchenTexts({ ...option }),
  }));
  return {
    id: group.id,
    title: textOf(group.title) || onlyLabel(group) || `cuztization ${place}`,
    behavior: "CHOICE",
    choiceKey: key,
    options: options.filter(({ label }) => label !== ""),
    rules: group.rules as CustomizationRules,
    isOfOnePick: group.isOfOnePick,
    isQuickGroup: true,
  };
}

/** Where a menu of cards has quick groups beside it, they are choices of the dishes that they name. */
export function choicesOfQuickGroups(view: ViewMenu): Pages["choicesOf"] {
  if (!view.groups.some((group) => parentsOf(group).length > 0)) return () => [];
  const quick = indexQuick(view);
  return (card, page) => {
    const id = textOf(card.id);
    if (id === "") return [];
    const below = itemsBelow(quick, id);
    const ids = new Set([id, ...below.flatMap((item) => [item.id, ...parentsOf(item)])]);
    const dish: QuickItem = { id, level: "level1" };
    const taken = new Set(page.flatMap((other) => [textOf(other.id), textOf(other.choiceKey)]));
    const known = new Set(page.map((other) => signatureOfGroup(other, titleOf(other))));
    return groupsFor(quick, ids, { dish, levels: new Map(), above: [] }).flatMap((group, index) => {
      const made = groupCard(group, group.id, index + 1);
      const cardId = `quick_choice_${normalizeUberEntityId(group.id, "qchoice")}`;
      const isThere =
        taken.has(cardId) || taken.has(group.id) || known.has(signatureOfGroup(made, titleOf(made)));
      return isThere || made.options?.length === 0 ? [] : { ...made, id: cardId };
    });
  };
}
