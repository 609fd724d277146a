/** The register's list with 500 orders of today, for bench/register.ts. */

import { render } from "lit-html";
import { ordersView } from "../src/screens/register/list";
import "../src/screens/register/register.css";
import { followOrders, onDraw } from "../src/screens/register/state";
import { showOrders } from "../src/services/counter/orders";
import { prepareAccount } from "../src/services/identity/context";
import type { OrderRow } from "../src/services/orders/rules/order-row";
import { TodayOrdersStore } from "../src/services/orders/today";
import "../src/ui/look";
import { median } from "./median-page";
import type { Figures } from "./page";

const ORDERS = 500;
const now = Date.now();

/**
 * Every third order, from 0 on, stays pending; the others are paid in cash. The order of the
 * spreads matters: `paid` replaces the pending status, and `changes` replaces anything before it.
 * A higher index is an older order, by one millisecond each.
 */
function copy(index: number, changes: OrderRow = {}): OrderRow {
  const items = [{ lineId: `${index}`, name: "Soup", totalPrice: 24 }];
  const paid = index % 3 ? { paymentStatus: "paid", amountPaid: 25.92, cashPaid: 25.92 } : {};
  const times = { createdAtClient: now - index, createdAt: now - index, updatedAt: now - index };
  return {
    id: `cloud${index}`,
    displayNumber: String(index),
    items,
    total: 25.92,
    paymentStatus: "pending",
    customerName: `Guest ${index}`,
    orderType: "pickup",
    ...times,
    ...paid,
    ...changes,
  };
}

export async function measure(): Promise<Figures> {
  // The branch has to be the one that the store is opened for below.
  const account = { uid: "bench", branch: "REGISTER", branchCodes: ["REGISTER"], record: {}, restaurant: "" };
  prepareAccount(account);
  const place = document.body.appendChild(document.createElement("main"));
  Object.assign(place.style, { width: "824px", height: "976px", display: "flex", flexDirection: "column" });
  const store = await TodayOrdersStore.open({ uid: "bench", branch: "REGISTER" });
  store.upsertFromCloudList(Array.from({ length: ORDERS }, (_, index) => copy(index)));
  showOrders(store);
  followOrders();
  const first = await median(() => {
    // Asking for the box makes the browser do the layout at once, so the figure holds it besides
    // the rendering.
    onDraw(() => render(ordersView(), place));
    place.getBoundingClientRect();
  }, 1);

  const settled = () => new Promise((resolve) => setTimeout(resolve, 300));
  // The list may fill up after its first rows. The taps below go by position, so all 500 have to
  // be there before the rows are collected.
  while (place.querySelectorAll(".register-row").length < ORDERS) await settled();
  const rows = place.querySelectorAll<HTMLElement>(".register-row");
  const tap = await median(async (run) => {
    // Takes rows 0, 7, 14 and so on up to 140 in 21 runs, so no run taps a row that is already
    // selected.
    rows[run * 7]!.click();
    // Ends at once if the click has marked the row by itself, and otherwise looks again in each
    // frame.
    while (!rows[run * 7]!.matches(".is-selected")) await new Promise(requestAnimationFrame);
  });
  // Lets what the last tap set off come to rest, or its changes would be counted as redrawn rows.
  await settled();
  const redrawn = new Set<Element>();
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      // A changed text is no element, so its parent is asked for the row. Changes outside the rows
      // are dropped, and the set counts a row once however much of it changes.
      const row = (target instanceof Element ? target : target.parentElement)?.closest(".register-row");
      if (row) redrawn.add(row);
    }
  }).observe(place, { subtree: true, childList: true, characterData: true, attributes: true });
  // The same order 250 as before but for the name and a later `updatedAt`, so one row has
  // something new to show.
  store.upsertFromCloudList([copy(250, { customerName: "Somebody else", updatedAt: now + 1 })]);
  await settled();
  // The count goes out as text because `measureInPage` prints numbers as milliseconds.
  return {
    "the first rows of 500 orders": first,
    "a tap on a row, with the frame that it waits for": tap,
    "rows redrawn when one order changes": String(redrawn.size),
  };
}
