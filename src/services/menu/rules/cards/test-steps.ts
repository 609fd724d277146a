/*
 * Offers random edits of a menu, each under a name that says what it does. A maker gets a source
 * of chance and one of ids and returns a step; its `change` then picks cards or pages from the
 * menu it is given and passes them to the editor's own functions. Chance is drawn only inside
 * `change`, so a step fits whatever menu earlier steps have left, and running it twice may give
 * two results. Undefined means that the menu had nothing to work on.
 */
import { cardFormOf, NEW_SUBMENU, newCardForm } from "../editing/card-form";
import type { CardPosition, MenuCard } from "../menu-types";
import { beforePaste } from "./before-paste";
import type { Target } from "./changes";
import {
  copyCards,
  duplicateSubmenu,
  mergeSubmenus,
  type NewId,
  nameOfDuplicate,
  newSubmenuId,
  pasteCards,
} from "./copies";
import { findDoubles, joinedInto } from "./doubles";
import type { Menu } from "./join";
import { layOutPage, layOutView } from "./layout";
import { withLink } from "./links";
import { withCard, withCategory, withSubmenu } from "./parts";
import { withCardEntry, withCardPatch } from "./save-card";

/**
 * What somebody does in the menu editor, for tests that let chance decide. A new tool adds its step here: what it changes,
 * and where it has changed submenus go. What has to be true afterwards the tests see by themselves.
 */
export interface MenuStep {
  /** Nothing for what the menu does not have. */
  change(menu: Menu): Menu | undefined;
  /**
   * Fixed when the step is made, before the menu is known, so it holds for whatever card or page
   * is picked later.
   */
  to: Target;
}

/** Chance that is the same each time. */
interface Random {
  chance(part: number): boolean;
  /** Both ends included. */
  whole(from: number, to: number): number;
  /**
   * The list must not be empty: the finders below check the length first and give undefined
   * instead.
   */
  pick<Entry>(list: readonly Entry[]): Entry;
}

type MakeStep = (random: Random, newId: NewId) => MenuStep;

/** One that both tests and people can tell: "bar/beer". */
interface Found {
  page: string;
  card: MenuCard;
}

/**
 * Each card counts once, so a page with many cards is hit more often and an empty one never.
 */
function findCard(menu: Menu, random: Random): Found | undefined {
  const all = Object.entries(menu.kioskSubmenus).flatMap(([page, { cards = [] }]) =>
    cards.map((card) => ({ page, card })),
  );
  return all.length > 0 ? random.pick(all) : undefined;
}

function findPage(menu: Menu, random: Random): string | undefined {
  const ids = Object.keys(menu.kioskSubmenus);
  return ids.length > 0 ? random.pick(ids) : undefined;
}

/**
 * Left and right add up to 80, as do top and bottom, so a moved card has the same size wherever it
 * lands and no side is negative. A draw of 5 gives left 10 and right 70. All values are even.
 */
const placeOf = (random: Random): CardPosition => {
  const [left, top] = [2 * random.whole(0, 40), 2 * random.whole(0, 40)];
  return { left, right: 80 - left, top, bottom: 80 - top };
};

/**
 * Builds a step for one random card. A change that returns undefined takes the card out of its
 * page, which is how "deletes a card" works.
 */
const changeCard =
  (change: (card: MenuCard, random: Random) => MenuCard | undefined, to: Target = "there"): MakeStep =>
  (random) => ({
    to,
    change: (menu) => {
      const found = findCard(menu, random);
      return found && withCard(menu, found.page, found.card.id, (card) => card && change(card, random));
    },
  });

export const MENU_STEPS: Record<string, MakeStep> = {
  "changes a price": changeCard((card, random) => ({ ...card, price: random.whole(1, 1_000) / 10 })),
  "changes an option": changeCard((card, random) => {
    const options = card.options?.map((option) => ({ ...option, price: random.whole(1, 50) / 10 }));
    // A card without options gets no `options` field at all, not one that is undefined.
    return { ...card, ...(options && { options }) };
  }),
  "moves a card": changeCard((card, random) => ({ ...card, position: placeOf(random) }), "own"),
  "takes a link away": changeCard((card) => withLink(card, null)),
  "deletes a card": changeCard(() => undefined),
  "adds a card": (random, newId) => ({
    to: "there",
    change: (menu) => {
      const page = findPage(menu, random);
      const id = newId("card", "new");
      const options = [{ id: newId("opt", "new"), label: "Large", price: 1 }];
      return page ? withCard(menu, page, id, () => ({ id, title: id, price: 5, options })) : undefined;
    },
  }),
  "saves a card's form": (random) => ({
    to: "there",
    change: (menu) => {
      const found = findCard(menu, random);
      if (!found) return undefined;
      const form = cardFormOf(found.card, "card");
      // All four patches are built before one is picked, so `findPage` draws from chance even when
      // its patch is not used. It finds a page for certain, as the card stands on one; that may be
      // the card's own.
      const patch = random.pick([
        { price: `${random.whole(1, 50)}` },
        { behavior: "NOTE" as const },
        { behavior: "OPEN_SUBMENU" as const, target: findPage(menu, random)! },
        { titleColor: "#123456", rows: form.rows.slice(1) },
      ]);
      // The same form, before the patch, serves as the opened one, so only the patched fields
      // count as changed.
      const opened = { card: found.card, form };
      return withCardEntry(menu, {
        page: found.page,
        id: found.card.id,
        madeAt: 0,
        opened,
        form: { ...form, ...patch },
      });
    },
  }),
  "changes a card on the spot": (random) => ({
    to: "there",
    change: (menu) => {
      const found = findCard(menu, random);
      // Picked before it is known whether there is a card. In a menu without pages the target is
      // undefined, but then no card was found either and the patch is dropped. The empty target
      // takes the path of `withCardPatch` that removes the link, since `withCardEntry` alone would
      // keep the old one.
      const patch = random.pick([
        { price: `${random.whole(1, 50)}` },
        { behavior: "CHOICE" as const, choiceKey: `key${random.whole(1, 3)}`, minNumber: "1" },
        { behavior: "OPEN_SUBMENU" as const, target: findPage(menu, random)! },
        { target: "" },
        { levels: { price2: "1.5" }, behavior: "OPTIONAL_WITH_LEVEL" as const },
      ]);
      return found && withCardPatch(menu, { page: found.page, id: found.card.id, madeAt: 0 }, patch);
    },
  }),
  "adds a card by its form": (random, newId) => ({
    to: "there",
    change: (menu) => {
      // No page, by chance or because the menu has none, makes a category; id, kind and form have
      // to agree with that.
      const page = random.chance(0.3) ? undefined : findPage(menu, random);
      const id = newId(page ? "card" : "cat", "form");
      const kind = page ? "card" : "category";
      const form = { ...newCardForm(kind), title: id, price: "5", behavior: "OPEN_SUBMENU" as const };
      // Half of them open a submenu that is there, or nothing in a menu without any. The others
      // have `withCardEntry` make one called after the card's id; with an existing target that
      // name is not read.
      const opens = random.chance(0.5) ? { target: findPage(menu, random) ?? "" } : { target: NEW_SUBMENU };
      return withCardEntry(menu, {
        page,
        id,
        madeAt: 0,
        form: { ...form, ...opens, newSubmenu: `of ${id}` },
      });
    },
  }),
  "adds a category": (_, newId) => ({
    to: "there",
    change: (menu) => {
      // The page is made first and the category then points to it by the same id, so the new
      // category does not open nothing.
      const [id, submenuId] = [newId("cat", "new"), newId("sub", "new")];
      const withPage = withSubmenu(menu, submenuId, () => ({ id: submenuId, name: id, cards: [] }));
      return withCategory(withPage, id, () => ({ id, name: id, submenuId }));
    },
  }),
  "deletes a category": (random) => ({
    to: "there",
    change: (menu) => {
      const { categories = [] } = menu.kioskMenuData;
      return categories.length > 0
        ? withCategory(menu, random.pick(categories).id, () => undefined)
        : undefined;
    },
  }),
  "deletes a submenu": (random) => ({
    to: "there",
    change: (menu) => {
      const page = findPage(menu, random);
      return page ? withSubmenu(menu, page, () => undefined) : undefined;
    },
  }),
  "lays out a page": (random) => ({
    to: "there",
    change: (menu) => layOutPage(menu, random.chance(0.3) ? undefined : findPage(menu, random), 2).menu,
  }),
  "lays out the whole view": () => ({ to: "own", change: (menu) => layOutView(menu).menu }),
  "gives a page its sizes": (random) => ({
    to: "there",
    change: (menu) => {
      const page = findPage(menu, random);
      // Even numbers from 2 to 98.
      const standardCardSize = { widthPct: 2 * random.whole(1, 49), heightPct: 2 * random.whole(1, 49) };
      const sizes = { textSizePx: random.whole(8, 72), standardCardSize };
      // Sizes are only added to a page that is there; the check keeps this from making one.
      return page ? withSubmenu(menu, page, (submenu) => submenu && { ...submenu, ...sizes }) : undefined;
    },
  }),
  "duplicates a submenu": (random, newId) => ({
    to: "own",
    change: (menu) => {
      const page = findPage(menu, random);
      // two people can make the same id of one name
      const id = page && newSubmenuId(menu, nameOfDuplicate(menu.kioskSubmenus[page]!));
      return page && id ? duplicateSubmenu(menu, page, id, newId) : undefined;
    },
  }),
  "merges two submenus": (random) => ({
    to: "own",
    change: (menu) => {
      const [one, other] = [findPage(menu, random), findPage(menu, random)];
      // Both draws can hit the same page, and one page is nothing to merge.
      return one && other && one !== other ? mergeSubmenus(menu, new Map([[one, other]])) : undefined;
    },
  }),
  "merges submenus of the same name": (random) => ({
    to: "own",
    change: (menu) => {
      const doubles = findDoubles(menu, findPage(menu, random));
      // Doubles marked as the same all go. Of those that differ chance takes some, as a person
      // could choose them too.
      const going = doubles
        .flatMap(({ others }) => others)
        .filter(({ isSame }) => isSame || random.chance(0.5));
      return going.length > 0
        ? mergeSubmenus(menu, joinedInto(doubles, new Set(going.map(({ id }) => id))))
        : undefined;
    },
  }),
  "pastes categories": (random, newId) => ({
    to: "own",
    change: (menu) => {
      const { categories = [] } = menu.kioskMenuData;
      const submenuId = findPage(menu, random);
      // A page is asked for even when the place turns out to be "main", so a menu without submenus
      // is left alone.
      if (categories.length === 0 || !submenuId) return undefined;
      const place = random.chance(0.5) ? ("main" as const) : { submenuId, title: submenuId };
      // The time is fixed rather than read from the clock, so that the same chance gives the same
      // menu again.
      const copied = beforePaste(copyCards(menu, categories), {
        createdAt: "2026-05-04T10:00:00.000Z",
        routes: [],
      });
      return pasteCards(menu, copied, place, newId);
    },
  }),
  "pastes a card": (random, newId) => ({
    to: "own",
    change: (menu) => {
      // Card and goal are drawn apart, so a card can also be pasted onto its own page, or onto
      // "main" among the categories.
      const [found, submenuId] = [findCard(menu, random), findPage(menu, random)];
      if (!found || !submenuId) return undefined;
      const place = random.chance(0.5) ? ("main" as const) : { submenuId, title: submenuId };
      return pasteCards(menu, copyCards(menu, [found.card]), place, newId);
    },
  }),
};
