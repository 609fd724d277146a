import { readNumber } from "../../../src/base/money";
import { recordOf, textOf } from "../../../src/base/text";
import { readTime } from "../../../src/base/time";
import type { EditedOrder } from "../../../src/services/cloud/rules/functions";
import { recalcOrderTotalsFromItems } from "../../../src/services/orders/rules/edits/item-total";
import { PAID_EDIT, paidEditFault } from "../../../src/services/orders/rules/edits/saved-edit";
import { newLineId } from "../../../src/services/orders/rules/items/line";
import { paidFiguresAfter } from "../../../src/services/orders/rules/money/pay";
import type {
  DiscountType,
  OrderDoc,
  OrderItem,
  OrderType,
} from "../../../src/services/orders/rules/order-document";
import { isOrderPaymentLockedForEdit } from "../../../src/services/orders/rules/payment-state";
import { isCancelled, isReplaced } from "../../../src/services/orders/rules/state";
import { DELETE_FIELD, SERVER_TIME } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { readAmount } from "./amounts";
import { findOrder, readBranchSettings, toChanges } from "./store";

/** More would not fit into one document. */
const MOST_LINES = 1000;

/**
 * Saves the lines of an order, complete as they were sent, with its guest, ready time, discount and exemption. Money that
 * was taken stays taken; to such an order lines are only added. Sent twice, it has the effect of once.
 */
export const updateOrderItemsInline: CallableFunction<"updateOrderItemsInline"> = (data, context) => {
  const branch = branchOf(data, context);
  const items = readItems(data.items);
  return context.database.transaction((transaction): EditedOrder => {
    const { path, order } = findOrder(transaction, branch, data.orderId);
    refuseGone(order);
    if (isOrderPaymentLockedForEdit(order)) {
      const fault =
        data.paidOrderEditMode === "add_only" ? paidEditFault(order.items ?? [], items) : "locked";
      if (fault) throw new Refusal("failed-precondition", PAID_EDIT[fault]);
    }
    const terms = {
      ...readDiscount(data),
      ...(typeof data.taxExempt === "boolean" && { taxExempt: data.taxExempt }),
    };
    const { taxRate } = readBranchSettings(transaction, branch);
    const totals = recalcOrderTotalsFromItems(items, { ...order, ...terms }, taxRate);
    const figures = paidFiguresAfter(order, { ...terms, items, ...totals });
    const isDue = figures.balanceDueCents > 0;
    const hasVoids = items.some(({ voided }) => voided === true);
    transaction.update(
      path,
      toChanges({
        items,
        ...totals,
        ...figures,
        ...terms,
        ...readGuest(data),
        ...(isDue && { paidAt: DELETE_FIELD }),
        hasVoids,
        wasEdited: true,
        editedAt: SERVER_TIME,
        editedReason: textOf(data.editedReason) || "items_updated",
        editedSource: textOf(data.editedSource) || "m2_edit",
        updatedAt: SERVER_TIME,
      }),
    );
    const { orderNumber } = order;
    return { items, orderNumber, ...totals, ...figures } as EditedOrder;
  });
};

/** Of an order on which no money was taken; the type null clears it. */
export const setOrderDiscount: CallableFunction<"setOrderDiscount"> = (data, context) => {
  const branch = branchOf(data, context);
  return context.database.transaction((transaction) => {
    const { id, path, order } = findOrder(transaction, branch, data.orderId);
    refuseGone(order);
    if (isOrderPaymentLockedForEdit(order)) throw new Refusal("failed-precondition", PAID_EDIT.locked);
    const terms = readDiscount({ discountType: data.type, discountValue: data.value });
    const { taxRate } = readBranchSettings(transaction, branch);
    const totals = recalcOrderTotalsFromItems(order.items ?? [], { ...order, ...terms }, taxRate);
    const figures = paidFiguresAfter(order, { ...terms, ...totals });
    transaction.update(path, toChanges({ ...totals, ...figures, ...terms, updatedAt: SERVER_TIME }));
    return { success: true, orderId: id };
  });
};

function refuseGone(order: OrderDoc): void {
  if (isReplaced(order)) {
    throw new Refusal("failed-precondition", "It was split or merged. Open the tickets that took its place.");
  }
  if (isCancelled(order)) throw new Refusal("failed-precondition", "It was cancelled meanwhile.");
}

function readItems(sent: unknown): OrderItem[] {
  const items = Array.isArray(sent) ? sent.map((item) => recordOf(item) as OrderItem) : [];
  if (items.length === 0) throw new Refusal("invalid-argument", "An edit needs all lines of its order.");
  if (items.length > MOST_LINES) throw new Refusal("invalid-argument", "These are too many lines.");
  for (const item of items) readAmount(item.totalPrice, "price");
  return items.map((item) => ({ ...item, lineId: textOf(item.lineId) || newLineId() }));
}

/** Missing altogether, the order keeps its own. */
function readDiscount(data: { discountType?: unknown; discountValue?: unknown }) {
  if (data.discountType === undefined) return {};
  const type = textOf(data.discountType).toLowerCase();
  const value = readAmount(data.discountValue, "discount") ?? 0;
  const isSet = (type === "percent" || type === "cash") && value > 0;
  // stored as absent, an older discount would come back
  return isSet
    ? { discountType: type as DiscountType, discountValue: value }
    : { discountType: null, discountValue: 0 };
}

const GUEST = ["customerName", "customerPhone", "customerPhoneNormalized", "deliveryAddress"] as const;

function readGuest(data: { [field: string]: unknown } | object): Partial<OrderDoc> {
  const given = recordOf(data);
  const texts = GUEST.filter((field) => given[field] !== undefined).map((field) => [
    field,
    textOf(given[field]),
  ]);
  const lead = readNumber(given.kitchenLeadTimeMin);
  return {
    ...Object.fromEntries(texts),
    ...(textOf(given.orderType) && { orderType: textOf(given.orderType) as OrderType }),
    ...(given.scheduledFor !== undefined && { scheduledFor: readTime(given.scheduledFor) ?? null }),
    ...(lead !== undefined && { kitchenLeadTimeMin: lead }),
  } as Partial<OrderDoc>;
}
