/*
 * Plays mouse and finger gestures on one menu and compares the order of what `followDrags`
 * reports. The menu and its listeners are made once and serve every case, while `told` and `isOn`
 * are set back before each. Mouse input goes through the browser's debugging protocol, so presses,
 * captures and clicks come about as they do for a person.
 */
import { beforeAll, beforeEach, expect, test } from "vitest";
import { cdp } from "vitest/browser";
import { AGAIN, at, fingers, type Point } from "../../tests/fingers";
import { followDrags } from "./drags";

let told: string[] = [];
let isOn = true;
let end: () => void;

beforeAll(() => {
  const menu = document.createElement("div");
  Object.assign(menu.style, { position: "fixed", inset: "0 auto auto 0", width: "200px", height: "200px" });
  // Otherwise the browser may take a moving finger for scrolling and cancel its pointer.
  menu.style.touchAction = "none";
  // Fills the menu, so that a press lands on a child and the capture has to pass from it to the
  // menu.
  const card = document.createElement("div");
  card.style.height = "100%";
  menu.append(card);
  document.body.append(menu);
  // Repeats in a row count once, so the number of move events does not matter.
  const tell = (what: string) => () => told.at(-1) !== what && told.push(what);
  const lift = () => ({ move: tell("moves"), drop: tell("dropped"), cancel: tell("put back") });
  end = followDrags(
    menu,
    () => ({ slack: 6, lift }),
    () => isOn,
  );
  // Stays silent after a drag, because `followDrags` stops that click in the capture phase.
  menu.addEventListener("click", tell("tapped"));
});
beforeEach(() => {
  isOn = true;
  told = [];
});

const mouse = (type: "Pressed" | "Moved" | "Released", point: Point, buttons = 1) =>
  cdp().send("Input.dispatchMouseEvent", {
    type: `mouse${type}`,
    ...at(point),
    buttons: type === "Released" ? 0 : buttons,
    ...(type !== "Moved" && { button: "left", clickCount: 1 }),
  });

const START: Point = [50, 50];

test.each<[string, () => Promise<unknown>, string[]]>([
  [
    "a mouse that trembles means a tap",
    async () => {
      await mouse("Pressed", START);
      // 3 + 3 is 6, which does not exceed the slack of 6.
      await mouse("Moved", [53, 53]);
      await mouse("Released", [53, 53]);
    },
    ["tapped"],
  ],
  [
    "a mouse that moves drags, and taps nothing at its end",
    async () => {
      await mouse("Pressed", START);
      // 4 + 3 is 7, one more than the slack, so the card is lifted.
      await mouse("Moved", [54, 53]);
      await mouse("Released", [120, 50]);
    },
    ["moves", "dropped"],
  ],
  [
    "a release beside the menu counts",
    async () => {
      await mouse("Pressed", START);
      await mouse("Moved", [260, 50]);
      await mouse("Released", [260, 50]);
    },
    ["moves", "dropped"],
  ],
  [
    "a mouse that comes back without its button has dropped nothing",
    async () => {
      await mouse("Pressed", START);
      await mouse("Moved", [90, 50]);
      // No button is held in this move, which cancels the drag; the release after it finds no
      // gesture to end.
      await mouse("Moved", [95, 50], 0);
      await mouse("Released", [95, 50]);
    },
    ["moves", "put back"],
  ],
  [
    "a second finger changes nothing",
    async () => {
      await fingers("Start", START);
      await fingers("Move", [90, 50]);
      // This finger is not the primary pointer, so its press leaves the current drag alone.
      await fingers("Start", [90, 50], [20, 20]);
      await fingers("Move", [100, 50], [20, 90]);
      await fingers("End", [100, 50]);
      await fingers("End");
    },
    ["moves", "dropped"],
  ],
  [
    "a finger that the system takes away puts the card back",
    async () => {
      await fingers("Start", START);
      await fingers("Move", [90, 50]);
      await fingers("Cancel");
    },
    ["moves", "put back"],
  ],
  [
    "an order that begins ends the gesture",
    async () => {
      await mouse("Pressed", START);
      await mouse("Moved", [90, 50]);
      isOn = false;
      end();
      await mouse("Moved", [120, 50]);
      await mouse("Released", [120, 50]);
    },
    ["moves", "put back"],
  ],
])("%s", AGAIN, async (_, gesture, expected) => {
  await gesture();
  await expect.poll(() => told).toEqual(expected);
});
