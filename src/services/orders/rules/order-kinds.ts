import { firstText, textOf } from "../../../base/text";
import { isSubTicket } from "./order-list";
import type { OrderRow } from "./order-row";

/** What sort of order it is, as far as its money does not decide that. */

/** "No Show", "no-show" and "no_show" are one state. */
function stateOf(status: unknown): string {
  return textOf(status)
    .toLowerCase()
    .replace(/[\s_-]+/g, "_");
}

/** Voided, cancelled or never fetched, or a ticket that takes something back. */
export function isVoidedPanelOrder(order: OrderRow): boolean {
  return (
    ["cancelled", "voided", "void_order", "noshow", "no_show"].includes(
      stateOf(firstText(order.status, order.orderStatus)),
    ) ||
    stateOf(order.cancellationReason) === "no_show" ||
    order.noshow === true ||
    order.isDeletedSource === true ||
    order.type === "cancel_after_kitchen"
  );
}

interface KitchenStates {
  kitchenStatus?: string;
  orderKitchenStatus?: string;
}

export function isKitchenDonePanelOrder(order: OrderRow & KitchenStates): boolean {
  return [order.kitchenStatus, order.orderKitchenStatus, order.orderStatus, order.status].some((status) =>
    ["done", "completed"].includes(stateOf(status)),
  );
}

const PROVIDER_FIELDS = [
  "source",
  "orderSource",
  "provider",
  "externalProvider",
  "paymentProvider",
  "paymentType",
];

/**
 * Whether it came through the delivery service OrderOut. That stands in the fields which name a provider, in fields
 * of the service's own, or in the id; what a guest or a dish is called says nothing.
 */
export function isOrderOutDeliveryOrder(order: OrderRow): boolean {
  const id = firstText(order.id, order.orderId, order.clientOrderId, order.idempotencyKey);
  return (
    /^orderout_/i.test(id) ||
    Object.entries(order).some(([name, value]) => {
      if (/^orderout/i.test(name)) return value !== false && String(value ?? "").trim() !== "";
      return PROVIDER_FIELDS.includes(name) && stateOf(value).replaceAll("_", "").includes("orderout");
    })
  );
}

/** Changed after it was placed, or a ticket with such a change. */
export function isEditedPanelOrder(order: OrderRow): boolean {
  const { wasEdited, editedAt, editedBy, editedReason, editedSource, items = [] } = order;
  const isMarked = wasEdited === true || Boolean(editedAt || editedBy || editedReason || editedSource);
  const isAddition = isSubTicket(order) && order.type !== "cancel_after_kitchen";
  return isMarked || isAddition || items.some(({ voided }) => voided === true);
}
