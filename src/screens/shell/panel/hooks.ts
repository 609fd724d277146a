import { createHook } from "../../../base/hook";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../services/orders/today";

/**
 * What the panel's controls start and other modules of the shell bring along. Until one fills its hook, the control
 * stays disabled and says so.
 */
export const payOrder = createHook<[order: TodayOrderRow]>();
/** With dishes that are still to be added to it. */
export const editOrder = createHook<[order: TodayOrderRow, added?: readonly OrderItem[]]>();
export const discountOrder = createHook<[order: TodayOrderRow]>();
export const removeDiscount = createHook<[order: TodayOrderRow]>();
export const splitOrder = createHook<[order: TodayOrderRow]>();
/** These two also work while no order is selected. */
export const mergeOrders = createHook<[]>();
export const checkCardPayments = createHook<[]>();
