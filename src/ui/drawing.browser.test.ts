/*
 * Counts drawings to show when `createDrawing` runs them: at once in `onDraw`, in the next frame
 * after `wake`, and in a later pause while resting.
 */
import { expect, test } from "vitest";
import { createDrawing } from "./drawing";

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

test("a screen that nobody sees holds up no frame, and is up to date in the one in which it is seen", async () => {
  let drawn = 0;
  const { onDraw, redraw, rest, wake } = createDrawing();
  onDraw(() => drawn++);
  redraw();
  rest();
  await frame();
  expect(drawn).toBe(1);
  wake();
  // `wake` has asked for its frame first, so the drawing is done before this one resolves.
  await frame();
  expect(drawn).toBe(2);
  rest();
  redraw();
  await expect.poll(() => drawn).toBe(3);
});
