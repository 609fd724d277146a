import { currentTime } from "../../../base/clock";
import { findOrder, listOrders } from "../../../services/counter/orders";
import type { TodayOrderRow } from "../../../services/orders/today";
import { boardTimeOf, comparePlaces, type PlacedOrder } from "./order-times";
import { isOnTab } from "./tabs";
import { getView } from "./view";

/** The orders that the board shows for what the header has chosen, each in its place. */
export function placeOrders(): PlacedOrder<TodayOrderRow>[] {
  const [view, now] = [getView(), currentTime()];
  return listOrders()
    .filter((order) => isOnTab(order, view, now))
    .map((order) => ({ order, time: boardTimeOf(order, findOrder) }))
    .sort(comparePlaces);
}
