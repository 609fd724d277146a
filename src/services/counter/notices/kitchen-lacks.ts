import { MINUTE, readTime } from "../../../base/time";
import { endOfLastNight } from "../../kitchen-print/rules/to-cook";
import { haveSameLines } from "../../orders/rules/edits/saved-edit";
import { isLate } from "../../orders/rules/late";
import { moneyOf } from "../../orders/rules/money/money";
import { isLikelyLocalRow, leadMinutesOf, type OrderRow, startOfCooking } from "../../orders/rules/order-row";
import { isCancelled, isHeldBack } from "../../orders/rules/state";
import type { EditWork, TaskOf } from "../../outbox/rules/work";

/** What the cooks have to hear from a person: an order, what was changed on it, or that nobody wants it any more. */
export type Lack = "order" | "change" | "end";

/**
 * What the kitchen lacks while this piece of work waits for the cloud. `others` is all that waits for the same order, the
 * oldest first. An order that this device does not know counts as one that is being made.
 */
export function lackOf(
  task: TaskOf,
  order: OrderRow | undefined,
  others: readonly TaskOf[],
  now: number,
): Lack | undefined {
  const isVoid = task.type === "voidOrder";
  const isMoot = !isVoid && others.some(({ type }) => type === "voidOrder");
  const start = others.find((other) => bringsOrder(other, order));
  const isStopped = order !== undefined && isPutOff(order, { others, start, now });
  const isNothing = (work: TaskOf) => order && !isStopped && needsNoReceipt(work, order, now);
  if (isMoot || isNothing(task)) return undefined;
  if (bringsOrder(task, order)) return isLate(task, now) && !isStopped ? "order" : undefined;
  if (!isVoid && !isOfDishes(task)) return undefined;
  if (!start && order && waitsForItsMoney(order)) return undefined;
  if (isVoid && start && isNothing(start)) return undefined;
  // by then somebody has brought the order's receipt, which says nothing of this; a later one says it all
  const isNews = start ? isLate(start, readTime(task.createdAt) ?? now) : isLate(task, now);
  if (!isNews) return undefined;
  return isVoid ? "end" : "change";
}

/**
 * Whether the order is for later now, and the cooks go on with it, as they had it before by its ticket, or by the receipt of
 * an order that waits here.
 */
function isPutOff(
  order: OrderRow,
  { others, start, now }: { others: readonly TaskOf[]; start: TaskOf | undefined; now: number },
): boolean {
  if (startOfCooking(order) <= now) return false;
  return others.some(({ payload, createdAt }) => {
    const movedAt = readTime(createdAt) ?? now;
    if (start && !isLate(start, movedAt)) return false;
    const before = (payload as Partial<EditWork>).detailsBefore?.["ready time"] ?? [];
    const lead = leadMinutesOf(order) * MINUTE;
    return before.some((time) => Number(time) - lead <= (start ? movedAt : now));
  });
}

/** Whether the kitchen begins with the order by this piece of work. */
function bringsOrder({ type, payload }: TaskOf, order: OrderRow | undefined): boolean {
  if (type === "m2_placeOrder") return !order || isLikelyLocalRow(order);
  if (type === "m2EditSave") return payload.sendToKitchen === true;
  if (type !== "updateOrderPayment" || !order || !waitsForItsMoney(order)) return false;
  // the last part of a bill does not say that it settles it
  const { paid, total } = moneyOf(order);
  return payload.paymentStatus === "paid" || paid >= total;
}

/** Guests have made it by themselves. Once it is voided, only the second mark still says so. */
const waitsForItsMoney = (order: OrderRow) =>
  isHeldBack(order) || (isCancelled(order) && order.sentToKitchen === false);

/** A discount or the guest's name is nothing to the cooks. */
function isOfDishes({ type, payload }: TaskOf): boolean {
  if (type !== "m2EditSave" && type !== "m2_editOrder") return false;
  const { startItems, items, scheduledFor }: EditWork = payload;
  return !startItems || scheduledFor !== undefined || !haveSameLines(startItems, items);
}

/**
 * Whether nobody has to bring the order's receipt to the kitchen: it is cooked another time, or the cloud has it, and so has
 * the kitchen, as only the answer was lost. What was taken last night was eaten then, and gets no ticket any more.
 */
function needsNoReceipt(task: TaskOf, order: OrderRow, now: number): boolean {
  const isThere = task.type === "m2_placeOrder" && !isLikelyLocalRow(order);
  const begin = startOfCooking(order);
  const isEaten = Math.max(begin, readTime(task.createdAt) ?? now) < endOfLastNight(now);
  return isThere || begin > now || isEaten;
}
