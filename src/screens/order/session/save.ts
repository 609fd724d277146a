import { currentTime } from "../../../base/clock";
import { dayKey, SECOND } from "../../../base/time";
import { isPaidOrder, orderItemsOf } from "../../../services/cart/rules/lines";
import { describeEdit, isUnchanged, saveEdit } from "../../../services/counter/save-edit";
import { sendMessage } from "../../../services/frames/frames";
import { changedDetails } from "../../../services/orders/rules/edits/details";
import { markAdded } from "../../../services/orders/rules/edits/saved-edit";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { type OrderRow, orderDayOf, orderIdOf } from "../../../services/orders/rules/order-row";
import { isHeldBack } from "../../../services/orders/rules/state";
import { calculateCartTotalsFromCart, storedTotals } from "../../../services/orders/rules/totals";
import type { EditWork } from "../../../services/outbox/rules/work";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { showToast } from "../../../ui/overlays/toast";
import { whileAsleep } from "../../../ui/sleep";
import { orderTerms } from "../cart/totals";
import { cart, getState } from "../state";
import { detailsNow } from "./details";
import { clearOrder } from "./leave";
import { payNext, postDone, shellWindow } from "./tell-shell";

/** Saves the order that is changed. It stays open, with a sentence, when its payment does not allow the change. */
export async function saveOrder(way: "checkout" | "kitchen"): Promise<void> {
  const { session } = getState();
  const { order, startItems = [], mode } = session;
  if (!order) throw new Error("Order not found.");
  const { items: inCart } = orderItemsOf(cart.lines);
  const isPaid = isPaidOrder(cart.mode);
  const items = isPaid ? markAdded(startItems, inCart) : inCart;
  if (items.length === 0) throw new Error("Order has no items.");
  const details = changedDetails(session.startDetails ?? {}, detailsNow());
  if (session.startDetails?.scheduledFor && details.scheduledFor === null && !isOfToday(order)) {
    // the guest has come early; without a time the order would belong to the day on which it was taken
    details.scheduledFor = currentTime();
  }
  // its guest pays later, or has paid a part
  const sendToKitchen = way === "kitchen" && isHeldBack(order);
  const { viewId } = getState();
  const { told } = session;
  const edit = { order, startItems, items, details, told, isPaid, viewId, sendToKitchen };
  if (isUnchanged(edit)) {
    finishUnchanged(order, way);
    return;
  }
  const work = describeEdit(edit);
  const saving = way === "kitchen" ? "Saving (Kitchen)…" : "Saving (Checkout)…";
  showToast(saving, "info", { place: "left", ttlMs: 1600 });
  // the shell can close the screen while the cloud thinks, and what was tapped holds all the same
  const totals = storedTotals(calculateCartTotalsFromCart(cart.lines, orderTerms()));
  const { isInCloud, isWhole, idempotencyKey, edited } = await saveEdit(edit, work, { totals, wait });
  tellOfEdit(work, { ...details, ...edited, idempotencyKey });
  if (getState().session === session) clearOrder();
  const orderNumber = getDisplayNumber(order);
  postDone(
    {
      mode,
      action: way,
      orderId: orderIdOf(order),
      orderNumber,
      ...(isInCloud ? { savedToFirebase: true } : { backgroundSave: true }),
    },
    session,
  );
  const text = isInCloud || !isPaid || work.cloudOrderId ? savedText(isInCloud) : STILL_SYNCING;
  // what is missing stands at the top of the counter
  if (isWhole) showToast(text, "success", { place: "left", ttlMs: 2.5 * SECOND });
  if (way === "checkout") payNext(order);
}

const isOfToday = (order: OrderRow) => orderDayOf(order) === dayKey(currentTime());

/** Nobody has changed anything: the order is not sent, and can be paid. */
function finishUnchanged(order: OrderRow, way: "checkout" | "kitchen"): void {
  const { session } = getState();
  clearOrder();
  const [orderId, orderNumber] = [orderIdOf(order), getDisplayNumber(order)];
  postDone({ mode: session.mode, action: way, orderId, orderNumber }, session);
  if (way === "checkout") payNext(order);
  else showToast("Nothing was changed.", "info", { place: "left", ttlMs: 2.5 * SECOND });
}

const STILL_SYNCING = "Order is still syncing. Saving in background…";

function savedText(isInCloud: boolean): string {
  if (isInCloud) return "Saved to Firebase.";
  return isLocalOnly() ? "Saved (local + cloud sync)." : "Saved.";
}

/** A dish that was tapped meanwhile would be lost with the cart. */
function wait<Answer>(saving: () => Promise<Answer>): Promise<Answer> {
  showToast("Saving paid-order edit to Firebase...", "info", { place: "left", ttlMs: 2200 });
  return whileAsleep(saving);
}

/** The board shows it in the same moment. */
function tellOfEdit(work: EditWork, edited: object): void {
  const { orderId, clientOrderId, cloudOrderId, orderNumber, startItems } = work;
  sendMessage(shellWindow(), "zuriz-ivere-v2:order-edit-optimistic", {
    orderId,
    clientOrderId,
    cloudOrderId,
    orderNumber,
    startItems,
    ...edited,
  });
}
