import { readNumber } from "../../../../base/money";
import { firstText, readFlag, recordOf, textOf, wordOf } from "../../../../base/text";
import { normalizeCustomizationRules } from "../customization-rules";
import { keyed } from "../keyed";
import type {
  CardLevel,
  CustomizationRules,
  MenuCardLevels,
  QuickCustomization,
  QuickCustomizationOption,
  QuickItem,
  QuickLevel,
} from "../menu-types";
import { isAddOn, isDirect, QUICK_LEVELS, quickBehaviorOf, rankOf } from "./quick-levels";

/**
 * A quick menu, ready to be looked things up in. An item hangs under any item above it, and shows by the rule of
 * `levelsOf`: taps, a reload, a line that is opened again and Find Item all go by this one.
 */
export interface QuickTree {
  /** By id, categories included, add-ons not. */
  items: ReadonlyMap<string, QuickItem>;
  /** In the order of their cell numbers. */
  categories: readonly QuickItem[];
  /** By id: groups of options, and add-ons, each of which is a group of its own. */
  choices: ReadonlyMap<string, QuickCustomization | QuickItem>;
  /** What hangs under an item, by its id. */
  below: ReadonlyMap<string, readonly Hanging[]>;
}

/** Options that are chosen by the same rules. */
export interface QuickGroup {
  id: string;
  level: QuickLevel;
  title: string;
  options: readonly QuickOption[];
  /** In which order they stand, where that is not their own. */
  places?: readonly string[];
  rules: CustomizationRules;
  /** An add-on is a group of its own: one option, or three measures of which one counts. */
  addOn?: QuickItem;
  /** Made of one card, which stands before the add-ons. */
  isChoice?: boolean;
  /** Of that card, which is out as soon as the kitchen has run out of it. */
  prep?: string;
}

export interface QuickOption extends QuickCustomizationOption {
  /** Names it in its group. */
  id: string;
  /** That is only its label. */
  isUnnamed?: boolean;
  isDefault: boolean;
}

interface Hanging {
  /** Its place in the menu. */
  at: number;
  /** Of the level on which it shows. */
  rank: number;
  /** The rank of the level whose opened card makes it show; without one only its own parent does. */
  reveal: number;
  record: QuickItem | QuickCustomization;
}

/** What stands on one level. */
interface QuickLevelContent {
  level: QuickLevel;
  items: QuickItem[];
  groups: QuickGroup[];
}

const CHOICES_FIRST = 1_000_000;

/** Made once a copy of the menu. What nobody opens is not looked into. */
export function indexQuickMenu(menu: {
  items: readonly QuickItem[];
  customizations: readonly QuickCustomization[];
}): QuickTree {
  const items = new Map<string, QuickItem>();
  const categories: QuickItem[] = [];
  const choices = new Map<string, QuickCustomization | QuickItem>();
  const below = new Map<string, Hanging[]>();
  let at = 0;
  const hang = (record: QuickItem | QuickCustomization) => {
    const revealed = rankOf(record.revealOnLevel);
    const reveal = revealed < 0 ? rankOf(record.parentLevel) : revealed;
    // the choices of a dish come before its add-ons, which are items
    const place = "isChoice" in record && record.isChoice ? at++ - CHOICES_FIRST : at++;
    const hanging = { at: place, rank: rankOf(record.level), reveal, record };
    for (const parent of parentsOf(record)) {
      const others = below.get(parent);
      if (!others) below.set(parent, [hanging]);
      else if (others.at(-1) !== hanging) others.push(hanging);
    }
  };
  for (const item of menu.items) {
    if (isAddOn(item)) choices.set(item.id, item);
    else items.set(item.id, item);
    if (rankOf(item.level) === 0) categories.push(item);
    else hang(item);
  }
  for (const group of menu.customizations) {
    choices.set(group.id, group);
    hang(group);
  }
  const cellOf = ({ cellNumber }: QuickItem) => readNumber(cellNumber) ?? Number.MAX_VALUE;
  categories.sort((one, other) => cellOf(one) - cellOf(other));
  return { items, categories, choices, below };
}

export function parentsOf({ parentId, parentIds }: Pick<QuickItem, "parentId" | "parentIds">): string[] {
  const parents = Array.isArray(parentIds) ? parentIds : [];
  return (parentId && !parents.includes(parentId) ? [parentId, ...parents] : parents).map(textOf);
}

/** A choice of which one option is always chosen. Others can have more: "two sides". */
export function isSingleChoice({ isChoice, rules }: QuickGroup): boolean {
  const isOnce = !rules.allowMultiple || rules.maxQuantity === 1;
  return isChoice === true && rules.maxOptions === 1 && isOnce;
}

const groups = new WeakMap<QuickCustomization | QuickItem, QuickGroup>();

export function toGroup(record: QuickCustomization | QuickItem): QuickGroup {
  const known = groups.get(record);
  if (known) return known;
  const group = "behavior" in record ? addOnGroup(record) : optionGroup(record as QuickCustomization);
  groups.set(record, group);
  return group;
}

export function findGroup(menu: QuickTree, id: string): QuickGroup | undefined {
  const record = menu.choices.get(id);
  return record && toGroup(record);
}

/** What names an option in its group, also in orders: its id, else its label. */
export const optionName = ({ id, label }: { id?: unknown; label?: unknown }, at: number) =>
  firstText(id, label, `opt_${at}`);

/** The names of a group's options. Other programs give one to two of them, and a tap on the second must not choose the first. */
export const namesOf = (options: readonly { id?: unknown; label?: unknown }[]): string[] => [
  ...keyed(options, optionName).keys(),
];

function optionGroup(group: QuickCustomization): QuickGroup {
  const { id, level, title, places, rules, isChoice, prep } = group;
  const options = Array.isArray(group.options) ? group.options : [];
  const names = namesOf(options);
  const named = options.flatMap((option, at): QuickOption | [] => {
    const label = textOf(option.label);
    if (label === "") return [];
    return {
      ...option,
      label,
      id: names[at]!,
      isDefault: readFlag(option.default),
      ...(textOf(option.id) === "" && { isUnnamed: true }),
    };
  });
  return {
    id,
    level,
    title: firstText(title, id),
    options: named,
    ...(Array.isArray(places) && { places: places.map(textOf) }),
    rules: normalizeCustomizationRules(rules),
    ...(isChoice && { isChoice }),
    ...(prep && { prep }),
  };
}

/** What an add-on with levels is had in, where its price stands, and what it is called unless the menu says otherwise. */
export const MEASURES: [CardLevel, "price1" | "price2" | "price3", label: string][] = [
  ["level1", "price1", "Light"],
  ["level2", "price2", "Regular"],
  ["level3", "price3", "Extra"],
];

/** What an extra costs in this measure by itself; nothing where it costs what its card says. */
export function ownPriceIn(levels: MenuCardLevels | null | undefined, priced: (typeof MEASURES)[number][1]) {
  const stored = levels?.[priced];
  return textOf(stored) === "" ? undefined : stored;
}

export function addOnGroup(item: QuickItem): QuickGroup {
  const { id, level, price, default: isOn } = item;
  const { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes, receiptFontScale } = item;
  const title = titleOf(item);
  const kitchen = {
    prep,
    printToKitchen,
    printToKitchenSecondLanguage,
    extraPrinterRoutes,
    ...(receiptFontScale && { receiptFontScale }),
  };
  const { defaultOffLabel, defaultOffPrintToKitchen } = item;
  const option = { ...kitchen, defaultOffLabel, defaultOffPrintToKitchen, label: title, price };
  const isMeasured = quickBehaviorOf(item) === "OPTIONAL_WITH_LEVEL";
  const levels = isMeasured ? (recordOf(item.levels) as MenuCardLevels) : undefined;
  const options = levels
    ? MEASURES.map(([measure, priced, name]) => {
        const word = firstText(levels[measure], name);
        // the kitchen's own text for the card says nothing of how much
        const end = measure === defaultMeasure(item) ? "" : ` ${word}`;
        return {
          ...option,
          ...(printToKitchen && { printToKitchen: printToKitchen + end }),
          ...(printToKitchenSecondLanguage && {
            printToKitchenSecondLanguage: printToKitchenSecondLanguage + end,
          }),
          id: measure,
          label: `${title} (${word})`,
          price: ownPriceIn(levels, priced) ?? price,
          isDefault: readFlag(isOn) && measure === defaultMeasure(item),
        };
      })
    : [{ ...option, id, isDefault: readFlag(isOn) }];
  return { id, level, title, options, rules: normalizeCustomizationRules({}), addOn: item };
}

/** The measure of an add-on that nobody has chosen another one for. */
export function defaultMeasure({ levels }: Pick<QuickItem, "levels">): CardLevel {
  return MEASURES.find(([measure]) => measure === wordOf(levels?.default))?.[0] ?? "level2";
}

/** What people call an item. Categories are named in their `name`, other items in their `title`. */
export function titleOf({ id, name, title, level }: QuickItem): string {
  return rankOf(level) === 0 ? firstText(name, title, id) : firstText(title, name, id);
}

/**
 * What stands on levels 1 to 6 while this path is open: a category, then at most one item a level, downwards.
 *
 * A level opens from the deepest pick above it: if that stands right above, if the levels between have no items, or if
 * the level has a pick itself. An item or group stands on it when one of its parents is in the path above, and its
 * reveal level is that of the opening pick or of a level passed over. What belongs to a whole category also shows on
 * level 2.
 *
 * A dish that is sold by a tap is in the cart before anything below it is picked. So its groups and add-ons, and those of
 * what stands above it, wait for no pick: a steak's "How cooked" is asked whether somebody takes the large one or not.
 */
export function levelsOf(menu: QuickTree, path: readonly string[]): QuickLevelContent[] {
  const picks = path.flatMap((id) => menu.items.get(id) ?? []);
  const above: QuickItem[] = [];
  let isPassable = true;
  return QUICK_LEVELS.map((level, rank) => {
    const pick = picks.find((item) => rankOf(item.level) === rank);
    const isOpen = isPassable || pick !== undefined;
    const content = contentOf(menu, level, standingOn(menu, rank, above, isOpen));
    if (pick) above.push(pick);
    isPassable = pick !== undefined || (isPassable && content.items.length === 0);
    return content;
  }).slice(1);
}

function standingOn(menu: QuickTree, rank: number, above: readonly QuickItem[], isOpen: boolean): Hanging[] {
  const sold = above.findIndex(isDirect);
  const standing = new Set<Hanging>();
  for (const [at, parent] of above.entries()) {
    for (const hanging of menu.below.get(parent.id) ?? []) {
      const { reveal, record } = hanging;
      if (hanging.rank !== rank) continue;
      const waitsForNoPick = at <= sold && menu.items.get(record.id) !== record;
      if (!isOpen && !waitsForNoPick) continue;
      const opener = waitsForNoPick ? above[sold]! : above.at(-1)!;
      const isRevealed =
        reveal < 0
          ? parent === opener
          : (reveal >= rankOf(opener.level) && reveal < rank) || (rank === 2 && reveal === 0);
      if (isRevealed) standing.add(hanging);
    }
  }
  return [...standing].sort((one, other) => one.at - other.at);
}

function contentOf(menu: QuickTree, level: QuickLevel, standing: readonly Hanging[]): QuickLevelContent {
  const content: QuickLevelContent = { level, items: [], groups: [] };
  for (const { record } of standing) {
    const item = menu.items.get(record.id);
    if (item === record) content.items.push(item);
    else content.groups.push(toGroup(record));
  }
  return content;
}

function itemsBelow(menu: QuickTree, path: readonly string[]): QuickItem[] {
  const rank = rankOf(menu.items.get(path.at(-1) ?? "")?.level);
  return levelsOf(menu, path)
    .slice(rank)
    .flatMap(({ items }) => items);
}

/** What goes on to the next page of a card menu or finishes the dish, below this path. No line names these steps. */
export function stepsBelow(menu: QuickTree, path: readonly string[]): QuickItem[] {
  return itemsBelow(menu, path).filter(({ ofCards }) => ofCards?.needs);
}

/**
 * The path with the pages behind it, by which the dish has come: where one step alone leads on, that was taken, and
 * of several ways the one that is open.
 */
export function withPagesBehind(
  menu: QuickTree,
  path: readonly string[],
  open: readonly string[] = [],
): readonly string[] {
  // a note on the page leads nowhere
  const ways = itemsBelow(menu, path).filter((item) => isDirect(item) || menu.below.has(item.id));
  const way = ways.length === 1 ? ways[0] : ways.find(({ id }) => open.includes(id));
  return way?.ofCards?.needs && !isDirect(way) ? withPagesBehind(menu, [...path, way.id], open) : path;
}

/**
 * The path that leads to an item, by this category if it leads there; nothing when the item is gone or shows nowhere.
 */
export function wayTo(menu: QuickTree, id: string, category = ""): string[] | undefined {
  const known = new Map<string, string[] | undefined>();
  const find = (item: QuickItem): string[] | undefined => {
    if (rankOf(item.level) === 0) return [item.id];
    if (!known.has(item.id)) known.set(item.id, findAbove(item));
    return known.get(item.id);
  };
  const findAbove = (item: QuickItem): string[] | undefined => {
    const ways = parentsOf(item).flatMap((parentId) => {
      const parent = menu.items.get(parentId);
      const above = parent && rankOf(parent.level) < rankOf(item.level) ? find(parent) : undefined;
      return above && isStanding(menu, above, item.id) ? [[...above, item.id]] : [];
    });
    return ways.find(([first]) => first === category) ?? ways.find(([first]) => isBehind(first)) ?? ways[0];
  };
  /** A page of the category, as behind one of its tabs. */
  const isBehind = (page = ""): boolean => {
    const { under } = menu.items.get(page)?.ofCards ?? {};
    return under !== undefined && (under === category || isBehind(under));
  };
  const item = menu.items.get(id);
  return item && find(item);
}

/** Whether an item can be picked below this path. */
export function isStanding(menu: QuickTree, above: readonly string[], id: string): boolean {
  const rank = rankOf(menu.items.get(id)?.level);
  return levelsOf(menu, [...above, id])[rank - 1]?.items.some((item) => item.id === id) ?? false;
}
