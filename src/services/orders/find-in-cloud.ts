import { awaitAnswer, branchCollection } from "../cloud/branch";
import { readSettings } from "../platform/settings";
import { deletionEntryOf, isLikelyLocalId } from "./rules/ids";
import type { OrderDoc } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { isDeleted } from "./rules/state";
import { withSoundLists } from "./rules/today/sound-lists";
import type { OrderReference } from "./today-book";

/**
 * An order of any day, as the cloud has it. Its id leads straight to it; a number, which staff may have typed, to the first
 * order that has it, also as a ticket's parent. Fails when the cloud cannot be asked.
 */
export async function findInCloud({
  orderId = "",
  orderNumber = "",
}: OrderReference): Promise<OrderRow | undefined> {
  const { readMatches, readRecord } = await import("../cloud/records");
  const { path } = branchCollection("orders");
  if (orderId !== "" && !orderId.includes("/") && !isLikelyLocalId(orderId)) {
    const found = await awaitAnswer(readRecord(`${path}/${orderId}`));
    if (found) return withSoundLists<OrderRow>({ ...found, id: orderId });
  }
  const number = orderNumber.trim().replace(/^#/, "");
  // older orders have it as a number
  const forms = number === "" ? [] : /^\d+$/.test(number) ? [Number(number), number] : [number];
  for (const field of ["orderNumber", "parentOrderNumber"]) {
    for (const form of forms) {
      const [found] = await awaitAnswer(readMatches(path, { [field]: form }));
      if (found) return withSoundLists<OrderRow>({ ...found.fields, id: found.id });
    }
  }
  return undefined;
}

/**
 * What has become of an order that the cloud once had. "lost": it is gone and nobody has deleted it, so an older copy of the
 * cloud's data was put back. Fails when the cloud cannot be asked.
 */
export async function fateOf(orderId: string, branch?: string): Promise<"there" | "deleted" | "lost"> {
  const { readRecord } = await import("../cloud/records");
  const order = await readRecord(`${branchCollection("orders", branch).path}/${orderId}`);
  if (order) return isDeleted(order as OrderDoc) ? "deleted" : "there";
  // nobody copies the data of a cloud project by hand, and its log has other names
  if (!readSettings().localCloud) return "deleted";
  const { path } = branchCollection("securityLogs", branch);
  return (await readRecord(`${path}/${deletionEntryOf(orderId)}`)) ? "deleted" : "lost";
}
