/*
 * Follows one draft through `retireDrafts` until it may go: its order has to be known, then come
 * back from the cloud, and its payments have to fit into the queue. `isThere` runs a round of
 * retirement with each call, so the order of the steps matters.
 */
import { expect, test } from "vitest";
import type { PaymentWork } from "../outbox/rules/work";
import { listTasks, QUEUES } from "../outbox/tasks";
import { retireDrafts } from "./draft-retirement";
import { readLocalDraftOrder } from "./drafts";
import { writeDraftResolve } from "./resolves";
import type { OrderRow } from "./rules/order-row";
import { TodayOrdersStore } from "./today";

test("a draft goes once its order is in the cloud and its payments are in the queue", async () => {
  localStorage.clear();
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const draft = { displayNumber: "12", items: [{ name: "Soup", totalPrice: 15.5 }], total: 15.5 };
  const intents = [
    { ok: true, method: "card", isFull: false, paymentId: "draft_1_a", amountReceived: 4, dueLocal: 15.5 },
    { ok: false, method: "card", isFull: false, paymentId: "declined", amountReceived: 11.5, dueLocal: 11.5 },
    { ok: true, method: "cash", isFull: false, amountReceived: 20, dueLocal: 11.5 },
  ];
  localStorage["zel:m2:paymentDraft:v1:draft_1"] = JSON.stringify(draft);
  localStorage["zel:m2:paymentDraftPayIntent:v1:draft_1"] = JSON.stringify({ v: 1, intents });
  const store = await TodayOrdersStore.open(context);
  // Reading the draft also writes the current branch, MAIN, into it. The step with SOUTH further
  // down rests on that.
  store.upsertLocalDraft(readLocalDraftOrder("draft_1")!);
  const isThere = () => {
    retireDrafts(store);
    return readLocalDraftOrder("draft_1") !== undefined;
  };

  expect(isThere()).toBe(true);
  writeDraftResolve("draft_1", { orderId: "K1", displayNumber: "12" });
  // The id is known, but the order is not in the store yet and the minute of grace is not over.
  expect(isThere()).toBe(true);
  store.upsertFromCloudList([{ id: "K1", clientOrderId: "draft_1", createdAt: Date.now() } as OrderRow]);
  // Halving the size down to a single character leaves no room for even a small task.
  for (let size = 4_000_000; size > 0; size = Math.floor(size / 2)) {
    try {
      localStorage[`filler ${size}`] = "x".repeat(size);
    } catch {}
  }
  expect(isThere()).toBe(true);
  for (const key of Object.keys(localStorage)) if (key.startsWith("filler")) localStorage.removeItem(key);
  // its payments are not for the restaurant that has logged in meanwhile
  localStorage.restaurantBranch = "SOUTH";
  retireDrafts(store);
  expect(listTasks(QUEUES.payments)).toEqual([]);
  localStorage.restaurantBranch = "MAIN";
  expect(isThere()).toBe(false);
  const queued = listTasks(QUEUES.payments).map((task) => {
    const { orderId, paymentType, paymentDetails } = task.payload as PaymentWork;
    const { amountReceived, applyAmount, paymentId } = paymentDetails;
    return [orderId, paymentType, amountReceived, applyAmount, paymentId];
  });
  // The declined payment is skipped. The cash one has no id and gets its place in the list, 2; of
  // its 20 it applies the 11.5 that were due.
  expect(queued.sort()).toEqual([
    ["K1", "card", 4, undefined, "draft_1_a"],
    ["K1", "cash", 20, 11.5, "draft_1_2"],
  ]);
});
