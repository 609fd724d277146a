import { moneyOf } from "./money/money";
import type { OrderDoc } from "./order-document";
import { isOrderOutDeliveryOrder } from "./order-kinds";
import { startOfCooking } from "./order-row";
import { isFromPlatform } from "./platforms";
import { isHeldBack } from "./state";

/** Whether any money was taken for the order: then it is not split or merged, and its discount and tax stay. */
export function isOrderPaymentLockedForEdit(order: OrderDoc): boolean {
  return moneyOf(order).isLocked;
}

/**
 * Whether the order stays as it was paid. Until the kitchen begins, a guest who has paid can still want less or call it off;
 * what he has paid at a delivery service is changed there. Without a time money alone decides.
 */
export function isPaidAndBegun(order: OrderDoc, now = Infinity): boolean {
  const isPaidElsewhere = isFromPlatform(order) || isOrderOutDeliveryOrder(order);
  return isOrderPaymentLockedForEdit(order) && (isPaidElsewhere || startOfCooking(order) <= now);
}

/**
 * Whether dishes can only be added to the order. What was cooked and paid is not taken off by giving the order a later time;
 * it can still be called off as a whole, as the kitchen would begin with it anew.
 */
export function takesAdditionsOnly(order: OrderDoc, now = Infinity): boolean {
  return isPaidAndBegun(order, order.hadBegun ? Infinity : now);
}

/** Whether the kitchen has begun with the order, also where that got another time since. */
export function hasKitchenBegun(order: OrderDoc, now: number): boolean {
  return !isHeldBack(order) && (order.hadBegun === true || startOfCooking(order) <= now);
}

/** Whether another time or lead time, for which the kitchen begins anew, hides that it had begun. */
export function hidesBegun(order: OrderDoc, moved: OrderDoc, now: number): boolean {
  return startOfCooking(moved) !== startOfCooking(order) && hasKitchenBegun(order, now);
}

/** Guests have made it by themselves, and nobody has paid for it: the kitchen gets it when somebody says so. */
export function waitsForKitchen(order: OrderDoc): boolean {
  return isHeldBack(order) && moneyOf(order).due > 0;
}
