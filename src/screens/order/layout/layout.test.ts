import { expect, test } from "vitest";
import { placeCards } from "./cells";
import { arrangedAreas, defaultAreas } from "./geometry";

const cards = (...ids: string[]) => ids.map((id) => ({ id }));

test.each([
  ["given cells first, the others fill the rest", cards("a", "b", "c"), { c: 0 }, [1, 2, 0], 4],
  ["of two cards with one cell the first keeps it", cards("a", "b"), { a: 5, b: 5 }, [5, 0], 4],
  ["a cell that is gone is passed over", cards("a", "b"), { a: 99, b: -1 }, [0, 1], 4],
  ["too many cards make the area's rows lower", cards(..."abcdefghijklmnopqrstuvwxyz123"), {}, undefined, 5],
])("%s", (_, given, saved, cells, rows) => {
  const placed = placeCards(given, { cols: 7, rows: 4 }, saved);
  expect(placed.rows).toBe(rows);
  expect(new Set(placed.cells).size).toBe(given.length);
  if (cells) expect(placed.cells).toEqual(cells);
});

test("numbers of the older page lead into the part that an area stands for", () => {
  const bounds = { startCol: 1, endCol: 9, startRow: 0, endRow: 3 };
  const place = (cellNumber: number) =>
    placeCards([{ id: "a", cellNumber }], { cols: 7, rows: 4, bounds }).cells[0];
  // column 9 has no cell of its own, and row 5 belongs to another level
  expect([23, 9, 51].map(place)).toEqual([16, 0, 0]);
});

test("each level has its cells, as arranged or as usual", () => {
  const shapes = (areas: ReturnType<typeof defaultAreas>) =>
    areas.map(({ level, cols, rows }) => `${level} ${cols}x${rows}`);
  expect(shapes(defaultAreas(2))).toEqual(["category 1x10", "level1 7x4", "level2 7x3", "level3 7x3"]);
  expect(shapes(defaultAreas(4))).toContain("level4 7x2");
  const rects = {
    m2RectYellow: { leftPct: 0, topPct: 0, colSpan: 1, rowSpan: 10 },
    m2RectBlue: { leftPct: 0.12, topPct: 0, colSpan: 4, rowSpan: 5 },
    m2RectGreen: { visible: false },
    m2RectPurple: { leftPct: 0.9, topPct: 0.5, colSpan: 3, rowSpan: 5 },
  };
  const arranged = arrangedAreas({ type: "m2_blue_page", rects })!;
  expect(shapes(arranged)).toEqual(["category 1x10", "level1 4x5", "level4 3x5"]);
  // nothing hangs over the edge
  expect(arranged[2]!.rect.left + arranged[2]!.rect.width).toBeCloseTo(1);
  expect(arrangedAreas({ type: "other", rects })).toBeUndefined();
});
