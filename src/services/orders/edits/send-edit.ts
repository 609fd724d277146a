import { randomUuid } from "../../../base/ids";
import { firstText, messageOf, recordOf } from "../../../base/text";
import { readTime, SECOND } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { callCloud } from "../../cloud/functions";
import { readRecord } from "../../cloud/records";
import type { EditedOrder, OrderEdit } from "../../cloud/rules/functions";
import { taskKey } from "../../outbox/entries";
import { NotYetError } from "../../outbox/failure";
import { notedAt } from "../../outbox/journal";
import { startOutbox } from "../../outbox/outbox";
import type { EditWork } from "../../outbox/rules/work";
import { enqueue, QUEUES, readTask } from "../../outbox/tasks";
import { resolveCloudOrderId } from "../cloud-order-id";
import { isOrderRemoved, readResolvedOrder } from "../resolves";
import { unsavedDetails } from "../rules/edits/details";
import { editOnTop, editRefusalOf, isSaved, joinEdits } from "../rules/edits/saved-edit";
import type { CloudOrderId, OrderDoc } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { changeUnsentOrder } from "./unsent-order";

/** Sends what was changed on orders, from its first call on. */
export const getEditOutbox = () => startOutbox(QUEUES.orderEdits, ({ payload }) => sendEdit(payload));

/**
 * Keeps a changed order on this device, from where it reaches the cloud. One edit waits for an order: a newer one takes
 * its place and what it said besides. Fails with a sentence for the cashier when the order is gone, or the device could
 * not store it.
 */
export function queueEdit(edit: EditWork): void {
  const order = nameOf(edit);
  const id = taskIdOf(order);
  const task = readTask(QUEUES.orderEdits, id);
  // a refused one is over: whoever opened the order since saw it without that
  const waiting = task?.isRefused ? undefined : task?.payload;
  if (!waiting && changeUnsentOrder(order, edit)) return;
  // another window took it back while it was open here, and the edit would wait for it for ever
  if (isOrderRemoved(order) && !readResolvedOrder(order)) {
    throw new Error("This order was removed meanwhile, so the change was not saved.");
  }
  // whether money was taken by the time it arrives, only the cloud knows; an earlier void may travel in it
  const { paidOrderEditMode, startItems, ...said } = edit;
  const lines = waiting ? joinEdits(waiting, edit) : { startItems };
  const payload = {
    ...waiting,
    ...said,
    ...lines,
    idempotencyKey: randomUuid(),
    timeoutMs: 30 * SECOND,
  };
  enqueue(QUEUES.orderEdits, { id, type: "m2EditSave", payload });
}

const nameOf = (edit: Pick<EditWork, "clientOrderId" | "cloudOrderId" | "orderId">) =>
  firstText(edit.clientOrderId, edit.cloudOrderId, edit.orderId);
const taskIdOf = (order: string) => `m2edit_${order}`;

/** Whether a change of the order was kept here after that time, also if a power cut has hidden it since. */
export async function wasEditedSince({ id, clientOrderId }: OrderRow, time: number): Promise<boolean> {
  const order = nameOf({ clientOrderId, orderId: id });
  const keys = [taskKey(QUEUES.orderEdits, taskIdOf(order)), taskKey(QUEUES.checkout, order)];
  const times = await Promise.all(keys.map((key) => notedAt(key).catch(() => undefined)));
  return times.some((at = 0) => at >= time);
}

/** Twice sent, it has the effect of once. */
export async function sendEdit(work: EditWork): Promise<EditedOrder | undefined> {
  const { localOrderId, cloudOrderId, clientOrderId, startItems, timeoutMs, ...edit } = work;
  const known = { id: cloudOrderId || work.orderId, clientOrderId } as OrderRow;
  const orderId = await resolveCloudOrderId(known, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  const save = async (more: Partial<OrderEdit> = {}) => {
    const order = startItems && (await readOrder(orderId));
    const items = order ? editOnTop(startItems, edit.items, order.items ?? []) : edit.items;
    const basedOn = readTime(order?.updatedAt);
    return callCloud("updateOrderItemsInline", {
      ...edit,
      orderId,
      items,
      ...(basedOn && { basedOn }),
      ...more,
    });
  };
  return save()
    .catch((error) => {
      // money was taken meanwhile, and the order takes additions only
      if (edit.paidOrderEditMode || refusalOf(error) !== "locked") throw error;
      return save({ paidOrderEditMode: "add_only" });
    })
    .catch(async (error) => {
      // the answer to an earlier try was lost
      if (refusalOf(error) !== "nothingNew") throw error;
      const order = await readOrder(orderId);
      const isThere = isSaved(work, order?.items ?? []) && unsavedDetails(work, order ?? {}).length === 0;
      if (!isThere) throw error;
      return undefined;
    });
}

/**
 * How long it may take, the attempt decides: with a limit of its own, a slow cloud that takes new orders would never get a
 * change.
 */
const readOrder = (orderId: CloudOrderId): Promise<OrderDoc | undefined> =>
  readRecord(`${branchCollection("orders").path}/${orderId}`);

/** By the reason alone: around it stands the function's name, which speaks of orders and updates. */
const refusalOf = (error: unknown) => editRefusalOf(messageOf(recordOf(error).cause ?? error));
