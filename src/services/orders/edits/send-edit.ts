import { doc, getDocFromServer } from "firebase/firestore";
import { messageOf, recordOf } from "../../../base/text";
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
import { editOnTop, isSaved, PAID_EDIT } from "../rules/edits/saved-edit";
import type { CloudOrderId, OrderDoc, OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";

/** Sends what was changed on orders, from its first call on. */
export const getEditOutbox = () => startOutbox(QUEUES.orderEdits, ({ payload }) => sendEdit(payload));

/**
 * Keeps a changed order on this device, from where it reaches the cloud. One edit waits for an order: a newer one takes
 * its place, and still knows the lines with which the first began. Fails when the device could not store it.
 */
export function queueEdit(edit: EditWork): void {
  const id = `m2edit_${edit.clientOrderId || edit.cloudOrderId || edit.orderId}`;
  const startItems = readTask(QUEUES.orderEdits, id)?.payload.startItems ?? edit.startItems;
  const payload = { ...edit, ...(startItems && { startItems }), timeoutMs: 30 * SECOND };
  enqueue(QUEUES.orderEdits, { id, type: "m2EditSave", payload });
}

/** Twice sent, it has the effect of once: lines are known by their ids. */
export async function sendEdit(work: EditWork): Promise<EditedOrder | undefined> {
  const { localOrderId, cloudOrderId, clientOrderId, startItems, timeoutMs, ...edit } = work;
  const known = { id: cloudOrderId || work.orderId, clientOrderId } as OrderRow;
  const orderId = await resolveCloudOrderId(known, { waitMs: 0 });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  const now = await readLinesOf(orderId);
  const items = startItems ? editOnTop(startItems, edit.items, now) : edit.items;
  const save = (more: Partial<OrderEdit> = {}) =>
    callCloud("updateOrderItemsInline", { ...edit, orderId, items, ...more }).catch((error) => {
      // the answer to the first try was lost
      if (isSaying(error, PAID_EDIT.nothingNew) && isSaved(items, now)) return undefined;
      throw error;
    });
  return save().catch((error) => {
    // an earlier void may travel in it, so the stricter form is for orders on which money was taken since
    if (edit.paidOrderEditMode || !isSaying(error, PAID_EDIT.locked)) throw error;
    return save({ paidOrderEditMode: "add_only" });
  });
}

async function readLinesOf(orderId: CloudOrderId): Promise<OrderItem[]> {
  const document = await withLimit(getDocFromServer(doc(branchCollection("orders"), orderId)), 8 * SECOND);
  return (document.data() as OrderDoc | undefined)?.items ?? [];
}

/** The reason alone: around it stands the function's name, which speaks of orders and updates. */
function isSaying(error: unknown, sentence: string): boolean {
  return messageOf(recordOf(error).cause ?? error).includes(sentence);
}
