import { centsOf } from "../../../../base/money";
import { textOf, wordOf } from "../../../../base/text";
import { moneyOf } from "../money/money";
import { recordsOf } from "../money/taken";
import type { OrderDoc } from "../order-document";
import { isCancelled, isMergedSource, isRefundTicket, isSplitSource, isUnsent, stateWord } from "../state";

/** What an order is to the figures of a day. The first that fits holds. */
export type SaleKind =
  /** For the kitchen alone, or only a sign of something that another order counts. */
  | "hidden"
  | "never-sent"
  /** Money given back on a ticket of its own. */
  | "refund"
  /** A ticket that takes dishes back. */
  | "taken-back"
  | "merged"
  | "split"
  /** Dishes added after the kitchen had the order, not paid yet. */
  | "added"
  | "no-show"
  | "deleted"
  | "cancelled"
  | "sale";

/** Fields that only some writers know. */
interface Marks {
  cancellationEvents?: { reason?: string }[];
}

export function saleKindOf(order: OrderDoc & Marks): SaleKind {
  if (order.isRefundDisplayOnly || order.isRemainingOrder || isForKitchen(order)) return "hidden";
  const isRefund = isRefundTicket(order);
  if (isRefund && order.isDeletedSource) return "hidden";
  if (isUnsent(order) || wordOf(order.sentMode) === "back") return "never-sent";
  if (isRefund) return "refund";
  if (wordOf(order.type) === "cancel_after_kitchen") return "taken-back";
  if (isMergedSource(order) || textOf(order.mergedIntoOrderId) !== "") return "merged";
  if (isSplitSource(order) || (Array.isArray(order.splitInto) && order.splitInto.length > 0)) return "split";
  if (wordOf(order.type) === "add_after_kitchen" && moneyOf(order).paid === 0) return "added";
  if (isNoShow(order)) return "no-show";
  if (order.isDeletedSource) return "deleted";
  return isCancelled(order) ? "cancelled" : "sale";
}

function isForKitchen({ isNegTicket, type, hiddenInRegister, orderNumber, subtotal, tax, total }: OrderDoc) {
  if (isNegTicket) return true;
  const isEmpty = [subtotal, tax, total].every((amount) => centsOf(amount) === 0);
  return type === "addon" && hiddenInRegister === true && (/-NEG$/i.test(textOf(orderNumber)) || isEmpty);
}

function isNoShow({ noshow, status, orderStatus, cancellationReason, cancellationEvents }: OrderDoc & Marks) {
  if (noshow === true) return true;
  const reason = textOf(cancellationReason) || textOf(recordsOf(cancellationEvents).at(-1)?.reason);
  const isSaid = ["no_show", "noshow"].includes(stateWord(reason));
  return isSaid && stateWord(status || orderStatus) === "cancelled";
}
