import { textOf } from "../../base/text";
import { readTime, SECOND } from "../../base/time";
import { callFunction, getCloud } from "../cloud/client";
import { getRestaurantContext } from "../identity/context";
import { NotYetError } from "../outbox/failure";
import { startOutbox } from "../outbox/outbox";
import { orderNamesOf } from "../outbox/rules/task";
import { enqueue, QUEUES, type TaskOf, tasksOfOrder } from "../outbox/tasks";
import type { PinApproval } from "../permissions/pin-check";
import { resolveCloudOrderId } from "./cloud-order-id";
import { accountName } from "./edits/writer";
import { moneyOf } from "./rules/money/money";
import { unitsSeen } from "./rules/no-show";
import { getDisplayNumber } from "./rules/numbers";
import type { CloudOrderId } from "./rules/order-document";
import { type OrderRow, orderIdOf } from "./rules/order-row";

interface VoidedOrder {
  /** As the device has it now. */
  order: OrderRow;
  /** As it was for whoever voids it: with more dishes or money on it by then, the cloud leaves it as it is. */
  seen: OrderRow;
  /** Without an employee's, the account answers for it, and no money may have been taken. */
  approval?: PinApproval;
}

/**
 * Cancels an order. It shows as voided from now on, through reloads too, and the cloud follows as soon as it has the order and
 * can be reached. Fails when the device could not store it.
 */
export function queueVoid({ order, seen, approval }: VoidedOrder): void {
  const orderId = orderIdOf(order);
  const employeeId = textOf(getCloud().auth.currentUser?.email) || getRestaurantContext().uid;
  const by = approval
    ? {
        employeeName: approval.employee.name,
        approverId: approval.employee.id,
        pinMark: approval.pinMark,
        seenPaidCents: moneyOf(seen).paid,
      }
    : { employeeName: employeeId };
  const said = { orderNumber: getDisplayNumber(order), employeeId, seen: unitsSeen(seen), ...by };
  // one void for an order, however often it was tapped
  enqueue(QUEUES.voids, {
    id: `void_${orderId}`,
    type: "voidOrder",
    payload: { orderId, clientOrderId: order.clientOrderId, ...said },
  });
}

/**
 * The guest never came: an order that the cloud has is cancelled at once, with what was added to it after the kitchen had it,
 * all or nothing. Fails with the reason when it is not, as when its dishes are no longer those that were `seen`.
 */
export function deleteOrderGroup(orderId: string, seen: OrderRow): Promise<unknown> {
  const by = { employeeId: accountName(), employeeName: accountName(), seen: unitsSeen(seen) };
  const order = { orderId: orderId as CloudOrderId, noshow: true, reason: "no-show" } as const;
  return callFunction("setNoShow", { ...order, ...by }, 10 * SECOND);
}

/** Sends the voids that wait, from its first call on. */
export const getVoidOutbox = () => startOutbox(QUEUES.voids, sendVoid);

async function sendVoid(task: TaskOf<typeof QUEUES.voids>): Promise<unknown> {
  // all else was said with the void, and goes on to the cloud
  const { orderId: id, clientOrderId, cloudOrderId, orderNumber, timeoutMs, ...said } = task.payload;
  // whoever voided it saw the order with these changes. One that the cloud has turned down holds nothing up
  if (tasksOfOrder(QUEUES.orderEdits, orderNamesOf(task)).some(({ refusals }) => refusals === 0)) {
    throw new NotYetError("A change of the order has not reached the cloud yet.");
  }
  const orderId = await resolveCloudOrderId({ id, clientOrderId } as OrderRow, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  const noshowAt = readTime(task.createdAt);
  return callFunction("setNoShow", { orderId, noshow: true, reason: "no-show", noshowAt, ...said });
}
