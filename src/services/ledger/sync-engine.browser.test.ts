/*
 * Checks the sync engine's promises from outside: what a flush returns, what stays pending in the
 * store and which events the window hears. Some tests go through the signed-in test cloud, others
 * put a function of their own in the cloud's place, or a store that has nothing pending, and steer
 * the clock. The account, its branch and the identity in localStorage are shared by the whole run,
 * so a test that changes them registers an ending that puts them back.
 */
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { callFunction } from "../cloud/client";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import type { CloudOrderItem } from "../orders/rules/order-document";
import { OrderStore } from "./order-store";
import type { NewOp } from "./rules/operations";
import type { SyncOrderOpsRequest, SyncOrderOpsResponse } from "./rules/sync";
import { EventOrderSyncEngine, type EventSyncDetail } from "./sync-engine";

let own: SignedInForTest;
/**
 * What a test has opened or changed, undone after it in the order in which it was registered.
 */
const endings: (() => void)[] = [];

beforeAll(async () => {
  own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
});

afterEach(async () => {
  // Splicing empties the list as it hands it out, so no ending runs again after the next test.
  for (const end of endings.splice(0)) end();
  await own.setFaults({});
});

/** A device of the branch, with a store of its own. */
async function openDevice(deviceId: string): Promise<OrderStore> {
  // Device and branch together name the storage, so two tills of one test don't share their
  // pending operations.
  const storage = `${deviceId} ${own.branch}`;
  const store = await OrderStore.open({ uid: own.uid, branchCode: own.branch, deviceId, storage });
  endings.push(() => store.close());
  return store;
}

const addLine = (lineId: string, totalPriceCents: number): NewOp => ({
  type: "ADD_ITEM",
  payload: { lineId, name: "Soup", quantity: 1, totalPriceCents },
});

test("two tills and the cloud agree on an order, also when an answer gets lost", async () => {
  const { orderId } = await callFunction("placeOrder", {
    items: [{ name: "Soup", quantity: 1, price: 10, path: [] } as Partial<CloudOrderItem> as CloudOrderItem],
    paymentType: "pay_later",
    metadata: {},
  });
  const tills = [await openDevice("till_1"), await openDevice("till_2")];
  const engines = tills.map((store) => new EventOrderSyncEngine({ store }));
  const opening = {
    totalCents: 1000,
    items: [{ lineId: "soup", name: "Soup", quantity: 1, totalPriceCents: 1000 }],
  };
  for (const store of tills) await store.bootstrapOrder(orderId, opening);
  // The pie is pending on the first till alone; the second can learn of it only through the cloud.
  await tills[0]!.change(orderId, () => [addLine("pie", 500)]);

  await own.setFaults({ calls: [{ name: "syncOrderOps", loseAnswer: true }] });
  expect(await engines[0]!.flushNow()).toMatchObject({ ok: false });
  expect(await engines[0]!.flushNow()).toMatchObject({ ok: false, skipped: "backoff" });
  await own.setFaults({});
  // Force passes the wait that the lost answer has set. The pie goes out a second time under the
  // same operation, and the total of 1700 at the end shows that it counted once: 1000 + 500 + two
  // teas of 100.
  expect(await engines[0]!.flushNow({ force: true })).toMatchObject({ ok: true, synced: 1, pending: 0 });

  const paymentDetails = { paymentIntentId: "card_1", amountReceived: 4 };
  await callFunction("updateOrderPayment", {
    orderId,
    paymentStatus: "pending",
    paymentType: "card",
    paymentDetails,
  });
  for (const [index, store] of tills.entries()) {
    await store.change(orderId, () => [addLine(`tea_${index}`, 100)]);
    await engines[index]!.flushNow();
  }
  // A flush with nothing to send doesn't ask the cloud, so the first till needs an operation of
  // its own to receive the second till's tea. Marking the order as pay later must also leave the
  // 4.00 paid by card, hence "partial" with 400 cents.
  await tills[0]!.change(orderId, () => [{ type: "PAY_LATER_MARKED", payload: {} }]);
  await engines[0]!.flushNow();
  for (const store of tills) {
    expect(store.getOrder(orderId)).toMatchObject({
      totalCents: 1700,
      cardCents: 400,
      paymentStatus: "partial",
    });
  }
});

test("a failing cloud is left alone for longer each time, a refused operation lets the others pass", async () => {
  const store = await openDevice("till_3");
  let now = 1_000_000;
  const events: EventSyncDetail["event"][] = [];
  const hear = ({ detail }: CustomEvent<EventSyncDetail>) => events.push(detail.event);
  addEventListener("ps:v2:event-sync", hear);
  endings.push(() => removeEventListener("ps:v2:event-sync", hear));
  const requests: SyncOrderOpsRequest[] = [];
  let answer: (request: SyncOrderOpsRequest) => SyncOrderOpsResponse = () => {
    throw new Error("Failed to fetch");
  };
  const engine = new EventOrderSyncEngine({
    store,
    batchSize: 2,
    now: () => now,
    // A fixed chance makes the waits exact numbers that can be compared.
    chance: () => 0.5,
    cloudSync(request) {
      requests.push(request);
      return answer(request);
    },
  });
  const sent = () => requests.at(-1)?.ops.map(({ payload }) => "lineId" in payload && payload.lineId);

  // The cloud function would throw here, so an ok result proves that it wasn't called.
  expect(await engine.flushNow()).toEqual({ ok: true, synced: 0, pending: 0 });
  await store.change("loc_1", () => ["a", "b", "c", "d"].map((lineId) => addLine(lineId, 100)));
  const waits: unknown[] = [];
  for (let failure = 0; failure < 5; failure++) {
    const result = await engine.flushNow();
    if (!("retryInMs" in result)) throw new Error("It was sent");
    expect(result.kind).toBe("transient");
    waits.push(result.retryInMs);
    // Moves the clock to the very end of the wait; any less and the next flush would be skipped,
    // without a retryInMs.
    now += result.retryInMs;
  }
  expect(waits).toEqual([15_000, 30_000, 60_000, 60_000, 60_000]);
  // A sixth failure opens another wait of 60 seconds, so that the clock has something to be set
  // back from. Seen an hour earlier it would last 3,660 seconds, more than the longest wait there
  // is.
  await engine.flushNow();
  // somebody sets the clock right, and nothing waits for the hour that comes again
  now -= 3_600_000;

  answer = ({ ops }) => ({
    acks: ops.map(({ opId }, index) => ({
      opId,
      status: index === 0 ? " REJECTED " : undefined,
      code: "no",
    })),
    remoteSinceMs: 500,
  });
  // Operation "b" has no status and counts as taken. Three are still pending, "a", "c" and "d",
  // but the count stops at the batch size of 2.
  expect(await engine.flushNow()).toMatchObject({
    synced: 1,
    pending: 2,
    rejected: [{ status: "rejected", code: "no" }],
  });
  expect(sent()).toEqual(["a", "b"]);
  // An empty list of acks takes the whole batch. The mark of 400 lies before the 500 already
  // reached and must not move it back.
  answer = () => ({ acks: [], remoteSinceMs: 400 });
  await engine.flushNow();
  expect(sent()).toEqual(["c", "d"]);
  const { length } = requests;
  // Only the refused "a" is left and its five minutes aren't over: it counts as pending, but no
  // request is made.
  expect(await engine.flushNow()).toEqual({ ok: true, synced: 0, pending: 1 });
  expect(requests).toHaveLength(length);
  now += 5 * 60_000;
  await engine.flushNow();
  expect(sent()).toEqual(["a"]);
  expect(requests.slice(-3).map(({ sinceMs }) => sinceMs)).toEqual([0, 500, 500]);
  expect(store.listPendingOps()).toEqual([]);
  expect(events.slice(-4)).toEqual(["flush_success", "idle", "flush_start", "flush_success"]);
});

test("without the cloud's function operations wait, unless they are to count as sent", async () => {
  const store = await openDevice("till_5");
  await store.change("loc_1", () => [addLine("a", 100)]);
  const options = { store, callableName: "noSuchFunction" as "syncOrderOps" };
  const kept = await new EventOrderSyncEngine(options).flushNow();
  expect(kept).toMatchObject({ ok: false, kind: "callable_missing" });
  // A new engine has a wait of its own, so the failure of the first one doesn't hold this flush
  // back.
  const shadowing = new EventOrderSyncEngine({ ...options, shadowAcknowledgeWhenUnavailable: true });
  expect(await shadowing.flushNow()).toEqual({ ok: true, shadow: true, synced: 1 });
  expect(store.listPendingOps()).toEqual([]);
});

test("nothing is sent under another account", async () => {
  const store = await openDevice("till_4");
  await store.change("loc_1", () => [addLine("a", 100)]);
  localStorage.setItem("restaurantUid", "somebody else");
  // The identity is set once for all tests, so the next one needs it back.
  endings.push(() => localStorage.setItem("restaurantUid", own.uid));
  expect(await new EventOrderSyncEngine({ store }).flushNow()).toMatchObject({ ok: false, kind: "auth" });
});

test("it sends at its start, soon after a kick, every interval and when the network is back, until it is stopped", async () => {
  vi.useFakeTimers();
  const started = Date.now();
  const log: string[] = [];
  const hear = ({ detail }: CustomEvent<EventSyncDetail>) =>
    log.push(`${Date.now() - started} ${"reason" in detail ? detail.reason : detail.event}`);
  addEventListener("ps:v2:event-sync", hear);
  endings.push(
    () => removeEventListener("ps:v2:event-sync", hear),
    () => vi.useRealTimers(),
  );
  // With nothing pending each flush ends as "idle", which makes the log a list of the reasons for
  // which one was tried.
  const idle = { listPendingOps: () => [], markSynced: async () => 0, applyRemoteOps: async () => undefined };
  const engine = new EventOrderSyncEngine({
    store: { uid: own.uid, branchCode: own.branch, ...idle },
    flushIntervalMs: 1000,
  });
  engine.kick();
  engine.start();
  engine.start();
  engine.kick(50);
  engine.kick(5000);
  await vi.advanceTimersByTimeAsync(1500);
  dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(1000);
  engine.kick();
  engine.stop();
  await vi.advanceTimersByTimeAsync(9000);
  dispatchEvent(new Event("online"));
  // The first kick comes before the start and does nothing, and neither does the second start. The
  // kick of 50 ms is raised to 100, and the one of 5000 finds a timer already set. The interval of
  // 1000 is raised to 2000. The last kick is cleared by the stop at 2500.
  expect(log).toEqual(["0 start", "0 started", "100 kick", "1500 online", "2000 interval", "2500 stopped"]);
});
