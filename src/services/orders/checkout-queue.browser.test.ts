/*
 * Runs both checkout queues against a signed-in test cloud. Each test puts a task in a queue,
 * starts its outbox, waits until the queue is empty and then reads the order back from Firestore.
 */
import { doc, getDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { HOUR } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { keepQuickMenu } from "../menu/quick-menu";
import type { QuickItem } from "../menu/rules/menu-types";
import { enqueue, listTasks, QUEUES } from "../outbox/tasks";
import { getCheckoutOutbox, getMenuEditorOutbox } from "./checkout-queue";
import { readResolvedOrder } from "./resolves";
import type { ClientOrderId } from "./rules/order-document";

let branch: string;
beforeAll(async () => {
  const context = await signInForTest();
  branch = context.branch;
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: branch });
});

/**
 * Works only once the order is placed: `placeTaken` notes the cloud's id under the client's id
 * before its task is done, hence the wait for an empty queue first.
 */
const readPlaced = async (id: ClientOrderId) =>
  (await getDoc(doc(branchCollection("orders"), readResolvedOrder(id)!.orderId))).data();

test("an order that a menu editor of an older version has left still reaches the kitchen", async () => {
  const clientOrderId = "ord_left" as ClientOrderId;
  const line = { id: "soup", itemId: "soup", title: "Soup", quantity: 2, price: 4.5, localBasePrice: 4.5 };
  // Twelve hours back, and given only as the task's `createdAt`. The payload has no time, so
  // `placeTaken` must carry it over into the order.
  const lastNight = Date.now() - 12 * HOUR;
  enqueue(QUEUES.menuEditorCheckout, {
    type: "new_panel_placeOrder",
    createdAt: new Date(lastNight).toISOString(),
    payload: { clientOrderId, cartItems: [line], viewId: "main", paymentType: "pending" },
  });
  // Started after the task is in the queue, so that it finds it as something left behind.
  getMenuEditorOutbox();
  await expect.poll(() => listTasks(QUEUES.menuEditorCheckout)).toEqual([]);
  const items = [{ name: "Soup", quantity: 2 }];
  expect(await readPlaced(clientOrderId)).toMatchObject({
    sentToKitchen: true,
    items,
    // else it would count for today, and be cooked again
    createdAtClient: lastNight,
  });
});

test("a kitchen text that the menu has only since the tap says how much of an extra is wanted, too", async () => {
  const texts = { title: "Bacon", printToKitchen: "BCN", levels: { level3: "Extra" } };
  const bacon: QuickItem = { id: "bacon", level: "level1", behavior: "OPTIONAL_WITH_LEVEL", ...texts };
  // Same title and levels as the bacon, and first in the menu: a search by label alone would find
  // this one and print BITS.
  const ofSalads: QuickItem = { ...bacon, id: "bits", printToKitchen: "BITS" };
  await keepQuickMenu({ branch, viewId: "lunch" }, { items: [ofSalads, bacon], customizations: [] });
  const clientOrderId = "loc_extra" as ClientOrderId;
  // The id leads to the bacon, and the label "Bacon (Extra)" picks the level among its options,
  // which gives "BCN Extra".
  const path = [{ id: "bacon", label: "Bacon (Extra)", price: 1, count: 1 }];
  const cartItems = [{ lineId: "1", itemId: "soup", name: "Soup", quantity: 1, totalPrice: 5.5, path }];
  const payload = { clientOrderId, cartItems, viewId: "lunch", paymentType: "pending" } as const;
  enqueue(QUEUES.checkout, { id: clientOrderId, type: "m2_placeOrder", payload });
  getCheckoutOutbox();
  await expect.poll(() => listTasks(QUEUES.checkout)).toEqual([]);
  const words = expect.objectContaining({ printToKitchen: "BCN Extra" });
  expect((await readPlaced(clientOrderId))?.items[0].path).toContainEqual(words);
});
