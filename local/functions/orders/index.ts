import type { CallableFunctions } from "../types";
import { calculateOrderTotal } from "./calculate-order-total";
import { setOrderDiscount, updateOrderItemsInline } from "./edit-order";
import { placeOrder } from "./place-order";
import { setNoShow } from "./set-no-show";
import { updateOrderPayment } from "./update-order-payment";

export const orderFunctions = {
  placeOrder,
  calculateOrderTotal,
  updateOrderPayment,
  setNoShow,
  updateOrderItemsInline,
  setOrderDiscount,
} satisfies CallableFunctions;
