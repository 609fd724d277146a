import { doc, query, where } from "firebase/firestore";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { askForDocument, askForDocuments } from "../cloud/follow";
import { readSettings } from "../platform/settings";
import { deletionEntryOf, isLikelyLocalId } from "./rules/ids";
import type { OrderDoc } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { isDeleted } from "./rules/state";
import type { OrderReference } from "./today-book";

/**
 * An order of any day, as the cloud has it. Its id leads straight to it; a number, which staff may have typed, to the first
 * order that has it, also as a ticket's parent. Fails when the cloud cannot be asked.
 */
export async function findInCloud({
  orderId = "",
  orderNumber = "",
}: OrderReference): Promise<OrderRow | undefined> {
  const orders = branchCollection("orders");
  if (orderId !== "" && !orderId.includes("/") && !isLikelyLocalId(orderId)) {
    const found = await awaitAnswer(askForDocument(doc(orders, orderId)));
    if (found.exists()) return { ...(found.data() as OrderRow), id: found.id };
  }
  const number = orderNumber.trim().replace(/^#/, "");
  // older orders have it as a number
  const forms = number === "" ? [] : /^\d+$/.test(number) ? [Number(number), number] : [number];
  for (const field of ["orderNumber", "parentOrderNumber"]) {
    for (const form of forms) {
      const { docs } = await awaitAnswer(askForDocuments(query(orders, where(field, "==", form))));
      if (docs[0]) return { ...(docs[0].data() as OrderRow), id: docs[0].id };
    }
  }
  return undefined;
}

/**
 * What has become of an order that the cloud once had. "lost": it is gone and nobody has deleted it, so an older copy of the
 * cloud's data was put back. Fails when the cloud cannot be asked.
 */
export async function fateOf(orderId: string, branch?: string): Promise<"there" | "deleted" | "lost"> {
  const order = await askForDocument(doc(branchCollection("orders", branch), orderId));
  if (order.exists()) return isDeleted(order.data() as OrderDoc) ? "deleted" : "there";
  // nobody copies the data of a cloud project by hand, and its log has other names
  if (!readSettings().localCloud) return "deleted";
  const entry = doc(branchCollection("securityLogs", branch), deletionEntryOf(orderId));
  return (await askForDocument(entry)).exists() ? "deleted" : "lost";
}
