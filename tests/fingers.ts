import { cdp } from "vitest/browser";

/** Real touches, for tests in the browser: of what a page only invents, the browser makes no gestures. */

/** Where the test's own frame stands, in the browser's window. */
export const at = ([x, y]: Point) => {
  const { left, top, width } = window.frameElement!.getBoundingClientRect();
  const scale = width / innerWidth;
  return { x: left + x * scale, y: top + y * scale };
};

/** Of several fingers each is known by its place in the list, unless the point says which one it is. */
export type Point = readonly [x: number, y: number, finger?: number];

/** Each touch is told 50 ms after the last one, however long a busy machine takes between them. */
let time = Date.now();
export const letTimePass = (ms: number) => {
  time += ms;
};

/** For tests of touches: browsers take a gesture away from a page that a busy machine has stopped for a moment. */
export const AGAIN = { retry: 2 };

/** A test lifts or cancels them all: of a finger that stays, the browser would not tell the page of the next file. */
export const fingers = (type: "Start" | "Move" | "End" | "Cancel", ...points: Point[]) => {
  letTimePass(50);
  return cdp().send("Input.dispatchTouchEvent", {
    type: `touch${type}`,
    timestamp: time / 1_000,
    touchPoints: points.map((point, place) => ({ ...at(point), id: point[2] ?? place })),
  });
};
