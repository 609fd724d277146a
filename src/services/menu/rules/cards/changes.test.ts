/*
 * Checks that changes to a menu end up in the right stored documents, and that copied, pasted and
 * laid out cards come out as expected. The table cases start from stored documents, join them into
 * the menu somebody saw, apply steps to it, and merge the difference into the documents as they
 * stand by then. The tests after the table build small menus by hand for single rules: what
 * joining drops, free places, choice keys, printer routes and Undo.
 */
import { expect, test } from "vitest";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { withNewCard } from "../places/layout";
import { beforePaste } from "./before-paste";
import { changeDocuments, clearOut, documentsOf, moveOut, type Target } from "./changes";
import table from "./changes-cases.json";
import {
  copyCards,
  duplicateSubmenu,
  mergeSubmenus,
  nameOfDuplicate,
  newSubmenuId,
  pasteCards,
} from "./copies";
import { type Documents, type Fields, joinMenu, type Menu } from "./join";
import { layOutView, withPlacesOf } from "./layout";
import { withLink } from "./links";
import { withCard, withCategory, withSubmenu } from "./parts";

/** One step of a change. A place is "main", "main/<category>", "<submenu>" or "<submenu>/<card>". */
interface Step {
  /**
   * `set` and `move` edit a part in the same way; they differ only in the target that the table
   * test derives from them.
   */
  set?: string;
  move?: string;
  link?: string;
  add?: MenuCard;
  delete?: string;
  /**
   * From the submenu that goes to the one that takes its place.
   */
  merge?: Record<string, string>;
  duplicate?: string;
  paste?: string[];
  moveOut?: true;
  /**
   * Its meaning depends on the step: fields to lay over a part, the link's target, or the page
   * that gets the card.
   */
  to?: unknown;
  from?: string;
  name?: string;
}

interface Case {
  name: string;
  menu: string;
  documents?: Documents;
  /**
   * An inner list is one change made of several steps; entries beside each other are separate
   * changes, written one after the other.
   */
  changes: (Step | Step[])[];
  refused?: boolean;
  /**
   * Only the documents that differ from the start, with null for a deleted one.
   */
  after: Documents;
  left?: string[];
}

/**
 * Shared by all rows, so a rule that altered its input instead of copying it would spoil later
 * cases.
 */
const menus = table.menus as unknown as Record<string, Documents>;
/**
 * Predictable, so that expected ids can be written down: a copy of card "tea" is "card_tea".
 */
const newId = (kind: string, old: string) => `${kind}_${old}`;
type Entry = MenuCard | MenuCategory;

/** Changes what stands at a place, or takes it away. */
function at(menu: Menu, place: string, change: (part?: object) => object | undefined): Menu {
  const [page = "", id] = place.split("/");
  if (page === "main" && !id) return { ...menu, kioskMenuData: change(menu.kioskMenuData)! };
  if (page === "main") return withCategory(menu, id!, (part) => change(part) as MenuCategory);
  if (!id) return withSubmenu(menu, page, (part) => change(part) as MenuSubmenu);
  return withCard(menu, page, id, (part) => change(part) as MenuCard);
}

/**
 * The first field found decides, so a step should carry one action; several actions belong in a
 * list of steps.
 */
function carryOut(menu: Menu, step: Step): Menu {
  const { set, move, link, add, paste, to } = step;
  const place = set ?? move;
  if (place) return at(menu, place, (part) => ({ ...part, ...(to as Fields) }));
  if (link) return at(menu, link, (part) => withLink(part as MenuCard, to as string));
  if (add) return at(menu, `${to}/${add.id}`, () => add);
  if (step.delete) return at(menu, step.delete, () => undefined);
  if (step.merge) return mergeSubmenus(menu, new Map(Object.entries(step.merge)));
  if (step.duplicate) {
    // The submenu's id comes from its name, as newSubmenuId makes it; `newId` only serves the
    // cards and options inside.
    const id = newSubmenuId(menu, nameOfDuplicate(menu.kioskSubmenus[step.duplicate]!));
    return duplicateSubmenu(menu, step.duplicate, id, newId);
  }
  const from = joinMenu(menus[step.from!]!);
  const cards = paste!.map((copied) => {
    const [page = "", id] = copied.split("/");
    const entries: Entry[] | undefined =
      page === "main" ? from.kioskMenuData.categories : from.kioskSubmenus[page]?.cards;
    // Hands on the very object from `from`: copyCards recognises a category by identity, and a
    // clone would pass as a plain card.
    return entries!.find((entry) => entry.id === id)!;
  });
  const target =
    to === "main" ? ("main" as const) : { submenuId: String(to), title: step.name ?? String(to) };
  return pasteCards(menu, copyCards(from, cards), target, newId);
}

test.each((table.cases as unknown as Case[]).map((row) => [row.name, row] as const))("%s", (_, row) => {
  const before: Documents = { ...menus[row.menu], ...row.documents };
  // Joined once and never renewed. A second change in a row therefore starts from the old view,
  // like one from a device that lags behind.
  const shown = joinMenu(before);
  let documents = before;
  const allLeft: string[] = [];
  for (const steps of row.changes.map((change) => [change].flat())) {
    if (steps[0]?.moveOut) {
      documents = { ...documents, ...(row.refused ? clearOut : moveOut)(documents) };
      continue;
    }
    const wanted = steps.reduce(carryOut, shown);
    const to: Target = steps.some(({ move, merge, duplicate, paste }) => move || merge || duplicate || paste)
      ? "own"
      : "there";
    // Only the documents named here are handed over, which proves that documentsOf asks for
    // enough.
    const names = [...documentsOf(shown, wanted), "older"];
    const read = Object.fromEntries(names.map((name) => [name, documents[name]]));
    const { write, left } = changeDocuments(read, shown, wanted, to, row.refused);
    // A document that was written without having been read could wipe out what somebody else put
    // there.
    expect(names).toEqual(expect.arrayContaining(Object.keys(write)));
    documents = { ...documents, ...write };
    allLeft.push(...left);
  }
  // Compared as text, so a document written again with the same content does not count, but a new
  // order of fields does.
  const changed = Object.keys(documents).filter(
    (name) => JSON.stringify(documents[name]) !== JSON.stringify(before[name]),
  );
  expect(Object.fromEntries(changed.map((name) => [name, documents[name]]))).toEqual(row.after);
  expect(allLeft).toEqual(row.left ?? []);
});

test("what is no card, option or list is left out, and of two with one id the first stays", () => {
  const tea = { id: "tea", options: [{ label: "Milk" }], dependsOnChoiceKeys: [] };
  const soup = { id: "cat_soup" };
  const cards = [
    null,
    { ...tea, options: [null, ...tea.options], dependsOnChoiceKeys: "milk" },
    { title: "Nobody" },
    { ...tea, price: 2 },
  ];
  const kioskMenuData = { categories: null, cards: [soup, null, soup] };
  const menu = joinMenu({
    menustate: { kioskMenuData, kioskSubmenus: { bar: { cards } }, submenus2: { bar: cards } },
  });
  expect([menu.kioskMenuData, menu.kioskSubmenus.bar, menu.submenus2?.bar]).toEqual([
    { categories: [soup], cards: [] },
    { cards: [tea] },
    // the oldest menus have the bare list
    { id: "bar", cards: [tea] },
  ]);
});

// Both cards are placed on the same empty page and get left 0. Tea is stored first, so soup
// overlaps a card its author never saw and moves on to left 50.
test("of two new cards for one place the second gets the next", () => {
  const shown = joinMenu({ menustate: { kioskSubmenus: { bar: { id: "bar", cards: [] } } } });
  const withNew = (id: string) =>
    withSubmenu(shown, "bar", (bar) => bar && { ...bar, cards: withNewCard([], { id }, 90) });
  const now = { menustate: { ...withNew("tea") } };
  const { write } = changeDocuments(now, shown, withNew("soup"), "there");
  const [tea, soup] = joinMenu({ ...now, ...write }).kioskSubmenus.bar!.cards!;
  expect([tea!.position!.left, soup!.position!.left]).toEqual([0, 50]);
});

// The page has "side" already, and "side_2" comes along with the copies, so the pasted side
// becomes "side_3". "side_2" is free on the page and stays. The waiting step follows to "side_3",
// while "size" belongs to no pasted card and is kept.
test("a choice that is pasted beside its like is another one, with the step that waits for it", () => {
  const side = { id: "side", behavior: "CHOICE", choiceKey: "side" } as MenuCard;
  const next = { id: "next", behavior: "NEXT", dependsOnChoiceKeys: ["side", "size"] } as MenuCard;
  const menu = joinMenu({ menustate: { kioskSubmenus: { box: { id: "box", cards: [side, next] } } } });
  // copied from a page with two sides
  const second = { ...side, id: "second", choiceKey: "side_2" };
  const copies = copyCards(menu, [side, second, next]);
  const pasted = pasteCards(menu, copies, { submenuId: "box", title: "Box" }, newId);
  expect(pasted.kioskSubmenus.box!.cards).toEqual([
    ...[side, next],
    { ...side, id: "card_side", choiceKey: "side_3" },
    { ...second, id: "card_second" },
    { ...next, id: "card_next", dependsOnChoiceKeys: ["side_3", "size"] },
  ]);
});

test("copied cards stand where they stood, also those of older menus, and print where there is a printer", () => {
  const { cards } = beforePaste(
    { cards: [{ id: "a", cellNumber: 11, extraPrinterRoutes: ["grill", "Bar"] }, { id: "b" }], submenus: {} },
    { createdAt: "", routes: ["bar"] },
  );
  // "Bar" matches the route "bar" despite the capital and keeps its spelling; "grill" has no route
  // here and goes.
  expect(cards[0]).toMatchObject({ extraPrinterRoutes: ["Bar"] });
  expect(cards.map(({ position }) => position)).toEqual([
    { left: 10, right: 80, top: 8, bottom: 84 },
    { left: 2, right: 54, top: 2, bottom: 74 },
  ]);
});

test("an Undo puts the cards of a laid out view back where they stood, and on top of each other as they lay", () => {
  const menu = joinMenu(menus.cafe!);
  const position = { left: 40, right: 20, top: 30, bottom: 10 };
  const before = withCard(menu, "sub_food", "soup", (card) => card && { ...card, position });
  const after = withPlacesOf(layOutView(before).menu, before);
  const [cards, old] = [after, before].map(({ kioskSubmenus }) => kioskSubmenus.sub_food!.cards!);
  expect(cards!.find(({ id }) => id === "soup")).toMatchObject({ position });
  // The order of the list is checked as well, since places alone do not tell which card lies on
  // top.
  expect(cards!.map(({ id }) => id)).toEqual(old!.map(({ id }) => id));
});
