import { currentTime } from "../../base/clock";
import { SECOND } from "../../base/time";
import { insteadOfDiscounts, unconfirmedDiscounts } from "../orders/edits/send-discount";
import { type QueuedEdit, queueEdit } from "../orders/edits/send-edit";
import { queueAndWatch } from "../orders/edits/watched-edit";
import { cloudIdOf } from "../orders/resolves";
import {
  type DetailsBefore,
  detailsBefore,
  joinDetailsBefore,
  type OrderDetails,
} from "../orders/rules/edits/details";
import { haveSameLines, isBelowPaid, PAID_EDIT, paidEditFault } from "../orders/rules/edits/saved-edit";
import { namedLines } from "../orders/rules/items/line";
import { getDisplayNumber } from "../orders/rules/numbers";
import type { ClientOrderId, OrderDoc, OrderItem, OrderTotals } from "../orders/rules/order-document";
import { type OrderRow, orderIdOf, viewOf } from "../orders/rules/order-row";
import { getTaxRate } from "../orders/tax-rate";
import type { EditWork } from "../outbox/rules/work";
import { isOnline } from "../platform/online";
import { getOrdersStore } from "./orders";

/** The change of an order as a screen has taken it down. */
interface TakenEdit {
  order: OrderRow;
  /** The order's lines as the change began: by them it is known what others have changed meanwhile. */
  startItems: readonly OrderItem[];
  items: OrderItem[];
  /** What was changed of the order besides its lines. */
  details: OrderDetails;
  /** What others may have seen of them already. */
  told?: DetailsBefore | undefined;
  /** Money was taken for the order, so it takes additions only. */
  isPaid: boolean;
  /** From whose menu dishes were added. */
  viewId: string;
  /** The order has waited for its money, and is to be cooked all the same. */
  sendToKitchen?: boolean;
}

type Change = Pick<TakenEdit, "startItems" | "items" | "details" | "isPaid" | "sendToKitchen">;

/**
 * Whether a change says nothing, so that there is nothing to send. What a paid order costs besides its lines, the cloud has
 * heard already, or never takes.
 */
export function isUnchanged({ startItems, items, details, isPaid, sendToKitchen }: Change): boolean {
  const { taxExempt, discountType, discountValue } = details;
  const terms = isPaid ? [] : [taxExempt, discountType, discountValue];
  const saysMore = isOfGuest(details) || terms.some((term) => term !== undefined);
  return haveSameLines(startItems, items) && !saysMore && !sendToKitchen;
}

/** Whether a change says who comes, or when: that can be put right on a paid order, too. */
function isOfGuest({ taxExempt, discountType, discountValue, ...others }: OrderDetails): boolean {
  return Object.keys(others).length > 0;
}

/** The change as its queue takes it. Fails with a sentence for the cashier when the order's payment does not allow it. */
export function describeEdit({ order, startItems, details, isPaid, viewId, ...edit }: TakenEdit): EditWork {
  const before = new Set(namedLines(startItems).map(({ lineId }) => lineId));
  const isOfOther = viewId !== "" && viewId !== viewOf(order);
  const items = edit.items.map((item) =>
    isOfOther && !before.has(item.lineId) ? { ...item, viewId } : item,
  );
  const saysMore = isOfGuest(details) || edit.sendToKitchen;
  if (isPaid && !(saysMore && haveSameLines(startItems, items))) refusePaid(order, startItems, items);
  const cloudOrderId = cloudIdOf(order);
  const ownDiscounts = cloudOrderId && unconfirmedDiscounts(cloudOrderId);
  return {
    orderId: orderIdOf(order) as ClientOrderId,
    clientOrderId: order.clientOrderId ?? orderIdOf(order),
    ...(cloudOrderId && { cloudOrderId }),
    orderNumber: getDisplayNumber(order),
    items,
    startItems,
    seenEdits: order.savedEdits ?? [],
    ...details,
    detailsBefore: joinDetailsBefore(detailsBefore(order, details), edit.told, ownDiscounts),
    ...(cloudOrderId && details.discountType !== undefined && insteadOfDiscounts(cloudOrderId)),
    editedReason: items.some(({ voided }) => voided) ? "voided_items" : "items_updated",
    editedSource: "m2_edit",
    disableKitchenConsistency: true,
    ...(isPaid && { paidOrderEditMode: "add_only" }),
    ...(edit.sendToKitchen && { sendToKitchen: true }),
  };
}

const ONLY_ADDITIONS = "This paid order can only be edited by adding new items. Original items are locked.";

function refusePaid(order: OrderRow, startItems: readonly OrderItem[], items: readonly OrderItem[]): void {
  const fault = paidEditFault(startItems, items);
  if (fault) throw new Error(fault === "nothingNew" ? PAID_EDIT.nothingNew : ONLY_ADDITIONS);
  if (isBelowPaid({ ...order, items: [...startItems] }, items, getTaxRate())) {
    throw new Error(PAID_EDIT.belowPaid);
  }
}

interface SavedEdit extends QueuedEdit {
  /** The cloud has taken the change already; else it is on its way. */
  isInCloud: boolean;
  edited: Partial<OrderDoc>;
}

const LONGEST_WAIT = 4 * SECOND;

/**
 * Keeps the change on this device, from where it reaches the cloud, and shows it among today's orders. A paid order's
 * additions are mostly paid next, so the cloud gets the chance to take them first, while `wait` says so.
 */
export async function saveEdit(
  { order, startItems, details, isPaid }: TakenEdit,
  work: EditWork,
  { totals, wait }: { totals: OrderTotals; wait: <Answer>(saving: () => Promise<Answer>) => Promise<Answer> },
): Promise<SavedEdit> {
  const isAwaited = isPaid && work.cloudOrderId && isOnline();
  const saved = isAwaited
    ? await wait(() => queueAndWatch(work, LONGEST_WAIT))
    : { ...queueEdit(work), isInCloud: false };
  const isAsPaid = isPaid && haveSameLines(startItems, work.items);
  const edited = isAsPaid ? {} : { items: work.items, ...pickTotals(totals) };
  const patch = { ...fieldsOf(details), ...edited };
  const { idempotencyKey } = saved;
  getOrdersStore()?.applyLocalEdit({ orderId: orderIdOf(order), patch, startItems, idempotencyKey });
  return { ...saved, edited };
}

const pickTotals = ({ subtotal, tax, total }: Partial<OrderTotals>) => ({ subtotal, tax, total });

/** What was changed as an order keeps it, where a ready time of 0 is none. */
function fieldsOf({ scheduledFor, kitchenLeadTimeMin, ...said }: OrderDetails): Partial<OrderDoc> {
  return {
    ...said,
    ...(scheduledFor !== undefined && { scheduledFor: scheduledFor ?? 0 }),
    ...(kitchenLeadTimeMin && { kitchenLeadTimeMin }),
    updatedAt: currentTime(),
  };
}
