/*
 * Checks in a real browser that a used field wins the keyboard back from a frame, yet lets another
 * field have it.
 */
import { expect, test, vi } from "vitest";
import { keepFocusFromFrames } from "./desktop-focus";

const add = <Name extends keyof HTMLElementTagNameMap>(name: Name) =>
  document.body.appendChild(document.createElement(name));
const drawn = () => new Promise(requestAnimationFrame);

test("a field keeps the keys from a frame, but not from the next field", async () => {
  vi.stubGlobal("desktopUpdater", { checkNow: async () => ({ state: "none" }) });
  keepFocusFromFrames();
  const [amount, note, frame] = [add("input"), add("textarea"), add("iframe")];

  amount.focus();
  frame.focus();
  expect(document.activeElement).toBe(frame);
  await drawn();
  expect(document.activeElement).toBe(amount);

  const turns = vi.fn();
  addEventListener("focusin", turns);
  // Leaving and entering again leaves a callback pending for `amount` while `note` takes the
  // focus. Exactly two turns, counted over four drawn frames, show that the callback left `note`
  // alone.
  amount.blur();
  amount.focus();
  note.focus();
  for (let frames = 0; frames < 4; frames++) await drawn();
  expect(document.activeElement).toBe(note);
  expect(turns).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});
