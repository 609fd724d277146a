/*
 * Checks that `namesOf` and `cloudIdAmong` together find the cloud's id of an order, or nothing
 * while none is known.
 */
import { expect, test, vi } from "vitest";
import { cloudIdAmong, namesOf } from "./names";

test.each([
  ["one that was taken here", { id: "loc_1", clientOrderId: "loc_1" }, "K1"],
  ["one that a guest has ordered online", { id: "K2", clientOrderId: "online_1" }, "K2"],
  ["a ticket that was split from one of here", { id: "ord_a", clientOrderId: "loc_1" }, "ord_a"],
  ["one that has not reached the cloud", { id: "loc_2" }, undefined],
])("a card pays the cloud's own order: %s", (_, order, id) => {
  // Only `loc_1` resolves, to K1; the split ticket carries that name too, yet must give `ord_a`.
  const getItem = (key: string) => (key.endsWith(":loc_1") ? JSON.stringify({ orderId: "K1" }) : null);
  vi.stubGlobal("localStorage", { getItem });
  expect(cloudIdAmong(namesOf(order as object))).toBe(id);
});
