/*
 * Checks that a cloud copy takes the place of the local order it stems from, though their ids
 * differ.
 */
import { expect, test } from "vitest";
import type { OrderRow } from "../orders/rules/order-row";
import { type TodayOrderRow, TodayOrdersStore } from "../orders/today";
import { listOrders, showOrders, showPastOrders } from "./orders";

test("an order whose answer was lost stands once among those of several days", async () => {
  const store = await TodayOrdersStore.open({ uid: "ann", branch: "MAIN" });
  showOrders(store);
  const createdAt = Date.now();
  store.upsertLocalOrder({ id: "loc_1", total: 5, createdAt } as OrderRow);
  // Only `clientOrderId` ties it to "loc_1": by that `showPastOrders` hands it to the store
  // instead of leaving it beside.
  const copy = { id: "K1", clientOrderId: "loc_1", total: 5, createdAt, screenKey: "past:K1" };
  showPastOrders({ state: "ready", orders: [copy as unknown as TodayOrderRow] });
  expect(listOrders().map(({ id }) => id)).toEqual(["K1"]);
  await store.close();
});
