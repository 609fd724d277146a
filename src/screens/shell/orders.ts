import { createHook } from "../../base/hook";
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

export interface OrdersFailure {
  /** In words for the person at the counter. */
  message: string;
  /** Where a technician adds the index that the cloud misses. */
  indexUrl?: string;
}

/** Fires once for each change of the orders or of their state; what happens under an overlay counts as one. */
export const ordersChanged = createSignal();

let store: TodayOrdersStore | undefined;
let isUpToDate = false;
let failure: OrdersFailure | undefined;
/** How many overlays hide the board. */
let covers = 0;
let isNewsWaiting = false;

/** The newest first. */
export function listOrders(): readonly TodayOrderRow[] {
  return store?.listAll() ?? [];
}

/** By any id that the order has ever had; by its number only when no id is given. */
export function findOrder(reference: OrderReference): TodayOrderRow | undefined {
  return store?.find(reference);
}

export function getOrdersState(): OrdersState {
  if (isUpToDate || listOrders().length > 0) return "ready";
  return failure ? "failed" : "loading";
}

export function getOrdersFailure(): OrdersFailure | undefined {
  return getOrdersState() === "failed" ? failure : undefined;
}

/** Asks the cloud once more. It is asked again by itself, but somebody who waits wants to do something. */
export const loadOrdersAgain = createHook<[]>();

/** For what changes an order here before the cloud has it. There is none until the device's orders are read. */
export function getOrdersStore(): TodayOrdersStore | undefined {
  return store;
}

/** An overlay that hides the board calls it when it opens, and the function given back when it has closed. */
export function coverBoard(): () => void {
  covers++;
  let isOver = false;
  return () => {
    if (isOver) return;
    isOver = true;
    covers--;
    if (isNewsWaiting) tellOfChange();
  };
}

/** The start of the shell hands over the branch's orders here, once. */
export function showOrders(opened: TodayOrdersStore): void {
  store = opened;
  addEventListener("ps:v2:today-store", tellOfChange);
  tellOfChange();
}

/** Whether the cloud has told all of today's orders, and what it said when it did not. Each day it is asked anew. */
export function noteCloudState(next: "asked" | "upToDate" | OrdersFailure): void {
  const before = getOrdersState();
  if (typeof next === "string") isUpToDate = next === "upToDate";
  failure = typeof next === "string" ? undefined : next;
  if (getOrdersState() !== before) tellOfChange();
}

function tellOfChange(): void {
  isNewsWaiting = covers > 0;
  if (!isNewsWaiting) ordersChanged.emit();
}
