import { createHook } from "../../base/hook";
import { pause } from "../../base/pause";
import { createSignal } from "../../base/signal";
import { delay } from "../../base/wait";
import type { OrderRow } from "../orders/rules/order-row";
import type { OrderReference, TodayOrderRow, TodayOrdersStore } from "../orders/today";

/**
 * Today's orders for everything in the shell that draws them: the board, the panel, the overlays. A row stays the
 * same record until its order changes, and its `screenKey` outlives a change of the order's id.
 */

/**
 * "loading" until the cloud has told all of the day's orders; "failed" when it could not be asked. Orders that the device
 * has are always shown, but until "ready" others may be missing.
 */
export type OrdersState = "loading" | "ready" | "failed";

interface OrdersFailure {
  /** In words for the person at the counter. */
  message: string;
  /** Where a technician adds the index that the cloud misses. */
  indexUrl?: string;
}

/** Fires once for each change of the orders or of their state; what happens under an overlay counts as one. */
export const ordersChanged = createSignal();

let store: TodayOrdersStore | undefined;
let tellRead = () => {};
/** Ends once the device's orders are read: from then on there is a store. */
export const ordersRead = new Promise<void>((resolve) => {
  tellRead = resolve;
});
let isUpToDate = false;
let failure: OrdersFailure | undefined;
/** So long an overlay has the processor to itself. */
const OPENING = 250;
/** How many overlays hide the board, and when the last of them opened. */
let covers = 0;
let coveredAt = Number.NEGATIVE_INFINITY;
let isNewsWaiting = false;
let isPauseAwaited = false;

/** Orders of other days, while the board shows these. */
let past:
  | { state: OrdersState; orders: readonly TodayOrderRow[]; fromCache?: boolean; failure?: OrdersFailure }
  | undefined;

/**
 * The orders that the board shows, the newest first. One of another day that was touched here stands in the store, with what
 * was changed on it.
 */
export function listOrders(): readonly TodayOrderRow[] {
  const orders = store?.listAll() ?? [];
  if (!past || past.orders.length === 0) return orders;
  const known = new Set(orders.map(({ id }) => id));
  return [...orders, ...past.orders.filter(({ id }) => !known.has(id))];
}

/** Finds an order by any id that it has ever had; by its number only when no id is given. */
export function findOrder(reference: OrderReference): TodayOrderRow | undefined {
  return store?.find(reference) ?? past?.orders.find(({ id }) => id !== "" && id === reference.orderId);
}

export function showPastOrders(next: typeof past): void {
  past = next;
  // a copy from the cloud may show what was changed here, or be that of an order whose answer was lost
  const own = new Set(store?.listAll().flatMap(({ id, clientOrderId }) => [id, clientOrderId ?? id]));
  const touched =
    next?.orders.filter(({ id, clientOrderId }) => own.has(id) || own.has(clientOrderId ?? id)) ?? [];
  const { fromCache = false } = next ?? {};
  if (touched.length > 0) store?.upsertFromCloudList(touched.map(copyOf), { fromCache });
  tellOfChange();
}

/** Puts an order of another day among those of today, for whoever changes it: its payment has to stand on something. */
export function keepOrder(order: TodayOrderRow, isOfOtherDay = past?.orders.includes(order)): void {
  const { id = "" } = order;
  if (isOfOtherDay && !store?.find({ orderId: id })) store?.upsertFromCloudList([copyOf(order)]);
}

function copyOf({ screenKey, __v2LocalMeta, ...copy }: TodayOrderRow): OrderRow {
  return copy;
}

/** The state of the orders of the days that the board shows. */
export function getOrdersState(): OrdersState {
  return past?.state ?? getTodaysState();
}

export function getTodaysState(): OrdersState {
  if (isUpToDate) return "ready";
  return failure ? "failed" : "loading";
}

/** Ends once the cloud has told all of today's orders. It may never do so. */
export function awaitTodaysOrders(): Promise<void> {
  return new Promise((resolve) => {
    let end = () => {};
    const look = () => {
      if (getTodaysState() !== "ready") return;
      end();
      resolve();
    };
    end = ordersChanged.listen(look);
    look();
  });
}

export function getOrdersFailure(): OrdersFailure | undefined {
  return getOrdersState() === "failed" ? (past?.failure ?? failure) : undefined;
}

/** Asks the cloud once more. It is asked again by itself, but somebody who waits wants to do something. */
export const loadOrdersAgain = createHook<[]>();

/**
 * The store of today's orders, for what changes one before the cloud has it. There is none until the device's orders are
 * read.
 */
export function getOrdersStore(): TodayOrdersStore | undefined {
  return store;
}

/** An overlay that hides the board calls this when it opens, and the function given back when it has closed. */
export function coverBoard(): () => void {
  covers++;
  coveredAt = performance.now();
  let isOver = false;
  return () => {
    if (isOver) return;
    isOver = true;
    covers--;
    if (isNewsWaiting) tellOfChange();
  };
}

/** Whether an overlay hides the board: what the board would say by itself is not for whoever looks at the overlay. */
export const isBoardCovered = () => covers > 0;

/**
 * For what stands on the board and changes without its orders. While an overlay hides them, this answers true, and the
 * orders count as changed in a pause after it has opened, or once it has closed.
 */
export function isDrawnLater(): boolean {
  if (covers > 0) keepNews();
  return covers > 0;
}

/**
 * A pause after its opening brings the orders up to date behind the overlay: whoever comes back finds them standing there.
 */
async function keepNews(): Promise<void> {
  isNewsWaiting = true;
  if (isPauseAwaited) return;
  isPauseAwaited = true;
  do {
    await delay(OPENING);
    await pause();
    // another overlay may have opened meanwhile
  } while (performance.now() < coveredAt + OPENING);
  isPauseAwaited = false;
  if (isNewsWaiting && covers > 0) {
    isNewsWaiting = false;
    ordersChanged.emit();
  }
}

/** The start of the shell hands over the branch's orders here, once. */
export function showOrders(opened: TodayOrdersStore): void {
  store = opened;
  tellRead();
  addEventListener("ps:v2:today-store", tellOfChange);
  tellOfChange();
}

/** Whether the cloud has told all of today's orders, and what it said when it did not. Each day it is asked anew. */
export function noteCloudState(next: "asked" | "upToDate" | OrdersFailure): void {
  const before = getTodaysState();
  if (typeof next === "string") isUpToDate = next === "upToDate";
  failure = typeof next === "string" ? undefined : next;
  if (getTodaysState() !== before) tellOfChange();
}

function tellOfChange(): void {
  if (covers > 0) {
    keepNews();
    return;
  }
  isNewsWaiting = false;
  ordersChanged.emit();
}
