/*
 * Gathers the callable order functions into one object, each under its own name.
 */
import type { CallableFunctions } from "../types";
import { calculateOrderTotal } from "./calculate-order-total";
import { deleteOrderByPin } from "./delete-order";
import { setOrderDiscount, updateOrderItemsInline } from "./edit-order";
import { mergeOrders } from "./merge-orders";
import { placeOrder } from "./place-order";
import { setNoShow } from "./set-no-show";
import { splitOrder } from "./split-order";
import { updateOrderPayment } from "./update-order-payment";

/**
 * `satisfies` checks the entries against `CallableFunctions` without widening the object, so its
 * type still lists exactly these keys.
 */
export const orderFunctions = {
  deleteOrderByPin,
  placeOrder,
  calculateOrderTotal,
  updateOrderPayment,
  setNoShow,
  updateOrderItemsInline,
  setOrderDiscount,
  splitOrder,
  mergeOrders,
} satisfies CallableFunctions;
