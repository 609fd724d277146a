import { SECOND } from "../../../base/time";
import { hurryOrder } from "../../outbox/tasks";
import { resolveCloudOrderId } from "../cloud-order-id";
import type { CloudOrderId } from "../rules/order-document";
import { namesOf } from "../rules/today/today-order";
import type { TodayOrderRow } from "../today";
import { isEditWaiting, untilEditsAreSaved } from "./waiting-edit";

/**
 * The order's id in the cloud, once the cloud has what was changed on this device. Nothing while that is still on its way: a
 * change that came after a payment, split or merge would be lost.
 */
export async function settledOrderId(
  order: TodayOrderRow,
  waitMs = 12 * SECOND,
): Promise<CloudOrderId | undefined> {
  const end = performance.now() + waitMs;
  const names = namesOf(order);
  hurryOrder(names);
  const id = await resolveCloudOrderId(order, { waitMs });
  if (!id) return undefined;
  const all = [...names, id];
  await untilEditsAreSaved(all, end - performance.now());
  return isEditWaiting(all) ? undefined : id;
}
