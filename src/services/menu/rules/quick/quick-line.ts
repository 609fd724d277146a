import { wordOf } from "../../../../base/text";
import { readKitchenTexts } from "../../../orders/rules/items/kitchen-texts";
import {
  newLineId,
  type OrderLine,
  type PathEntry,
  priceOfParts,
  withoutCount,
  withPath,
} from "../../../orders/rules/items/line";
import { isNoteEntry } from "../../../orders/rules/items/notes";
import type { QuickItem } from "../menu-types";
import { readMenuPrice } from "../prices";
import {
  areDefaultsChanged,
  choicesOf,
  endEdit,
  groupsOn,
  keepPicks,
  type QuickChoice,
  type QuickMenu,
  type QuickPicks,
  tapCard,
} from "./quick-choices";
import { OFF, offEntry, optionEntry, pickEntry, priceOf, withCount } from "./quick-entries";
import { rankOf } from "./quick-levels";
import {
  defaultMeasure,
  findGroup,
  isStanding,
  levelsOf,
  type QuickGroup,
  type QuickOption,
  type QuickTree,
  stepsBelow,
  titleOf,
  wayTo,
  withPagesBehind,
} from "./quick-tree";

/**
 * The way from picks to a line, and back. On a line stand the picks below its dish, then the options in the menu's
 * order, whatever the order of the taps: else equal dishes would not join.
 */

/** The line that these picks make; nothing while no dish is picked. */
export function newLine(menu: QuickMenu, picks: QuickPicks): OrderLine | undefined {
  const dish = menu.items.get(dishOf(picks) ?? "");
  if (!dish) return undefined;
  const line: OrderLine = {
    lineId: newLineId(),
    itemId: dish.id,
    name: titleOf(dish),
    quantity: 1,
    voided: false,
    basePrice: priceOf(dish),
    unitPrice: 0,
    note: "",
    notePrice: 0,
    isNote: false,
    refunds: [],
    path: [...partsOf(menu, picks).values()].flatMap(({ entry }) => entry ?? []),
    customizationsModified: areDefaultsChanged(menu, picks),
    ...categoryOfCards(menu, picks.path[0]),
    ...readKitchenTexts({ ...dish }),
  };
  return { ...line, unitPrice: priceOfParts(line) };
}

/** The same card can stand in several categories, and tickets are sorted by them. A quick item names its own. */
function categoryOfCards(menu: QuickTree, id = ""): Pick<OrderLine, "categoryId" | "categoryTitle"> {
  const page = menu.items.get(id);
  const { under } = page?.ofCards ?? {};
  if (under !== undefined) return categoryOfCards(menu, under);
  return page?.madeOf ? { categoryId: page.id, categoryTitle: titleOf(page) } : {};
}

/** The line after a tap. Only what the tap changed is changed on it: all else keeps its words and its price. */
export function changeLine<Line extends OrderLine>(
  menu: QuickMenu,
  line: Line,
  before: QuickPicks,
  after: QuickPicks,
): Line {
  const [was, is] = [partsOf(menu, before), partsOf(menu, after)];
  const isMoved = (place: string) =>
    was.get(place)?.id !== is.get(place)?.id || was.get(place)?.count !== is.get(place)?.count;
  const moved = new Set([...was.keys(), ...is.keys()].filter(isMoved));
  if (moved.size === 0) return line;
  const isPicked = [...moved].some((place) => isLevel(place) && is.has(place));
  const basePrice = isPicked ? dishPriceOf(menu, line) : line.basePrice;
  // what is picked on the other levels may have had the price, or have it now
  if (basePrice !== line.basePrice) for (const place of is.keys()) if (isLevel(place)) moved.add(place);
  const placed = new Set<string>();
  const path = readPath(menu, line, before).entries.flatMap(({ entry, place, choice }) => {
    if (place === undefined || !moved.has(place)) return { place, entry };
    const part = is.get(place);
    const changed = part && isSame(choice, part) ? withCount(entry, part) : part?.entry;
    if (!changed || placed.has(place)) return [];
    placed.add(place);
    return { place, entry: changed };
  });
  const places = [...is.keys()];
  for (const [at, [place, { entry }]] of [...is].entries()) {
    if (!entry || !moved.has(place) || placed.has(place)) continue;
    const earlier = new Set(places.slice(0, at));
    const index = path.findLastIndex((other) => other.place !== undefined && earlier.has(other.place));
    path.splice(index + 1, 0, { place, entry });
  }
  const customizationsModified = areDefaultsChanged(menu, after);
  return {
    ...withPath(line, { basePrice, path: path.map(({ entry }) => entry) }),
    customizationsModified,
  };
}

/**
 * Once something else is picked for it: the line's own price, unless the menu's has moved into the sizes since, or out of them.
 * Then one of the two is 0, and the guest would pay both prices, or none.
 */
function dishPriceOf(menu: QuickTree, { itemId, basePrice }: OrderLine): number {
  const dish = menu.items.get(itemId);
  const price = (dish && readMenuPrice(dish.price)) ?? basePrice;
  return (price === 0) === (basePrice === 0) ? basePrice : price;
}

/** Something that picks put on a line, by its place there: a level, an option of a group, or an add-on. */
interface Part {
  /** The item or option. */
  id: string;
  count: number;
  /** Absent for what is not chosen and has no words for that. */
  entry?: PathEntry;
}

function isSame(read: FoundChoice | undefined, { id, count }: Part): boolean {
  return read !== undefined && read.option === id && read.isOff === (count === 0);
}

function partsOf(menu: QuickMenu, picks: QuickPicks): Map<string, Part> {
  const parts = new Map<string, Part>();
  const dish = picks.path.indexOf(dishOf(picks) ?? "");
  for (const id of dish < 0 ? [] : picks.path.slice(dish + 1)) {
    const item = menu.items.get(id);
    if (item && !item.ofCards?.needs) parts.set(levelPlace(item), { id, count: 1, entry: pickEntry(item) });
  }
  for (const group of groupsOn(menu, picks.path)) {
    const choices = choicesOf(picks, group.id);
    for (const option of optionsOnLine(group, choices)) {
      const count = choices.find(({ id }) => id === option.id)?.count ?? 0;
      const entry = count > 0 ? optionEntry(group, option, count) : offEntry(menu, group, option);
      parts.set(choicePlace(group, option.id), { id: option.id, count, ...(entry && { entry }) });
    }
    for (const { id, count } of choices) {
      const place = choicePlace(group, id);
      if (!parts.has(place)) parts.set(place, { id, count });
    }
  }
  return parts;
}

/** An add-on is one thing in whichever measure. */
function optionsOnLine(
  { addOn, options }: QuickGroup,
  choices: readonly QuickChoice[],
): readonly QuickOption[] {
  if (!addOn) return options;
  const id = choices[0]?.id ?? defaultMeasure(addOn);
  return [options.find((option) => option.id === id) ?? options[0]!];
}

const choicePlace = ({ id, addOn }: QuickGroup, option: string) =>
  JSON.stringify(addOn ? [id] : [id, option]);

function dishOf({ path, edit }: QuickPicks): string | undefined {
  return edit?.dish ?? path[1];
}

const levelPlace = ({ level }: QuickItem) => String(rankOf(level));
const isLevel = (place: string) => Number(place) > 0;

/**
 * The picks of a line that is opened again. They are read from the line, and the groups of which it has nothing are
 * empty: opening changes no line. Nothing when its dish has left the menu. Of several ways on from a page, the one among
 * `open` stays open.
 */
export function openLine(
  menu: QuickMenu,
  line: OrderLine,
  category: string,
  open: readonly string[] = [],
): QuickPicks | undefined {
  const way = wayTo(menu, line.itemId, category);
  if (!way || way.length < 2) return undefined;
  const edit = { dish: line.itemId, isOpened: true };
  const { path, chosen } = readPath(menu, line, { path: [...way, ...open], edit });
  for (const { id } of groupsOn(menu, path)) if (!chosen.has(id)) chosen.set(id, []);
  return { path, chosen: Object.fromEntries(chosen), edit };
}

/**
 * The picks after a reload, or in a menu that has changed: the line being edited is opened again, and what is open
 * without a line stays open as far as it can.
 */
export function keepOpen(menu: QuickMenu, picks: QuickPicks, line?: OrderLine): QuickPicks {
  const { path, edit } = picks;
  if (!edit) return keepPicks(menu, picks);
  const opened = line && openLine(menu, line, path[0] ?? "", path);
  return opened ? { ...opened, edit } : endEdit(menu, picks);
}

interface ReadEntry {
  entry: PathEntry;
  /** Absent for what the menu has nothing to do with. */
  place?: string;
  choice?: FoundChoice;
}

/** What the entries of a line are in the menu, with the picks that they make below the line's dish. */
function readPath(menu: QuickMenu, line: OrderLine, picks: Pick<QuickPicks, "path" | "edit">) {
  let path: readonly string[] = picks.path.slice(0, picks.path.indexOf(picks.edit?.dish ?? "") + 1);
  const chosen = new Map<string, QuickChoice[]>();
  const entries = line.path.map((entry): ReadEntry => {
    const isOther = isNoteEntry(entry) || entry.__src === "discount" || entry.id.startsWith("__");
    const way = isOther || entry.__src ? undefined : wayToPick(menu, path, entry);
    const item = way && menu.items.get(way.at(-1)!);
    path = way ?? path;
    return { entry, ...(isOther && { place: "" }), ...(item && { place: levelPlace(item) }) };
  });
  path = withPagesBehind(menu, path, picks.path);
  const groups = groupsOn(menu, path);
  let rank = rankOf(menu.items.get(line.itemId)?.level);
  for (const read of entries) {
    const { entry, place } = read;
    if (place !== undefined) {
      rank = Number(place) || rank;
      continue;
    }
    const choice = findById(menu, entry) ?? findByName(groups, entry);
    if (choice) {
      const { group, option, isOff } = choice;
      Object.assign(read, { place: choicePlace(group, option), choice });
      const choices = chosen.get(group.id) ?? [];
      chosen.set(group.id, isOff ? choices : [...choices, { id: option, count: entry.count }]);
    } else if (entry.id !== "" && !entry.__src) {
      // the menu no longer has it: the next pick on its level takes its place
      rank++;
      read.place = String(rank);
    }
  }
  return { path, chosen, entries };
}

/** The path to the item that an entry names, which can stand behind a step. */
function wayToPick(menu: QuickMenu, path: readonly string[], entry: PathEntry): string[] | undefined {
  const item = findPick(menu, path, entry);
  if (item) return [...path, item.id];
  const ways = stepsBelow(menu, path).map(({ id }) => wayToPick(menu, [...path, id], entry));
  return ways.find((way) => way !== undefined);
}

/** The item that an entry names, by its name when it has no id. */
function findPick(menu: QuickMenu, path: readonly string[], { id, label }: PathEntry): QuickItem | undefined {
  const above = rankOf(menu.items.get(path.at(-1) ?? "")?.level);
  const below = levelsOf(menu, path)
    .flatMap(({ items }) => items)
    .filter(({ level }) => rankOf(level) > above);
  if (id === "") return below.find((item) => wordOf(titleOf(item)) === wordOf(label));
  const item = menu.items.get(id);
  return item && rankOf(item.level) > above && isStanding(menu, path, id) ? item : undefined;
}

interface FoundChoice {
  group: QuickGroup;
  option: string;
  isOff: boolean;
}

function findById(menu: QuickTree, { id, label }: PathEntry): FoundChoice | undefined {
  const isOff = id.startsWith(OFF);
  const name = isOff ? id.slice(OFF.length) : id;
  const addOn = findGroup(menu, name);
  if (addOn?.addOn) {
    const { options } = addOn;
    const said = options.find((option) => wordOf(option.label) === wordOf(label))?.id;
    const option = said ?? (options.length > 1 ? defaultMeasure(addOn.addOn) : options[0]!.id);
    return { group: addOn, option, isOff };
  }
  const separator = isOff ? "__" : ":";
  for (let at = name.indexOf(separator); at > 0; at = name.indexOf(separator, at + 1)) {
    const group = findGroup(menu, name.slice(0, at));
    if (group) return { group, option: name.slice(at + separator.length), isOff };
  }
  return undefined;
}

/** For orders that name their options in another way, or only by their text. */
function findByName(groups: readonly QuickGroup[], { label, count }: PathEntry): FoundChoice | undefined {
  const name = wordOf(withoutCount(label, count));
  for (const group of name === "" ? [] : groups) {
    for (const { id, label: on, defaultOffLabel } of group.options) {
      if (wordOf(on) === name) return { group, option: id, isOff: false };
      if (wordOf(defaultOffLabel) === name) return { group, option: id, isOff: true };
    }
  }
  return undefined;
}

/**
 * The line without something that was chosen for it, as by a tap on its card: the menu may have words for its absence,
 * and what stands under these words comes back.
 */
export function takeOff<Line extends OrderLine>(
  menu: QuickMenu,
  line: Line,
  entry: PathEntry,
  category: string,
): Line {
  const picks = openLine(menu, line, category);
  const read = picks && readPath(menu, line, picks).entries.find((other) => other.entry === entry);
  if (picks && read?.choice) {
    const { group, option, isOff } = read.choice;
    const card = { id: group.id, option, ...(!isOff && { takes: "all" as const }) };
    const { picks: after, does } = tapCard(menu, picks, card);
    if (does) return changeLine(menu, line, picks, after);
  }
  return withPath(line, { path: line.path.filter((other) => other !== entry) });
}
