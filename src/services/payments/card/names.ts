import { textOf } from "../../../base/text";
import { isToBeCreated } from "../../orders/cloud-order-id";
import { readResolvedOrder } from "../../orders/resolves";
import { isLikelyLocalId } from "../../orders/rules/ids";
import type { CloudOrderId } from "../../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";

/** Every id that the order has had, its own last: a charge outlives the one that it began with. */
export function namesOf(order: OrderRow): string[] {
  const [clientId, id] = [textOf(order.clientOrderId), orderIdOf(order)];
  const created = [clientId, id].map((name) => readResolvedOrder(name)?.orderId ?? "");
  const names = [clientId, ...created, id];
  return [...new Set(names)].filter((name) => name !== "");
}

/**
 * Which of an order's names is the cloud's own id; nothing while the cloud does not have the order, or this device has not
 * heard of it. The names that websites and partners give their orders look alike, and stand before that id. So can the id of
 * the order which a ticket was split from.
 */
export function cloudIdAmong(names: readonly string[]): CloudOrderId | undefined {
  const own = names.findLast((name) => !isLikelyLocalId(name) && !isToBeCreated(name));
  const created = (own ? [own] : names).map(readResolvedOrder).find(Boolean)?.orderId;
  return created ?? (own as CloudOrderId | undefined);
}
