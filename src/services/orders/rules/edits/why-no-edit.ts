import { type MoneyState, moneyOf } from "../money/money";
import type { OrderDoc } from "../order-document";
import { isFromPlatform, PLATFORM_ORDER } from "../platforms";

/** Why nothing of such an order can be sold or paid any more. */
export const CLOSED: Partial<Record<MoneyState, string>> = {
  cancelled: "This order was cancelled.",
  "cancelled-paid": "This order was cancelled.",
  replaced: "This order was split or merged. Select the order that took its place.",
  "no-bill": "This ticket belongs to another order and cannot be changed by itself.",
};

/** Nothing for an order that can be opened for a change. */
export function whyNoEdit(order: OrderDoc): string | undefined {
  return isFromPlatform(order) ? PLATFORM_ORDER : CLOSED[moneyOf(order).state];
}
