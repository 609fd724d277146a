/*
 * Fills the storage with payment drafts as older versions kept them, takes them over, and looks at
 * the orders and payments in the queues. The first draft is taken over before the others are
 * written; these go through repeated tries, as the test cloud may be slow to answer.
 */
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { listTasks, QUEUES } from "../outbox/tasks";
import { noteBranchOfDrafts, takeOverDrafts } from "./older-drafts";
import { createOrderWithCloudFunctions } from "./place-order";
import type { ClientOrderId } from "./rules/order-document";
import { TodayOrdersStore } from "./today";

test("what an older version has left becomes an order only where the cloud has none, and keeps its payments", async () => {
  const context = await signInForTest();
  const items = [{ itemId: "soup", name: "Soup", quantity: 2, price: 5 }];
  // Of the 20 handed over only 10.8 was due, so the smaller amount is what gets applied to the
  // order.
  const cash = { ok: true, method: "cash", isFull: true, amountReceived: 20, dueLocal: 10.8 };
  const card = { ok: true, method: "card", paymentId: "declined", amountReceived: 5 };
  const leave = (id: string, draft: object, ...intents: object[]) => {
    localStorage[`zel:m2:paymentDraft:v1:${id}`] = JSON.stringify({ items, displayNumber: "L012", ...draft });
    localStorage[`zel:m2:paymentDraftPayIntent:v1:${id}`] = JSON.stringify({ v: 1, intents });
  };
  localStorage.clear();
  leave("draft_nobody", {}, cash);
  // Without a known restaurant no branch is noted, so this draft yields its payment but no order.
  noteBranchOfDrafts();
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  await takeOverDrafts(store);

  // no order can be made of it
  leave("draft_bad", { items: [{ name: "Hurry", __isKitchenNote: true }] });
  leave("draft_lost", { createdAt: Date.now() - 60_000 }, cash, { ...card, ok: false });
  leave("draft_there", {}, { ...cash, paymentId: "paid_once" });
  leave("draft_south", { branch: "SOUTH" }, cash);
  noteBranchOfDrafts();
  const clientOrderId = "draft_there" as ClientOrderId;
  // The cloud gets this order under the draft's own id first, so the takeover finds it and queues
  // only the payment.
  const { orderId } = await createOrderWithCloudFunctions({
    cartItems: items,
    clientOrderId,
    paymentType: "pending",
  });
  const left = () => Object.keys(localStorage).filter((key) => key.includes("paymentDraft"));
  // what a slow cloud has not answered for is left to the next try
  const takeOver = async () => {
    await takeOverDrafts(store);
    // The south draft belongs to another branch, and the bad one fails on each try, as a checkout
    // without a sold line is refused.
    return left().every((key) => /draft_(south|bad)$/.test(key));
  };
  await expect.poll(takeOver).toBe(true);
  const orders = listTasks(QUEUES.checkout).map(({ payload }) => payload);
  // "L012" loses its L and zero and becomes "12".
  expect(orders).toMatchObject([{ clientOrderId: "draft_lost", localDisplayNumber: "12" }]);
  expect(store.find({ orderId: "draft_lost" })).toMatchObject({ total: 10.8, paymentStatus: "paid" });
  const payments = listTasks(QUEUES.payments).map(({ id, payload }) => [
    id,
    "orderId" in payload && payload.orderId,
  ]);
  // A payment without an id is named after its draft and its place in the list, here 0. The card
  // payment with `ok: false` is skipped, and `false` stands where no cloud order was found.
  expect(payments.sort()).toEqual([
    ["draft_lost_0", false],
    ["draft_nobody_0", false],
    ["paid_once", orderId],
  ]);
});
