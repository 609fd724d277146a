import { currentTime } from "../../../base/clock";
import { moneyText } from "../../../base/money";
import { messageOf } from "../../../base/text";
import { MINUTE, readTime, SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { isPaidOrder, openLines } from "../../../services/cart/rules/lines";
import { findOrder, getOrdersStore } from "../../../services/counter/orders";
import { describeEdit, isUnchanged, saveEdit } from "../../../services/counter/save-edit";
import type { KioskCart } from "../../../services/frames/messages";
import { leftOutText } from "../../../services/menu/rules/quick/quick-missing";
import { claimDisplayNumber } from "../../../services/orders/display-counter";
import { handOver } from "../../../services/orders/hand-over";
import { getKitchenLeadTime } from "../../../services/orders/ready-time";
import { onOrderResolved } from "../../../services/orders/resolves";
import { markAdded } from "../../../services/orders/rules/edits/saved-edit";
import { moneyOf } from "../../../services/orders/rules/money/money";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { isListed } from "../../../services/orders/rules/order-list";
import { getOrderScheduledMs } from "../../../services/orders/rules/order-row";
import { getTaxRate } from "../../../services/orders/tax-rate";
import type { TodayOrderRow } from "../../../services/orders/today";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showRegisterNotice } from "../notices";
import { openPaymentModal } from "../payment/form";
import { getFilters, selectTicket, setFilters } from "../state";
import { formatDateTime } from "../texts";
import { itemsOf, modeOf } from "./lines";
import {
  closeEditOrderModal,
  getCart,
  getEditedOrder,
  getEditing,
  getStartItems,
  openLine,
  redraw,
} from "./state";

let isHearing = false;

/**
 * The menu tells of a dish once it has drawn it. On a busy till whoever taps a dish and then a button of the cart would else
 * leave that dish out. Answers false to the second tap of a hurried finger.
 */
async function hearOfLastTap(): Promise<boolean> {
  if (isHearing) return false;
  isHearing = true;
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  await delay(0);
  isHearing = false;
  return true;
}

/** An order that is not taken after all would leave a number out. */
async function claimNumber(): Promise<number> {
  const cart = getCart();
  return cart?.cart.length && !cart.unfinished && !isDishLeftOut(cart) ? claimDisplayNumber() : 0;
}

/** The order is taken, and paid next. `button` is what was tapped for it. */
export async function checkout(button: string): Promise<void> {
  if (!(await hearOfLastTap())) return;
  const order = takeNewOrder("checkout", button, await claimNumber());
  if (order) openPaymentModal(order, { isNew: true });
}

/** It goes to the kitchen unpaid. */
export async function sendNewOrder(button: string): Promise<void> {
  if (!(await hearOfLastTap())) return;
  const key = getCart()?.key;
  const order = takeNewOrder("kitchen", button, await claimNumber());
  if (order && key) tellOfKitchen(key, order);
}

/** Says only what is true by now: whoever reads "sent" does not look whether the kitchen has it. */
function tellOfKitchen(key: string, order: TodayOrderRow): void {
  const readyAt = getOrderScheduledMs(order);
  const seenAt = readyAt - (order.kitchenLeadTimeMin ?? 0) * MINUTE;
  if (readyAt > 0 && seenAt > currentTime()) {
    const text = `Order saved. The kitchen gets it on ${formatDateTime(seenAt)}.`;
    showRegisterNotice(text, { type: "success", ttlMs: 5_200 });
    return;
  }
  const stop = () => {
    end();
    clearTimeout(late);
  };
  const end = onOrderResolved((reference) => {
    if (reference !== key) return;
    stop();
    showRegisterNotice("Order sent to kitchen successfully.", { type: "success" });
  });
  const late = setTimeout(() => {
    stop();
    const text = "Order saved. The cloud has not answered yet: the kitchen gets it once it does.";
    showRegisterNotice(text, { ttlMs: 5_200 });
  }, 3 * SECOND);
}

/** The frame's key names the order until it is handed over: taken twice, it is still one. */
function takeNewOrder(
  way: "checkout" | "kitchen",
  button: string,
  claimed: number,
): TodayOrderRow | undefined {
  const editing = getEditing();
  const cart = getCart();
  if (!editing || editing.order || !cart?.key || !isFinished(cart, button)) return undefined;
  if (cart.cart.length === 0) {
    showRegisterNotice("Cart is empty. Please add items to the cart first.", { type: "warn" });
    return undefined;
  }
  const { guest: customer, pickupTime } = editing;
  const readyAt = readTime(pickupTime) ?? 0;
  try {
    const { order } = handOver(
      {
        key: cart.key,
        lines: openLines(itemsOf(cart.cart), "remove"),
        note: "",
        customer,
        viewId: cart.viewId,
        terms: { taxExempt: false, taxRate: getTaxRate() },
        source: "register",
        paymentType: "pay_later",
        ...(pickupTime && { pickupTime }),
        // with yesterday's date by mistake it would be on nobody's list: it is made at once
        ...(readyAt > currentTime() && { readyAt }),
        kitchenLeadTimeMin: getKitchenLeadTime(),
        claimed,
      },
      way,
    );
    getOrdersStore()?.upsertLocalOrder(order);
  } catch (error) {
    const what = way === "checkout" ? "save order before payment" : "send order to kitchen";
    showRegisterNotice(`Failed to ${what}: ${messageOf(error)}`, { type: "error", ttlMs: 4_500 });
    return undefined;
  }
  closeEditOrderModal();
  const row = findOrder({ orderId: cart.key });
  if (getFilters().days === "yesterday") setFilters({ days: "today" });
  if (row && !isListed(row, getFilters())) setFilters({ payment: "all", pendingCashOnly: false });
  if (row) selectTicket(row);
  // it stands first, wherever the list was left
  document.getElementById("ordersList")?.scrollTo(0, 0);
  return row;
}

let isSaving = false;
/** Then nothing may be tapped: it would be lost with the cart. */
export const isSavingNow = (): boolean => isSaving;

/** Changes and additions of an order that is there already. What others do to it meanwhile stays. */
export async function saveChanges(button: string, { isPaidNext = false } = {}): Promise<void> {
  if (!(await hearOfLastTap())) return;
  const cart = getCart();
  const order = getEditedOrder();
  if (isSaving || !cart || !order || !isFinished(cart, button)) return;
  if (cart.cart.length === 0) {
    showRegisterNotice("Cannot proceed: Cart is empty. Please add items or cancel.", { type: "warn" });
    return;
  }
  isSaving = true;
  redraw();
  try {
    const { isWhole, isInCloud } = await save(order, getStartItems(), cart);
    closeEditOrderModal();
    const saved = findOrder({ orderId: order.id }) ?? order;
    selectTicket(saved);
    const { due, isLocked } = moneyOf(saved);
    if (isPaidNext) openPaymentModal(saved);
    // what is missing stands at the top of the page
    else if (!isWhole) return;
    else if (isLocked && due > 0) {
      const text = isInCloud ? "Additions saved." : "Saving changes…";
      showRegisterNotice(`${text} Balance due: ${moneyText(due)}.`, { type: "warn", ttlMs: 4_200 });
    } else {
      // whether the order takes all of it, only the cloud knows, and it is said then
      const text = isLocked ? "Additions saved." : "Saved.";
      if (isInCloud) showRegisterNotice(text, { type: "success", ttlMs: 4_200 });
      else showRegisterNotice("Saving changes…", { ttlMs: 2_000 });
    }
  } catch (error) {
    const what = isPaidOrder(modeOf(cart)) ? "additions" : "order";
    showRegisterNotice(`Failed to save ${what}: ${messageOf(error)}`, { type: "error", ttlMs: 5_200 });
  } finally {
    isSaving = false;
    redraw();
  }
}

/** Answers whether all of it was saved, as far as the cloud has said so. */
async function save(
  order: TodayOrderRow,
  startItems: readonly OrderItem[],
  cart: KioskCart,
): Promise<{ isWhole: boolean; isInCloud: boolean }> {
  const isPaid = isPaidOrder(modeOf(cart));
  const items = isPaid ? markAdded(startItems, itemsOf(cart.cart)) : itemsOf(cart.cart);
  const edit = { order, startItems, items, details: {}, isPaid, viewId: cart.viewId };
  if (isUnchanged(edit)) return { isWhole: true, isInCloud: true };
  const work = {
    ...describeEdit(edit),
    ...(isPaid && { editedReason: "paid_order_add_items", editedSource: "register_paid_add_only" }),
  };
  return saveEdit(edit, work, { totals: cart.totals, wait: (saving) => saving() });
}

/** Opens the first line for which something has still to be chosen. */
function isFinished(cart: KioskCart, button: string): boolean {
  // to open a line closes the dish
  if (isDishLeftOut(cart)) {
    told = cart;
    showRegisterNotice(leftOutText(cart.leftOut, button), { type: "warn", ttlMs: 6_500 });
    ignoreSecondTap();
    return false;
  }
  const { unfinished, selected } = cart;
  if (!unfinished) return true;
  showRegisterNotice(unfinished.text, { type: "warn", ttlMs: 4_200 });
  if (selected !== unfinished.lineId) openLine(unfinished.lineId);
  return false;
}

/** The cart as it was when somebody was told of a dish that is not in it: the guest may only have asked about that. */
let told: KioskCart | undefined;

const isDishLeftOut = (cart: KioskCart): cart is KioskCart & { leftOut: string } =>
  cart.leftOut !== undefined && cart.cart.length > 0 && cart !== told;
