import { deleteField, serverTimestamp, updateDoc } from "firebase/firestore";
import { awaitWrite } from "../../cloud/branch";
import { promptPinForPermission } from "../../permissions/prompts";
import { plainCopy } from "../rules/copies";
import { recalcOrderTotalsFromItems } from "../rules/edits/item-total";
import { mergeEditedLines, sanitizeOrderItems, voidOrgNegPairs } from "../rules/edits/lines";
import type { OrderDoc, OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { getTaxRate } from "../tax-rate";
import { accountName, getOrderRef } from "./writer";

/** What stands in the order beside its lines when some are voided. */
export interface EditNote {
  editedBy?: string;
  editedReason?: string;
  editedSource?: string;
}

/** Writes an order's lines with the totals that follow. Orders of other screens are edited by the cloud's function. */
export async function writeOrderItems(
  order: OrderRow,
  edited: readonly OrderItem[],
  note: EditNote = {},
): Promise<void> {
  const items = mergeEditedLines(order.items ?? [], sanitizeOrderItems(edited));
  await awaitWrite(updateDoc(getOrderRef(order.id), fieldsOfItems(order, items, note)));
}

/** What an order says once these are its lines. */
export function fieldsOfItems(order: OrderDoc, items: readonly OrderItem[], note: EditNote = {}) {
  const hasVoids = items.some(({ voided }) => voided === true);
  const now = serverTimestamp();
  const { editedBy = accountName(), editedReason = "voided_from_register", editedSource = "register" } = note;
  return {
    items: plainCopy(items),
    ...recalcOrderTotalsFromItems(items, order, getTaxRate()),
    hasVoids,
    voidStatus: hasVoids ? "deleted_after_sent_to_kitchen" : deleteField(),
    updatedAt: now,
    ...(hasVoids && { wasEdited: true, editedAt: now, editedBy, editedReason, editedSource }),
  };
}

/** Takes a line out of an order that the kitchen does not have yet. */
export async function removeOrderItemInline(
  order: OrderRow,
  index: number,
  items: readonly OrderItem[] = order.items ?? [],
): Promise<OrderItem[]> {
  const left = sanitizeOrderItems(items).filter((_, place) => place !== index);
  await writeOrderItems(order, left);
  return left;
}

/** Voids a line and its twins behind an employee's PIN. Answers the new lines, or nothing when it was refused. */
export async function voidOrderItemInline(
  order: OrderRow,
  index: number,
  reason = "customer_changed_mind",
  items: readonly OrderItem[] = order.items ?? [],
): Promise<OrderItem[] | undefined> {
  const approval = await promptPinForPermission("void", { reason: "Void item", action: "void" });
  const lines = sanitizeOrderItems(items);
  if (!approval || !lines[index]) return undefined;
  const by = approval.employee.name || accountName();
  const voided = voidOrgNegPairs(lines, index, { reason, by, at: Date.now() });
  await writeOrderItems(order, voided, { editedBy: by });
  return voided;
}
