import { createSignal } from "../../base/signal";
import type { OrderReference, TodayOrderRow, TodayOrdersStore } from "../../services/orders/today";

/**
 * Today's orders for everything in the shell that draws them: the board, the panel, the overlays. A row stays the
 * same record until its order changes, and its `screenKey` outlives a change of the order's id.
 */

/**
 * "loading" until the device's own orders are there, or the cloud has said that there are none; "failed" while
 * there is nothing to show and the cloud could not be asked. Orders that the device has are always shown.
 */
export type OrdersState = "loading" | "ready" | "failed";

/** Fires once for each change of the orders or of their state. */
export const ordersChanged = createSignal();

let store: TodayOrdersStore | undefined;
let state: OrdersState = "loading";

/** The newest first. */
export function listOrders(): readonly TodayOrderRow[] {
  return store?.listForRender() ?? [];
}

/** By any id that the order has ever had; by its number only when no id is given. */
export function findOrder(reference: OrderReference): TodayOrderRow | undefined {
  return store?.find(reference);
}

export function getOrdersState(): OrdersState {
  return state === "ready" || listOrders().length > 0 ? "ready" : state;
}

/** The start of the shell hands over the branch's orders here, once. */
export function showOrders(opened: TodayOrdersStore): void {
  store = opened;
  addEventListener("ps:v2:today-store", () => ordersChanged.emit());
  ordersChanged.emit();
}

export function setOrdersState(next: OrdersState): void {
  if (next === state) return;
  state = next;
  ordersChanged.emit();
}
