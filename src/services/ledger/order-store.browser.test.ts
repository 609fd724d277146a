/*
 * Checks the order store in a browser, against the storage that its windows share. The first test
 * plays random steps in two windows and compares both, after each step, with a count kept apart
 * from the ledger. The others follow one rule each: one order under two ids, the end of earlier
 * days and of a logout, and a failed write. Names of storages contain the time, so that a run does
 * not find what an earlier one stored. Stores opened through `openWindow` are closed after each
 * test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { noteClockSlowBy } from "../../base/clock";
import { DAY } from "../../base/time";
import { forgetLedger } from "./op-log";
import { OrderStore } from "./order-store";
import type { NewOp, OrderOp } from "./rules/operations";

const opened: OrderStore[] = [];

/** One window of the device. Opened again under the same name it finds what was stored. */
async function openWindow(storage: string): Promise<OrderStore> {
  const store = await OrderStore.open({ uid: "owner", branchCode: "MAIN", deviceId: "till", storage });
  opened.push(store);
  return store;
}

afterEach(() => {
  // `splice(0)` also empties the list, so that the next test does not close these stores again.
  for (const store of opened.splice(0)) store.close();
  vi.restoreAllMocks();
});

/** Numbers below 1 that are the same for each seed. */
function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays below 2^53, so it is exact and a seed gives the same row everywhere. Seed
    // 1 begins with 48271 / 2147483647, about 0.0000225.
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

const line = (lineId: string, totalPriceCents: number) => ({
  lineId,
  name: "Soup",
  quantity: 1,
  totalPriceCents,
});
const cash = (cents: number): NewOp => ({
  type: "RECORD_CASH_PAYMENT",
  payload: { amountReceivedCents: cents, applyAmountCents: cents },
});
/**
 * The id comes from the payment, so a payment that is delivered twice carries the same `opId` and
 * can be recognised.
 */
const card = (
  orderId: string,
  paymentIntentId: string,
  amountCents: number,
  emittedAt = Date.now(),
): OrderOp => ({
  opId: `stripe_${paymentIntentId}`,
  type: "RECORD_CARD_PAYMENT",
  orderId,
  branchCode: "MAIN",
  deviceId: "cloud",
  localSeq: 0,
  emittedAt,
  payload: { paymentIntentId, amountCents },
});

/** An order as it was made, counted apart from the ledger. */
interface Counted {
  /**
   * Keyed by line, so that an edit replaces the amount instead of adding one.
   */
  lines: Map<string, number>;
  payments: Map<string, number>;
}
const sum = (amounts: Map<string, number>) =>
  [...amounts.values()].reduce((total, cents) => total + cents, 0);

test.each([1, 2, 3])("no order disappears, doubles or changes its total by itself, seed %i", async (seed) => {
  const random = randomNumbers(seed);
  // The lists passed here have at least one entry, which the `!` relies on: "first" is opened
  // before the steps, and each order starts with a line.
  const choose = <T>(list: T[]): T => list[Math.floor(random() * list.length)]!;
  let clock = Date.now();
  // Each reading is a millisecond later than the last, so no two readings share a time.
  vi.spyOn(Date, "now").mockImplementation(() => ++clock);
  const name = `random ${seed} ${clock}`;
  const windows = [await openWindow(name), await openWindow(name)];
  const counted = new Map<string, Counted>();
  const cards: OrderOp[] = [];

  const open = async (id: string, cents: number) => {
    counted.set(`loc_${id}`, { lines: new Map([[id, cents]]), payments: new Map() });
    // both windows meet it on their boards
    const opening = { totalCents: cents, items: [line(id, cents)] };
    await Promise.all(windows.map((store) => store.bootstrapOrder(`loc_${id}`, opening)));
  };
  const act = async (id: string, cents: number) => {
    const [orderId, { lines, payments }] = choose([...counted]);
    const index = Math.floor(random() * 2);
    const store = windows[index]!;
    const action = choose(["open", "add", "edit", "cash", "card", "repeat", "reload"]);
    if (action === "open") await open(id, cents);
    // The replaced store stays open until the test ends, and goes on listening beside the new one.
    if (action === "reload") windows[index] = await openWindow(name);
    if (action === "add") {
      lines.set(id, cents);
      await store.change(orderId, () => [{ type: "ADD_ITEM", payload: line(id, cents) }]);
    }
    if (action === "edit") {
      const payload = { lineId: choose([...lines.keys()]), changes: { totalPriceCents: cents } };
      lines.set(payload.lineId, cents);
      await store.change(orderId, () => [{ type: "EDIT_ITEM", payload }]);
    }
    const due = sum(lines) - sum(payments);
    // Cash settles what is still owed. With lines of 1000 and a card payment of 1500, `due` is
    // -500 and the step does nothing.
    if (action === "cash" && due > 0) {
      payments.set(id, due);
      await store.change(orderId, () => [cash(due)]);
    }
    if (action === "card") {
      payments.set(id, cents);
      // the cloud's clock is not the device's
      cards.push(card(orderId, id, cents, clock - Math.floor(random() * 200)));
      // Only one window is told; the other has to learn of it through the storage.
      await store.applyRemoteOps(cards.slice(-1));
    }
    // Up to three known payments come again, the newest first, behind an operation of no known
    // type. The count is left alone, so totals must not move.
    if (action === "repeat") await store.applyRemoteOps([{ type: "nonsense" }, ...cards.slice(-3).reverse()]);
  };

  await open("first", 1000);
  for (let step = 0; step < 100; step++) {
    // Rounded up, so that an amount is at least 1 cent: seed 1 starts with 0.0000225 * 3000 =
    // 0.07, which gives 1.
    await act(`step_${step}`, Math.ceil(random() * 3000));
    const expected = [...counted].map(([id, { lines, payments }]) => [id, sum(lines), sum(payments)]);
    for (const store of windows) {
      const orders = () =>
        store.listOrders().map((order) => [order.orderId, order.totalCents, order.paidCents]);
      // Polls because a window hears of the other's writes a little later. Both sides are sorted,
      // so the order of the list is not tested here.
      await expect.poll(() => orders().sort(), { interval: 1, timeout: 10_000 }).toEqual(expected.sort());
    }
  }
});

test("an order is one under its local and its cloud id, and what happened to either counts", async () => {
  const store = await openWindow(`ids ${Date.now()}`);
  // The payment arrives before its order. Nothing is shown yet, but the 300 must be kept for the
  // total at the end.
  await store.applyRemoteOps([card("cloud_1", "pi_1", 300)]);
  expect(store.getOrder("cloud_1")).toBeUndefined();
  await store.bootstrapOrder("loc_1", { totalCents: 1000, meta: { orderNumber: "7" } });
  // two messages tell of the same 200 in cash
  const payUpTo = (cents: number) =>
    store.change("loc_1", (order) => {
      const missing = cents - (order?.cashCents ?? 0);
      return missing > 0 ? [cash(missing)] : [];
    });
  // Started together, the second must see the cash of the first and add nothing. If both read 0,
  // the order would hold 400.
  await Promise.all([payUpTo(200), payUpTo(200)]);
  // The cloud's copy names the local id, which joins the two, and its 200 is the cash already
  // counted.
  const copy = { totalCents: 1000, cashCents: 200, meta: { clientOrderId: "loc_1", orderNumber: "8" } };
  await store.bootstrapOrder("cloud_1", copy);
  await store.change("loc_1", () => [cash(500)]);
  // 300 by card, then 200 and 500 in cash, make 1000.
  const order = {
    orderId: "cloud_1",
    paidCents: 1000,
    paymentType: "mixed",
    orderMeta: { orderNumber: "8" },
  };
  expect(store.listOrders()).toMatchObject([order]);
  expect(store.getOrder("loc_1")).toBe(store.getOrder("cloud_1"));
});

test("earlier days go, but for orders with an operation that the cloud has not taken", async () => {
  const name = `days ${Date.now()}`;
  const store = await openWindow(name);
  // What is stored from here until the clock is set back to 0 belongs to the day before.
  noteClockSlowBy(-DAY);
  for (const orderId of ["loc_over", "loc_unsent"]) await store.bootstrapOrder(orderId, { totalCents: 500 });
  await store.change("loc_unsent", () => [{ type: "PAY_LATER_MARKED", payload: {} }]);
  noteClockSlowBy(0);
  await store.bootstrapOrder("loc_today", { totalCents: 500 });
  const idsOf = (window: OrderStore) => window.listOrders().map(({ orderId }) => orderId);
  const next = await openWindow(name);
  // Opening the window has already dropped "loc_over"; "loc_unsent" stays for its pending
  // operation.
  expect(idsOf(next)).toEqual(["loc_today", "loc_unsent"]);
  await expect.poll(() => idsOf(store)).toEqual(idsOf(next));
  // Once the cloud has taken everything, nothing holds the earlier order any longer.
  await next.markSynced(new Map(next.listPendingOps().map(({ opId }) => [opId, 1])));
  await next.dropEarlierDays();
  expect(idsOf(next)).toEqual(["loc_today"]);

  // a logout leaves no guest behind
  await next.change("loc_today", () => [{ type: "PAY_LATER_MARKED", payload: {} }]);
  await next.bootstrapOrder("loc_done", { totalCents: 500 });
  await forgetLedger(name);
  // "loc_today" keeps its opening too, since one unsent operation keeps the whole order.
  expect(idsOf(await openWindow(name))).toEqual(["loc_today"]);
});

test("what the device cannot store is an error, and the order stays as it is", async () => {
  const store = await openWindow(`full ${Date.now()}`);
  await store.bootstrapOrder("loc_1", { totalCents: 500 });
  // Fails a single write; the second attempt below reaches the storage.
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementationOnce(() => {
    throw new DOMException("The disk is full", "QuotaExceededError");
  });
  await expect(store.change("loc_1", () => [cash(500)])).rejects.toThrow("The disk is full");
  // Memory follows the storage, so a payment that was not stored must not show.
  expect(store.getOrder("loc_1")).toMatchObject({ paidCents: 0 });
  expect(await store.change("loc_1", () => [cash(500)])).toMatchObject({ paidCents: 500 });
  const foreign = { ...card("loc_1", "pi_1", 5), branchCode: "OTHER" };
  await expect(store.emitOp(foreign)).rejects.toThrow("Branch mismatch. store=MAIN op=OTHER");
});
