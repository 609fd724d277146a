/*
 * Checks how an area is resized and moved, with lengths as parts of the menu: 0.12 is 12% of its
 * width. The stored and the shown area are the same one here, except where the screen lacks room.
 */
import { expect, test } from "vitest";
import type { StandingArea } from "../../layout/geometry";
import { moved, resized } from "./area-changes";

const steps = { width: 0.12, height: 0.1 };
/**
 * Width and height follow from the counts: area(5, 3) is 0.6 wide and 0.3 high.
 */
const area = (cols: number, rows: number, left = 0.12, top = 0): StandingArea => ({
  left,
  top,
  cols,
  rows,
  isShown: true,
  width: cols * steps.width,
  height: rows * steps.height,
});

// At left 0.12 a room of 0.88 holds 7.33 columns, hence at most 7.
test.each<[string, StandingArea, { x: number; y: number }, object]>([
  ["less than half a step changes nothing", area(5, 3), { x: 0.05, y: -0.04 }, { cols: 5, rows: 3 }],
  ["the corner goes by whole steps", area(5, 3), { x: -0.13, y: 0.16 }, { cols: 4, rows: 5, height: 0.5 }],
  ["it stops at the edges of the menu", area(5, 3), { x: 1, y: 1 }, { cols: 7, rows: 10 }],
  ["one cell is left", area(5, 3), { x: -1, y: -1 }, { cols: 1, rows: 1 }],
])("%s", (_, own, way, expected) => {
  expect(resized(own, own, steps, way)).toMatchObject(expected);
});

// Shown are 5 of 7 columns; an unpulled width still gives 5, so the stored 7 stays.
test("columns for which only this screen has no room stay when the area is pulled higher", () => {
  const own = area(7, 3);
  expect(resized(own, { ...own, width: 5 * steps.width }, steps, { x: 0, y: 0.1 })).toMatchObject({
    cols: 7,
    rows: 4,
  });
});

test("an area moves by whole percents and stays in the menu", () => {
  const own = area(5, 3);
  expect(moved(own, own, { x: 0.087, y: 0.204 })).toMatchObject({ left: 0.21, top: 0.2, cols: 5 });
  const far = moved(own, own, { x: 2, y: -2 });
  expect([far.left, far.top]).toEqual([expect.closeTo(0.4), 0]);
});
