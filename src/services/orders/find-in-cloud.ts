import { doc, query, where } from "firebase/firestore";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { askForDocument, askForDocuments } from "../cloud/follow";
import { isLikelyLocalId } from "./rules/ids";
import type { OrderRow } from "./rules/order-row";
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
