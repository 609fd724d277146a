/*
 * Runs the real board in a browser page against a real store of today's orders, and drives it with
 * pointer events and clicks made by hand. The first test fills forty cards, then checks that an
 * order's news touch one card, and that a held pointer delays the news and decides whose card a
 * late tap means. The second draws a single card by itself, without the board, and reads from its
 * computed style whether the unsent mark is seen.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import { MINUTE } from "../../../base/time";
import { showOrders } from "../../../services/counter/orders";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { TodayOrdersStore } from "../../../services/orders/today";
import { getSelectedOrder } from "../selection";
import { startBoard } from "./board";
import { orderCard } from "./card/order-card";

test("news change their own card only, and never what a finger is on", async () => {
  // A uid with the present time in it gives each run orders of its own. The same uid and branch go
  // into localStorage as well as into the store.
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  const now = Date.now();
  // A higher number means a later `createdAtClient`, so #39 is expected in the first place and a
  // later #40 before it. `more` comes last and may replace any field.
  const order = (number: number, more: OrderRow = {}) => ({
    id: `K${number}`,
    displayNumber: String(number),
    items: [{ name: "Soup" }],
    total: 10,
    createdAtClient: now + number,
    updatedAt: now,
    ...more,
  });
  store.upsertFromCloudList(Array.from({ length: 40 }, (_, index) => order(index)));
  showOrders(store);
  const place = document.body.appendChild(document.createElement("div"));
  Object.assign(place.style, { width: "900px", height: "600px" });
  startBoard(place);
  const card = (number: number) =>
    [...place.querySelectorAll<HTMLElement>(".order-card")].find((each) =>
      each.textContent!.trim().startsWith(`#${number}`),
    )!;
  const list = place.querySelector(".orders-list")!;
  const pointer = (type: string, target: HTMLElement, pointerType = "mouse") =>
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType }));
  const numbers = () =>
    [...place.querySelectorAll(".order-card-number-line")].map((line) => line.textContent);

  card(20).click();
  // The selection and the scroll position are set before the news, so that the check below can
  // tell whether the redraw disturbed either.
  list.scrollTop = 300;
  const touched = new Set<Element | null | undefined>();
  const watch = new MutationObserver((changes) => {
    for (const { target } of changes) {
      // A changed text is a text node, which has no `closest`: its parent element is asked
      // instead. A change outside every card adds null or undefined to the set, and fails the
      // comparison as well.
      touched.add((target instanceof Element ? target : target.parentElement)?.closest(".order-card"));
    }
  });
  watch.observe(place.querySelector(".orders-grid")!, {
    subtree: true,
    childList: true,
    characterData: true,
  });
  store.upsertFromCloudList([order(25, { customerName: "Ann", updatedAt: now + 1 })]);
  await expect.poll(() => card(25).textContent).toContain("Ann");
  watch.disconnect();
  expect([...touched]).toEqual([card(25)]);
  expect([list.scrollTop, getSelectedOrder()?.id]).toEqual([300, "K20"]);

  pointer("pointerdown", card(39));
  store.upsertFromCloudList([order(40)]);
  // The pointer is still down on #39. After 300 ms #40 must not have appeared, or the card would
  // have slipped away under the finger.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(numbers()[0]).toBe("#39");
  // the hand was on its way to #39 when #40 took its place
  const reached = new Promise<void>((resolve) => {
    // The observer answers right after the redraw that puts #40 first, so the tap lands before the
    // board could count the move as old. It hits the card of #40, yet K39 has to be selected.
    new MutationObserver((_, watching) => {
      if (numbers()[0] !== "#40") return;
      watching.disconnect();
      pointer("pointerdown", card(40), "touch");
      pointer("click", card(40), "touch");
      resolve();
    }).observe(list, { subtree: true, childList: true, characterData: true });
  });
  pointer("pointerup", card(39));
  await reached;
  expect(getSelectedOrder()?.id).toBe("K39");
});

test("a card says that it waits for the connection after a while, however often it is drawn", async () => {
  const store = await TodayOrdersStore.open({ uid: "owner", branch: "MAIN" });
  const place = document.body.appendChild(document.createElement("div"));
  // Both calls use the same id and the same place, so the second draws over the first one's card.
  // The mark must be able to go away again: an order of a minute ago shows it, one of just now
  // does not.
  const isMarked = (takenAt: number) => {
    store.upsertLocalOrder({ id: "loc_1", items: [{ name: "Soup" }], createdAtClient: takenAt });
    render(orderCard({ order: store.listAll()[0]!, time: takenAt }, "all", false), place);
    return getComputedStyle(place.querySelector(".order-card-unsent")!).visibility === "visible";
  };
  expect([Date.now() - MINUTE, Date.now()].map(isMarked)).toEqual([true, false]);
});
