import { SECOND } from "../../../../base/time";
import { delay, withLimit } from "../../../../base/wait";
import { callCloud } from "../../../../services/cloud/functions";
import type { AnswerOf, RequestOf } from "../../../../services/cloud/rules/functions";
import { resolveCloudOrderId } from "../../../../services/orders/cloud-order-id";
import { sendDiscount } from "../../../../services/orders/edits/send-discount";
import type { CloudOrderId } from "../../../../services/orders/rules/order-document";
import { namesOf } from "../../../../services/orders/rules/today/today-order";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { failureOf } from "../../../../services/outbox/failure";
import { hurryOrder, QUEUES, type TaskOf, tasksOfOrder } from "../../../../services/outbox/tasks";

/** What Split, Merge and Discount need of the cloud before and while it changes an order. */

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

type BillFunction = "splitOrder" | "mergeOrders" | "setOrderDiscount";
const TRIES = 3;

/**
 * The cloud carries out the same request once, so a lost answer is asked for again. With a limit only as long as that
 * leaves time, and what has not arrived by then is taken back.
 */
export async function changeBills<Name extends BillFunction>(
  name: Name,
  request: RequestOf<Name>,
  limitMs = Number.POSITIVE_INFINITY,
): Promise<AnswerOf<Name>> {
  const end = performance.now() + limitMs;
  for (let tries = 1; ; tries++) {
    try {
      const attemptMs = Math.min(12 * SECOND, end - performance.now());
      return await withLimit(callCloud(name, request, attemptMs), attemptMs, UNKNOWN);
    } catch (error) {
      if (!failureOf(error).unanswered) throw error;
      if (tries === TRIES || performance.now() + PAUSE >= end) throw new Error(UNKNOWN, { cause: error });
      await delay(PAUSE);
    }
  }
}

const PAUSE = 2 * SECOND;

export const setDiscount = (discount: RequestOf<"setOrderDiscount">, limitMs?: number) =>
  sendDiscount(discount, (request) => changeBills("setOrderDiscount", request, limitMs));

const UNKNOWN =
  "the cloud does not answer. Once the connection is back, the board shows whether it was done.";
