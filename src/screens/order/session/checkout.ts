import { messageOf } from "../../../base/text";
import { getOrdersStore } from "../../../services/counter/orders";
import { followSentOrder } from "../../../services/counter/sent-order";
import { sendMessage } from "../../../services/frames/frames";
import type { QuickPicks } from "../../../services/menu/rules/quick/quick-choices";
import { leftOutText } from "../../../services/menu/rules/quick/quick-missing";
import { titleOf } from "../../../services/menu/rules/quick/quick-tree";
import { claimDisplayNumber, claimEarly } from "../../../services/orders/display-counter";
import { handOver, type TakenOrder } from "../../../services/orders/hand-over";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { type OrderRow, orderIdOf } from "../../../services/orders/rules/order-row";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showToast } from "../../../ui/overlays/toast";
import { whileAsleep } from "../../../ui/sleep";
import { editLine } from "../cart/edit";
import { orderTerms } from "../cart/totals";
import { askCustomer } from "../dialogs/customer";
import { sayOfDish } from "../quick/levels";
import { missingOf, openDish } from "../quick/required";
import { cart, getState, rest, wake } from "../state";
import { findMissingGuestInfo, getLeadMinutes, getReadyAt } from "./details";
import { clearOrder, newOrderKey } from "./leave";
import { saveOrder } from "./save";
import { payNext, postDone, shellWindow } from "./tell-shell";

/** The order is paid next. */
export const checkout = () => finish("checkout");

/** It goes to the kitchen unpaid, and is paid from the board. */
export const sendToKitchen = () => finish("kitchen");

type Way = "checkout" | "kitchen";

export const BUTTONS: Record<Way, string> = { checkout: "Checkout", kitchen: "Kitchen" };

/** A finger comes down on one of these buttons. */
export function expectOrder(): void {
  if (getState().session.mode === "new" && cart.lines.length > 0) claimEarly();
}

let isFinishing = false;

/** One at a time: the second tap of a hurried finger must not make a second order. */
async function finish(way: Way): Promise<void> {
  if (isFinishing) return;
  isFinishing = true;
  try {
    if (!isComplete(way) || !(await hasCustomer())) return;
    if (getState().session.mode === "new") await takeOrder(way);
    else await saveOrder(way);
  } catch (error) {
    say(messageOf(error), "error", 6500);
  } finally {
    isFinishing = false;
  }
}

const say = (text: string, kind: "info" | "success" | "warning" | "error", ttlMs: number) =>
  showToast(text, kind, { place: "left", ttlMs });

/** Opens the first line for which something has still to be chosen. What the order had before is the kitchen's. */
function isComplete(way: Way): boolean {
  // to open a line closes the dish
  if (isLeftOut(way)) return false;
  for (const line of cart.lines) {
    const missing = line.voided || line.isNote || line.stored ? undefined : missingOf(line);
    if (missing === undefined) continue;
    editLine(line);
    say(missing, "info", 3600);
    return false;
  }
  return true;
}

let told: QuickPicks | undefined;

/** Says once that a dish which the guest may have ordered is not in the cart: they may only have asked about it. */
function isLeftOut(way: Way): boolean {
  const { picks } = getState();
  const dish = picks === told || cart.lines.length === 0 ? undefined : openDish();
  if (dish === undefined) return false;
  told = picks;
  sayOfDish(leftOutText(titleOf(dish), BUTTONS[way]), dish.id, 6500);
  ignoreSecondTap();
  return true;
}

async function hasCustomer(): Promise<boolean> {
  const { session } = getState();
  if (findMissingGuestInfo() === undefined) return true;
  // the shell may have opened something else while the question stood there
  return (await askCustomer()) && getState().session === session;
}

const NOT_KEPT: Record<Way, string> = {
  checkout: "Checkout queue failed",
  kitchen: "Failed to queue order",
};

function keep(taken: TakenOrder, way: Way): OrderRow {
  try {
    return handOver(taken, way).order;
  } catch (error) {
    throw new Error(`${NOT_KEPT[way]}: ${messageOf(error)}`, { cause: error });
  }
}

async function takeOrder(way: Way): Promise<void> {
  // notes that cost nothing are no order to be paid
  const isEmpty = !cart.lines.some((line) => way === "kitchen" || !line.isNote || line.unitPrice > 0);
  if (isEmpty) {
    say("Cart is empty", "warning", 3200);
    return;
  }
  // what comes next does not wait for a drawing of what goes
  rest();
  // on a slow till the next guest's first dishes are tapped by then, and would join this order
  const claimed = await whileAsleep(claimDisplayNumber).finally(wake);
  const { session, guest: customer, orderNote: note, viewId } = getState();
  const { key = newOrderKey() } = session;
  const kitchenLeadTimeMin = getLeadMinutes();
  const terms = orderTerms();
  const readyAt = getReadyAt();
  const taken = { key, lines: cart.lines, note, customer, terms, readyAt, kitchenLeadTimeMin, viewId };
  const order = keep({ ...taken, claimed }, way);
  clearOrder();
  const orderNumber = getDisplayNumber(order);
  getOrdersStore()?.upsertLocalOrder(order);
  sendMessage(shellWindow(), "zuriz-ivere-v2:local-order-created", { order: { ...order } });
  postDone({ mode: "new", action: way, localOnly: true, orderId: orderIdOf(order), orderNumber }, session);
  // the shell has covered this screen by now, and nobody reads here how it goes on
  if (shellWindow()) return;
  followSentOrder(key, way);
  if (way === "kitchen") say("Order queued (syncing in background)...", "info", 5000);
  else if (isLocalOnly()) say(`✅ Saved #${orderNumber} (local + cloud sync)`, "success", 2400);
  else say("Checkout opened (syncing order in background)…", "info", 4500);
  if (way === "checkout") payNext(order);
}
