/** A day of orders in the browser's own storage, for bench/today.ts. */
import type { OrderRow } from "../src/services/orders/rules/order-row";
import { TodayOrdersStore } from "../src/services/orders/today";
import { SLICE } from "../src/services/orders/today-requests";
import { enqueue, QUEUES } from "../src/services/outbox/tasks";
import { median } from "./median-page";
import type { Figures } from "./page";

const ORDERS_A_DAY = 1_000;
/**
 * Taken once for all copies, so that the same index gives the same times whenever it is copied.
 */
const now = Date.now();

/** An order as the cloud sends it: four lines with two options each. */
function copy(index: number, total = 50): OrderRow {
  const item = (line: number) => ({
    lineId: `${index}-${line}`,
    itemId: `item${line}`,
    name: `Chicken Shawarma Plate ${line}`,
    quantity: 2,
    activeQty: 2,
    basePrice: 8,
    pathPrices: 1.8,
    totalPrice: 19.6,
    categoryId: "plates",
    path: [1, 2].map((id) => ({ id: `group:${id}`, label: `Extra ${id}`, price: 0.6, fontScale: 100 })),
  });
  // The cloud's id and the device's own id differ, and clientOrderId ties them together. An order
  // taken here carries the device's id in both places.
  return {
    id: `cloud${index}`,
    clientOrderId: `loc_${index}`,
    orderNumber: `20260118-${index}`,
    total,
    displayNumber: String(index),
    customerName: "Ann",
    paymentStatus: "pending",
    amountPaid: 0,
    createdAtClient: now + index,
    createdAt: now + index,
    updatedAt: now + index,
    items: Array.from({ length: 4 }, (_, line) => item(line)),
  } as OrderRow;
}

export async function measure(): Promise<Figures> {
  const open = () => TodayOrdersStore.open({ uid: "bench", branch: "BENCH" });
  const store = await open();
  // The callers pass indexes from 2,000 and from 3,000 on, clear of the day's 0 to 999, so each
  // run adds a new order instead of changing a known one.
  const take = (index: number) => {
    store.upsertLocalOrder({ ...copy(index), id: `loc_${index}` });
    store.listForRender();
  };
  // It pays order 9 of the day, so the day must have come in first. The run's number is the
  // amount, which makes each payment differ from the one before.
  const pay = (amountPaid: number) => {
    store.applyLocalPayment({ orderId: "cloud9", paymentPatch: { amountPaid } });
    store.listForRender();
  };
  const day = Array.from({ length: ORDERS_A_DAY }, (_, index) => copy(index));
  const morning = await median((run) => take(2 * ORDERS_A_DAY + run));
  // These entries depend on their order: the slices fill the store with the day, and only then
  // come the evening, the known result and the payments. The changed order differs from the stored
  // one in its total alone.
  const figures: Figures = {
    "taking an order, in the morning": morning,
    [`${SLICE} orders of 1,000 come in, as many as are taken between two drawings`]: await median(
      (run) => store.upsertFromCloudList(day.slice(run * SLICE, (run + 1) * SLICE)),
      ORDERS_A_DAY / SLICE,
    ),
    "taking an order, in the evening": await median((run) => take(3 * ORDERS_A_DAY + run)),
    "a full live result of 1,000 that is known": await median(() => store.upsertFromCloudList(day)),
    "one of them has changed": await median((run) => store.upsertFromCloudList([copy(7, 60 + run)])),
    "a payment, and the list for the board": await median(pay),
  };
  Object.assign(localStorage, { restaurantUid: "bench", restaurantBranch: "BENCH" });
  // The first 500 include order 9, so the order being paid is itself among those waiting.
  for (const { clientOrderId = "", items = [] } of day.slice(0, 500)) {
    enqueue(QUEUES.orders, { type: "placeOrder", payload: { clientOrderId, cartItems: items } });
  }
  figures["the same while 500 orders wait for the network"] = await median(pay);
  localStorage.clear();
  // The first store is closed before the second opens under the same uid and branch, so the day is
  // read back from storage.
  await store.close();
  const start = performance.now();
  const again = await open();
  figures["reading the day when the shell starts"] = performance.now() - start;
  // The 42 are the orders taken in the morning and in the evening, 21 runs each. The check keeps a
  // quick but incomplete reading from passing as a good figure.
  if (again.listForRender().length !== ORDERS_A_DAY + 42) throw new Error("Orders are missing");
  return figures;
}
