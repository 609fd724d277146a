import { signInWithEmailAndPassword } from "firebase/auth";
import { collection, doc, onSnapshot, setDoc } from "firebase/firestore";
import { startCloud } from "../src/services/cloud/client";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";

/** A screen that takes orders and follows all of the branch, for tests/frames.test.ts. */

const { auth, database } = startCloud({ experimentalForceLongPolling: location.search !== "" });
let shown: string[] = [];

export async function signIn({ email, password, branch }: TestRestaurant): Promise<void> {
  await signInWithEmailAndPassword(auth, email, password);
  const orders = collection(database, `branches/${branch}/orders`);
  onSnapshot(orders, { includeMetadataChanges: true }, ({ docs }) => {
    shown = docs.filter(({ metadata }) => !metadata.hasPendingWrites).map(({ id }) => id);
  });
}

/** Ends once the cloud has the order. */
export function takeOrder(branch: string, id: string): Promise<void> {
  return setDoc(doc(database, `branches/${branch}/orders/${id}`), { total: 5 });
}

/** The orders that the cloud has, as far as this screen knows. */
export const shownOrders = () => shown;
