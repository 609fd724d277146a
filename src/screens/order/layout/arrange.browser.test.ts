/*
 * Checks that cards, areas and options of the menu keep their places, whatever is moved, added,
 * deleted or refused. The first two tests write to a test cloud as a signed-in account and make it
 * fail on purpose, to see what is kept here and what is taken back. The other two reckon without
 * the cloud: they compare a menu before and after a change and look at which cells have to be
 * stored so that nothing else moves.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { afterEach, beforeAll, expect, test } from "vitest";
import { type SignedInForTest, signInForTest } from "../../../services/cloud/test-cloud";
import { viewPathFor } from "../../../services/menu/documents";
import type { QuickCustomization, QuickItem, QuickLevel } from "../../../services/menu/rules/menu-types";
import { type QuickRecords, withQuickRecord } from "../../../services/menu/rules/quick/quick-changes";
import { findGroup, indexQuickMenu } from "../../../services/menu/rules/quick/quick-tree";
import { missingIn } from "../quick/required";
import { change } from "../state";
import { areasOf } from "./areas";
import { changeArea, moveCard, withDrop } from "./arrange";
import { cellsAfterDrop, cellsOf, NO_CELLS } from "./cells";
import { followPlacements } from "./follow-placements";
import { openAreas } from "./geometry";
import { cellsToKeep } from "./kept-cells";
import { keepPlaces, placesOf } from "./option-places";
import { cellsIn, getPlacements, type Placements, placementsPathFor } from "./placements";
import { placeCards } from "./standing-cells";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
});
// A test that stops halfway would otherwise leave its faults to the next one.
afterEach(() => own.setFaults({}));

const area = {
  ...({ level: "level1", id: "m2RectBlue", gridId: "submenu2Grid", cols: 4, rows: 3 } as const),
  rect: { left: 0, top: 0, width: 1, height: 1 },
};
/**
 * The keys have to be those that moveCard makes of an id, or it would take the cards for new ones.
 */
const cards = ["a", "b", "c"].map((id) => ({ key: `:${id}`, id }));

test("a card that was moved without the cloud stays there, and goes over what others have arranged", async () => {
  const place = { branch: own.branch, viewId: "main" };
  const path = doc(own.cloud.database, placementsPathFor(place));
  // Placing the cards also makes the level known as drawn. moveCard throws for a level that is
  // not, so this has to run before the first move.
  const standing = () => placeCards(place, area, ["burgers"], cards).cells;
  const stored = async () => (await getDoc(path)).get("placements.submenu2Grid");
  expect(standing()).toEqual([0, 1, 2]);
  expect(await moveCard("submenu2Grid", { id: "b" }, 5)).toBe("saved");
  expect(standing()).toEqual([0, 5, 2]);
  // c is stored along with b, though only b was moved; a, which stands before both, is not.
  expect(await stored()).toEqual({ b: 5, c: 2 });

  await own.setFaults({ connection: "closed" });
  // Without a connection the move is not lost: it waits in the queue and is shown here already.
  expect(await moveCard("submenu2Grid", { id: "a" }, 9)).toBe("later");
  expect(standing()).toEqual([9, 5, 2]);
  await own.setFaults({});
  // Somebody else moves c while the move of a still waits. The merge leaves b as it is.
  await setDoc(path, { placements: { submenu2Grid: { c: 3 } } }, { merge: true });
  const end = followPlacements(place);
  dispatchEvent(new Event("online"));
  // The waiting move is done over the cells that the cloud has by now, so c keeps the 3 of the
  // other person and does not fall back to the 2 known here.
  await expect.poll(stored).toEqual({ a: 9, b: 5, c: 3 });
  await expect.poll(() => cellsIn(getPlacements(place), "submenu2Grid").cells).toEqual({ a: 9, b: 5, c: 3 });
  end();

  await own.setFaults({ documents: [{ path: placementsPathFor(place), refuse: "write" }] });
  // A refusal rejects, unlike a lost connection, which answers "later".
  await expect(moveCard("submenu2Grid", { id: "a" }, 0)).rejects.toThrow("may not change the menu");
  // The card goes to 0 at once and returns to 9 after the refusal, when the cells have been read
  // from the cloud again; hence the poll.
  await expect.poll(() => standing()[0]).toBe(9);
});

test("an area that was made larger is so in its category, on every till, until the cloud refuses it", async () => {
  const place = { branch: own.branch, viewId: "main" };
  // With a category open, a change of a level is written to the layout of that category and not to
  // the one of the whole view.
  change({ viewId: "main", picks: { path: ["burgers"], chosen: {} } });
  const menu = indexQuickMenu({ items: [], customizations: [] });
  const rows = () => areasOf(menu, "main", "burgers").map((shown) => shown.rows);
  // Drawing the areas comes first, as changeArea throws while none stand.
  expect(rows()).toEqual([10, 4, 3, 3]);
  // no level of this category has a place yet: all get the one in which they stand
  const path = `${viewPathFor(place)}/layoutContexts/cat%3Aburgers`;
  const rects = { m2RectYellow: { colSpan: 1, rowSpan: 10 } };
  await setDoc(doc(own.cloud.database, path), { layout: { type: "m2_blue_page", rects } });
  expect(await changeArea("level1", { rows: 2 })).toBe("saved");
  const layout = (await getDoc(doc(own.cloud.database, path))).get("layout");
  // Two rows, each a tenth of the page high, make 0.2.
  expect(openAreas({ own: layout, deepest: 3 }).areas.level1).toMatchObject({ rows: 2, height: 0.2 });
  // The document had the yellow rect alone; the first change of a level writes one for each level.
  expect(Object.keys(layout.rects)).toHaveLength(7);

  const rules = { minNumber: 1 };
  const sauce = {
    id: "cus_sauce",
    level: "level2",
    parentId: "burgers",
    parentLevel: "category",
    rules,
  } as const;
  const items = [{ id: "burgers", level: "category" } as const];
  const asks = { ...indexQuickMenu({ items, customizations: [{ ...sauce, options: [{ label: "Mayo" }] }] }) };
  const missing = () => missingIn({ ...asks, isSoldOut: () => false }, { path: ["burgers"], chosen: {} });
  expect(missing()).toHaveLength(1);
  // The group still demands one option, but on a hidden level nobody could choose it, so it must
  // not count as missing.
  await changeArea("level2", { isShown: false });
  expect(missing()).toEqual([]);
  // Shown again, as the last check counts the rows of this level, too.
  await changeArea("level2", { isShown: true });

  await own.setFaults({ documents: [{ path, refuse: "write" }] });
  await expect(changeArea("level1", { rows: 1 })).rejects.toThrow("may not change the menu");
  // Level 1 is back at the 2 rows saved before, not at the 1 that was refused: after the failure
  // the areas are taken from the layouts again.
  expect(rows()).toEqual([10, 2, 3, 3]);
});

test("options that two dishes get move none, also where one of the two needs another row for them", () => {
  const dish = (id: string): QuickItem => ({ id, level: "level1", parentIds: ["food"] });
  const items: QuickItem[] = [{ id: "food", level: "category" }, dish("burger"), dish("soup")];
  const group = (id: string, count: number, ...parentIds: string[]) => ({
    ...({ id, level: "level2", parentLevel: "level1" } as const),
    parentIds,
    options: Array.from({ length: count }, (_, at) => ({ id: `${id}${at}`, label: "Option" })),
  });
  // The grid has 7 × 3 = 21 cells. The burger gets 19 + 4 = 23 options and needs a fourth row, the
  // soup gets 2 + 4 = 6 and does not, though both share the last group.
  const [own, bread, sauce] = [
    group("own", 19, "burger"),
    group("bread", 2, "soup"),
    group("s", 4, "burger", "soup"),
  ];
  const menu = { items, customizations: [own, bread] };
  const drops = cellsToKeep({ branch: own.id, viewId: "new" }, menu, {
    items,
    customizations: [own, bread, sauce],
  });
  // Nothing was stored before, so these cells come from the drops alone.
  const stored = cellsIn(drops.reduce<Placements>(withDrop, {}), "m2Level2Grid");
  for (const before of [own, bread]) {
    const cards = [...before.options, ...sauce.options].map(({ id }) => ({ key: id, id }));
    const { cells } = cellsOf(cards, { cols: 7, rows: 3 }, stored);
    // The options each dish had before are still in cells 0, 1, 2 and so on, without a gap.
    expect(cells.slice(0, before.options.length)).toEqual([...before.options.keys()]);
  }
});

test("a deleted option leaves its cell empty, and a new one takes it: no other moves below any dish", () => {
  const dish = (id: string): QuickItem => ({ id, level: "level1", parentIds: ["food"] });
  const items: QuickItem[] = [{ id: "food", level: "category" }, dish("burger"), dish("soup")];
  const group = (id: string, parentIds: string[], names: string): QuickCustomization => ({
    // as other programs write it
    ...{ id, level: "Level2" as QuickLevel, parentIds },
    parentLevel: "level1",
    options: names.split(" ").map((label) => ({ id: label, label })),
  });
  const both = ["burger", "soup"];
  const [bread, salt] = [group("bread", ["burger"], "rye"), group("salt", both, "more less")];
  // The sauces stand between the others on purpose: bread shifts them for the burger only, and
  // salt comes after them, so it would slide if a deleted sauce closed its gap.
  let menu: QuickRecords = { items, customizations: [bread, group("sauce", both, "mayo dill curry"), salt] };
  // Each round starts from the places that the one before has left. Dill leaves a gap in the
  // middle, lime fills it, mayo leaves one in front, egg fills that, and oil finds none and goes
  // to the end.
  for (const [names, stand] of [
    ["mayo curry", "mayo · curry"],
    ["mayo curry lime", "mayo lime curry"],
    ["curry lime", "· lime curry"],
    ["curry lime egg oil", "egg lime curry oil"],
  ] as const) {
    const { options } = group("sauce", both, names);
    const change = (stored?: QuickCustomization) => stored && { ...stored, options: options! };
    const changed = keepPlaces(menu, withQuickRecord(menu, "customizations", "sauce", change), {});
    const shown = placesOf(findGroup(indexQuickMenu(changed), "sauce")!);
    expect(shown.map(({ option }) => option?.id ?? "·").join(" ")).toBe(stand);
    const drops = cellsToKeep({ branch: own.branch, viewId: "new" }, menu, changed);
    // one more than there were places goes behind all others
    const moved = drops.flatMap(({ gridId, ...drop }) => Object.keys(cellsAfterDrop(NO_CELLS, drop)));
    // As long as the gaps suffice no card needs a stored cell; in the last round oil alone does.
    expect([...new Set(moved)]).toEqual(stand.endsWith("oil") ? ["oil"] : []);
    menu = changed;
  }
});
