import type { CustomizationRules, QuickItem } from "../menu-types";
import { noPriceText, readMenuPrice } from "../prices";
import type { StockedThing } from "../stock/out-of-stock";
import { isDirect, rankOf } from "./quick-levels";
import {
  defaultMeasure,
  findGroup,
  isSingleChoice,
  isStanding,
  levelsOf,
  type QuickGroup,
  type QuickOption,
  type QuickTree,
  titleOf,
  withPagesBehind,
} from "./quick-tree";

/**
 * What is open and chosen in a quick menu. The levels on screen, the line in the cart and what a reload shows follow
 * from it.
 */
export interface QuickPicks {
  /** The open category, then at most one item a level, downwards. */
  path: readonly string[];
  /**
   * By group, in the order of the taps. An empty list is "nothing", a missing group was not seen yet. A list, as keys
   * like "30" would change their order.
   */
  chosen: Readonly<Record<string, readonly QuickChoice[]>>;
  /** The line that taps change: opened from the cart, or just sold. */
  edit?: { dish: string; isOpened: boolean };
}

export interface QuickChoice {
  id: string;
  count: number;
}

/** The menu as it is now: what is sold out can be seen, but not chosen. */
export interface QuickMenu extends QuickTree {
  isSoldOut(thing: StockedThing): boolean;
}

/** A card on a level. An option is a card of its group, an add-on one by itself. */
export interface QuickCard {
  id: string;
  option?: string;
  /** Takes one off an option that can be had several times, or all of them. */
  takes?: "one" | "all";
}

export interface QuickTap {
  picks: QuickPicks;
  /** What happens to the cart: a new line, a change of the line being edited, the end of its edit, or nothing. */
  does?: "add" | "change" | "end";
  /** What cannot be had; nothing else happens then. */
  soldOut?: string;
  /** What has to be chosen first; nothing else happens then. */
  needs?: QuickGroup;
  /** What else there is to tell: what was taken off or left out for it, or why nothing happens. */
  says?: string | undefined;
}

/** What a tap on a card does. Cards that are not on screen any more do nothing. */
export function tapCard(menu: QuickMenu, picks: QuickPicks, card: QuickCard): QuickTap {
  const levels = levelsOf(menu, picks.path);
  const group = levels.flatMap(({ groups }) => groups).find(({ id }) => id === card.id);
  if (group) return tapOption(menu, picks, group, card);
  const item = menu.items.get(card.id);
  if (!item || !(rankOf(item.level) === 0 || levels.some(({ items }) => items.includes(item))))
    return { picks };
  if (menu.isSoldOut(stockOf(item))) return { picks, soldOut: titleOf(item) };
  const { opens, needs, finishes, isOnlyRead } = item.ofCards ?? {};
  if (isOnlyRead) return { picks };
  if (opens) return tapCard(menu, picks, { id: opens });
  const unchosen = needs?.find((id) => choicesOf(picks, id).length === 0 && hasOptionsLeft(menu, id));
  if (unchosen) return { picks, needs: findGroup(menu, unchosen)! };
  if (needs && picks.edit?.isOpened) return takeStep(menu, picks, item);
  const tap = (finishes && finishTapped(menu, picks, item)) ?? tapItem(menu, picks, pageOf(menu, item));
  return { ...tap, says: tap.says ?? notSoldText(menu, picks, tap.picks) };
}

/** The line has been in the cart all along: the last step ends its edit, and a look at another page changes nothing on it. */
function takeStep(menu: QuickMenu, picks: QuickPicks, step: QuickItem): QuickTap {
  if (isDirect(step)) return { picks: endEdit(menu, picks), does: "end" };
  if (picks.path.includes(step.id)) return { picks };
  const above = picks.path.filter((id) => rankOf(menu.items.get(id)?.level) < rankOf(step.level));
  const path = withPagesBehind(menu, [...above, step.id]);
  const none = Object.fromEntries(groupsOn(menu, path).map(({ id }) => [id, []]));
  return { picks: { ...picks, path, chosen: { ...none, ...picks.chosen } } };
}

/** A dish that was tapped, and that only a size or the like would have put into the cart. */
export function openDishOf(menu: QuickMenu, picks: QuickPicks | undefined): QuickItem | undefined {
  const dish = picks?.edit ? undefined : menu.items.get(picks?.path[1] ?? "");
  // a card menu also opens what is no dish
  return dish?.ofCards ? undefined : dish;
}

/** For who goes on to something else while such a dish is open. */
export function notSoldText(menu: QuickMenu, before: QuickPicks, after: QuickPicks): string | undefined {
  const dish = openDishOf(menu, before);
  // another one of it can be in the cart, and open now
  const isLeft = dish && (after.edit?.isOpened || !after.path.includes(dish.id));
  return isLeft ? `${titleOf(dish)} is not in the cart.` : undefined;
}

/** A step among the dishes of a page: it sells the one that was tapped and is not in the cart yet. */
function finishTapped(menu: QuickMenu, picks: QuickPicks, step: QuickItem): QuickTap | undefined {
  const { path, edit } = picks;
  const dish = menu.items.get(edit?.dish ?? path[1] ?? "");
  if (dish && dish !== step && edit) return { picks: endEdit(menu, picks), does: "end" };
  if (dish && dish !== step && readMenuPrice(dish.price) !== 0) {
    if (menu.isSoldOut(stockOf(dish))) return { picks, soldOut: titleOf(dish) };
    if (readMenuPrice(dish.price) === undefined) return { picks, says: noPriceText(titleOf(dish)) };
    return { picks: { ...picks, edit: { dish: dish.id, isOpened: false } }, does: "add" };
  }
  return step.ofCards?.finishes?.isDish ? undefined : { picks, says: "Choose an item first." };
}

/** A category that has nothing but tabs opens the first of them that there is something of. */
function pageOf(menu: QuickMenu, item: QuickItem): QuickItem {
  if (rankOf(item.level) !== 0 || menu.below.has(item.id)) return item;
  const tabs = menu.categories.filter(({ ofCards }) => ofCards?.isTab && ofCards.under === item.id);
  return tabs.find((tab) => !menu.isSoldOut(stockOf(tab))) ?? item;
}

function tapItem(menu: QuickMenu, picks: QuickPicks, item: QuickItem): QuickTap {
  const rank = rankOf(item.level);
  const above = itemsOf(menu, picks.path).filter(({ level }) => rankOf(level) < rank);
  const { edit } = picks;
  const own = edit && ownCard(menu, picks);
  const isOfLine = own !== undefined && rank > rankOf(own.level);
  // what was chosen for one dish is not meant for the next
  const isDish = above.length <= 1;
  const isOfDish = isOfLine || (!edit && !isDish);
  if (isOfDish && picks.path.includes(item.id)) return { picks };
  const items = isOfDish ? withDeeper(menu, picks, [...above, item]) : [...above, item];
  const path = items.map(({ id }) => id);
  if (isOfLine) return { picks: see(menu, picks, { ...picks, path }), does: "change" };
  const chosen = edit ? {} : isDish ? chosenAbove(menu, picks, rank) : picks.chosen;
  // below a dish that is sold by a tap, everything is sold with it
  if (!items.some(isDirect)) {
    return { picks: see(menu, picks, { path, chosen }), ...(edit && { does: "end" }) };
  }
  const missing = items.find((part) => menu.isSoldOut(stockOf(part)));
  if (missing) return { picks, soldOut: titleOf(missing) };
  // nobody pays for a category
  const unpriced = items.slice(1).find(({ price }) => readMenuPrice(price) === undefined);
  if (unpriced) return { picks, says: noPriceText(titleOf(unpriced)) };
  return {
    picks: see(menu, picks, { path, chosen, edit: { dish: path[1]!, isOpened: false } }),
    does: "add",
  };
}

const itemsOf = (menu: QuickTree, path: readonly string[]) => path.flatMap((id) => menu.items.get(id) ?? []);

/** Another filling is no reason to choose the size again: what was picked below stays while its cards stand there. */
function withDeeper(menu: QuickTree, picks: QuickPicks, items: readonly QuickItem[]): QuickItem[] {
  const rank = rankOf(items.at(-1)!.level);
  const all = [...items];
  for (const item of itemsOf(menu, picks.path)) {
    const path = all.map(({ id }) => id);
    if (rankOf(item.level) > rank && isStanding(menu, path, item.id)) all.push(item);
  }
  return all;
}

/** What stands below this card belongs to the line being edited; what stands beside it is another dish. */
function ownCard(menu: QuickTree, { path, edit }: QuickPicks): QuickItem | undefined {
  const sold = edit?.isOpened ? undefined : itemsOf(menu, path).find(isDirect);
  return sold ?? menu.items.get(edit?.dish ?? "");
}

/** What was chosen on the level of a dish, before the dish. */
function chosenAbove(menu: QuickTree, { chosen }: QuickPicks, rank: number): QuickPicks["chosen"] {
  return Object.fromEntries(
    Object.entries(chosen).filter(([id]) => rankOf(menu.choices.get(id)?.level) <= rank),
  );
}

/**
 * The picks after another path: what was chosen holds while its card stays on screen. A group that is seen for the
 * first time starts with its defaults.
 */
function see(menu: QuickMenu, before: QuickPicks, after: QuickPicks): QuickPicks {
  const groups = groupsOn(menu, after.path);
  const isGone = new Set(groupsOn(menu, before.path).map(({ id }) => id));
  for (const { id } of groups) isGone.delete(id);
  const chosen = new Map(Object.entries(after.chosen).filter(([id]) => !isGone.has(id)));
  for (const group of groups) if (!chosen.has(group.id)) chosen.set(group.id, defaultsOf(menu, group));
  return { ...after, chosen: Object.fromEntries(chosen) };
}

export function groupsOn(menu: QuickTree, path: readonly string[]): QuickGroup[] {
  return levelsOf(menu, path).flatMap(({ groups }) => groups);
}

function defaultsOf(menu: QuickMenu, group: QuickGroup): QuickChoice[] {
  const left = group.options.filter((option) => hasPrice(option) && !isOptionOut(menu, group, option));
  if (isSingleChoice(group)) {
    const first = left.find(({ isDefault }) => isDefault) ?? left[0];
    return first ? [{ id: first.id, count: 1 }] : [];
  }
  return left.filter(({ isDefault }) => isDefault).map(({ id }) => ({ id, count: 1 }));
}

/** Nobody gets for nothing what has a price that cannot be read. */
const hasPrice = ({ price }: QuickOption) => readMenuPrice(price) !== undefined;

/**
 * Whether something else is chosen than what the menu proposes. Where it proposes nothing, nothing is changed, and twice
 * of the same is the same.
 */
export function areDefaultsChanged(menu: QuickTree, picks: QuickPicks): boolean {
  return groupsOn(menu, picks.path).some(({ id, addOn, options }) => {
    const usual = options.filter(({ isDefault }) => isDefault);
    const chosen = choicesOf(picks, id);
    const isUsual = (choice: QuickChoice) => usual.some((option) => option.id === choice.id);
    return !addOn && usual.length > 0 && (chosen.length !== usual.length || !chosen.every(isUsual));
  });
}

/** What is chosen in a group; nothing when it was not seen yet. */
export function choicesOf({ chosen }: QuickPicks, groupId: string): readonly QuickChoice[] {
  return Object.hasOwn(chosen, groupId) ? chosen[groupId]! : [];
}

export function stockOf(thing: QuickItem | QuickGroup, option?: QuickOption): StockedThing {
  if (!("options" in thing)) {
    return { kind: kindOf(thing), id: thing.id, title: titleOf(thing), prep: thing.prep };
  }
  if (thing.addOn) return stockOf(thing.addOn);
  return { kind: "item", id: option?.id ?? "", title: option?.label ?? "", prep: option?.prep };
}

/** Whether an option cannot be had. What a card lets one choose can also run out as a whole, like any card. */
export function isOptionOut(menu: QuickMenu, group: QuickGroup, option?: QuickOption): boolean {
  const { id, title, prep, isChoice } = group;
  const isGone = isChoice && menu.isSoldOut({ kind: "item", id, title, prep });
  return isGone || menu.isSoldOut(stockOf(group, option));
}

function hasOptionsLeft(menu: QuickMenu, id: string): boolean {
  const group = findGroup(menu, id);
  return group?.options.some((option) => !isOptionOut(menu, group, option)) ?? false;
}

function kindOf({ level, ofCards }: QuickItem): StockedThing["kind"] {
  if (ofCards?.isNamedTab) return "submenu";
  if (ofCards?.under !== undefined || ofCards?.opens !== undefined) return "opener";
  return rankOf(level) === 0 ? "category" : "item";
}

function tapOption(menu: QuickMenu, picks: QuickPicks, group: QuickGroup, card: QuickCard): QuickTap {
  const before = choicesOf(picks, group.id);
  const id = card.option ?? before[0]?.id ?? (group.addOn ? defaultIdOf(group) : "");
  const option = group.options.find((other) => other.id === id);
  const count = before.find((choice) => choice.id === id)?.count ?? 0;
  const next = isSingleChoice(group) ? 1 : nextCount(group.rules, count, card.takes);
  if (next === count || (!option && next > 0)) return { picks };
  // what the kitchen has already can be taken off also when it is sold out
  if (next > count && isOptionOut(menu, group, option)) {
    return { picks, soldOut: stockOf(group, option).title };
  }
  if (next > count && option && !hasPrice(option)) return { picks, says: noPriceText(option.label) };
  const after = withCount(before, { id, count: next }, group.rules);
  const chosen = { ...picks.chosen, [group.id]: after };
  const says = next > 0 ? gaveWayText(group, before, after) : undefined;
  return {
    picks: { ...picks, chosen },
    ...(picks.edit && { does: "change" }),
    ...(says !== undefined && { says }),
  };
}

/** Of a single choice everybody knows that the next takes its place. */
function gaveWayText(
  { title, options, rules }: QuickGroup,
  before: readonly QuickChoice[],
  after: readonly QuickChoice[],
): string | undefined {
  const gone = before.filter(({ id }) => !after.some((choice) => choice.id === id));
  if (gone.length === 0 || rules.maxOptions <= 1) return undefined;
  const names = gone.map(({ id, count }) => {
    const label = options.find((option) => option.id === id)?.label ?? id;
    return count > 1 ? `${label} (x${count})` : label;
  });
  const were = names.length > 1 ? "were" : "was";
  return `${title}: ${rules.maxOptions} at most. ${names.join(", ")} ${were} taken off.`;
}

function defaultIdOf({ options, addOn }: QuickGroup): string {
  return options.length > 1 ? defaultMeasure(addOn!) : options[0]!.id;
}

/** How many of an option there are after a tap on it. */
export function nextCount(rules: CustomizationRules, count: number, takes: QuickCard["takes"]): number {
  if (takes === "all") return 0;
  if (takes === "one") return Math.max(0, count - 1);
  if (!rules.allowMultiple) return count > 0 ? 0 : 1;
  return Math.max(count, Math.min(rules.maxQuantity, count + 1));
}

/** At the limit the earliest choices give way. */
export function withCount(
  before: readonly QuickChoice[],
  choice: QuickChoice,
  { maxOptions }: CustomizationRules,
): QuickChoice[] {
  if (before.some(({ id }) => id === choice.id)) {
    return before.map((other) => (other.id === choice.id ? choice : other)).filter(({ count }) => count > 0);
  }
  return [...before, choice].slice(maxOptions > 0 ? -maxOptions : 0);
}

/** At the start and after New Order the first category is open. */
export function firstPicks(menu: QuickMenu): QuickPicks {
  const first = menu.categories.find((category) => !menu.isSoldOut(stockOf(category))) ?? menu.categories[0];
  const none: QuickPicks = { path: [], chosen: {} };
  return first ? see(menu, none, { path: [pageOf(menu, first).id], chosen: {} }) : none;
}

/** The end of an edit that no tap on the menu brings: the category stays open, with its dishes. */
export function endEdit(menu: QuickMenu, { path }: QuickPicks): QuickPicks {
  return keepPicks(menu, { path: path.slice(0, 1), chosen: {} });
}

/**
 * Picks without a line, after a reload or in a menu that has changed: the path ends before the first card that is gone,
 * or that would have sold something.
 */
export function keepPicks(menu: QuickMenu, { path, chosen }: QuickPicks): QuickPicks {
  const [category = ""] = path;
  if (!menu.categories.some(({ id }) => id === category)) return firstPicks(menu);
  const kept = [category];
  for (const id of path.slice(1)) {
    const item = menu.items.get(id);
    if (!item || isDirect(item) || !isStanding(menu, kept, id)) break;
    kept.push(id);
  }
  const standing = new Map(groupsOn(menu, kept).map((group) => [group.id, group]));
  const isThere = (groupId: string, { id }: QuickChoice) =>
    standing.get(groupId)?.options.some((option) => option.id === id);
  const still = Object.entries(chosen)
    .filter(([id]) => standing.has(id))
    .map(([id, choices]) => [id, choices.filter((choice) => isThere(id, choice))]);
  const picks = { path: kept, chosen: Object.fromEntries(still) };
  return see(menu, picks, picks);
}

/** What has sold out leaves the picks. Answers what it was called, for who has just promised it. */
export function dropSoldOut(menu: QuickMenu, picks: QuickPicks): { picks: QuickPicks; soldOut: string[] } {
  const soldOut: string[] = [];
  const chosen = { ...picks.chosen };
  for (const group of groupsOn(menu, picks.path)) {
    const before = choicesOf(picks, group.id);
    const gone = group.options.filter(
      (option) => before.some(({ id }) => id === option.id) && isOptionOut(menu, group, option),
    );
    if (gone.length === 0) continue;
    chosen[group.id] = before.filter(({ id }) => !gone.some((option) => option.id === id));
    soldOut.push(...gone.map((option) => stockOf(group, option).title));
  }
  return soldOut.length > 0 ? { picks: { ...picks, chosen }, soldOut } : { picks, soldOut };
}

/** Everything on a line that cannot be had any more: its category, its dish and all that was chosen. */
export function soldOutOf(menu: QuickMenu, picks: QuickPicks | undefined): string[] {
  if (!picks) return [];
  const items = itemsOf(menu, picks.path).filter((item) => menu.isSoldOut(stockOf(item)));
  return [...items.map(titleOf), ...dropSoldOut(menu, picks).soldOut];
}
