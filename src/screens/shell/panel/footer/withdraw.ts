import { readLocalDraftOrder, removeLocalDraft } from "../../../../services/orders/drafts";
import { isOrderPaymentLockedForEdit } from "../../../../services/orders/rules/payment-state";
import { namesOf } from "../../../../services/orders/rules/today/today-order";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { QUEUES, removeTask, tasksOfOrder } from "../../../../services/outbox/tasks";
import { getOrdersStore } from "../../orders";
import { deselect } from "../../selection";

/** Whether money was taken for the order, here or elsewhere, sent or not. */
export function hasPayment(order: TodayOrderRow): boolean {
  const draft = order.__isLocalDraft && readLocalDraftOrder(order.id);
  return (
    isOrderPaymentLockedForEdit(order) ||
    (draft && isOrderPaymentLockedForEdit(draft)) ||
    tasksOfOrder(QUEUES.payments, namesOf(order)).length > 0
  );
}

const CREATING = [QUEUES.orders, QUEUES.checkout, QUEUES.menuEditorCheckout];

/**
 * Takes back an order that has not left the device, together with what waits to be sent for it. Answers false when
 * the cloud has the order, or may have it: an attempt without an answer can have arrived, unless a later one was refused.
 */
export function withdrawOrder(order: TodayOrderRow): boolean {
  if (order.__v2LocalMeta.source === "cloud") return false;
  const names = namesOf(order);
  const creating = CREATING.flatMap((queue) => tasksOfOrder(queue, names));
  const mayHaveArrived = creating.some(
    ({ attempts, refusals, isRefused }) => attempts > refusals && !isRefused,
  );
  if (mayHaveArrived || (creating.length === 0 && !order.__isLocalDraft)) return false;
  for (const queue of [...CREATING, QUEUES.orderEdits]) {
    for (const { id } of tasksOfOrder(queue, names)) removeTask(queue, id);
  }
  // else the shell would take it for one that has left by itself, and select the next
  deselect(order);
  if (order.__isLocalDraft) removeLocalDraft(order.id);
  getOrdersStore()?.removeOrder(order.id);
  return true;
}
