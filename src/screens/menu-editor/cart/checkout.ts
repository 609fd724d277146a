import { randomUuid } from "../../../base/ids";
import { joinNames, messageOf, recordOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { branchSettingsPath } from "../../../services/cloud/rules/branch-settings";
import { awaitTodaysOrders, getOrdersStore, ordersRead } from "../../../services/counter/orders";
import { followSentOrder } from "../../../services/counter/sent-order";
import { isForGuests } from "../../../services/devices/binding";
import { getRestaurantContext } from "../../../services/identity/context";
import { readSoon } from "../../../services/menu/documents";
import { claimDisplayNumber } from "../../../services/orders/display-counter";
import { clearWhenTaken, handOver } from "../../../services/orders/hand-over";
import { onOrderResolved, readResolvedOrder } from "../../../services/orders/resolves";
import { WALK_IN } from "../../../services/orders/rules/customer-info";
import { moneyOf } from "../../../services/orders/rules/money/money";
import { NUMBER_WAITS } from "../../../services/orders/rules/numbers";
import type { OrderTerms } from "../../../services/orders/rules/totals";
import { getTaxRate } from "../../../services/orders/tax-rate";
import { getServiceFees } from "../../../services/payments/fee-settings";
import { payAtCounterText } from "../../../services/payments/pay-at-counter";
import { openPaymentWindow } from "../../../services/payments/payment-window";
import { showMessage } from "../../../ui/overlays/dialog";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showToast } from "../../../ui/overlays/toast";
import { whileAsleep } from "../../../ui/sleep";
import { type Flow, NO_FLOW } from "../flow/flow";
import { soldOutOf } from "../flow/line";
import { isHalfMade } from "../flow/steps";
import { cart, change, getState, redraw } from "../state";

/** There is neither a discount nor an exemption here. */
export const orderTerms = (): OrderTerms => ({ taxExempt: false, taxRate: getTaxRate() });

/**
 * Names the order for good, from before its first line on: no power cut makes a second one of it. It begins as ids of devices
 * do: any other would be looked for in the cloud.
 */
let key = "";

const keyOf = (stored: unknown) =>
  typeof stored === "string" && stored !== "" ? stored : `loc_${randomUuid()}`;

export function keepOrderKey(): void {
  const { key: stored, taken } = cart.readNotes();
  key = keyOf(stored);
  cart.note({ key, taken });
  // else the next guest is ordering already
  if (cart.lines.length === 0) void tellAgain(recordOf(taken));
  const own = key;
  const clear = () => {
    const { changedAt: at } = cart;
    clearCart({ key: own, at });
    if (own !== tapped) void tellAgain({ key: own, at });
  };
  clearWhenTaken(own, { isOpen: () => key === own, isEmpty: cart.lines.length === 0, clear });
}

/** The lines, and the dish that is being put together. `taken`: as their order was taken. */
export function clearCart(taken?: { key: string; at: number }): void {
  cart.set([], "remove");
  key = keyOf(undefined);
  cart.note({ key, taken });
  change({ flow: NO_FLOW });
}

/** The order is paid next, in a window of its own. */
export const checkout = () => take("checkout");

/** It goes to the kitchen unpaid, and is paid from the board. */
export const sendToKitchen = () => take("kitchen");

type Way = "checkout" | "kitchen";

export const BUTTONS: Record<Way, string> = { checkout: "Checkout", kitchen: "Kitchen" };

/** The order that is being taken now, and not found after a power cut. */
let tapped = "";

async function take(way: Way): Promise<void> {
  if (cart.lines.length === 0) {
    void showMessage("Cart is empty");
    return;
  }
  if (asked || isLeftOut(way) || hasSoldOut()) return;
  const own = key;
  if (isForGuests() && !(await isKitchenReached(way))) return;
  // on a slow till the next guest's first dish is tapped by then, and would join this order
  const claimed = await whileAsleep(claimDisplayNumber);
  // the second tap of a hurried finger
  if (key !== own) return;
  try {
    const taken = { key, lines: cart.lines, note: "", customer: WALK_IN, terms: orderTerms() };
    tapped = key;
    const { viewId } = getState();
    const { order } = handOver({ ...taken, claimed, viewId, isPaidFirst: isForGuests() }, way);
    endNumber();
    clearCart({ key: taken.key, at: Date.now() });
    // the second one would only say that the cart is empty, in front of the payment
    ignoreSecondTap();
    getOrdersStore()?.upsertLocalOrder(order);
    // as soon as the order is stored, `key` can be the next one's
    followSentOrder(taken.key, way);
    // he may have gone back to pay at the counter, and his number went with the payment screen
    const whenClosed = () => {
      if (tapped === taken.key) void tellAgain({ key: taken.key, at: Date.now() });
    };
    if (way === "checkout") openPaymentWindow(order, whenClosed);
    else if (isForGuests()) tellNumber(taken.key);
    else showToast("Order queued (syncing in background)...", "info", { place: "left", ttlMs: 5000 });
  } catch (error) {
    const what = way === "checkout" ? "Checkout failed" : "Failed to queue order";
    void showMessage(`${what}: ${messageOf(error)}`);
  }
}

/** The button whose tap waits for the cloud. */
let asked: Way | undefined;

export const isBusy = (way: Way): boolean => asked === way;

/**
 * Nobody else would hear of a guest's order while the screen has no connection: he would wait for it at a number that the
 * counter gives to somebody else.
 */
async function isKitchenReached(way: Way): Promise<boolean> {
  asked = way;
  redraw();
  try {
    await readSoon(branchSettingsPath(getRestaurantContext().branch), 4 * SECOND);
    return true;
  } catch (error) {
    console.warn("[CART] No order without the cloud:", error);
    void showMessage("This screen cannot reach the kitchen now. Please order at the counter.");
    return false;
  } finally {
    asked = undefined;
    redraw();
  }
}

/** The last guest's number, and all that would still be said about it. */
let endNumber = () => {};

/**
 * By which a guest pays at the counter, and hears that it is ready: the cloud's number, as another guest may get this
 * device's.
 */
function tellNumber(orderId: string): void {
  endNumber();
  let told = "";
  let hide = () => {};
  const tell = () => {
    const order = getOrdersStore()?.find({ orderId });
    const text = order ? payAtCounterText(order, getServiceFees()) : "";
    if (text === told) return;
    told = text;
    hide();
    hide = showToast(text, "success", { place: "top", ttlMs: 10_000 });
  };
  const late = setTimeout(tell, readResolvedOrder(orderId) ? 0 : NUMBER_WAITS);
  const end = onOrderResolved((reference) => {
    if (reference !== orderId) return;
    clearTimeout(late);
    end();
    tell();
  });
  // by then another guest stands here
  setTimeout(end, MINUTE);
  endNumber = () => {
    clearTimeout(late);
    end();
    hide();
  };
}

/** So long a guest stands before a screen that starts anew after a power cut. */
const GUEST_STAYS = 3 * MINUTE;

/** The number went with the screen, perhaps before it was read. */
async function tellAgain({ key: orderId, at }: Record<string, unknown>): Promise<void> {
  if (!isForGuests() || typeof orderId !== "string" || Math.abs(Date.now() - Number(at)) > GUEST_STAYS)
    return;
  await ordersRead;
  // his card may have paid it as the power went, of which the cloud alone knows
  await withLimit(awaitTodaysOrders(), 8 * SECOND).catch(() => undefined);
  const order = getOrdersStore()?.find({ orderId });
  if (order && !moneyOf(order).isLocked) tellNumber(orderId);
}

/** A cashier knows whether the last one was kept for this guest. Where a guest stands alone, nobody does. */
function hasSoldOut(): boolean {
  const { menu } = getState();
  if (!menu || !isForGuests()) return false;
  const names = new Set(cart.lines.flatMap((line) => soldOutOf(menu, line)));
  if (names.size > 0)
    void showMessage(`Just sold out: ${joinNames([...names])}. Take it out of the cart first.`);
  return names.size > 0;
}

let told: Flow | undefined;

/** Says once that a dish is not in the cart yet: the guest may only have asked about it. */
function isLeftOut(way: Way): boolean {
  const { menu, flow } = getState();
  if (!menu || flow === told || !isHalfMade(menu, flow)) return false;
  told = flow;
  const dish = flow.picks.find(({ kind }) => kind === "item")?.entry.label ?? "This dish";
  const text = `${dish} is not in the cart. Finish it, or tap "${BUTTONS[way]}" again to leave it out.`;
  showToast(text, "info", { place: "left", ttlMs: 6500 });
  ignoreSecondTap();
  return true;
}
