import { SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { isPaidOrder, orderItemsOf } from "../../../services/cart/rules/lines";
import type { EditedOrder } from "../../../services/cloud/rules/functions";
import { getOrdersStore } from "../../../services/counter/orders";
import { sendMessage } from "../../../services/frames/frames";
import { changeLocalDraft, removeLocalDraft } from "../../../services/orders/drafts";
import { queueEdit, sendEdit } from "../../../services/orders/edits/send-edit";
import { changedDetails, type OrderDetails } from "../../../services/orders/rules/edits/details";
import {
  haveSameLines,
  isBelowPaid,
  markAdded,
  PAID_EDIT,
  paidEditFault,
} from "../../../services/orders/rules/edits/saved-edit";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import type { ClientOrderId, OrderItem } from "../../../services/orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../../services/orders/rules/order-row";
import { calculateCartTotalsFromCart, storedTotals } from "../../../services/orders/rules/totals";
import { getTaxRate } from "../../../services/orders/tax-rate";
import { failureOf } from "../../../services/outbox/failure";
import type { EditWork } from "../../../services/outbox/rules/work";
import { QUEUES, readTask, removeTask } from "../../../services/outbox/tasks";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { showToast } from "../../../ui/overlays/toast";
import { orderTerms } from "../cart/totals";
import { cart, getState, type Session } from "../state";
import { detailsNow, fieldsOf } from "./details";
import { cloudIdOf, discountTold } from "./discount";
import { clearOrder } from "./leave";
import { whileAsleep } from "./sleep";
import { payNext, postDone, shellWindow } from "./tell-shell";

/** Saves the order that is changed. It stays open, with a sentence, when its payment does not allow the change. */
export async function saveOrder(way: "checkout" | "kitchen"): Promise<void> {
  const { session } = getState();
  const { order, startItems = [], mode } = session;
  if (!order) throw new Error("Order not found.");
  const { items: inCart } = orderItemsOf(cart.lines);
  const isPaid = isPaidOrder(cart.mode);
  const items = isPaid ? markAdded(startItems, inCart) : inCart;
  if (items.length === 0) {
    if (mode !== "draft" || !withdrawDraft(order, session)) throw new Error("Order has no items.");
    return;
  }
  const details = changedDetails(session.startDetails ?? {}, detailsNow());
  if (haveSameLines(startItems, items) && !saysMore(details, isPaid)) {
    finishUnchanged(order, way);
    return;
  }
  if (isPaid) refusePaid(order, startItems, items);
  const saving = way === "kitchen" ? "Saving (Kitchen)…" : "Saving (Checkout)…";
  showToast(saving, "info", { place: "left", ttlMs: 1600 });
  const work = { ...editOf(order, items, isPaid), ...details, startItems };
  // the shell can close the screen while the cloud thinks, and what was tapped holds all the same
  const totals = totalsNow();
  const saved = isPaid && cloudIdOf(order) ? await saveNow(work) : undefined;
  if (!saved) queueEdit(work);
  const edited = { items: saved?.items ?? items, ...totals, ...totalsOf(saved) };
  tellOfEdit(work, { ...details, ...edited });
  const patch = { ...fieldsOf(details), ...edited };
  getOrdersStore()?.applyLocalEdit({ orderId: orderIdOf(order), patch, startItems });
  if (mode === "draft") changeLocalDraft(orderIdOf(order), patch);
  if (getState().session === session) clearOrder();
  const orderNumber = getDisplayNumber(order);
  postDone(
    {
      ...{ mode, action: way, orderId: orderIdOf(order), orderNumber },
      ...(saved ? { savedToFirebase: true } : { backgroundSave: true }),
    },
    session,
  );
  showToast(savedText(saved !== undefined, mode), "success", { place: "left", ttlMs: 2.5 * SECOND });
  if (way === "checkout") payNext(order);
}

/** What an order costs besides its lines, the cloud of a paid one has heard already, or never takes. */
function saysMore({ taxExempt, discountType, discountValue, ...others }: OrderDetails, isPaid: boolean) {
  const terms = [taxExempt, discountType, discountValue];
  return Object.keys(others).length > 0 || (!isPaid && terms.some((term) => term !== undefined));
}

/** Nobody has changed anything: the order is not sent, and can be paid. */
function finishUnchanged(order: OrderRow, way: "checkout" | "kitchen"): void {
  const { session } = getState();
  clearOrder();
  const [orderId, orderNumber] = [orderIdOf(order), getDisplayNumber(order)];
  postDone({ mode: session.mode, action: way, orderId, orderNumber }, session);
  if (way === "checkout") payNext(order);
  else showToast("Nothing was changed.", "info", { place: "left", ttlMs: 2.5 * SECOND });
}

function refusePaid(order: OrderRow, startItems: readonly OrderItem[], items: readonly OrderItem[]): void {
  const fault = paidEditFault(startItems, items);
  if (fault) throw new Error(fault === "nothingNew" ? PAID_EDIT.nothingNew : ONLY_ADDITIONS);
  if (isBelowPaid({ ...order, items: [...startItems] }, items, getTaxRate())) {
    throw new Error(PAID_EDIT.belowPaid);
  }
}

function savedText(isInCloud: boolean, mode: Session["mode"]): string {
  if (isInCloud) return "Saved to Firebase.";
  if (mode === "draft") return "Draft updated.";
  return isLocalOnly() ? "Saved (local + cloud sync)." : "Saved.";
}

const ONLY_ADDITIONS = "This paid order can only be edited by adding new items. Original items are locked.";

function totalsNow() {
  const { subtotal, tax, total } = storedTotals(calculateCartTotalsFromCart(cart.lines, orderTerms()));
  return { subtotal, tax, total };
}

function editOf(order: OrderRow, items: OrderItem[], isPaid: boolean): EditWork {
  const cloudOrderId = cloudIdOf(order);
  return {
    orderId: orderIdOf(order) as ClientOrderId,
    clientOrderId: order.clientOrderId ?? orderIdOf(order),
    ...(cloudOrderId && { cloudOrderId }),
    orderNumber: getDisplayNumber(order),
    items,
    editedReason: items.some(({ voided }) => voided) ? "voided_items" : "items_updated",
    editedSource: "m2_edit",
    disableKitchenConsistency: true,
    ...(isPaid && { paidOrderEditMode: "add_only" }),
  };
}

/**
 * A paid order's additions are mostly paid next, so the cloud gets the chance to take them first. A dish that was tapped
 * meanwhile would be lost with the cart.
 */
async function saveNow(work: EditWork): Promise<EditedOrder | undefined> {
  showToast("Saving paid-order edit to Firebase...", "info", { place: "left", ttlMs: 2200 });
  try {
    return await whileAsleep(async () => {
      await discountTold();
      return withLimit(sendEdit(work), 4 * SECOND);
    });
  } catch (error) {
    const { isFinal, message } = failureOf(error);
    if (isFinal) throw new Error(`Save failed: ${message}`, { cause: error });
    return undefined;
  }
}

/** As the cloud has it now, if that has answered. */
function totalsOf({ subtotal, tax, total }: Partial<EditedOrder> = {}) {
  return total === undefined ? {} : { subtotal, tax, total };
}

/** The board shows it in the same moment. */
function tellOfEdit(work: EditWork, edited: object): void {
  const { orderId, clientOrderId, cloudOrderId, orderNumber, startItems } = work;
  sendMessage(shellWindow(), "zuriz-ivere-v2:order-edit-optimistic", {
    ...{ orderId, clientOrderId, cloudOrderId, orderNumber, startItems },
    ...edited,
  });
}

/** An emptied draft goes, unless the cloud may have its order already. */
function withdrawDraft(draft: OrderRow, session: Session): boolean {
  const draftId = orderIdOf(draft);
  if ((readTask(QUEUES.checkout, draftId)?.attempts ?? 1) > 0) return false;
  removeTask(QUEUES.checkout, draftId);
  removeLocalDraft(draftId);
  clearOrder();
  sendMessage(shellWindow(), "zuriz-ivere:local-draft-removed", { draftId });
  postDone({ mode: "draft", cancelled: true }, session);
  return true;
}
