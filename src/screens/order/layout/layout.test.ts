/*
 * Checks where cards and areas end up, from the pure functions alone: no screen or cloud takes
 * part. The first tests give cellsOf, drawnCells and openAreas small inputs whose results can be
 * counted by hand. The last one plays long runs of drops in which each result is stored and
 * becomes the start of the next step, so an error in what a drop saves shows up in later steps,
 * too.
 */
import { expect, test } from "vitest";
import {
  cellsAfterDrop,
  cellsOf,
  type Drop,
  drawnCells,
  NO_CELLS,
  type StoredCells,
  withCells,
} from "./cells";
import { areasOnScreen, openAreas } from "./geometry";

// In the second case 99 lies beyond the 28 cells, -1 below the first, and 1.5 is no whole number,
// so all three cards fall back to the first free cells.
test.each([
  ["of two cards with one cell the first keeps it", { a: 5, b: 5 }, [5, 0, 1]],
  ["a cell that is gone or broken is passed over", { a: 99, b: -1, c: 1.5 }, [0, 1, 2]],
])("%s", (_, cells, expected) => {
  const cards = ["a", "b", "c"].map((id) => ({ key: id, id }));
  expect(cellsOf(cards, { cols: 7, rows: 4 }, { ...NO_CELLS, cells }).cells).toEqual(expected);
});

// With e, four cards still fit the 2 × 2 cells: e is placed in cell 4, below the last row, and
// drawn in cell 1. With f there are five, so a third row comes and cell 1 stays empty.
test.each([
  ["stays empty", "a -b c d", [0, 2, 3]],
  ["is taken before all cards become lower", "a -b c d e", [0, 2, 3, 1]],
  ["is empty again where they have to", "a -b c d e f", [0, 2, 3, 4, 5]],
])("the cell of a deleted option %s", (_, names, expected) => {
  const cards = names.split(" ").map((id) => ({ key: id, id, isGone: id.startsWith("-") }));
  const grid = { cols: 2, rows: 2 };
  const placed = cellsOf(cards, grid, NO_CELLS);
  expect(drawnCells(cards, placed, grid).filter((_, at) => !cards[at]!.isGone)).toEqual(expected);
  // Deleted cards count for no row.
  expect(placed.rows).toBe(Math.ceil(expected.length / 2));
});

test("numbers of the older page lead into the part that an area stands for", () => {
  const bounds = { startCol: 1, endCol: 9, startRow: 0, endRow: 3 };
  // 23 is column 3, row 2 of the page, so column 2, row 2 of the area: 2 × 7 + 2 = 16.
  const place = (cellNumber: number) =>
    cellsOf([{ key: "a", id: "a", cellNumber }], { cols: 7, rows: 4, bounds }, NO_CELLS).cells[0];
  // column 9 has no cell of its own, and row 5 belongs to another level
  expect([23, 9, 51].map(place)).toEqual([16, 0, 0]);
});

test("nothing hangs over the edge, and a layout of another kind counts as none", () => {
  // Level 4 has room for less than one step at 0.95 and keeps a single narrow column. Level 3 has
  // no record and stands as usual.
  const rects = {
    m2RectBlue: { leftPct: 0.12, topPct: 0, colSpan: 4, rowSpan: 5 },
    m2RectGreen: { visible: false },
    m2RectPurple: { leftPct: 0.95, topPct: 0.5, colSpan: 3, rowSpan: 5, visible: true },
  };
  const shown = (type: string) => areasOnScreen(openAreas({ own: { type, rects }, deepest: 3 }));
  const areas = shown("m2_blue_page");
  expect(areas.map(({ level }) => level)).toEqual(["category", "level1", "level3", "level4"]);
  for (const { rect } of areas) expect(rect.left + rect.width).toBeLessThanOrEqual(1 + 1e-9);
  expect(shown("other").map(({ level, cols, rows }) => `${level} ${cols}x${rows}`)).toEqual([
    "category 1x10",
    "level1 7x4",
    "level2 7x3",
    "level3 7x3",
  ]);
});

test.each([1, 2, 3, 4, 5])("a drop moves the card and the one it meets, for everybody; seed %i", (seed) => {
  // The same seed gives the same run, so a failure can be repeated.
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  let cards = Array.from({ length: 9 }, (_, at) => ({ key: `k${at}`, id: `card${at}` }));
  let grid = { cols: 4, rows: 4 };
  let cloud: StoredCells = NO_CELLS;
  const standing = (stored: StoredCells) => cellsOf(cards, grid, stored).cells;
  const dropOn = (known: StoredCells): Drop => {
    const stands = standing(known);
    const held = Object.fromEntries(cards.map(({ key }, at) => [key, stands[at]!]));
    const cell = random(grid.cols * grid.rows);
    return { key: cards[random(cards.length)]!.key, cell, cards, grid, held, known };
  };
  const apply = (stored: StoredCells, drop: Drop) => withCells(stored, cellsAfterDrop(stored, drop), drop);
  for (let step = 0; step < 300; step++) {
    const kind = random(8);
    if (kind === 0) grid = { cols: 3 + random(4), rows: 4 };
    if (kind === 1 && cards.length > 5) cards = cards.toSpliced(random(cards.length), 1);
    // Twelve cards still fit the narrowest grid, 3 × 4, so no step needs more rows. Keys are never
    // used twice, or a new card would inherit a stored cell.
    if (kind === 2 && cards.length < 12)
      cards = [...cards, { key: `k${100 + step}`, id: `card${100 + step}` }];
    const before = standing(cloud);
    const drop = dropOn(cloud);
    // somebody without a connection arranges the same level
    const late = kind === 3 ? dropOn(cloud) : undefined;
    cloud = apply(cloud, drop);
    const at = cards.findIndex(({ key }) => key === drop.key);
    // The card that is met gets the old cell of the moved one; all others stay.
    const wanted = before.map((cell) => (cell === drop.cell ? before[at]! : cell)).with(at, drop.cell!);
    expect(standing(cloud)).toEqual(wanted);
    if (late) cloud = apply(cloud, late);
    expect(new Set(standing(cloud)).size).toBe(cards.length);
    // After a late drop only its own card is sure of its cell.
    if (late) expect(standing(cloud)[cards.findIndex(({ key }) => key === late.key)]).toBe(late.cell);
  }
});
