import { textOf } from "../../../base/text";
import { readResolvedOrder } from "../../orders/resolves";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";

/** Every id that the order has had: a charge outlives the one that it began with. */
export function namesOf(order: OrderRow): string[] {
  const ids = [textOf(order.clientOrderId), orderIdOf(order)];
  const names = [...ids, ...ids.map((id) => readResolvedOrder(id)?.orderId ?? "")];
  return [...new Set(names)].filter((name) => name !== "");
}
