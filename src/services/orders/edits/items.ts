import { deleteField, serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../../base/clock";
import { changeTogether } from "../../cloud/branch";
import { promptPinForPermission } from "../../permissions/prompts";
import { plainCopy } from "../rules/copies";
import { recalcOrderTotalsFromItems } from "../rules/edits/item-total";
import { findLine, mergeEditedLines, sanitizeOrderItems, voidOrgNegPairs } from "../rules/edits/lines";
import { paidFiguresAfter } from "../rules/money/pay";
import type { OrderDoc, OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { getTaxRate } from "../tax-rate";
import { accountName, getOrderRef, readUnpaidOrder } from "./writer";

/** What stands in the order beside its lines when some are voided. */
export interface EditNote {
  editedBy?: string;
  editedReason?: string;
  editedSource?: string;
}

/** What an order says once these are its lines. */
export function fieldsOfItems(order: OrderDoc, items: readonly OrderItem[], note: EditNote = {}) {
  const hasVoids = items.some(({ voided }) => voided === true);
  const now = serverTimestamp();
  const { editedBy = accountName(), editedReason = "voided_from_register", editedSource = "register" } = note;
  const totals = recalcOrderTotalsFromItems(items, order, getTaxRate());
  const figures = paidFiguresAfter(order, totals);
  return {
    items: plainCopy(items),
    ...totals,
    ...plainCopy(figures),
    ...(figures.balanceDueCents > 0 && { paidAt: deleteField() }),
    hasVoids,
    voidStatus: hasVoids ? "deleted_after_sent_to_kitchen" : deleteField(),
    updatedAt: now,
    ...(hasVoids && { wasEdited: true, editedAt: now, editedBy, editedReason, editedSource }),
  };
}

/** Changes a line of the order as it stands in the cloud by then. Answers the order's lines. */
function changeLine(
  { id, items = [] }: OrderRow,
  { index, lines = items }: ShownLine,
  change: (items: OrderItem[], place: number) => OrderItem[] | undefined,
  note?: EditNote,
): Promise<OrderItem[]> {
  return changeTogether(async (transaction) => {
    const order = await readUnpaidOrder(transaction, id!, "itemDelete");
    const stored = order.items ?? [];
    const place = findLine(stored, lines[index]!);
    const edited = place < 0 ? undefined : change(sanitizeOrderItems(stored), place);
    // somebody else was quicker
    if (!edited) return stored;
    const changed = mergeEditedLines(stored, edited);
    transaction.update(getOrderRef(id), fieldsOfItems(order, changed, note));
    return changed;
  });
}

/** The line that somebody has tapped, among those that the screen shows. */
interface ShownLine {
  index: number;
  lines?: readonly OrderItem[] | undefined;
}

/** Takes a line out of an order that the kitchen does not have yet. */
export async function removeOrderItemInline(
  order: OrderRow,
  index: number,
  lines?: readonly OrderItem[],
): Promise<OrderItem[]> {
  return changeLine(order, { index, lines }, (items, place) => items.toSpliced(place, 1));
}

/** Voids a line behind an employee's PIN. Answers the order's lines, or nothing when it was refused. */
export async function voidOrderItemInline(
  order: OrderRow,
  index: number,
  reason = "customer_changed_mind",
  lines?: readonly OrderItem[],
): Promise<OrderItem[] | undefined> {
  const approval = await promptPinForPermission("void", { reason: "Void item", action: "void" });
  if (!approval) return undefined;
  const by = approval.employee.name || accountName();
  const voidLine = (items: OrderItem[], place: number) =>
    items[place]!.voided ? undefined : voidOrgNegPairs(items, place, { reason, by, at: currentTime() });
  return changeLine(order, { index, lines }, voidLine, { editedBy: by });
}
