import { currentTime } from "../../../base/clock";
import { startOfDay } from "../../../base/time";
import { findOrder, listOrders } from "../../../services/counter/orders";
import type { TodayOrderRow } from "../../../services/orders/today";
import { boardTimeOf, comparePlaces, type PlacedOrder } from "./order-times";
import { isOnTab } from "./tabs";
import { type BoardView, getView } from "./view";

/** What was found for a row, which stays the same record until its order changes: of hundreds mostly one does. */
const found = new WeakMap<TodayOrderRow, { view: BoardView; day: number; isShown: boolean }>();

function isShown(order: TodayOrderRow, view: BoardView, now: number, day: number): boolean {
  const before = found.get(order);
  if (before?.view === view && before.day === day) return before.isShown;
  const isShown = isOnTab(order, view, now);
  found.set(order, { view, day, isShown });
  return isShown;
}

/** The orders that the board shows for what the header has chosen, each in its place. */
export function placeOrders(): PlacedOrder<TodayOrderRow>[] {
  const [view, now] = [getView(), currentTime()];
  const day = startOfDay(now);
  return listOrders()
    .filter((order) => isShown(order, view, now, day))
    .map((order) => ({ order, time: boardTimeOf(order, findOrder) }))
    .sort(comparePlaces);
}
