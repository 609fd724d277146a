import { expect, test } from "vitest";
import { findOrder, showOrders } from "../../../services/counter/orders";
import { prepareAccount } from "../../../services/identity/context";
import { linesOf } from "../../../services/orders/rules/items/line";
import { TodayOrdersStore } from "../../../services/orders/today";
import { closeEditOrderModal, goOnEditing, openEditOrderModal, useMenu } from "./state";
import { takeOff } from "./void";

test("only what the kitchen has needs somebody who may void it", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  const store = await TodayOrdersStore.open(place);
  const items = [{ lineId: "a", name: "Soup", quantity: 2, totalPrice: 20, sentToKitchen: true }];
  const order = { items, total: 20, createdAt: Date.now(), updatedAt: Date.now() };
  store.upsertFromCloudList([
    { ...order, id: "kiosk", orderStatus: "AWAITING_CASH", sentToKitchen: false },
    { ...order, id: "counter", orderStatus: "AWAITING_PAYMENT", sentToKitchen: true },
  ]);
  showOrders(store);
  // Until this has run, an order that is opened is only remembered, and takeOff would find none
  // being edited.
  goOnEditing();
  let taken = 0;
  useMenu((command) => {
    if (command === "register:changeLine") taken++;
  });
  const takeOne = (orderId: string) => {
    const order = findOrder({ orderId })!;
    openEditOrderModal(order);
    void takeOff(linesOf(order)[0]!);
  };
  takeOne("kiosk");
  expect(taken).toBe(1);
  // While one order is open, begin ignores another with a different nonce, so the second would
  // never open.
  closeEditOrderModal();
  takeOne("counter");
  await expect.poll(() => document.querySelector("[role=dialog]")?.textContent).toContain("Reduce quantity");
  expect(taken).toBe(1);
});
