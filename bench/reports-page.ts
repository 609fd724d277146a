/** The reports of a month with 8,000 orders, for bench/reports.ts. */
import { render } from "lit-html";
import { DAY, startOfDay } from "../src/base/time";
import { salesWithin } from "../src/screens/reports/figures/summary";
import { rangeOf } from "../src/screens/reports/run";
import { change, state, unlock } from "../src/screens/reports/state";
import { reportView } from "../src/screens/reports/views/report";
import type { OrderRow } from "../src/services/orders/rules/order-row";
import { saleOf } from "../src/services/orders/rules/sales/takings";
import { withSoundLists } from "../src/services/orders/rules/today/sound-lists";
import "../src/ui/look";
import { median } from "./median-page";
import type { Figures } from "./page";

const ORDERS = 8_000;
const DAYS = { start: "2026-03-01", end: "2026-03-31" };
const first = startOfDay(new Date(2026, 2, 1));

/**
 * Everything in an order follows from its index, so that each start of the benchmark measures the
 * same month. The orders lie evenly over 31 days: order 4,000 comes 15.5 days after the first.
 */
function copy(index: number): OrderRow {
  const at = first + (index / ORDERS) * 31 * DAY;
  const total = 10 + (index % 90);
  // Every third order, beginning with 0, is paid in cash and the others by card. The entry in
  // payments below makes the same test, so the two have to change together or an order contradicts
  // itself.
  const way = index % 3 ? { cardPaid: total, paymentType: "card" } : { cashPaid: total, paymentType: "cash" };
  // the cloud's ids differ from their first letter on
  const random = ((index * 2_654_435_761) % 2 ** 32).toString(36);
  return {
    id: `${random}q7ZtM2xVbK4pL`,
    orderNumber: `20260301-${index}`,
    displayNumber: String(index % 300),
    subtotal: total,
    tax: 0,
    total,
    amountPaid: total,
    paymentStatus: "paid",
    orderType: "pickup",
    createdAt: at,
    createdAtClient: at,
    paidAt: at + 60_000,
    updatedAt: at + 60_000,
    branch: "BENCH",
    payments: [{ paymentId: `p${index}`, method: index % 3 ? "card" : "cash", amount: total, at }],
    items: [1, 2, 3, 4].map((line) => ({
      lineId: `${line}`,
      name: `Dish ${line}`,
      quantity: 1,
      totalPrice: total / 4,
    })),
    ...way,
  };
}

export async function measure(): Promise<Figures> {
  Object.assign(localStorage, { restaurantUid: "bench", restaurantBranch: "BENCH" });
  const root = document.body.appendChild(document.createElement("div"));
  root.className = "reports-container";
  const orders = Array.from({ length: ORDERS }, (_, index) => copy(index));
  // A day is cut by count, not by the clock: 8,000 orders over 31 days are about 258 each. Day 30
  // ends before order 7,998, so the last two orders are in no slice.
  const ofOneDay = (day: number) =>
    orders.slice(day * 258, (day + 1) * 258).map((order) => saleOf(withSoundLists(order)));

  const rights = {
    isOwner: false,
    edited: true,
    deleted: true,
    noShow: true,
    unsent: true,
    timestamps: true,
  };
  const draw = () => {
    render(
      reportView(rights, () => {}),
      root,
    );
    // Asking for a row's box makes the browser lay out the table at once, inside the measured
    // time. Without it the figure would end with the changes to the DOM.
    root.querySelector("tbody tr")?.getBoundingClientRect();
  };
  const reading = await median(ofOneDay, 31);
  // The run has to be in place before the first unlocking and drawing, which work on it. It is set
  // once, outside the measured function, so putting the sales together is in none of the figures.
  state.run = {
    branch: "BENCH",
    days: DAYS,
    readAt: Date.now(),
    payouts: [],
    employees: new Map(),
    missing: [],
    sales: salesWithin(orders, rangeOf(DAYS)),
  };
  const showing = await median(() => {
    unlock(rights);
    draw();
  }, 5);
  // This can be read only now that the report has been unlocked and drawn.
  const { orders: sorted } = state.shown!;
  const preparing: number[] = [];
  // Each call does one part of the work and says whether more is left. The parts are timed one by
  // one because the longest of them, not their sum, is what could hold up a tap.
  for (let isMore = true; isMore; ) {
    const start = performance.now();
    isMore = sorted.prepare();
    preparing.push(performance.now() - start);
  }
  const filters = ["cash", "all", "card", "paid"] as const;
  const columns = ["total", "order", "payment", "created"] as const;
  // The entries are worked out from top to bottom: columns are sorted under the filter that the
  // last filter run left on, and the rows are counted after the last drawing.
  return {
    "a day of it is read": reading,
    "the figures and the first drawing": showing,
    "the longest preparation of a column": Math.max(...preparing),
    "a tap on a filter": await median((run) => {
      change({ list: filters[run % 4]! });
      draw();
    }),
    "a tap on a column": await median((run) => {
      // Key and direction repeat at different lengths, 4 and 3, so 12 runs pass before a pair
      // returns: run 0 sorts by total descending, run 4 by total ascending.
      change({ sort: { key: columns[run % 4]!, isDescending: run % 3 === 0 } });
      draw();
    }),
    "rows in the page": String(root.querySelectorAll("tbody tr").length),
  };
}
