import type { CallableFunction } from "../types";
import { calculateOrderTotal } from "./calculate-order-total";
import { placeOrder } from "./place-order";
import { setNoShow } from "./set-no-show";
import { updateOrderPayment } from "./update-order-payment";

export const orderFunctions: Record<string, CallableFunction> = {
  placeOrder,
  calculateOrderTotal,
  updateOrderPayment,
  setNoShow,
};
