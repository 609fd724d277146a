/** The shell's board with 500 orders of today, for bench/board.ts. */

import { startBoard } from "../src/screens/shell/board/board";
import { chooseDays, chooseTab } from "../src/screens/shell/board/view";
import { showOrders, showPastOrders } from "../src/services/counter/orders";
import type { OrderRow } from "../src/services/orders/rules/order-row";
import { rowOf, withCloudCopy } from "../src/services/orders/rules/today/today-order";
import { TodayOrdersStore } from "../src/services/orders/today";
import "../src/ui/look";
import { median } from "./median-page";
import type { Figures } from "./page";

const ORDERS = 500;
const PAST_ORDERS = 1_000;
const DAY = 24 * 60 * 60 * 1_000;
const now = Date.now();

/**
 * One order as the cloud sends it. Each index is 1 ms older than the one before, so order 0 is the
 * newest. `changes` is spread last and wins over the defaults as well as over the paid fields.
 */
function copy(index: number, changes: OrderRow = {}): OrderRow {
  const items = [1, 2, 3].map((line) => ({
    lineId: `${index}-${line}`,
    name: `Dish ${line}`,
    totalPrice: 8,
  }));
  // A remainder of 0 leaves the order pending: 0, 3, 6 and so on, 167 of the 500. The other 333
  // are paid in full, so both payment tabs have plenty to draw.
  const paid = index % 3 ? { paymentStatus: "paid", amountPaid: 25.92, cashPaid: 25.92 } : {};
  return {
    id: `cloud${index}`,
    displayNumber: String(index),
    items,
    total: 25.92,
    paymentStatus: "pending",
    customerName: `Guest ${index}`,
    customerPhone: "(207) 555-0111",
    orderType: "pickup",
    createdAtClient: now - index,
    createdAt: now - index,
    updatedAt: now - index,
    ...paid,
    ...changes,
  };
}

export async function measure(): Promise<Figures> {
  const place = document.createElement("div");
  Object.assign(place.style, { width: "1363px", height: "831px" });
  document.body.append(place);

  const store = await TodayOrdersStore.open({ uid: "bench", branch: "BOARD" });
  store.upsertFromCloudList(Array.from({ length: ORDERS }, (_, index) => copy(index)));
  showOrders(store);
  /** With all that the browser has to do before it can paint. */
  const drawn = (work: (run: number) => void) => (run: number) => {
    work(run);
    // Asking for a rectangle forces style and layout at once, inside the measured time. The work
    // must leave at least one card on the board, or this throws.
    place.querySelector(".order-card")!.getBoundingClientRect();
  };

  // A fixed pause, in which work that a step has put off can run before the next one is measured.
  const settled = () => new Promise((resolve) => setTimeout(resolve, 400));
  const first = await median(
    drawn(() => startBoard(place)),
    1,
  );
  // on a busy machine its later cards take longer
  do await settled();
  while (place.querySelectorAll(".order-card").length < ORDERS);
  const cards = place.querySelectorAll<HTMLElement>(".order-card");
  // Each run taps another card, seven further on. The list is a fixed one of 500, so runs up to 71
  // find a card (71 * 7 = 497).
  const tap = await median(drawn((run) => cards[run * 7]!.click()));
  // Even runs choose one tab and odd runs the other, so that no run taps the tab that is already
  // open.
  const tab = await median(drawn((run) => chooseTab(run % 2 ? "paid" : "unpay")));
  // Order 250, which changes below, is a paid one (250 % 3 is 1); with all orders shown it has its
  // card whichever tab came last.
  chooseTab("all");
  await settled();

  const redrawn = new Set<Element>();
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      // Changed text is reported with the text node as its target, which has no `closest`, so the
      // search starts at its parent. Changes outside the cards find none and are not counted.
      const card = (target instanceof Element ? target : target.parentElement)?.closest(".order-card");
      if (card) redrawn.add(card);
    }
  }).observe(place, { subtree: true, childList: true, characterData: true, attributes: true });
  store.upsertFromCloudList([copy(250, { customerName: "Somebody else", updatedAt: now + 1 })]);
  await settled();

  const yesterday = now - DAY;
  const past = Array.from({ length: PAST_ORDERS }, (_, index) => {
    const times = { createdAtClient: yesterday, createdAt: yesterday - index, updatedAt: yesterday };
    return copy(index, { id: `past${index}`, ...times });
  });
  // `setHours` returns milliseconds: the local midnight with which yesterday began.
  chooseDays({ from: new Date(yesterday).setHours(0, 0, 0, 0) });
  await settled();
  const pastDay = await median(async () => {
    // Turning the copies into rows belongs to the measured time, as it has to be done before the
    // board can show them.
    const orders = past.map((each) => rowOf(withCloudCopy(undefined, `past:${each.id}`, each)));
    showPastOrders({ state: "ready", orders });
    // Looks once a frame, so the time ends with the first card and not with the last of the 1,000.
    while (!place.querySelector(".order-card")) await new Promise(requestAnimationFrame);
    place.querySelector(".order-card")!.getBoundingClientRect();
  }, 1);
  return {
    "a past day of 1,000 orders": pastDay,
    "the first drawing": first,
    "a tap on a card": tap,
    "a tap on a tab": tab,
    "cards redrawn when one order changes": String(redrawn.size),
  };
}
