/*
 * Measures in a real browser where `scaleToWindow` puts the canvas: both methods must give the
 * same place and size.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { type Scaling, scaleToWindow } from "./scaling";

test.each<[Scaling, number, number, number]>([
  [{ method: "transform" }, -0.32, 151.82, 1280.64],
  [{ method: "zoom" }, -0.32, 151.82, 1280.64],
  [{ method: "zoom", cover: true }, -270.08, 0.08, 1820.16],
])("the canvas lies in the middle of the window, scaled by %o", async (scaling, left, top, width) => {
  // The factors are 0.667 and 0.948. The smaller gives 1920 × 0.667 = 1280.64 wide, `cover` takes
  // the larger.
  await page.viewport(1280, 1024);
  const canvas = document.body.appendChild(document.createElement("main"));
  scaleToWindow(canvas, scaling);
  const shown = canvas.getBoundingClientRect();
  expect(shown.left).toBeCloseTo(left, 1);
  expect(shown.top).toBeCloseTo(top, 1);
  expect(shown.width).toBeCloseTo(width, 1);
  canvas.remove();
});
