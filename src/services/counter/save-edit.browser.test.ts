/*
 * Checks what describeEdit lets through for a paid order, and what it takes others to have seen of
 * a discount already. The first two tests need only the order at hand; the last one must let a
 * discount go unanswered first, because describeEdit reads what that leaves behind.
 */
import { expect, test } from "vitest";
import { sendDiscount } from "../orders/edits/send-discount";
import { detailsOnTop } from "../orders/rules/edits/details";
import type { CloudOrderId, OrderItem, PaymentEntry } from "../orders/rules/order-document";
import { describeEdit } from "./save-edit";

const soup: OrderItem = { lineId: "soup", itemId: "soup", name: "Soup", quantity: 1, totalPrice: 5 };

test("an order of which a part was paid goes on to the kitchen as it is, and is not saved for nothing", () => {
  const order = { id: "K1", items: [soup], total: 5, amountPaid: 2 };
  const edit = { order, startItems: [soup], items: [soup], details: {}, isPaid: true, viewId: "" };
  // Unchanged lines pass here because sendToKitchen is something to say; without it the same edit
  // goes to refusePaid, which finds nothing new.
  expect(describeEdit({ ...edit, sendToKitchen: true })).toMatchObject({ sendToKitchen: true });
  expect(() => describeEdit(edit)).toThrow("No new items were added.");
});

test("an order that was paid twice takes further dishes, though it still costs less than was paid", () => {
  const payments = ["cash_1", "cash_2"].map(
    (paymentId): PaymentEntry => ({ paymentId, method: "cash", amount: 5 }),
  );
  const order = { id: "K1", items: [soup], total: 5, payments };
  const items = [soup, { ...soup, lineId: "tea", name: "Tea", totalPrice: 2 }];
  const edit = { order, startItems: [soup], items, details: {}, isPaid: true, viewId: "" };
  // The two payments make 10, and 5 + 2 = 7 is still below that, yet the edit must not be refused.
  expect(describeEdit(edit)).toMatchObject({ items });
});

test("a new discount takes the place of one that arrived without an answer, but not of another till's", async () => {
  const order = { id: "K1" as CloudOrderId, items: [soup], total: 5 };
  const lose = () => Promise.reject(new Error("No answer"));
  await expect(sendDiscount({ orderId: order.id, type: "percent", value: 10 }, lose)).rejects.toThrow();
  const details = { discountType: "percent", discountValue: 20 } as const;
  const edit = { order, startItems: [soup], items: [soup], details, isPaid: false, viewId: "" };
  const { detailsBefore } = describeEdit(edit);
  const disputedOver = (discountValue: number) =>
    detailsOnTop(details, detailsBefore, { ...order, discountType: "percent", discountValue }).disputed;
  // The unanswered 10 may have arrived, so finding it there is no dispute; 15 was never sent from
  // here.
  expect([10, 15].map(disputedOver)).toEqual([[], ["discount"]]);
});
