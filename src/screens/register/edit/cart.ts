/*
 * Draws the cart beside the register's menu: its lines, the sums and the buttons that the order's
 * state allows. Each drawing reads cart and order afresh from the edit state, and taps go back to
 * that state, to taking lines off or to saving. Between drawings only the selected line is
 * remembered, and whether it has still to be scrolled into view; showSelectedLine therefore has to
 * run after the cart is rendered.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { currentTime } from "../../../base/clock";
import { type Cents, moneyText, toCents } from "../../../base/money";
import { textOf } from "../../../base/text";
import { type CartLine, isLocked, isPaidOrder } from "../../../services/cart/rules/lines";
import { cartRows } from "../../../services/cart/views/rows";
import type { KioskCart } from "../../../services/frames/messages";
import { haveSameLines } from "../../../services/orders/rules/edits/saved-edit";
import { whyNoEdit } from "../../../services/orders/rules/edits/why-no-edit";
import { moneyOf, type OrderMoney } from "../../../services/orders/rules/money/money";
import { takesAdditionsOnly } from "../../../services/orders/rules/payment-state";
import { getTaxRate } from "../../../services/orders/tax-rate";
import type { TodayOrderRow } from "../../../services/orders/today";
import { button } from "../../../ui/controls/button";
import { showRegisterPaidOrderMessage } from "../notices";
import { ownNotes } from "../own-notes";
import { modeOf, readCart } from "./lines";
import { checkout, isSavingNow, saveChanges, sendNewOrder } from "./save";
import { changeLine, getCart, getEditedOrder, getEditing, getItems, getStartItems, openLine } from "./state";
import { openForChange, takeOff } from "./void";

/**
 * The record, not the id: readCart returns the same one while a line is unchanged, so a change to
 * the selected line counts as a new selection and is scrolled to as well.
 */
let selected: CartLine | undefined;
let isSelectionNew = false;

/** What has just been added or opened has to be seen, also at the end of a long cart. */
export function showSelectedLine(place: HTMLElement): void {
  if (isSelectionNew) place.querySelector(".cart-selected")?.scrollIntoView({ block: "nearest" });
  isSelectionNew = false;
}

/** What will be saved, what it costs or what is due, and the ways on that the order's state allows. */
export function editCart(): TemplateResult {
  const cart = getCart();
  // Undefined for a new order, but also for an edited one that can no longer be found. The next
  // statement tells them apart by the order with which the editing began.
  const order = getEditedOrder();
  // another counter may have cancelled, merged or removed it
  const closed = order ? whyNoEdit(order) : getEditing()?.order && GONE;
  if (!cart) return html`<h2>Cart</h2>`;
  const mode = modeOf(cart);
  const lines = readCart(cart);
  const before = selected;
  selected = lines.find(({ lineId }) => lineId === cart.selected);
  isSelectionNew ||= selected !== undefined && selected !== before;
  const isPaid = isPaidOrder(mode);
  const added = lines.filter(({ stored }) => !stored);
  // what was added after the payment can be taken off again
  const isChanged = !haveSameLines(getStartItems(), getItems());
  const rows = (some: readonly CartLine[]) =>
    cartRows(
      { lines: some, mode, set: () => {} },
      {
        selected: cart.selected,
        onOpen: (line) => {
          // the menu closes an open one, and says why it changes no locked one
          const isOpening = line.lineId !== cart.selected && !isLocked(line, mode) && !line.voided;
          // A line that is already selected, locked or voided goes straight to the menu; any other
          // passes through openForChange first.
          if (isOpening) void openForChange(line);
          else openLine(line.lineId);
        },
        // A step down hands over the line without the amount, while a step up goes to the menu's
        // cart with it.
        onStep: (line, by) => (by < 0 ? void takeOff(line) : changeLine({ lineId: line.lineId, by })),
        onLocked: () => showRegisterPaidOrderMessage("quantity"),
        remark: (line) => (line.voided ? reasonOf(line) : isLocked(line, mode) ? "🔒 Locked" : ""),
      },
    );
  const isLessOnBoard = order && !takesAdditionsOnly(order, currentTime());
  const paidNote = `⚠️ Paid order: Can only add items${isLessOnBoard ? ". The board can take dishes off" : ""}`;
  const note = isPaid ? paidNote : "ℹ️ Unpaid order: All items will be merged";
  return html`<h2>Cart</h2>
    ${order && !closed ? html`<p class="register-edit-note ${isPaid ? "paid" : ""}">${note}</p>` : nothing}
    ${closed ? html`<p class="register-edit-note paid" role="alert">${closed}</p>` : nothing}
    ${order ? ownNotes(order, lines) : nothing}
    <div class="register-edit-lines">
      ${
        isPaid
          ? html`<h3>Additional Items</h3>
              ${added.length > 0 ? rows(added) : html`<p class="cart-none">No new items added yet</p>`}
              <div class="register-edit-locked">${rows(lines.filter(({ stored }) => stored))}</div>`
          : rows(lines)
      }
    </div>
    ${closed ? nothing : sums(cart, order, isPaid, isChanged)}
    <footer>${closed ? nothing : buttons(order, isPaid, isChanged, lines.length > 0)}</footer>`;
}

/** The lines stay in view, for whoever has to enter them once more. */
const GONE =
  "This order was removed meanwhile, so nothing can be saved on it. If the guest still wants something, go back and tap New Order.";

/**
 * The reason stored with the order goes before the one from this edit. Underscores become spaces:
 * "wrong_dish" reads "wrong dish".
 */
function reasonOf({ stored, voidNote }: CartLine): string {
  return (textOf(stored?.voidReason) || (voidNote?.voidReason ?? "")).replaceAll("_", " ");
}

/**
 * For a new or unpaid order the rows show the whole cart, for a paid one the difference to what
 * was saved. All sums are in cents, so the differences are exact.
 */
function sums(cart: KioskCart, order: TodayOrderRow | undefined, isPaid: boolean, isChanged: boolean) {
  const money = order && moneyOf({ ...order, addons: [] });
  const due = dueAfter(cart, money);
  // A paid order that is unchanged but still has something due gets the due row alone.
  if (isPaid && !isChanged && due === 0) return nothing;
  const before = isPaid ? money : undefined;
  const { subtotal, tax } = cart.totals;
  const row = (label: string, cents: Cents, look = "") =>
    html`<dt class=${look}>${label}</dt><dd class="ui-number ${look}">${moneyText(cents)}</dd>`;
  const rate = order?.taxRate ?? getTaxRate();
  // without them the sum would be wrong
  const fees = isPaid || !money ? 0 : money.fees;
  // With 30.00 in the cart and 20.00 saved on a paid order, 1000 cents remain. Without an earlier
  // sum nothing is subtracted.
  const dishes = toCents(subtotal) - (before?.subtotal ?? 0);
  const taxes = toCents(tax) - (before?.tax ?? 0);
  // The discount is what the other rows leave over, so the rows add up to the due amount. Unpaid:
  // 2000 + 144 + 60 - 2004 = 200. Paid, with a cake added: 1000 + 72 - 972 = 100.
  const discount = before?.over ? 0 : dishes + taxes + fees + (before?.due ?? 0) - due;
  // of a paid order only what this edit changes, and what was due before it
  const change = html`${row("Subtotal:", dishes)} ${row(`Tax (${rate}%):`, taxes)}
    ${discount > 0 ? row("Discount:", -discount) : nothing} ${fees > 0 ? row("Fees:", fees) : nothing}
    ${before?.due ? row("Due before:", before.due) : nothing}`;
  return html`<dl>
    ${isPaid && !isChanged ? nothing : change}
    ${row(isPaid ? "Due:" : "Total:", due, "due")}
  </dl>`;
}

/** What the guest is asked for once the cart is saved. */
function dueAfter({ totals }: KioskCart, money: OrderMoney | undefined): Cents {
  // A new order has no fees or payments saved yet, so the cart's total is the whole amount.
  if (!money) return toCents(totals.total);
  const { total, fees, paid } = money;
  // The menu's total lacks the saved fees, so they are added, but never more than the saved total.
  // Unpaid: 1944 + 60 - 0 = 2004. Paid, with a cake added: 2916 + 60 - 2004 = 972. If more was
  // paid than the cart now costs, 0 is due, not a negative amount.
  return Math.max(0, toCents(totals.total) + Math.min(fees, total) - paid);
}

/**
 * A new order gets buttons once it has lines, a paid one once something has changed. An unpaid
 * order has them even when unchanged, since it can still be paid.
 */
function buttons(order: TodayOrderRow | undefined, isPaid: boolean, isChanged: boolean, hasLines: boolean) {
  // The label of the tapped button is passed on to the function that saves. Only this button shows
  // that a saving is under way.
  const main = (label: string, end: (label: string) => Promise<void>, look: "pay" | "main" = "pay") =>
    button({ id: "payAddonBtn", label, look, busy: isSavingNow(), onTap: () => void end(label) });
  const second = (id: string, label: string, end: (label: string) => Promise<void>) =>
    button({ id, label, onTap: () => void end(label) });
  // Differs from the plain save buttons by isPaidNext alone; those call saveChanges with just the
  // label.
  const saveAndPay = (label: string) => saveChanges(label, { isPaidNext: true });
  if (!order) {
    if (!hasLines) return nothing;
    return html`${main("Checkout", checkout, "main")}
      ${second("sendToKitchenNewOrderBtn", "Send to Kitchen", sendNewOrder)}`;
  }
  if (!isPaid) {
    return html`${main("Pay", saveAndPay)}
      ${second("payLaterEditBtn", "Save", saveChanges)}`;
  }
  if (!isChanged) return nothing;
  return html`${main("Save & Pay Balance", saveAndPay)}
    ${second("sendToKitchenBtn", "Save Additions", saveChanges)}`;
}
