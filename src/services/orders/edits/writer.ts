import { collection, type DocumentReference, doc } from "firebase/firestore";
import { textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { getCloud, NO_ANSWER } from "../../cloud/client";
import { getRestaurantContext, getStoredDeviceId } from "../../identity/context";

/** Changes that a screen writes into the branch's orders itself, without a function of the cloud. */

export function ordersCollection() {
  return collection(getCloud().database, "branches", getRestaurantContext().branch, "orders");
}

/** The order's document, or a new one. */
export function getOrderRef(orderId?: string): DocumentReference {
  return orderId ? doc(ordersCollection(), orderId) : doc(ordersCollection());
}

/** Who stands in the order as having changed it, when no employee has given a PIN. */
export function accountName(): string {
  const user = getCloud().auth.currentUser;
  return textOf(user?.email) || user?.uid || "unknown";
}

export const deviceName = () => getStoredDeviceId() || "REGISTER";

const LIMIT = 10 * SECOND;

/** For what has to be known before anything is changed. */
export function answered<Result>(reading: Promise<Result>): Promise<Result> {
  return withLimit(reading, LIMIT, NO_ANSWER);
}

/** The kit keeps a write that finds no connection, and never ends it. */
export function settled(writing: Promise<void>): Promise<void> {
  return withLimit(
    writing,
    LIMIT,
    "The cloud does not answer. The change will be saved once the connection is back.",
  );
}
