import { currentTime } from "../../../base/clock";
import { randomUuid } from "../../../base/ids";
import { firstText, messageOf, recordOf } from "../../../base/text";
import { readTime, SECOND } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { callCloud } from "../../cloud/functions";
import { readRecord } from "../../cloud/records";
import type { EditedOrder } from "../../cloud/rules/functions";
import { taskKey } from "../../outbox/entries";
import { failureOf, isOvertaken, NotYetError, RefusedError } from "../../outbox/failure";
import { notedAt } from "../../outbox/journal";
import { type Keep, startOutbox } from "../../outbox/outbox";
import type { EditWork } from "../../outbox/rules/work";
import { enqueue, QUEUES, readTask } from "../../outbox/tasks";
import { resolveCloudOrderId } from "../cloud-order-id";
import { isOrderRemoved, readResolvedOrder } from "../resolves";
import { beforeBoth, detailsOnTop, disputedText, unsavedDetails } from "../rules/edits/details";
import {
  editOnTop,
  editRefusalOf,
  haveSameLines,
  isSaved,
  joinEdits,
  unsavedOnPaid,
} from "../rules/edits/saved-edit";
import { guestOf } from "../rules/guest";
import { withOwnItems } from "../rules/items/order-items";
import type { CloudOrderId, OrderDoc } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { takesAdditionsOnly } from "../rules/payment-state";
import { withSoundLists } from "../rules/today/sound-lists";
import { DISCOUNT_PUT_BACK } from "./send-discount";
import { noteUnsavedParts } from "./unsaved-parts";
import { changeUnsentOrder } from "./unsent-order";

/** Sends what was changed on orders, from its first call on. */
export const getEditOutbox = () =>
  startOutbox(
    QUEUES.orderEdits,
    ({ payload, createdAt }, keep) => {
      const editedAtClient = payload.editedAtClient ?? readTime(createdAt);
      return sendEdit({ ...payload, editedAtClient }, keep);
    },
    2.5 * SECOND,
  );

export interface QueuedEdit {
  /** Names the edit. */
  idempotencyKey: string;
  /** The order takes all of the edit. Else somebody is told what it does not take. */
  isWhole: boolean;
}

/**
 * Keeps a changed order on this device, from where it reaches the cloud. One edit waits for an order: a newer one takes
 * its place and what it said besides. Fails with a sentence for the cashier when the order is gone, or the device could
 * not store it.
 */
export function queueEdit(edit: EditWork): QueuedEdit {
  const order = nameOf(edit);
  const id = taskIdOf(order);
  const task = readTask(QUEUES.orderEdits, id);
  // a refused edit is over: whoever opened the order since saw it without that
  const waiting = task?.isRefused ? undefined : task?.payload;
  const idempotencyKey = randomUuid();
  const end = (unsaved: readonly string[]) => {
    noteUnsavedParts([edit.clientOrderId, edit.cloudOrderId, edit.orderId], unsaved);
    return { idempotencyKey, isWhole: unsaved.length === 0 };
  };
  const unsaved = waiting ? undefined : changeUnsentOrder(order, edit);
  if (unsaved) return end(unsaved);
  // another window took the order back while it was open here, and the edit would wait for it for ever
  if (isOrderRemoved(order) && !readResolvedOrder(order)) {
    throw new Error("This order was removed meanwhile, so the change was not saved.");
  }
  // whether money was taken by the time the edit arrives, only the cloud knows; an earlier void may travel in it
  const { paidOrderEditMode, seenEdits, ...said } = edit;
  const joined = waiting && joinEdits(waiting, edit, seenEdits);
  const payload = {
    ...waiting,
    ...said,
    ...joined,
    ...(waiting && { detailsBefore: beforeBoth(waiting, edit.detailsBefore) }),
    editedAtClient: edit.editedAtClient,
    // whoever waits for the earlier edit does not wait for this one
    watchedUntil: edit.watchedUntil,
    unsaved: undefined,
    idempotencyKey,
    timeoutMs: 30 * SECOND,
  };
  enqueue(QUEUES.orderEdits, { id, type: "m2EditSave", payload });
  return end(joined?.unsaved ?? []);
}

const nameOf = (edit: Pick<EditWork, "clientOrderId" | "cloudOrderId" | "orderId">) =>
  firstText(edit.clientOrderId, edit.cloudOrderId, edit.orderId);
const taskIdOf = (order: string) => `m2edit_${order}`;
export const editTaskId = (edit: EditWork) => taskIdOf(nameOf(edit));

/** Whether a change of the order was kept here after that time, also if a power cut has hidden it since. */
export async function wasEditedSince({ id, clientOrderId }: OrderRow, time: number): Promise<boolean> {
  const order = nameOf({ clientOrderId, orderId: id });
  const keys = [taskKey(QUEUES.orderEdits, taskIdOf(order)), taskKey(QUEUES.checkout, order)];
  const times = await Promise.all(keys.map((key) => notedAt(key).catch(() => undefined)));
  return times.some((at = 0) => at >= time);
}

interface SentEdit extends EditedOrder {
  /** What the order did not take of the edit, in sentences. */
  unsaved: readonly string[];
}

/** What the order did not take of an edit, by the edit's key, as long as a full device cannot keep it with the work. */
const unkept = new Map<string, readonly string[]>();

/**
 * Sends an edit to the cloud; sent twice, it has the effect of once. What the order does not take is kept with the work, as
 * an answer can be lost.
 */
export async function sendEdit(
  work: EditWork,
  keep: Keep = () => true,
  isSurelyPaid = false,
  triesLeft = 3,
): Promise<SentEdit> {
  const { localOrderId, cloudOrderId, clientOrderId, timeoutMs, watchedUntil, ...more } = work;
  const { startItems, earlier = [], unsaved: kept = [], detailsBefore, ...wanted } = more;
  const { idempotencyKey: editKey = "" } = wanted;
  const known = unkept.get(editKey) ?? kept;
  const note = (unsaved: readonly string[]) => {
    if (keep({ unsaved })) unkept.delete(editKey);
    else if (editKey) unkept.set(editKey, unsaved);
  };
  const orderId = await resolveCloudOrderId({ id: cloudOrderId || work.orderId, clientOrderId } as OrderRow, {
    waitMs: 0,
  });
  if (!orderId) throw new NotYetError("The order has not reached the cloud yet.");
  const order = await readOrder(orderId);
  const end = (unsaved: readonly string[], answer: EditedOrder = {}) => {
    noteUnsavedParts([orderId, clientOrderId], unsaved);
    return { ...answer, unsaved };
  };
  if (!order) return end([], await callCloud("updateOrderItemsInline", { ...wanted, orderId }));
  // the answer to an earlier try was lost
  if (isSaved(wanted, order)) return end(known);
  const { edit, disputed: others } = detailsOnTop(wanted, detailsBefore, order);
  // a discount that was only put back, nobody has saved
  const missed = others.filter((name) => name !== "discount" || edit.editedReason !== DISCOUNT_PUT_BACK);
  const { items, unsaved: disputed } = editOnTop(work, order);
  const { savedEdits } = order;
  const arrived = earlier.findLast(({ key }) => savedEdits?.includes(key) ?? true);
  // money was taken meanwhile, or the kitchen has begun, and the order takes additions only
  const isPaid = isSurelyPaid || takesAdditionsOnly(order, currentTime());
  const lostBefore = arrived && (unkept.get(arrived.key) ?? arrived.unsaved);
  const lost = [...(lostBefore ?? []), ...disputed, ...disputedText(missed)];
  const unsaved = [...lost, ...(isPaid ? unsavedOnPaid(order, items, edit) : [])];
  const isToCook = edit.sendToKitchen === true && !order.sentToKitchen;
  const isThere =
    !isToCook && haveSameLines(items, order.items ?? []) && unsavedDetails(edit, order).length === 0;
  if (isPaid && isThere) return end(unsaved);
  if (unsaved.join() !== kept.join() || unkept.has(editKey)) note(unsaved);
  const basedOn = readTime(order.updatedAt);
  const request = { ...guestOf(order), ...edit, orderId, items, ...(basedOn && { basedOn }) };
  const mode = isPaid && ({ paidOrderEditMode: "add_only" } as const);
  try {
    return end(unsaved, await callCloud("updateOrderItemsInline", { ...request, ...mode }));
  } catch (error) {
    // right after an outage all tills send at once, and the pause of a failed try may be a minute by then
    if (isOvertaken(error) && triesLeft > 0) {
      return sendEdit({ ...work, unsaved }, keep, isSurelyPaid, triesLeft - 1);
    }
    const { message, isFinal } = failureOf(error);
    const refusal = editRefusalOf(message);
    // not every cloud notices by `basedOn` that the order was paid since it was read. By now the work is kept with these
    if (refusal === "locked" && !isPaid) return sendEdit({ ...work, unsaved }, keep, true);
    // whoever hears of the refusal hears what it has lost besides: only what others have changed too is not in its lines
    if (refusal) note(lost);
    throw refusal && !isFinal ? new RefusedError(messageOf(recordOf(error).cause)) : error;
  }
}

/**
 * How long the reading may take, the attempt decides: with a limit of its own, a slow cloud that takes new orders would never
 * get a change.
 */
async function readOrder(orderId: CloudOrderId): Promise<OrderDoc | undefined> {
  const order = await readRecord(`${branchCollection("orders").path}/${orderId}`);
  return order && withOwnItems(withSoundLists(order));
}
