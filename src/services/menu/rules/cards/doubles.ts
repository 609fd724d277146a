import { firstText, isRecord } from "../../../../base/text";
import type { MenuCard, MenuSubmenu } from "../menu-types";
import { stableStringifyForSig } from "../signature";
import type { Menu } from "./join";
import { linkOf } from "./links";

/** Submenus that a menu has more than once, and what leads to each. */

export const nameOfSubmenu = ({ id, name, title }: MenuSubmenu) => firstText(name, title, id);

/** Under the ids by which cards open them. */
export const submenusOf = ({ kioskSubmenus }: Menu): MenuSubmenu[] =>
  Object.entries(kioskSubmenus).map(([id, submenu]) => ({ ...submenu, id }));

/** What opens a submenu, by the names that people read. */
export interface Leads {
  categories: string[];
  cards: string[];
}

export const NO_LEADS: Leads = { categories: [], cards: [] };

/** By the submenus' ids. What a submenu's own cards open in itself is no way to it. */
export function leadsOf({ kioskMenuData, kioskSubmenus }: Menu): Map<string, Leads> {
  const leads = new Map<string, Leads>();
  const note = (id: string, kind: keyof Leads, { title, name, id: own }: Partial<MenuCard>) => {
    const known = leads.get(id) ?? { categories: [], cards: [] };
    known[kind].push(firstText(title, name, own) || "(unnamed card)");
    leads.set(id, known);
  };
  for (const category of kioskMenuData.categories ?? []) {
    const opened = linkOf(category, true);
    if (opened !== "") note(opened, "categories", category as Partial<MenuCard>);
  }
  for (const [page, { cards }] of Object.entries(kioskSubmenus)) {
    for (const card of cards ?? []) {
      const opened = linkOf(card);
      if (opened !== "" && opened !== page) note(opened, "cards", card);
    }
  }
  return leads;
}

export interface Double {
  id: string;
  /** The submenu that can take its place. */
  into: string;
  /** Its cards say, cost and open the same. */
  isSame: boolean;
}

export interface Doubles {
  name: string;
  kept: string;
  others: Double[];
}

/** Of the same name. The one with the most cards is kept, then the one on screen. */
export function findDoubles(menu: Menu, shown?: string): Doubles[] {
  const byName = new Map<string, string[]>();
  for (const [id, submenu] of Object.entries(menu.kioskSubmenus)) {
    const name = firstText(submenu.name, submenu.title);
    if (name !== "") byName.set(name, [...(byName.get(name) ?? []), id]);
  }
  const groups = [...byName].filter(([, ids]) => ids.length > 1);
  if (groups.length === 0) return [];
  const kinds = kindsOf(menu);
  const count = (id: string) => menu.kioskSubmenus[id]?.cards?.length ?? 0;
  const isShown = (id: string) => Number(id === shown);
  return groups.map(([name, ids]) => {
    ids.sort((one, other) => {
      return count(other) - count(one) || isShown(other) - isShown(one) || one.localeCompare(other);
    });
    const [kept = "", ...others] = ids;
    const doubles = others.map((id) => {
      const same = ids.find((other) => kinds.get(other) === kinds.get(id))!;
      return same === id ? { id, into: kept, isSame: false } : { id, into: same, isSame: true };
    });
    // first those that nobody would miss
    return { name, kept, others: doubles.sort((one, other) => Number(other.isSame) - Number(one.isSame)) };
  });
}

/** Whether one submenu also has each card of the other, so that nothing is lost with that. */
export function hasAllOf({ kioskSubmenus }: Menu, id: string, into: string): boolean {
  const say = (card: MenuCard) => stableStringifyForSig([soldPart(card), linkOf(card)]);
  const there = new Set(kioskSubmenus[into]?.cards?.map(say));
  return (kioskSubmenus[id]?.cards ?? []).every((card) => there.has(say(card)));
}

/** What takes the place of each submenu that goes. One that was to stay for others can go itself. */
export function joinedInto(doubles: readonly Doubles[], going: ReadonlySet<string>): Map<string, string> {
  const others = doubles.flatMap((group) => group.others).filter(({ id }) => going.has(id));
  const into = new Map(others.map((other) => [other.id, other.into]));
  return new Map([...into].map(([id, next]) => [id, into.get(next) ?? next]));
}

/**
 * Equal submenus have equal kinds. They may lead to others, also back to each other: those that say the same are told apart
 * as long as what they open differs.
 */
function kindsOf({ kioskSubmenus }: Menu): Map<string, number> {
  const outlines = new Map<string, number>();
  const outlined = Object.entries(kioskSubmenus).map(([id, { cards = [] }]) => {
    const outline = cards
      .map(({ title, name, price }) => `${firstText(title, name)} ${price ?? ""}`)
      .join("\n");
    outlines.set(outline, (outlines.get(outline) ?? 0) + 1);
    return { id, cards, outline };
  });
  const pages = outlined.map(({ id, cards, outline }) => {
    // thousands of cards need no closer look
    const isAlone = outlines.get(outline) === 1;
    const says = isAlone ? outline : stableStringifyForSig(cards.map(soldPart));
    return { id, says, opens: cards.map((card) => linkOf(card)) };
  });
  const sort = (textOf: (page: (typeof pages)[number]) => string) => {
    const numbers = new Map<string, number>();
    const kinds = new Map<string, number>();
    for (const page of pages) {
      const text = textOf(page);
      if (!numbers.has(text)) numbers.set(text, numbers.size);
      kinds.set(page.id, numbers.get(text)!);
    }
    return { kinds, count: numbers.size };
  };
  let sorted = sort(({ says }) => says);
  for (;;) {
    const { kinds, count } = sorted;
    sorted = sort(({ id, opens }) =>
      JSON.stringify([kinds.get(id), ...opens.map((to) => kinds.get(to) ?? to)]),
    );
    if (sorted.count === count) return kinds;
  }
}

/** Of no matter to who orders: ids, places, and links, which are compared by what they open. */
const OWN = new Set(
  ["id", "position", "positionPct", "cellNumber", "widthPct", "heightPct", "createdAt", "updatedAt"].concat([
    "targetSubmenuId",
    "submenuId",
    "openSubmenuId",
    "targetSubmenu",
  ]),
);

function soldPart(thing: unknown): unknown {
  if (Array.isArray(thing)) return thing.map(soldPart);
  if (!isRecord(thing)) return thing;
  const told = Object.entries(thing).filter(([name, value]) => !OWN.has(name) && (value ?? "") !== "");
  return Object.fromEntries(told.map(([name, value]) => [name, soldPart(value)]));
}
