/*
 * Lays three dish buttons, a text field and an empty frame on the page, plays touches on them and
 * compares the log of what was clicked and typed, in its order, with what is expected. Importing
 * the module under test is what installs its listeners. The setup gives each case new elements and
 * an empty log, and the log is polled, so a click that comes a little late still counts.
 */
import { beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { AGAIN, fingers, letTimePass, type Point } from "../../tests/fingers";
import { ignoreSecondTap } from "./overlays/second-tap";
import "./two-fingers";

let tapped: string[] = [];
const TEA: Point = [50, 50];
const SOUP: Point = [150, 50, 1];
const ROLL: Point = [250, 50, 1];
/** From the name of a dish, in the lower half, to its picture. */
const rolled = ([x, y, finger]: Point): Point => [x, y - 10, finger];

beforeEach(() => {
  tapped = [];
  const dishes = ["tea", "soup", "roll"].map((name, at) => {
    const dish = document.createElement("button");
    dish.style = `position: fixed; left: ${100 * at}px; top: 0; width: 100px; height: 100px`;
    // Two halves of 40px meet at y = 50, so a finger that moves from y = 50 to 40 gets another
    // element under it but stays on the same button.
    dish.innerHTML = '<div style="height: 40px"></div>'.repeat(2);
    dish.onclick = () => {
      tapped.push(name);
      // as by a dish that opens something
      ignoreSecondTap();
    };
    return dish;
  });
  const note = document.createElement("input");
  note.onchange = () => tapped.push(note.value);
  const frame = document.createElement("iframe");
  frame.style = "position: fixed; top: 100px; left: 0";
  document.body.replaceChildren(...dishes, note, frame);
  note.focus();
});

test.each<[string, () => Promise<unknown>, string[]]>([
  [
    "two hands at a menu",
    async () => {
      await fingers("Start", TEA);
      await fingers("Start", TEA, SOUP);
      await fingers("End", SOUP);
      await fingers("End");
      // and then a mouse
      await userEvent.click(document.querySelector("button:last-of-type")!);
    },
    ["soup", "tea", "roll"],
  ],
  [
    "a thumb that rests on the tablet",
    async () => {
      await fingers("Start", TEA);
      // More than the 500 ms of a tap, so lifting the thumb at the end sells no tea.
      letTimePass(600);
      for (const dish of [SOUP, ROLL]) {
        await fingers("Start", TEA, dish);
        await fingers("End", dish);
      }
      await fingers("End");
    },
    ["soup", "roll"],
  ],
  [
    "a thumb that rests in another frame",
    async () => {
      await fingers("Start", [50, 150]);
      await fingers("Start", [50, 150], SOUP);
      await fingers("End", SOUP);
      await fingers("End");
    },
    ["soup"],
  ],
  [
    "two fingertips on one dish",
    async () => {
      await fingers("Start", SOUP, [170, 50, 2]);
      await fingers("End");
    },
    ["soup"],
  ],
  [
    "a thumb that rolls, after something was typed",
    async () => {
      // The field has had the focus since the setup. Its change is logged only when the tap on the
      // soup takes the focus away, hence "hot" before "soup".
      await userEvent.keyboard("hot");
      await fingers("Start", TEA);
      await fingers("Start", TEA, SOUP);
      await fingers("Move", TEA, rolled(SOUP));
      await fingers("End", rolled(SOUP));
      await fingers("Cancel");
    },
    ["hot", "soup"],
  ],
])("%s", AGAIN, async (_, touch, expected) => {
  await touch();
  await expect.poll(() => tapped).toEqual(expected);
});
