import { firstText, textOf } from "../../../base/text";
import { isSubTicket } from "./order-list";
import type { OrderRow } from "./order-row";
import { isCancelled, stateWord } from "./state";

/** What sort of order it is, whatever its state and its money. */

/** Whether an order is shown among the voided ones: also a ticket that takes something back, whose order goes on. */
export function isVoidedPanelOrder(order: OrderRow): boolean {
  return isCancelled(order) || order.type === "cancel_after_kitchen";
}

interface KitchenStates {
  kitchenStatus?: string;
  orderKitchenStatus?: string;
}

export function isKitchenDonePanelOrder(order: OrderRow & KitchenStates): boolean {
  return [order.kitchenStatus, order.orderKitchenStatus, order.orderStatus, order.status].some((status) =>
    ["done", "completed"].includes(stateWord(status)),
  );
}

/** Fields that name a provider. */
interface Providers {
  provider?: string;
  externalProvider?: string;
  paymentProvider?: string;
}

/**
 * Whether it came through the delivery service OrderOut. That stands in the fields which name a provider, in fields
 * of the service's own, or in the id; what a guest or a dish is called says nothing.
 */
export function isOrderOutDeliveryOrder(order: OrderRow & Providers): boolean {
  const { source, orderSource, provider, externalProvider, paymentProvider, paymentType } = order;
  const named = [source, orderSource, provider, externalProvider, paymentProvider, paymentType];
  if (named.some((name) => /order[\s_-]*out/i.test(textOf(name)))) return true;
  if (/^orderout_/i.test(firstText(order.id, order.orderId, order.clientOrderId, order.idempotencyKey))) {
    return true;
  }
  for (const name in order) {
    const value: unknown = /^orderout/i.test(name) && order[name as keyof OrderRow];
    if (value && String(value).trim() !== "") return true;
  }
  return false;
}

/** Whether an order was changed after it was placed, or is a ticket with such a change. */
export function isEditedPanelOrder(order: OrderRow): boolean {
  const { wasEdited, editedAt, editedBy, editedReason, editedSource, items = [] } = order;
  const isMarked = wasEdited === true || Boolean(editedAt || editedBy || editedReason || editedSource);
  const isAddition = isSubTicket(order) && order.type !== "cancel_after_kitchen";
  return isMarked || isAddition || items.some(({ voided }) => voided === true);
}
