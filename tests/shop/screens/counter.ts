import { currentTime } from "../../../src/base/clock";
import { dayKey, SECOND } from "../../../src/base/time";
import { type Figures, reportOn } from "../../../src/screens/reports/figures/summary";
import { readRun } from "../../../src/screens/reports/run";
import { getCloud } from "../../../src/services/cloud/client";
import { sendMessage } from "../../../src/services/frames/frames";
import type { DayRange, FrameMessages } from "../../../src/services/frames/messages";
import { getRestaurantContext } from "../../../src/services/identity/context";
import { Brain } from "../../../src/services/menu/brain";
import { followStock, isOutOfStock } from "../../../src/services/menu/out-of-stock";
import { firstPicks, tapCard } from "../../../src/services/menu/rules/quick/quick-choices";
import { newLine } from "../../../src/services/menu/rules/quick/quick-line";
import { indexQuickMenu } from "../../../src/services/menu/rules/quick/quick-tree";
import { queueEdit } from "../../../src/services/orders/edits/send-edit";
import { createCancelAfterKitchenTicket } from "../../../src/services/orders/edits/tickets";
import { handOver } from "../../../src/services/orders/hand-over";
import { readResolvedOrder } from "../../../src/services/orders/resolves";
import { WALK_IN } from "../../../src/services/orders/rules/customer-info";
import { detailsBefore } from "../../../src/services/orders/rules/edits/details";
import { readLines } from "../../../src/services/orders/rules/items/line";
import { collectItemsFromTicket } from "../../../src/services/orders/rules/items/order-items";
import { toOrderItem } from "../../../src/services/orders/rules/items/written-line";
import { payOrder as book } from "../../../src/services/orders/rules/money/pay";
import { getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import type { ClientOrderId, OrderItem, Tender } from "../../../src/services/orders/rules/order-document";
import { type OrderRow, orderDayOf, orderIdOf } from "../../../src/services/orders/rules/order-row";
import { namesOf } from "../../../src/services/orders/rules/today/today-order";
import { calculateCartTotalsFromCart, storedTotals } from "../../../src/services/orders/rules/totals";
import { listDeadLetters, listTasks, QUEUES, readTask } from "../../../src/services/outbox/tasks";
import {
  clearTheWay,
  endCharge,
  findRun,
  isFreeFor,
  startCharge,
  takeUpCharges,
} from "../../../src/services/payments/card/run";
import { shownOf } from "../../../src/services/payments/rules/card/charge";
import { describePayment, takePayment } from "../../../src/services/payments/take-payment";

/**
 * The order screen, the payment screen and the reports of a till without their look: what they store, queue, read and tell
 * the shell.
 */

getCloud();
Brain.startAutoSync({ hasOnlyQuickViews: true });
followStock(getRestaurantContext().branch);
const terms = { taxRate: 8, taxExempt: false };

/** Whoever has the till's orders hears of what was done here. */
export const tell = {
  order: (order: OrderRow) =>
    sendMessage(window.parent, "zuriz-ivere-v2:local-order-created", { order: { ...order } }),
  edit: (edit: FrameMessages["zuriz-ivere-v2:order-edit-optimistic"]) =>
    sendMessage(window.parent, "zuriz-ivere-v2:order-edit-optimistic", edit),
  payment: (payment: FrameMessages["zuriz-ivere-v2:payment-optimistic"]) =>
    sendMessage(window.parent, "zuriz-ivere-v2:payment-optimistic", payment),
};

/** One of a dish, as the menu of this till sells it by now. Nothing without a menu, and of what has run out. */
export function tapDish(id: string): OrderItem | undefined {
  const copy = Brain.getM2QuickMenu();
  const menu = copy && { ...indexQuickMenu(copy), isSoldOut: isOutOfStock };
  const tap = menu && tapCard(menu, firstPicks(menu), { id });
  return tap?.does === "add" ? toOrderItem(newLine(menu!, tap.picks)!) : undefined;
}

/** Fails with a message for the cashier; then there is no order. */
export function takeOrder(
  key: string,
  items: OrderItem[],
  way: "checkout" | "kitchen" = "checkout",
  readyAt?: number,
): void {
  const lines = readLines(items).map(({ stored, ...line }) => line);
  const { order } = handOver(
    { key, lines, note: "", customer: WALK_IN, terms, readyAt, viewId: "main" },
    way,
  );
  tell.order(order);
}

/** One line as it is from now on: another one, another number of units, or none. */
export interface LineChange {
  line: OrderItem;
  quantity: number;
}

/** `order` as the till shows it. Answers the name of the edit, unless the order had not set out yet. */
export function editOrder(order: OrderRow, { line, quantity }: LineChange): string | undefined {
  const startItems = collectItemsFromTicket(order);
  const isNew = !startItems.some(({ lineId }) => lineId === line.lineId);
  const lines = readLines(isNew ? [...startItems, line] : startItems).map((each) =>
    each.lineId !== line.lineId ? each : quantity > 0 ? { ...each, quantity } : { ...each, voided: true },
  );
  const items = lines.map(toOrderItem);
  const reference = referenceOf(order);
  const said = { editedReason: "items_updated", editedSource: "m2_edit", seenEdits: order.savedEdits };
  const { idempotencyKey } = queueEdit({ ...reference, items, startItems, ...said });
  const discount = { type: order.discountType, value: order.discountValue ?? 0 };
  const totals = storedTotals(calculateCartTotalsFromCart(lines, { ...terms, discount }));
  tell.edit({ ...reference, items, startItems, idempotencyKey, ...totals });
  const name = order.clientOrderId ?? orderIdOf(order);
  return readTask(QUEUES.orderEdits, `m2edit_${name}`)?.payload.idempotencyKey;
}

function referenceOf(order: OrderRow) {
  const orderId = orderIdOf(order) as ClientOrderId;
  const cloudOrderId = readResolvedOrder(orderId)?.orderId;
  return { orderId, clientOrderId: order.clientOrderId!, ...(cloudOrderId && { cloudOrderId }) };
}

/** An order of an earlier day is for now: without a time it would belong to that day. */
export function clearTime(order: OrderRow): void {
  const items = collectItemsFromTicket(order);
  const scheduledFor = orderDayOf(order) === dayKey(currentTime()) ? null : currentTime();
  const said = { editedReason: "items_updated", editedSource: "m2_edit", seenEdits: order.savedEdits };
  const reference = referenceOf(order);
  const time = { scheduledFor, detailsBefore: detailsBefore(order, { scheduledFor }) };
  const { idempotencyKey } = queueEdit({ ...reference, items, startItems: items, ...time, ...said });
  tell.edit({ ...reference, scheduledFor, idempotencyKey });
}

/** Fails when the order has none of them any more, and without the cloud. */
export async function cancelUnits(order: OrderRow, lineId: string, count: number): Promise<void> {
  const line = order.items?.find((item) => item.lineId === lineId);
  await createCancelAfterKitchenTicket(order, line!, count, { reason: "other" });
}

export interface TakenPayment {
  id: string;
  tender: Tender;
  cents: number;
}

/** `order` as the till shows it. Fails with a message for the cashier; then nothing is paid. */
export function payOrder(order: OrderRow, { id, tender, cents }: TakenPayment): void {
  const due = order.balanceDueCents ?? order.totalCents ?? 0;
  const { paymentDetails: details = {}, paymentStatus } = takePayment({
    order,
    tender,
    appliedCents: cents,
    receivedCents: cents,
    serviceFees: [],
    isFull: cents >= due,
    paymentId: id,
  });
  const paid = book(order, { tender, details, at: currentTime() });
  tell.payment({
    orderId: orderIdOf(order),
    clientOrderId: order.clientOrderId!,
    paymentId: id,
    total: paid.total,
    amountPaid: paid.amountPaid,
    cashPaid: paid.cashPaid,
    cardPaid: paid.cardPaid,
    paymentStatus,
    paymentType: tender,
  });
}

/** As the payment screen does once the shell has its orders, for what a closed one has left. */
setTimeout(takeUpCharges, SECOND);

/** Answers whether a reader was asked: not while a card of the order may still be charged, nor for what was paid meanwhile. */
export async function payByCard(order: OrderRow, findDue: () => number): Promise<boolean> {
  const names = namesOf(order);
  if ((await clearTheWay({ tender: "card", names })) !== "take") return false;
  const cents = findDue();
  if (cents <= 0) return false;
  const payment = describePayment({
    order,
    tender: "card",
    appliedCents: cents,
    receivedCents: cents,
    serviceFees: [],
    isFull: true,
  });
  const displayNumber = getDisplayNumber(order);
  startCharge({ names, displayNumber, amountCents: cents, payment, isTest: false, road: "cloud" });
  return true;
}

/** Back on the prompt of the reader; answers whether there is one. */
export function leaveCard(order: OrderRow): boolean {
  const run = findRun(namesOf(order));
  if (!run || shownOf(run.attempt.charge) !== "prompt") return false;
  endCharge(run, "back");
  return true;
}

/** Answers whether cash may be taken: while a card may still be charged, this cashier waits. */
export async function mayTakeCash(order: OrderRow): Promise<boolean> {
  return (await clearTheWay({ tender: "cash", names: namesOf(order) })) === "take";
}

/** Right before it is taken: a card that had waited for the same thing may be first. */
export const isFreeForCash = (order: OrderRow) => isFreeFor({ tender: "cash", names: namesOf(order) });

/** Fails when something of it could not be read. */
export async function readReport(days: DayRange): Promise<Figures> {
  const { sales, payouts, missing } = await readRun(getRestaurantContext().branch, days);
  if (missing.length > 0) throw new Error(missing.join(" "));
  return reportOn(sales, payouts).figures;
}

export function listUnsent(): string[] {
  const queues = Object.values(QUEUES);
  return queues.flatMap((queue) => [...listTasks(queue), ...listDeadLetters(queue)]).map(({ id }) => id);
}

/** What the cloud will not take, as long as nobody has mended that. */
export const listRefused = () =>
  listDeadLetters(QUEUES.payments).flatMap(({ id, isRefused }) => (isRefused ? id : []));

/** By the names that `editOrder` gives them. */
export function listUnsentEdits(): (string | undefined)[] {
  return listTasks(QUEUES.orderEdits).map(({ payload }) => payload.idempotencyKey);
}
