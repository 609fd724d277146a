import { doc, getDocFromServer } from "firebase/firestore";
import { randomUuid } from "../../../base/ids";
import { firstText, messageOf, recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { branchCollection } from "../../cloud/branch";
import { callCloud } from "../../cloud/functions";
import type { EditedOrder, OrderEdit } from "../../cloud/rules/functions";
import { NotYetError } from "../../outbox/failure";
import { startOutbox } from "../../outbox/outbox";
import type { EditWork } from "../../outbox/rules/work";
import { enqueue, QUEUES, readTask } from "../../outbox/tasks";
import { resolveCloudOrderId } from "../cloud-order-id";
import { editOnTop, editRefusalOf, isSaved, untouchedLines } from "../rules/edits/saved-edit";
import type { CloudOrderId, OrderDoc, OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { changeUnsentOrder } from "./unsent-order";

/** Sends what was changed on orders, from its first call on. */
export const getEditOutbox = () => startOutbox(QUEUES.orderEdits, ({ payload }) => sendEdit(payload));

/**
 * Keeps a changed order on this device, from where it reaches the cloud. One edit waits for an order: a newer one takes
 * its place and what it said besides. Fails with a sentence for the cashier when the device could not store it.
 */
export function queueEdit(edit: EditWork): void {
  const order = firstText(edit.clientOrderId, edit.cloudOrderId, edit.orderId);
  const id = `m2edit_${order}`;
  const task = readTask(QUEUES.orderEdits, id);
  // a refused one is over: whoever opened the order since saw it without that
  const waiting = task?.deadAt ? undefined : task?.payload;
  if (!waiting && changeUnsentOrder(order, edit)) return;
  // whether money was taken by the time it arrives, only the cloud knows; an earlier void may travel in it
  const { paidOrderEditMode, startItems, ...said } = edit;
  const start = waiting?.startItems ? untouchedLines(waiting.startItems, waiting.items) : startItems;
  const payload = {
    ...waiting,
    ...said,
    ...(start && { startItems: start }),
    idempotencyKey: randomUuid(),
    timeoutMs: 30 * SECOND,
  };
  enqueue(QUEUES.orderEdits, { id, type: "m2EditSave", payload });
}

/** Twice sent, it has the effect of once. */
export async function sendEdit(work: EditWork): Promise<EditedOrder | undefined> {
  const { localOrderId, cloudOrderId, clientOrderId, startItems, timeoutMs, ...edit } = work;
  const known = { id: cloudOrderId || work.orderId, clientOrderId } as OrderRow;
  const orderId = await resolveCloudOrderId(known, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  const items = startItems ? editOnTop(startItems, edit.items, await readLinesOf(orderId)) : edit.items;
  const save = (more: Partial<OrderEdit> = {}) =>
    callCloud("updateOrderItemsInline", { ...edit, orderId, items, ...more }).catch(async (error) => {
      // the answer to the first try was lost
      if (refusalOf(error) === "nothingNew" && isSaved(items, await readLinesOf(orderId))) return undefined;
      throw error;
    });
  return save().catch((error) => {
    if (edit.paidOrderEditMode || refusalOf(error) !== "locked") throw error;
    return save({ paidOrderEditMode: "add_only" });
  });
}

async function readLinesOf(orderId: CloudOrderId): Promise<OrderItem[]> {
  const document = await withLimit(getDocFromServer(doc(branchCollection("orders"), orderId)), 8 * SECOND);
  return (document.data() as OrderDoc | undefined)?.items ?? [];
}

/** By the reason alone: around it stands the function's name, which speaks of orders and updates. */
const refusalOf = (error: unknown) => editRefusalOf(messageOf(recordOf(error).cause ?? error));
