import { afterEach, beforeEach, expect, test } from "vitest";
import { makeRoom } from "./headroom";

beforeEach(() => localStorage.clear());
afterEach(() => localStorage.clear());

const KEPT = ["zel:outbox:placeOrder:v1:1", "ps:v2:localPin:v1:MAIN", "firebase:authUser:key", "deviceId"];
const MENU = "zel:menuBundle:v1:MAIN";
const LAYOUT = "MAIN:m2CellPlacementsV1";

/** Writes until the browser itself refuses. */
function fill(key: string): void {
  let text = "";
  for (let length = 4_000_000; length >= 1; length = Math.floor(length / 2)) {
    try {
      localStorage.setItem(key, text + "x".repeat(length));
      text += "x".repeat(length);
    } catch {
      // half of it may fit
    }
  }
}

test.each([
  ["what an older program has left", "zel:ops:v1:MAIN", [...KEPT, MENU, LAYOUT], true],
  ["copies of the layout", LAYOUT, [...KEPT, MENU], true],
  ["the menu", MENU, KEPT, true],
  ["unsent orders", "zel:outbox:placeOrder:v1:2", [...KEPT, "zel:outbox:placeOrder:v1:2"], false],
])("a store full of %s", (_, key, left, hasRoom) => {
  for (const name of [...KEPT, MENU, LAYOUT]) localStorage.setItem(name, "1");
  // all at once: the browser is long in storing megabytes, also for the tests beside this one
  localStorage.setItem(KEPT[0]!, "x".repeat(5_000_000));
  fill(key);
  expect(makeRoom()).toBe(hasRoom);
  expect(Object.keys(localStorage).sort()).toEqual([...left].sort());
});
