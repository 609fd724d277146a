/*
 * Checks that a paid order with unchanged lines passes describeEdit when it is sent to the
 * kitchen, and is refused otherwise.
 */
import { expect, test } from "vitest";
import type { OrderItem } from "../orders/rules/order-document";
import { describeEdit } from "./save-edit";

const soup: OrderItem = { lineId: "soup", itemId: "soup", name: "Soup", quantity: 1, totalPrice: 5 };

test("an order of which a part was paid goes on to the kitchen as it is, and is not saved for nothing", () => {
  const order = { id: "K1", items: [soup], total: 5, amountPaid: 2 };
  const edit = { order, startItems: [soup], items: [soup], details: {}, isPaid: true, viewId: "" };
  expect(describeEdit({ ...edit, sendToKitchen: true })).toMatchObject({ sendToKitchen: true });
  // The same lines and no details leave a paid order nothing to send.
  expect(() => describeEdit(edit)).toThrow("No new items were added.");
});
