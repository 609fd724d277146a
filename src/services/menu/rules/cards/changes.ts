import { isRecord, recordOf, textOf } from "../../../../base/text";
import { keyed } from "../keyed";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { doOverlap } from "../places/card-places";
import { END, withNewCard } from "../places/layout";
import { positionOf } from "../places/placement";
import { optionName } from "../quick/quick-tree";
import { isSame } from "../same";
import { type Documents, type Fields, isLive, joinMenu, type Menu, OWN_DOCUMENT } from "./join";
import { linkOf } from "./links";

/**
 * What somebody has made of a menu, laid over what the cloud has by then: only the difference between the menu that was
 * shown and the one that was wanted. So two people, lost answers and a device that lags behind need no further rule.
 */

/** Where changed submenus go: to documents of their own, or there where they are. */
export type Target = "own" | "there";

interface DocumentChanges {
  /** The documents as they are to be; null for one that goes. */
  write: Documents;
  /**
   * What was changed here and is gone there, deleted here and has got a new card there, or made here and there under one id.
   * Then nothing is written.
   */
  left: string[];
}

/** The names of the documents that decide what the change writes; none when there is no difference. */
export function documentsOf(shown: Menu, wanted: Menu): string[] {
  if (isSame(shown, wanted)) return [];
  const changed = changedIds(shown.kioskSubmenus, wanted.kioskSubmenus);
  return ["menustate", ...changed.map((id) => OWN_DOCUMENT + id)];
}

/** `isRefused`: the account had no right to the same change. What can stand in the menu document then goes there. */
export function changeDocuments(
  read: Documents,
  shown: Menu,
  wanted: Menu,
  to: Target,
  isRefused = false,
): DocumentChanges {
  const left: string[] = [];
  const now = joinMenu(read);
  const laid = layMenu(now, shown, wanted, left) as Menu;
  if (left.length > 0 || laid === now) return { write: {}, left };
  const next = withFreePlaces(laid, now, shown);
  const write: Documents = {};
  const inside: Record<string, MenuSubmenu | undefined> = {};
  for (const id of changedIds(now.kioskSubmenus, next.kioskSubmenus)) {
    const submenu = next.kioskSubmenus[id];
    const name = OWN_DOCUMENT + id;
    const own = read[name];
    if (!submenu) {
      inside[id] = undefined;
      if (own) write[name] = isRefused ? { ...own, id, cards: [], _deleted: true } : null;
      continue;
    }
    const isNew = now.kioskSubmenus[id] === undefined;
    const goesOut = isRefused ? isLive(own) : to === "own" || isNew || Boolean(own);
    if (goesOut) write[name] = { ...submenu };
    if (!goesOut || (isNew && to === "there")) inside[id] = submenu;
  }
  const menustate = menuDocument(read, now, next, inside);
  if (menustate) write.menustate = menustate;
  return { write, left };
}

/** Two who add a card in the same moment choose the same place for it. Who comes second gets the next one. */
function withFreePlaces(next: Menu, now: Menu, shown: Menu): Menu {
  const place = <Card extends MenuCard | MenuCategory>(
    [cards = [], there = [], known = []]: (readonly Card[] | undefined)[],
    end?: number,
  ) => {
    const isIn = (list: readonly Card[], { id }: Card) => list.some((card) => card.id === id);
    const others = there.filter((card) => !isIn(known, card)).flatMap((card) => positionOf(card) ?? []);
    const covers = (card: Card) => {
      const position = isIn(there, card) ? undefined : positionOf(card);
      return position !== undefined && others.some((other) => doOverlap(position, other));
    };
    return cards.filter(covers).reduce<readonly Card[]>(
      (all, card) =>
        withNewCard(
          all.filter((other) => other !== card),
          card,
          end,
        ),
      cards,
    );
  };
  const submenus = Object.entries(next.kioskSubmenus).map(([id, submenu]) => {
    if (submenu === now.kioskSubmenus[id]) return [id, submenu];
    const pages = [submenu, now.kioskSubmenus[id], shown.kioskSubmenus[id]];
    const cards = place(
      pages.map((page) => page?.cards),
      END,
    );
    return [id, cards === submenu.cards || cards.length === 0 ? submenu : { ...submenu, cards }];
  });
  const categories = place([next, now, shown].map(({ kioskMenuData }) => kioskMenuData.categories));
  const main = next.kioskMenuData;
  return {
    ...next,
    kioskMenuData:
      categories.length === 0 || categories === main.categories
        ? main
        : { ...main, categories: [...categories] },
    kioskSubmenus: Object.fromEntries(submenus),
  };
}

/** All submenus in documents of their own: for a menu document that has grown too large. */
export function moveOut(documents: Documents): Documents {
  const joined = joinMenu(documents);
  const { kioskSubmenus, ...menustate } = emptyList(joined);
  const write: Documents = { menustate };
  for (const [id, submenu] of Object.entries(kioskSubmenus)) {
    const isThere = isLive(documents[OWN_DOCUMENT + id]) && submenu === joined.kioskSubmenus[id];
    if (!isThere) write[OWN_DOCUMENT + id] = { ...submenu };
  }
  return write;
}

/** The same where the account may give submenus no documents: they stay inside, and only what nobody reads goes. */
export function clearOut({ menustate, older }: Documents): Documents {
  return { menustate: { ...emptyList(joinMenu({ menustate, older })) } };
}

/**
 * The menu without the flat list of cards that older ones have. Some submenus have their cards only there; all others in it
 * are old copies.
 */
export function emptyList(menu: Menu): Menu {
  const { cards = [] } = menu.kioskMenuData;
  if (cards.length === 0) return menu;
  const submenus = Object.entries(menu.kioskSubmenus).map(([id, submenu]) => {
    const own = submenu.cards?.length ? [] : cards.filter((card) => linkOf(card, false) === id);
    return [id, own.length > 0 ? { ...submenu, cards: own } : submenu];
  });
  return {
    ...menu,
    kioskMenuData: { ...menu.kioskMenuData, cards: [] },
    kioskSubmenus: Object.fromEntries(submenus),
  };
}

/** The menu document as it is to be; nothing when nothing in it differs. */
function menuDocument(
  read: Documents,
  now: Menu,
  next: Menu,
  changed: Record<string, MenuSubmenu | undefined>,
): Fields | undefined {
  const stored = read.menustate ?? read.older ?? {};
  const isNew = !read.menustate;
  const { kioskMenuData, kioskSubmenus, menuData, submenus, ...others } = stored;
  const copies = recordOf(kioskSubmenus ?? submenus);
  const ids = Object.keys(changed).filter((id) => changed[id] !== copies[id]);
  const { kioskMenuData: main, kioskSubmenus: _, ...nextOthers } = next;
  const isOtherMenu = main !== now.kioskMenuData || !isSame(nextOthers, others);
  if (!isNew && !isOtherMenu && ids.length === 0) return undefined;

  const inside = { ...copies };
  for (const id of ids) {
    if (changed[id]) inside[id] = changed[id];
    else delete inside[id];
  }
  const storedMain = kioskMenuData ?? menuData;
  const hasSubmenus = isNew || ids.length > 0 || (kioskSubmenus ?? submenus) !== undefined;
  return {
    ...nextOthers,
    // where both names stand nobody reads the older one
    ...(kioskMenuData && menuData ? { menuData } : {}),
    ...(kioskSubmenus && submenus ? { submenus } : {}),
    ...(main !== now.kioskMenuData || isNew
      ? { kioskMenuData: main }
      : storedMain
        ? { kioskMenuData: storedMain }
        : {}),
    ...(hasSubmenus ? { kioskSubmenus: inside } : {}),
  };
}

function changedIds(before: Record<string, unknown>, after: Record<string, unknown>): string[] {
  return Object.keys({ ...before, ...after }).filter((id) => !isSame(before[id], after[id]));
}

/** Lays the difference between `shown` and `wanted` over `now`. What does not change keeps its object. */
type Lay = (now: unknown, shown: unknown, wanted: unknown, left: string[]) => unknown;

/** Each field by itself. One that is not named here is one value: two who move a card must not make a third place of it. */
function fields(parts: Record<string, Lay> = {}): Lay {
  return (now, shown, wanted, left) => {
    if (!isRecord(now) || !isRecord(wanted)) return wanted;
    const before = recordOf(shown);
    const next = { ...now };
    let isChanged = false;
    for (const name of Object.keys({ ...before, ...wanted })) {
      if (isSame(before[name], wanted[name])) continue;
      const lay = parts[name];
      const value = lay ? lay(now[name], before[name], wanted[name], left) : wanted[name];
      if (isSame(value, now[name])) continue;
      isChanged = true;
      if (value === undefined) delete next[name];
      else next[name] = value;
    }
    return isChanged ? next : now;
  };
}

type Things = Map<string, unknown>;

/** Each thing by itself. A new one that is there already comes from the same change, whose answer got lost. */
function layThings(now: Things, shown: Things, wanted: Things, lay: Lay, left: string[]): Things {
  const next = new Map(now);
  for (const [key, thing] of wanted) {
    const [current, before] = [now.get(key), shown.get(key)];
    if (isSame(before, thing)) continue;
    if (current === undefined) {
      if (before === undefined) next.set(key, thing);
      else left.push(key);
    } else {
      // what has been changed since then stays
      next.set(key, before === undefined ? lay(thing, {}, current, left) : lay(current, before, thing, left));
    }
  }
  for (const key of shown.keys()) if (!wanted.has(key)) next.delete(key);
  return next;
}

/** A list of things with ids. New ones come last, unless the person has put them elsewhere. */
function list(lay: Lay, keyOf: (thing: Fields, index: number) => string): Lay {
  const read = (value: unknown): Things =>
    keyed(Array.isArray(value) ? value : [], (thing, index) => keyOf(recordOf(thing), index));
  return (now, shown, wanted, left) => {
    if (!Array.isArray(wanted)) return wanted;
    const [there, before, after] = [read(now), read(shown), read(wanted)];
    const next = layThings(there, before, after, lay, left);
    const usual = [...before.keys(), ...after.keys()].filter((key) => after.has(key));
    const isOrdered = isSame([...new Set(usual)], [...after.keys()]);
    const keys = isOrdered ? [...next.keys()] : [...new Set([...after.keys(), ...next.keys()])];
    return keys.filter((key) => next.has(key)).map((key) => next.get(key));
  };
}

const idOf = ({ id }: Fields, index: number) => textOf(id) || `#${index}`;
const cards = list(fields({ style: fields(), levels: fields(), options: list(fields(), optionName) }), idOf);
const laySubmenu = fields({ cards });

const submenus: Lay = (now, shown, wanted, left) => {
  const [there, before, after] = [now, shown, wanted].map((map) => new Map(Object.entries(recordOf(map))));
  for (const [id, submenu] of before!) {
    if (after!.has(id) || !there!.has(id)) continue;
    const known = new Set(cardsOf(submenu).map(idOf));
    if (cardsOf(there!.get(id)).some((card, index) => !known.has(idOf(card, index)))) left.push(id);
  }
  // somebody else has just made one with the same id: nothing of the two belongs together
  for (const [id, submenu] of after!) {
    if (before!.has(id) || !there!.has(id)) continue;
    const [own, others] = [submenu, there!.get(id)].map((made) => cardsOf(made).map(idOf));
    if (own!.length > 0 && others!.length > 0 && !own!.some((card) => others!.includes(card))) left.push(id);
  }
  return Object.fromEntries(layThings(there!, before!, after!, laySubmenu, left));
};

function cardsOf(submenu: unknown): Fields[] {
  const { cards } = recordOf(submenu);
  return Array.isArray(cards) ? cards.map(recordOf) : [];
}

const layMenu = fields({ kioskMenuData: fields({ categories: cards, cards }), kioskSubmenus: submenus });
