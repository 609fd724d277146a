/*
 * Runs one mixed queue through unsentSums at 8 % tax and checks each label with its amount in
 * cents.
 */
import { expect, test } from "vitest";
import type { TaskOf } from "../../../outbox/rules/work";
import { unsentSums } from "./unsent-sums";

const task = (type: string, payload: object) => ({ id: type, type, payload }) as TaskOf;
const soup = (quantity: number) => [{ name: "Soup", quantity, basePrice: 10, totalPrice: 10 * quantity }];
const cash = (paymentDetails: object) =>
  task("updateOrderPayment", { clientOrderId: "loc_1", paymentType: "cash", paymentDetails });

test("what waits on a device, and what it is worth", () => {
  const sums = unsentSums(
    [
      task("placeOrder", { clientOrderId: "loc_1", cartItems: soup(1) }),
      task("placeOrder", { clientOrderId: "loc_2", cartItems: soup(1) }),
      // the first attempt may have arrived, so the order's later lines follow by themselves
      task("m2EditSave", { orderId: "loc_2", items: soup(2) }),
      cash({ paymentId: "one", applyAmount: 10.8, amountReceived: 20 }),
      cash({ paymentId: "two", amountReceived: 5 }),
      task("createPayout", { amount: 20, idempotencyKey: "payout_1" }),
      task("voidOrder", { orderId: "K1" }),
      task("m2EditSave", { orderId: "K1", items: soup(1) }),
    ],
    8,
  );
  // The orders are worth 10.80 and, with the two soups of its later edit, 21.60: 3240 cents
  // together. Of the first cash payment the 10.80 applied count, not the 20 received; the second
  // names only the 5 received. The void and the edit of K1 make one change, as both concern the
  // same order.
  expect(sums.map(({ label, cents }) => [label, cents])).toEqual([
    ["2 unsent orders", 3240],
    ["2 unsent cash payments", 1580],
    ["0 unsent card payments", 0],
    ["1 unsent payout", 2000],
    ["1 unsent change", undefined],
  ]);
});
