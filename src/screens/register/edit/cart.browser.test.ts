/*
 * Renders the edit cart for an unpaid and a paid order with the same discount and fee, and
 * compares the amounts on screen with sums worked out by hand. The order store and the edit state
 * are the real ones; only the menu is replaced, by a function that does nothing, and its cart
 * message is built here.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import { describeCart } from "../../../services/cart/borrowed";
import { type CartMode, openLines } from "../../../services/cart/rules/lines";
import { findOrder, showOrders } from "../../../services/counter/orders";
import { prepareAccount } from "../../../services/identity/context";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { TodayOrdersStore } from "../../../services/orders/today";
import { editCart } from "./cart";
import { closeEditOrderModal, goOnEditing, openEditOrderModal, takeCart, useMenu } from "./state";

test("the cart of an order with a discount and a fee adds up to what Pay will ask for", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  const store = await TodayOrdersStore.open(place);
  const discount = { type: "percent", value: 10 } as const;
  const now = Date.now();
  const soup = { lineId: "a", name: "Soup", quantity: 2, totalPrice: 20 };
  // Two soups make 20.00, less 10% is 18.00, 8% tax on that is 1.44, and the fee of 0.60 brings
  // the total to 20.04.
  const order = {
    ...{ createdAt: now, updatedAt: now, taxRate: 8, items: [soup] },
    ...{ subtotal: 20, tax: 1.44, total: 20.04, discountType: discount.type, discountValue: discount.value },
    serviceFees: [{ id: "web", name: "Website", type: "fixed", value: 0.6, amount: 0.6 } as const],
  };
  store.upsertFromCloudList([
    { ...order, id: "unpaid" },
    { ...order, id: "paid", amountPaid: 20.04, paymentStatus: "paid" },
  ]);
  showOrders(store);
  goOnEditing();
  useMenu(() => {});
  const amountsOf = (orderId: string, mode: CartMode, items: OrderItem[]) => {
    openEditOrderModal(findOrder({ orderId })!);
    const said = describeCart(
      { lines: openLines(items, mode), mode },
      { taxRate: 8, taxExempt: false, discount },
    );
    // Stands in for the message with which the menu tells of its cart.
    takeCart({ payload: { ...said, viewId: "main" } });
    render(editCart(), document.body);
    closeEditOrderModal();
    return Array.from(document.querySelectorAll("dd"), (amount) => amount.textContent);
  };
  // The fee has its own row here, since the whole order is still to be paid.
  expect(amountsOf("unpaid", "void", [soup])).toEqual(["$20.00", "$1.44", "-$2.00", "$0.60", "$20.04"]);
  const cake = { lineId: "b", name: "Cake", quantity: 1, totalPrice: 10 };
  // Only the cake counts: 10.00 less 1.00 is 9.00, with 0.72 tax 9.72. The fee was paid with the
  // soup and gets no row.
  expect(amountsOf("paid", "addOnly", [soup, cake])).toEqual(["$10.00", "$0.72", "-$1.00", "$9.72"]);
});
