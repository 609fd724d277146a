import { findInCloud } from "../orders/find-in-cloud";
import { readResolvedOrder } from "../orders/resolves";
import type { OrderRow } from "../orders/rules/order-row";
import type { OrderReference } from "../orders/today";
import { findOrder, getOrdersStore } from "./orders";

/**
 * An order of any day, as the cloud has it by now, with what this device has still to send. It stands among today's from
 * then on: there its payment or its change has something to stand on. Fails when only the cloud could tell.
 */
export async function bringOrder(asked: OrderReference): Promise<OrderRow | undefined> {
  const { orderId = "" } = asked;
  const reference = { ...asked, orderId: readResolvedOrder(orderId)?.orderId ?? orderId };
  const copy = await findInCloud(reference).catch((error) => {
    if (!findOrder(reference)) throw error;
    return undefined;
  });
  if (copy) getOrdersStore()?.upsertFromCloudList([copy]);
  return findOrder(copy?.id ? { orderId: copy.id } : reference);
}
