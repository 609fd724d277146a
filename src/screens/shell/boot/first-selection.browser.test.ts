/*
 * Drives keepSelection through a real TodayOrdersStore: each change to the store or to the past
 * orders is heard at once, and the selection is read right after it. The tests share the store and
 * the selection and have to run in this order, since later ones use orders that earlier ones put
 * in. The one about midnight comes last, as it moves the clock on by days.
 */
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { DAY, HOUR, startOfDay } from "../../../base/time";
import { findOrder, ordersChanged, showOrders, showPastOrders } from "../../../services/counter/orders";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { type TodayOrderRow, TodayOrdersStore } from "../../../services/orders/today";
import { chooseDays } from "../board/view";
import {
  chooseOrder,
  deselect,
  getSelectedOrder,
  selectOrder,
  selectUnlessTapped,
  selectWhenKnown,
} from "../selection";
import { keepSelection } from "./first-selection";

/**
 * The time in the uid gives each run an owner of its own.
 */
const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
let store: TodayOrdersStore;

beforeAll(async () => {
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  store = await TodayOrdersStore.open(context);
  // It has to listen before the store is shown, or it would miss the first news of orders.
  keepSelection();
  showOrders(store);
});

const selected = () => getSelectedOrder()?.id;

test("the newest order is selected at first, and when the selected one has left", () => {
  const take = (id: string, order: OrderRow = {}) =>
    store.upsertLocalOrder({ id, createdAtClient: Date.now(), items: [{ name: "Soup" }], ...order });
  // The board leaves this one out, so the wait for a first card goes on until loc_1 comes.
  take("loc_unsent", { unsent: true });
  take("loc_1");
  take("loc_2");
  expect(selected()).toBe("loc_1");
  store.markResolved("loc_1", "K1");
  expect(selected()).toBe("K1");
  selectOrder(store.find({ orderId: "loc_2" }));
  store.removeOrder("loc_2");
  expect(selected()).toBe("K1");
  // Ended by hand, the selection leaves nothing wanted, so loc_3 must not fill the gap.
  deselect(getSelectedOrder()!);
  take("loc_3");
  expect(selected()).toBeUndefined();
});

test("the selection follows an order that is split or merged elsewhere", () => {
  const put = (...orders: object[]) => {
    const items = [{ name: "Soup" }];
    store.upsertFromCloudList(orders.map((order) => ({ items, createdAt: Date.now(), ...order })));
  };
  put({ id: "P1" }, { id: "P2" });
  selectOrder(store.find({ orderId: "P1" }));
  // The parent is marked before its tickets have arrived. With no successor yet it stays selected.
  put({ id: "P1", isSplitParent: true });
  expect(selected()).toBe("P1");
  const ticket = { parentOrderId: "P1" };
  // An addition names the same parent but does not stand for it; only the split ticket does.
  put({ id: "more", type: "add_after_kitchen", ...ticket }, { id: "B", subId: "B", ...ticket });
  expect(selected()).toBe("B");
  selectOrder(store.find({ orderId: "P1" }));
  // Two steps in one piece of news: P1 gives way to its ticket A, and A to the merged M.
  put({ id: "A", subId: "A", ...ticket, isMergedSource: true }, { id: "M", mergedFrom: ["A", "P2"] });
  expect(selected()).toBe("M");
});

test("another day brings its own first card into the panel, and nothing while it is read", () => {
  const past = (id: string, createdAt: number) =>
    ({ id, screenKey: id, createdAt, items: [{ name: "Soup" }] }) as unknown as TodayOrderRow;
  const [friday, saturday] = [new Date(2026, 0, 16, 12), new Date(2026, 0, 17, 12)].map(Number) as [
    number,
    number,
  ];
  const read = (day: number, ...orders: TodayOrderRow[]) => {
    chooseDays({ from: day, to: day });
    // No orders stand for days still being read. The old selection is then cleared, but the wait
    // for a first card stays open.
    showPastOrders({ state: orders.length > 0 ? "ready" : "loading", orders });
  };
  read(friday, past("F1", friday));
  selectOrder(findOrder({ orderId: "F1" }));
  read(saturday);
  expect(selected()).toBeUndefined();
  read(saturday, past("S1", saturday), past("S2", saturday + 1_000));
  expect(selected()).toBe("S2");
  // nor does an empty day end the wait for an order that was just taken
  read(friday);
  selectWhenKnown({ orderId: "loc_4" });
  read(friday);
  store.upsertLocalOrder({ id: "loc_4", createdAtClient: Date.now(), items: [{ name: "Soup" }] });
  expect(selected()).toBe("loc_4");
  chooseDays(undefined);
  showPastOrders(undefined);
});

test("a card that was just tapped stays selected when a screen reports its order late", () => {
  chooseOrder(store.find({ orderId: "P2" })!);
  selectUnlessTapped({ orderId: "M" });
  expect(selected()).toBe("P2");
});

test("midnight takes the selected order, and puts none in its place that nobody has chosen", () => {
  // Only the date is faked; timers go on as usual.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const take = (id: string, order: OrderRow = {}) =>
    store.upsertLocalOrder({ id, createdAtClient: Date.now(), items: [{ name: "Soup" }], ...order });
  // other news can come before the board begins the new day
  for (const hear of [() => store.ensureCurrentDay(), () => ordersChanged.emit()]) {
    const tomorrow = startOfDay(Date.now() + DAY) + HOUR;
    // Due at 18:00 on the new day, this order gives the board a card after midnight that could
    // wrongly be selected.
    take("loc_sid", { scheduledFor: tomorrow + 17 * HOUR });
    take("loc_dee");
    selectOrder(store.find({ orderId: "loc_dee" }));
    vi.setSystemTime(tomorrow);
    hear();
    expect(selected()).toBeUndefined();
    // A new order must not revive the selection either: midnight has ended the wait as well.
    take("loc_next");
    expect(selected()).toBeUndefined();
  }
});
