import { type DocumentReference, doc } from "firebase/firestore";
import { textOf } from "../../../base/text";
import { branchCollection } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { getStoredDeviceId } from "../../devices/binding";

/** Where a screen writes its own changes of orders, and who and where it says that it is. */

/** The order's document, or a new one. */
export function getOrderRef(orderId?: string): DocumentReference {
  const orders = branchCollection("orders");
  return orderId ? doc(orders, orderId) : doc(orders);
}

/** Who stands in the order as having changed it, when no employee has given a PIN. */
export function accountName(): string {
  const user = getCloud().auth.currentUser;
  return textOf(user?.email) || user?.uid || "unknown";
}

export const deviceName = () => getStoredDeviceId() || "REGISTER";
