import { firstText, readFlag, textOf } from "../../../base/text";
import { normalizeCustomizationRules } from "./customization-rules";
import type {
  CardLevel,
  CustomizationRules,
  QuickCustomization,
  QuickCustomizationOption,
  QuickItem,
  QuickLevel,
} from "./menu-types";
import { isAddOn, QUICK_LEVELS, rankOf } from "./quick-levels";

/**
 * A quick menu, ready to be looked things up in. An item hangs under any item above it, and shows by the rule of
 * `levelsOf`: taps, a reload, a line that is opened again and Find Item all go by this one.
 */
export interface QuickTree {
  /** By id, categories included, add-ons not. */
  items: ReadonlyMap<string, QuickItem>;
  /** By id, with a group for each add-on. */
  groups: ReadonlyMap<string, QuickGroup>;
  categories: readonly QuickItem[];
  /** What hangs under an item, by its id and then by the rank of the level on which it shows. */
  below: ReadonlyMap<string, readonly Hanging[][]>;
}

/** Options that are chosen by the same rules. */
export interface QuickGroup {
  id: string;
  level: QuickLevel;
  title: string;
  options: readonly QuickOption[];
  rules: CustomizationRules;
  /** An add-on is a group of its own: one option, or three measures of which one counts. */
  addOn?: QuickItem;
}

export interface QuickOption extends QuickCustomizationOption {
  /** Names it in its group. */
  id: string;
  isDefault: boolean;
}

interface Hanging {
  /** Its place in the menu. */
  at: number;
  /** The rank of the level whose opened card makes it show; without one only its own parent does. */
  reveal: number | undefined;
  item?: QuickItem;
  group?: QuickGroup;
}

/** What stands on one level. */
export interface QuickLevelContent {
  level: QuickLevel;
  items: QuickItem[];
  groups: QuickGroup[];
}

/** Made once a copy of the menu. */
export function indexQuickMenu(menu: {
  items: readonly QuickItem[];
  customizations: readonly QuickCustomization[];
}): QuickTree {
  const items = new Map<string, QuickItem>();
  const groups = new Map<string, QuickGroup>();
  const categories: QuickItem[] = [];
  const below = new Map<string, Hanging[][]>();
  let at = 0;
  const hang = (record: QuickItem | QuickCustomization, thing: Pick<Hanging, "item" | "group">) => {
    const reveal = [record.revealOnLevel, record.parentLevel].map(rankOf).find((rank) => rank >= 0);
    const parents = [record.parentId, ...(Array.isArray(record.parentIds) ? record.parentIds : [])];
    const hanging = { at: at++, reveal, ...thing };
    for (const parent of new Set(parents.map(textOf))) {
      if (parent === "") continue;
      const levels = below.get(parent) ?? QUICK_LEVELS.map((): Hanging[] => []);
      below.set(parent, levels);
      levels[rankOf(record.level)]?.push(hanging);
    }
  };
  for (const item of menu.items) {
    if (isAddOn(item)) {
      const group = addOnGroup(item);
      groups.set(item.id, group);
      hang(item, { group });
      continue;
    }
    items.set(item.id, item);
    if (rankOf(item.level) === 0) categories.push(item);
    else hang(item, { item });
  }
  for (const record of menu.customizations) {
    const group = optionGroup(record);
    groups.set(record.id, group);
    hang(record, { group });
  }
  return { items, groups, categories, below };
}

function optionGroup({ id, level, title, options, rules }: QuickCustomization): QuickGroup {
  const named = (Array.isArray(options) ? options : []).flatMap((option): QuickOption | [] => {
    const label = textOf(option.label);
    if (label === "") return [];
    return { ...option, label, id: firstText(option.id, label), isDefault: readFlag(option.default) };
  });
  return {
    id,
    level,
    title: firstText(title, id),
    options: named,
    rules: normalizeCustomizationRules(rules),
  };
}

const MEASURES: [CardLevel, "price1" | "price2" | "price3", label: string][] = [
  ["level1", "price1", "Light"],
  ["level2", "price2", "Regular"],
  ["level3", "price3", "Extra"],
];

function addOnGroup(item: QuickItem): QuickGroup {
  const { id, level, price, default: isOn, behavior } = item;
  const { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes } = item;
  const title = titleOf(item);
  const kitchen = { prep, printToKitchen, printToKitchenSecondLanguage, extraPrinterRoutes };
  const option = { ...kitchen, defaultOffLabel: item.defaultOffLabel, label: title, price };
  const levels = behavior === "OPTIONAL_WITH_LEVEL" ? (item.levels ?? {}) : undefined;
  const options = levels
    ? MEASURES.map(([measure, priced, name]) => ({
        ...option,
        id: measure,
        label: `${title} (${firstText(levels[measure], name)})`,
        price: levels[priced] ?? price,
        isDefault: readFlag(isOn) && measure === defaultMeasure(item),
      }))
    : [{ ...option, id, isDefault: readFlag(isOn) }];
  return { id, level, title, options, rules: normalizeCustomizationRules({}), addOn: item };
}

/** The measure of an add-on that nobody has chosen another one for. */
export function defaultMeasure({ levels }: QuickItem): CardLevel {
  return MEASURES.find(([measure]) => measure === levels?.default)?.[0] ?? "level2";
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
 */
export function levelsOf(menu: QuickTree, path: readonly string[]): QuickLevelContent[] {
  const picks = path.flatMap((id) => menu.items.get(id) ?? []);
  const above: QuickItem[] = [];
  let isPassable = true;
  return QUICK_LEVELS.map((level, rank) => {
    const pick = picks.find((item) => rankOf(item.level) === rank);
    const isOpen = above.length > 0 && (isPassable || pick !== undefined);
    const content = contentOf(level, isOpen ? standingOn(menu, rank, above) : []);
    if (pick) above.push(pick);
    isPassable = pick !== undefined || (isPassable && content.items.length === 0);
    return content;
  }).slice(1);
}

function standingOn(menu: QuickTree, rank: number, above: readonly QuickItem[]): Hanging[] {
  const opener = above.at(-1)!;
  const from = rankOf(opener.level);
  const standing = new Set<Hanging>();
  for (const parent of above) {
    for (const hanging of menu.below.get(parent.id)?.[rank] ?? []) {
      const { reveal } = hanging;
      const isRevealed =
        reveal === undefined
          ? parent === opener
          : (reveal >= from && reveal < rank) || (rank === 2 && reveal === 0);
      if (isRevealed) standing.add(hanging);
    }
  }
  return [...standing].sort((one, other) => one.at - other.at);
}

function contentOf(level: QuickLevel, standing: readonly Hanging[]): QuickLevelContent {
  return {
    level,
    items: standing.flatMap(({ item }) => item ?? []),
    groups: standing.flatMap(({ group }) => group ?? []),
  };
}

/**
 * The path that leads to an item, by this category if it leads there; nothing when the item is gone or shows nowhere.
 */
export function wayTo(menu: QuickTree, id: string, category = ""): string[] | undefined {
  const known = new Map<string, string[] | undefined>();
  const find = (at: string): string[] | undefined => {
    if (known.has(at)) return known.get(at);
    known.set(at, undefined);
    const item = menu.items.get(at);
    let way = item && rankOf(item.level) === 0 ? [at] : undefined;
    for (const parent of item && !way ? parentsOf(item) : []) {
      const above = rankOf(menu.items.get(parent)?.level) < rankOf(item!.level) ? find(parent) : undefined;
      if (!above || !isStanding(menu, above, at)) continue;
      way ??= [...above, at];
      if (category === "" || above[0] === category) {
        way = [...above, at];
        break;
      }
    }
    known.set(at, way);
    return way;
  };
  return find(id);
}

function parentsOf({ parentId, parentIds }: QuickItem): string[] {
  return [parentId, ...(Array.isArray(parentIds) ? parentIds : [])].map(textOf).filter((id) => id !== "");
}

/** Whether an item can be picked below this path. */
export function isStanding(menu: QuickTree, above: readonly string[], id: string): boolean {
  const rank = rankOf(menu.items.get(id)?.level);
  return levelsOf(menu, [...above, id])[rank - 1]?.items.some((item) => item.id === id) ?? false;
}
