import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { hurryOrder, QUEUES, type TaskOf, tasksOfOrder } from "../../outbox/tasks";
import { resolveCloudOrderId } from "../cloud-order-id";
import type { CloudOrderId } from "../rules/order-document";
import { namesOf } from "../rules/today/today-order";
import type { TodayOrderRow } from "../today";

const POLL = 320;

/**
 * The order's id in the cloud, once it has what was changed on this device: a change that came after would be lost.
 * Nothing while that is still on its way.
 */
export async function settledOrderId(
  order: TodayOrderRow,
  waitMs = 12 * SECOND,
): Promise<CloudOrderId | undefined> {
  const end = performance.now() + waitMs;
  const names = namesOf(order);
  hurryOrder(names);
  const id = await resolveCloudOrderId(order, { waitMs, pollMs: POLL });
  if (!id) return undefined;
  while (isChangeWaiting([...names, id])) {
    if (performance.now() >= end) return undefined;
    await delay(POLL);
  }
  return id;
}

function isChangeWaiting(names: readonly string[]): boolean {
  return [QUEUES.orderEdits, QUEUES.checkout]
    .flatMap((queue) => tasksOfOrder(queue, names) as TaskOf[])
    .some(({ deadAt, payload }) => !deadAt && "items" in payload);
}
