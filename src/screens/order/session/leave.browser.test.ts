/*
 * Drives the shared cart and screen state through taps, new orders and touches, and checks what of
 * one order is left for the next. The tests build on each other: the last one taps the tea of the
 * menu that the first has shown. There each pointerdown runs endLeftOrder before it notes the new
 * touch, so a faked time and one touch are enough to end a left order.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { HOUR } from "../../../base/time";
import { firstPicks } from "../../../services/menu/rules/quick/quick-choices";
import { readLine } from "../../../services/orders/rules/items/line";
import { beginNewOrder } from "../commands";
import { tapQuickCard } from "../quick/levels";
import { getQuickMenu, showMenu } from "../quick/menu";
import { cart, change, getState } from "../state";
import { getReadyAt } from "./details";
import { keepOrder } from "./keep";
import { clearOrder } from "./leave";
import { startSession } from "./open";

test("what was chosen for a dish that is not in the cart yet does not wait for the next guest", () => {
  showMenu({
    items: [
      { id: "drinks", level: "category" },
      { id: "tea", level: "level1", parentId: "drinks", parentLevel: "category", behavior: "OPEN_LEVEL" },
    ],
    customizations: [
      {
        id: "syrup",
        level: "level2",
        parentId: "tea",
        parentLevel: "level1",
        options: [{ label: "Vanilla" }],
      },
    ],
  });
  change({ picks: firstPicks(getQuickMenu()!) });
  for (const card of [{ id: "tea" }, { id: "syrup", option: "Vanilla" }]) tapQuickCard(card);
  expect(getState().picks).toEqual({
    path: ["drinks", "tea"],
    chosen: { syrup: [{ id: "Vanilla", count: 1 }] },
  });
  // It ends with closeDish, which takes the picks back to the category.
  clearOrder();
  expect(getState().picks).toEqual({ path: ["drinks"], chosen: {} });
});

test("an order that was closed while its screen was still loading goes on with the next tap on New Order", () => {
  const { stored, ...soup } = readLine({ lineId: "soup", name: "Soup", price: 5 });
  startSession();
  beginNewOrder("first");
  cart.set([soup]);
  beginNewOrder("second");
  expect([cart.lines, getState().session.nonce]).toEqual([[soup], "second"]);
  clearOrder();
});

test("what was said for a guest who has gone is not the next one's, and no time of yesterday is anybody's", async () => {
  // Only Date is faked, so the animation frames that drawn waits for still come.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const now = Date.now();
  const drawn = () => new Promise(requestAnimationFrame);
  const touchAt = async (time: number) => {
    vi.setSystemTime(time);
    document.body.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    await drawn();
  };
  clearOrder();
  keepOrder();
  await drawn();
  await touchAt(now + HOUR / 2);
  const readyAt = now + 2 * HOUR;
  change({ readyAt, discount: { type: "percent", value: 50 } });
  await drawn();
  // the discount was a touch, too
  await touchAt(now + 1.4 * HOUR);
  // The last touch was at 0.5 hours, so 0.9 have passed, less than the HOUR a left order needs.
  expect(getReadyAt()).toBe(readyAt);
  const { stored, ...soup } = readLine({ lineId: "soup", name: "Soup", price: 5 });
  cart.set([soup]);
  await touchAt(now + 26 * HOUR);
  // The soup keeps endLeftOrder from clearing, so the discount stays. The ready time at 2 hours
  // lies before the midnight that precedes 26 hours, so getReadyAt drops it.
  expect([getReadyAt(), getState().discount?.value, cart.lines.length]).toEqual([undefined, 50, 1]);
  cart.set([]);
  await touchAt(now + 28 * HOUR);
  expect(getState()).toMatchObject({ readyAt: undefined, discount: undefined });
  // an hour later somebody is in the middle of the first dish
  await touchAt(now + 28.9 * HOUR);
  change({ picks: firstPicks(getQuickMenu()!) });
  tapQuickCard({ id: "tea" });
  // Only 0.2 hours after the touch at 28.9, though more than one after that at 28.
  await touchAt(now + 29.1 * HOUR);
  expect(getState().picks?.path).toEqual(["drinks", "tea"]);
});
