import { type DocumentReference, doc, type Transaction } from "firebase/firestore";
import { textOf } from "../../../base/text";
import { branchCollection } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { getStoredDeviceId } from "../../devices/binding";
import type { OrderDoc } from "../rules/order-document";
import { isOrderPaymentLockedForEdit } from "../rules/payment-state";
import { stateOf } from "../rules/state";
import { PaidOrderError } from "./paid-order";

/** What a screen needs to write its own changes into orders: their documents, and who it says has made the change. */

/** The order's document, or a new one. */
export function getOrderRef(orderId?: string): DocumentReference {
  const orders = branchCollection("orders");
  return orderId ? doc(orders, orderId) : doc(orders);
}

/** The order as it stands now, which decides what can still be changed, not the row that a screen holds. */
export async function readUnpaidOrder(
  transaction: Transaction,
  orderId: string,
  change: ConstructorParameters<typeof PaidOrderError>[0],
): Promise<OrderDoc> {
  const order = (await transaction.get(getOrderRef(orderId))).data() as OrderDoc | undefined;
  if (!order) throw new Error("The cloud has no such order.");
  refuseClosed(order);
  if (isOrderPaymentLockedForEdit(order)) throw new PaidOrderError(change);
  return order;
}

export function refuseClosed(order: OrderDoc): void {
  if (stateOf(order) !== "open") throw new Error("The order was cancelled, split or merged meanwhile.");
}

/** Who stands in the order as having changed it, when no employee has given a PIN. */
export function accountName(): string {
  const user = getCloud().auth.currentUser;
  return textOf(user?.email) || user?.uid || "unknown";
}

export const deviceName = () => getStoredDeviceId() || "REGISTER";
