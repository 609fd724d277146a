import { currentTime } from "../../../base/clock";
import { readNumber } from "../../../base/money";
import type { EditWork } from "../../outbox/rules/work";
import { NOT_SAVED, patchTask, QUEUES, readTask } from "../../outbox/tasks";
import { customerFields, readCustomerInfo } from "../rules/customer-info";
import { detailsOf, detailsOnTop, disputedText } from "../rules/edits/details";
import { editOnTop } from "../rules/edits/saved-edit";
import { readLines } from "../rules/items/line";
import { isLate } from "../rules/late";
import { orderOfTask } from "../rules/today/queued-work";
import { calculateCartTotalsFromCart } from "../rules/totals";
import { getTaxRate } from "../tax-rate";

/**
 * Changes an order that has not been sent yet, so that the kitchen only ever hears of it as it is now. Answers what the order
 * did not take of the change, or nothing when it may have reached the cloud, or is none of this device: then the change has
 * to follow it.
 */
export function changeUnsentOrder(key: string, said: EditWork): string[] | undefined {
  const task = readTask(QUEUES.checkout, key);
  if (task?.type !== "m2_placeOrder") return undefined;
  // its receipt has reached the kitchen, which hears of the change by what waits here
  if (!task.isRefused && isLate(task, currentTime())) return undefined;
  const { payload } = task;
  // another window may have changed it since
  const { edit, disputed } = detailsOnTop(said, said.detailsBefore, orderOfTask(task, getTaxRate()) ?? {});
  const { items, unsaved } = editOnTop(edit, { items: [...payload.cartItems], savedEdits: [] });
  const lines = readLines(items);
  const cartItems = items.filter((_, at) => !lines[at]!.voided);
  if (cartItems.length === 0) return undefined;
  const { discountType, discountValue, ...details } = detailsOf(edit);
  const { taxExempt = payload.taxExempt === true, scheduledFor, kitchenLeadTimeMin, ...guest } = details;
  const orderDiscount =
    discountType === undefined
      ? payload.orderDiscount
      : discountType && { type: discountType, value: readNumber(discountValue) ?? 0 };
  const terms = { discount: orderDiscount || undefined, taxExempt, taxRate: payload.taxRate ?? getTaxRate() };
  const { subtotal, tax, total } = calculateCartTotalsFromCart(readLines(cartItems), terms);
  const stored = patchTask(QUEUES.checkout, key, {
    cartItems,
    localTotals: { subtotal, tax, total },
    taxExempt,
    orderDiscount: orderDiscount || undefined,
    customerInfo: { ...customerFields(readCustomerInfo(payload.customerInfo)), ...guest },
    ...(scheduledFor !== undefined && { scheduledFor: scheduledFor ?? undefined }),
    ...(kitchenLeadTimeMin && { kitchenLeadTimeMin }),
  });
  if (stored === "stored") return [...unsaved, ...disputedText(disputed)];
  if (stored === "sent" || stored === "missing") return undefined;
  throw new Error(NOT_SAVED);
}
