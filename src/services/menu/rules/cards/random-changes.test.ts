/*
 * Makes random menus and random changes from a seed and checks that saving them gives the menu
 * that was wanted. randomMenu writes documents in mixed forms, joinMenu reads them as one menu,
 * and two changes are drawn from that same menu. save stores a change through changeDocuments, and
 * the joined result is compared with what the change asked for. Both changes are then saved one
 * after the other, in either order.
 */
import { expect, test } from "vitest";
import { createRandom, type Random } from "../../../../../local/demo/random";
import { isSame } from "../same";
import { changeDocuments, documentsOf, type Target } from "./changes";
import { type Documents, type Fields, joinMenu, type Menu, OWN_DOCUMENT } from "./join";
import { linkOf } from "./links";
import { MENU_STEPS } from "./test-steps";

/** What must hold for any change of any menu, in whichever form it is stored. */

function randomMenu(random: Random): Documents {
  const ids = ["sub_a", "sub_b", "c", "d"].filter(() => random.chance(0.8));
  const documents: Documents = {};
  const inside: Fields = {};
  for (const id of ids) {
    const cards = ["x", "y", "z"].slice(random.whole(0, 3)).map((name) => ({
      id: `${id}_${name}`,
      price: random.whole(0, 9),
      ...(random.chance(0.4) && { submenuId: random.pick(ids) }),
      ...(random.chance(0.3) && { options: [{ label: "Small" }, { id: "large", label: "Large", price: 1 }] }),
    }));
    const submenu = { id, name: random.chance(0.4) ? "Sauces" : id, cards };
    // "both" puts an outdated copy into the menu document, over which the submenu's own document
    // must win. "stub" leaves a remnant there that joinMenu skips, and "mark" has a deleted own
    // document that must not hide the live submenu inside.
    const form = random.pick(["own", "inside", "both", "stub", "mark"]);
    if (form !== "inside" && form !== "mark") documents[OWN_DOCUMENT + id] = submenu;
    if (form === "mark") documents[OWN_DOCUMENT + id] = { id, cards: [], _deleted: true };
    if (form === "inside" || form === "mark") inside[id] = submenu;
    if (form === "both") inside[id] = { ...submenu, cards: [{ id: "old", price: 1 }] };
    if (form === "stub") inside[id] = { id, _migrated: true, cards: [{ id: "old" }] };
  }
  // These links stand whether or not their submenus were drawn, so a menu can have dead links from
  // the start.
  const categories = [{ id: "cat_a" }, { id: "cat_c", submenuId: "c" }, { id: "b", submenuId: "sub_b" }];
  const cards = [
    { id: "cat_flat", submenuId: "d" },
    { id: "d_x", price: 2, submenuId: "d" },
  ];
  const main = { categories, ...(random.chance(0.4) && { cards }) };
  const isOld = random.chance(0.3);
  const menustate = isOld
    ? { menuData: main, submenus: inside }
    : { kioskMenuData: main, kioskSubmenus: inside };
  return { ...documents, [random.chance(0.2) ? "older" : "menustate"]: menustate };
}

interface Change {
  what: string;
  shown: Menu;
  wanted: Menu;
  to: Target;
}

function randomChange(shown: Menu, random: Random, who: string): Change {
  let count = 0;
  // The name of the change is part of the id, as in "_one1" and "_other1", so that two changes of
  // the same menu never make the same id.
  const newId = (kind: string) => `${kind}_${who}${++count}`;
  for (;;) {
    const what = random.pick(Object.keys(MENU_STEPS));
    const { change, to } = MENU_STEPS[what]!(random, newId);
    const wanted = change(shown);
    // A step that finds nothing to do in this menu gives no menu back, and another one is drawn.
    if (wanted) return { what, shown, wanted, to };
  }
}

function save(documents: Documents, { shown, wanted, to }: Change, isRefused = false) {
  // Reads the documents as they are now, which may already hold another change, while `shown`
  // stays the menu from which this change was made.
  const read = Object.fromEntries(
    ["older", ...documentsOf(shown, wanted)].map((name) => [name, documents[name]]),
  );
  const { write, left } = changeDocuments(read, shown, wanted, to, isRefused);
  return { documents: { ...documents, ...write }, left };
}

/** By their places. A card that stands twice somewhere is there twice. */
const cardsOf = ({ kioskSubmenus, kioskMenuData: { categories = [] } }: Menu) =>
  [
    ...categories.map(({ id }) => `main/${id}`),
    ...Object.entries(kioskSubmenus).flatMap(([page, { cards = [] }]) =>
      cards.map(({ id }) => `${page}/${id}`),
    ),
  ].sort();

const deadLinks = (menu: Menu) =>
  [
    ...(menu.kioskMenuData.categories ?? []),
    ...Object.values(menu.kioskSubmenus).flatMap((page) => page.cards ?? []),
  ]
    .filter((entry) => linkOf(entry) !== "" && !menu.kioskSubmenus[linkOf(entry)])
    .map(({ id }) => id);

function checkChanges(seed: number): void {
  const random = createRandom(seed);
  const before = randomMenu(random);
  const menu = joinMenu(before);
  const [one, other] = [randomChange(menu, random, "one"), randomChange(menu, random, "other")];
  const story = `seed ${seed}: ${one.what}, ${other.what}`;

  const alone = save(before, one);
  expect(isSame(joinMenu(alone.documents), one.wanted), story).toBe(true);
  expect(isSame(joinMenu(save(before, one, true).documents), one.wanted), `${story}, refused`).toBe(true);
  // The second save still starts from the old `shown`, yet must leave documents that already hold
  // the change as they are.
  expect(save(alone.documents, one).documents, `${story}, twice`).toEqual(alone.documents);
  if (/merges|pastes|duplicates/.test(one.what)) {
    const dead = deadLinks(menu);
    // Leaves out links that were dead before and entries that the change itself made, known by
    // "_one" in their ids.
    expect(
      deadLinks(one.wanted).filter((id) => !dead.includes(id) && !/_one/.test(id)),
      story,
    ).toEqual([]);
  }

  for (const [first, second] of [
    [one, other],
    [other, one],
  ] as const) {
    const begun = save(before, first);
    const end = save(begun.documents, second);
    // A change that cannot be saved in full must write nothing at all.
    if (end.left.length > 0) {
      expect(end.documents, story).toEqual(begun.documents);
      continue;
    }
    const [there, afterFirst, afterSecond] = [menu, first.wanted, second.wanted].map(cardsOf);
    const isGone = (card: string) => !afterFirst!.includes(card) || !afterSecond!.includes(card);
    // A card stays if neither change took it from its place, and a new place counts once even if
    // both changes fill it. If one takes away "c/c_x" and the other adds "d/new", the first is
    // gone and the second is there.
    const expected = [
      ...there!.filter((card) => !isGone(card)),
      ...new Set([...afterFirst!, ...afterSecond!].filter((card) => !there!.includes(card))),
    ].sort();
    expect(cardsOf(joinMenu(end.documents)), `seed ${seed}: ${first.what}, then ${second.what}`).toEqual(
      expected,
    );
  }
}

test("a change holds, alone and with another one, in whichever form the menu is stored", () => {
  for (let seed = 1; seed <= 1_000; seed++) checkChanges(seed);
});
