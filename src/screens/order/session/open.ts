import { currentTime } from "../../../base/clock";
import { readNumber } from "../../../base/money";
import { firstText, recordOf } from "../../../base/text";
import { modeOfOrder, openLines } from "../../../services/cart/rules/lines";
import { findRestaurantContext } from "../../../services/identity/context";
import { readCustomerInfo } from "../../../services/orders/rules/customer-info";
import { noteLines } from "../../../services/orders/rules/items/notes";
import { collectItemsFromTicket } from "../../../services/orders/rules/items/order-items";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import { getOrderScheduledMs, leadMinutesOf, type OrderRow } from "../../../services/orders/rules/order-row";
import { showToast } from "../../../ui/overlays/toast";
import { beginEdit, beginNewOrder, goBack, hideScreen } from "../commands";
import { cart, change, getState, isInRegister, type Session } from "../state";
import { noteStart } from "./details";
import { discountOf, putDiscountBack } from "./discount";
import { clearOrder, leaveScreen } from "./leave";

/** What the shell opens the screen for. */
export function startSession(): void {
  beginNewOrder.fill((nonce) => {
    const { session } = getState();
    // the frame was loaded anew: the order goes on
    if (nonce === session.nonce) return;
    // so does one that somebody has closed before this screen was there to ask
    if (session.mode === "new" && !isInRegister && cart.isWaiting) {
      change({ session: { ...session, nonce } });
      showToast("This order was left open.", "info", { place: "left" });
      return;
    }
    clearOrder({ nonce, mode: "new" });
    change({ picks: undefined, isAdminMode: false });
  });
  beginEdit.fill((order, nonce, added) => sayLoaded(openOrder(order, { nonce, mode: "edit" }, added)));
  hideScreen.fill(() => {
    const { session } = getState();
    change({ isAdminMode: false });
    if (session.mode === "new") return;
    putDiscountBack();
    clearOrder();
  });
  goBack.fill(() => void leaveScreen());
}

/**
 * Nothing of the order before may be saved with this one, so it begins with an empty cart and no customer. Answers false
 * when it does not open.
 */
export function openOrder(order: OrderRow, session: Session, added: readonly OrderItem[] = []): boolean {
  if (session.nonce === getState().session.nonce) return false;
  const branch = firstText(order.branch, order.branchCode);
  if (branch !== "" && branch !== findRestaurantContext()?.branch) {
    refuse("This order belongs to another branch. Log in there to change it.", session);
    return false;
  }
  const startItems = collectItemsFromTicket(order);
  // the register only adds to a paid order
  const mode = modeOfOrder(order, isInRegister ? undefined : currentTime());
  const lines = openLines(startItems, mode);
  const among = noteLines(...lines.filter(({ isNote }) => isNote).map(({ note }) => note));
  clearOrder({ ...session, order, startItems });
  cart.set([...lines, ...openLines(added, "remove")], mode);
  const readyAt = getOrderScheduledMs(order) || undefined;
  change({
    picks: undefined,
    isAdminMode: false,
    guest: readCustomerInfo(order),
    discount: discountOf(order),
    isTaxExempt: order.taxExempt === true,
    taxRate: readNumber(order.taxRate),
    readyAt,
    leadMinutes: readyAt && leadMinutesOf(order),
    orderNote: noteLines(...among, order.notes, recordOf(order).note)
      .slice(among.length)
      .join("\n"),
  });
  noteStart();
  return true;
}

function sayLoaded(isOpen: boolean): void {
  // the register has its number above the menu
  if (isOpen && !isInRegister) showToast("Order loaded for edit.", "info", { place: "left", ttlMs: 2000 });
}

function refuse(reason: string, session: Session): void {
  clearOrder(session);
  showToast(reason, "error", { place: "left", ttlMs: 6500 });
}
