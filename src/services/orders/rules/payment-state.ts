import { moneyOf } from "./money/money";
import type { OrderDoc } from "./order-document";
import { startOfCooking } from "./order-row";
import { isFromPlatform } from "./platforms";

/** Whether any money was taken for the order: then it is not split or merged, and its discount and tax stay. */
export function isOrderPaymentLockedForEdit(order: OrderDoc): boolean {
  return moneyOf(order).isLocked;
}

/**
 * Whether the order stays as it was paid. Until the kitchen begins, a guest who has paid can still want less or call it off;
 * an order of a delivery platform is changed there. Without a time money alone decides.
 */
export function isPaidAndBegun(order: OrderDoc, now = Infinity): boolean {
  return isOrderPaymentLockedForEdit(order) && (isFromPlatform(order) || startOfCooking(order) <= now);
}
