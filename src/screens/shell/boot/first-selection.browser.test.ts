import { expect, test } from "vitest";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { TodayOrdersStore } from "../../../services/orders/today";
import { showOrders } from "../orders";
import { deselect, getSelectedOrder, selectOrder } from "../selection";
import { keepSelection } from "./first-selection";

test("the newest order is selected at first, and when the selected one has left", async () => {
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  keepSelection();
  showOrders(store);
  const take = (id: string, order: OrderRow = {}) =>
    store.upsertLocalOrder({ id, createdAtClient: Date.now(), items: [{ name: "Soup" }], ...order });
  const selected = () => getSelectedOrder()?.id;
  take("loc_unsent", { unsent: true });
  take("loc_1");
  take("loc_2");
  expect(selected()).toBe("loc_1");
  store.markResolved({ draftId: "loc_1", orderId: "K1" });
  expect(selected()).toBe("K1");
  selectOrder(store.find({ orderId: "loc_2" }));
  store.removeOrder("loc_2");
  expect(selected()).toBe("K1");
  deselect(getSelectedOrder()!);
  take("loc_3");
  expect(selected()).toBeUndefined();
});
