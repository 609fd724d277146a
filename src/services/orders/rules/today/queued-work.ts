import { centsOf } from "../../../../base/money";
import { firstText, isRecord, textOf } from "../../../../base/text";
import { readTime } from "../../../../base/time";
import type { CheckoutWork, EditWork, TaskOf } from "../../../outbox/rules/work";
import { customerFields, readCustomerInfo } from "../customer-info";
import { type DetailsBefore, detailsOf } from "../edits/details";
import type { LineEdit } from "../edits/saved-edit";
import { readLines } from "../items/line";
import { passingFields } from "../metadata";
import { isRecorded, type Payment } from "../money/pay";
import { tenderOf } from "../money/taken";
import type { OrderDoc, OrderMetadata, PaymentDetails } from "../order-document";
import type { OrderRow } from "../order-row";
import { calculateCartTotalsFromCart, storedTotals } from "../totals";

/**
 * What the tasks in a device's queues say of their orders. Tasks are stored before anything else: after a power cut they know
 * what the board has lost.
 */

/** Money taken on this device that the cloud's copy of the order does not show yet. */
export interface QueuedPayment extends Payment {
  id: string;
  /** Since when it no longer waits in a queue. */
  sentAt?: number;
}

/** Cash that the cloud refuses is in the drawer all the same; a card that it refuses has paid nothing. */
export function isRefusedCard({ type, payload, isRefused }: TaskOf): boolean {
  return isRefused === true && type === "updateOrderPayment" && tenderOf(payload.paymentType) === "card";
}

export function queuedPaymentsOf(tasks: readonly TaskOf[]): QueuedPayment[] {
  return tasks.flatMap(({ type, payload, createdAt }) => {
    if (type !== "updateOrderPayment" || !isRecord(payload.paymentDetails)) return [];
    const details = payload.paymentDetails as PaymentDetails;
    const id = firstText(details.paymentIntentId, details.paymentId, details.terminalRef);
    // without an id nobody could tell whether the copy has it
    if (id === "" || centsOf(details.applyAmount ?? details.amountReceived) <= 0) return [];
    return [
      { id, tender: tenderOf(payload.paymentType), details, at: details.takenAt ?? readTime(createdAt) ?? 0 },
    ];
  });
}

export function withoutRecorded(payments: readonly QueuedPayment[], order: OrderDoc): QueuedPayment[] {
  return payments.filter(({ id }) => !isRecorded(order, { paymentId: id }));
}

/** Whether the order is to be voided, since when, and whether the cloud has said no. */
export function queuedVoidOf(tasks: readonly TaskOf[]): { at: number; isRefused: boolean } | undefined {
  const task = tasks.find(({ type }) => type === "voidOrder");
  return task && { at: readTime(task.createdAt) ?? 0, isRefused: task.isRefused === true };
}

interface QueuedEdit {
  patch: Partial<OrderDoc>;
  detailsBefore?: DetailsBefore;
  at: number;
  lineEdits: readonly LineEdit[];
  isRefused: boolean;
}

/** What was changed on the order and has still to reach the cloud. */
export function queuedEditOf(tasks: readonly TaskOf[]): QueuedEdit | undefined {
  const task = tasks.findLast(({ type }) => type === "m2EditSave" || type === "m2_editOrder");
  // no edit leaves an order without any line
  if (!task || (task.payload as EditWork).items.length === 0) return undefined;
  const { idempotencyKey, items, startItems, earlier, detailsBefore } = task.payload as EditWork;
  return {
    ...(detailsBefore && { detailsBefore }),
    patch: detailsOf(task.payload as EditWork) as Partial<OrderDoc>,
    at: readTime(task.createdAt) ?? 0,
    lineEdits: [{ idempotencyKey, items, startItems, earlier }],
    isRefused: task.isRefused === true,
  };
}

/**
 * Why the cloud refuses something that was done on the order. A refused void does not count: nothing of it stays on the
 * board, and whoever wanted it is told.
 */
export function refusalOf(tasks: readonly TaskOf[]): string | undefined {
  return tasks.find(({ type, isRefused }) => isRefused && type !== "voidOrder")?.deadReason;
}

/** The order that a task is to create; nothing for other tasks. The branch's tax rate is for orders without one. */
export function orderOfTask({ payload, createdAt }: TaskOf, branchTaxRate: number): OrderRow | undefined {
  if (!("cartItems" in payload) || !Array.isArray(payload.cartItems)) return undefined;
  const { cartItems: items, clientOrderId, metadata, customerInfo }: CheckoutWork = payload;
  const id = textOf(clientOrderId);
  if (id === "" || items.length === 0) return undefined;
  const said: OrderMetadata = { ...payload, ...metadata };
  const { taxRate = branchTaxRate } = said;
  const terms = { discount: said.orderDiscount, taxRate, taxExempt: said.taxExempt === true };
  const isSaid = ([, value]: [string, unknown]) => value !== undefined && value !== "";
  const told = { ...customerInfo, ...Object.fromEntries(Object.entries(said).filter(isSaid)) };
  const guest = Object.entries(customerFields(readCustomerInfo(told)));
  return {
    ...passingFields({ createdAtClient: createdAt, ...said }),
    id,
    clientOrderId: id as OrderRow["clientOrderId"],
    items,
    ...storedTotals(said.localTotals ?? calculateCartTotalsFromCart(readLines(items), terms)),
    displayNumber: firstText(said.localDisplayNumber, said.displayNumber) || undefined,
    ...Object.fromEntries(guest.filter(isSaid)),
    taxRate,
    taxExempt: said.taxExempt === true || undefined,
    ...(said.orderDiscount?.type && {
      discountType: said.orderDiscount.type,
      discountValue: said.orderDiscount.value,
    }),
    paymentStatus: "pending",
  };
}
