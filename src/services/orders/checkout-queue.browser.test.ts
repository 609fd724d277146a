import { doc, getDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { enqueue, listTasks, QUEUES } from "../outbox/tasks";
import { getMenuEditorOutbox } from "./checkout-queue";
import { readResolvedOrder } from "./resolves";
import type { ClientOrderId } from "./rules/order-document";

test("an order that a menu editor of an older version has left still reaches the kitchen", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const clientOrderId = "ord_left" as ClientOrderId;
  const line = { id: "soup", itemId: "soup", title: "Soup", quantity: 2, price: 4.5, localBasePrice: 4.5 };
  enqueue(QUEUES.menuEditorCheckout, {
    type: "new_panel_placeOrder",
    payload: { clientOrderId, cartItems: [line], viewId: "main", paymentType: "pending" },
  });
  getMenuEditorOutbox();
  await expect.poll(() => listTasks(QUEUES.menuEditorCheckout)).toEqual([]);
  const order = await getDoc(doc(branchCollection("orders"), readResolvedOrder(clientOrderId)!.orderId));
  expect(order.data()).toMatchObject({ sentToKitchen: true, items: [{ name: "Soup", quantity: 2 }] });
});
