import { firstText, textOf, wordOf } from "../../../base/text";
import type { OrderDoc } from "./order-document";

/** What an order is as a whole. That single lines of it were voided says nothing of it. */
export type OrderState =
  | "open"
  /** Nothing of it is made or paid any more. */
  | "cancelled"
  /** Other tickets stand for it: it was split or merged. */
  | "replaced"
  /** It asks nobody for money: it takes something back, is for the kitchen alone, or was never sent. */
  | "no-bill";

export function stateOf(order: OrderDoc): OrderState {
  const isForKitchen = order.isNegTicket === true || order.isRemainingOrder === true;
  if (takesBack(order) || isForKitchen || isUnsent(order)) return "no-bill";
  if (isReplaced(order)) return "replaced";
  return isCancelled(order) ? "cancelled" : "open";
}

/** Voided, cancelled, deleted, or its guest never came. */
export function isCancelled(order: OrderDoc): boolean {
  return (
    ["cancelled", "voided", "void_order", "noshow", "no_show"].includes(statusOf(order)) ||
    stateWord(order.cancellationReason) === "no_show" ||
    order.noshow === true ||
    Boolean(order.noshowAt || order.cancelledAt) ||
    isDeleted(order)
  );
}

export function isDeleted(order: OrderDoc): boolean {
  return Boolean(order.isDeletedSource || order.deleted || order.deletedAt || statusOf(order) === "deleted");
}

export function isReplaced(order: OrderDoc): boolean {
  return isSplitSource(order) || isMergedSource(order);
}

export function isSplitSource(order: OrderDoc): boolean {
  return order.isSplitParent === true || statusOf(order) === "split_source";
}

export function isMergedSource(order: OrderDoc): boolean {
  return order.isMergedSource === true || statusOf(order) === "merged_source";
}

export function waitsForMoney({ orderStatus }: OrderDoc): boolean {
  return textOf(orderStatus).startsWith("AWAITING_");
}

/** As an order begins that guests have made by themselves, and that nobody has paid yet. */
export const HELD_BACK = { orderStatus: "AWAITING_CASH", sentToKitchen: false };

/** Whether guests made the order by themselves, and have to pay before the kitchen makes it. */
export function isHeldBack(order: OrderDoc): boolean {
  return !order.sentToKitchen && waitsForMoney(order);
}

/** Whether somebody has left the order on the order screen without sending it. */
export function isUnsent(order: OrderDoc): boolean {
  return (
    order.unsent === true ||
    order.isUnsent === true ||
    statusOf(order) === "unsent" ||
    stateWord(firstText(order.source, order.orderSource)) === "m2_unsent"
  );
}

function takesBack(order: OrderDoc): boolean {
  return order.type === "cancel_after_kitchen" || order.isRefundDisplayOnly === true || isRefundTicket(order);
}

/**
 * Whether this is the ticket of money that was given back, which is no order. A ticket that only shows a refund stands on the
 * board.
 */
export function isRefundTicket({ type, orderNumber, isRefundDisplayOnly }: OrderDoc): boolean {
  return isRefundDisplayOnly !== true && (wordOf(type) === "refund" || /-R\d*$/i.test(textOf(orderNumber)));
}

const statusOf = ({ status, orderStatus }: OrderDoc) => stateWord(firstText(status, orderStatus));

/** "No Show", "no-show" and "no_show" are one state. */
export function stateWord(state: unknown): string {
  return textOf(state)
    .toLowerCase()
    .replace(/[\s_-]+/g, "_");
}
