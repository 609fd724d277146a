import { textOf } from "../../../base/text";
import { isToBeCreated } from "../../orders/cloud-order-id";
import { readResolvedOrder } from "../../orders/resolves";
import { isLikelyLocalId } from "../../orders/rules/ids";
import type { CloudOrderId } from "../../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";

/** Every id that the order has had: a charge outlives the one that it began with. */
export function namesOf(order: OrderRow): string[] {
  const ids = [textOf(order.clientOrderId), orderIdOf(order)];
  const names = [...ids, ...ids.map((id) => readResolvedOrder(id)?.orderId ?? "")];
  return [...new Set(names)].filter((name) => name !== "");
}

/**
 * Which of these is the cloud's own; nothing while the cloud does not have the order, or this device has not heard of it. The
 * names that websites and partners give their orders look alike, and stand before it.
 */
export function cloudIdAmong(names: readonly string[]): CloudOrderId | undefined {
  const known = names.map(readResolvedOrder).find(Boolean)?.orderId;
  const isInCloud = (name: string) => !isLikelyLocalId(name) && !isToBeCreated(name);
  return known ?? (names.findLast(isInCloud) as CloudOrderId | undefined);
}
