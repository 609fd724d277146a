import { moneyOf } from "./money/money";
import type { OrderDoc } from "./order-document";

/** Whether any money was taken for the order: then its lines stay as they are, and it cannot be cancelled. */
export function isOrderPaymentLockedForEdit(order: OrderDoc): boolean {
  return moneyOf(order).isLocked;
}
