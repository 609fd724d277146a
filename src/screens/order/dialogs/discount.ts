/*
 * Lets the cashier take a percentage or an amount off the order and shows what that comes to while
 * it is typed. The entry holds the kind and number being typed, and each drawing of the dialog
 * computes the preview from them. Only Confirm and Clear reach the order, both through
 * changeDiscount, which the cart uses as well. Locked terms are asked for before opening and again
 * before changing.
 */
import { html } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import { whyTooMuch } from "../../../services/orders/rules/discount";
import { calculateCartTotalsFromCart } from "../../../services/orders/rules/totals";
import { createDiscountEntry } from "../../../services/orders/views/discount-entry";
import { button } from "../../../ui/controls/button";
import { form } from "../../../ui/controls/field";
import { tabs } from "../../../ui/controls/tabs";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { orderTerms } from "../cart/totals";
import { noteDiscount } from "../session/discount";
import { lockedTerms } from "../session/lock";
import { cart, change, getState, type OrderScreen } from "../state";
import "./dialogs.css";

/** The Discount button: a share or an amount off the whole order. */
export function openDiscount(): void {
  // The text says why the terms are locked; without one the dialog may open.
  const locked = lockedTerms();
  if (locked) {
    showToast(locked, "info", { place: "left" });
    return;
  }
  const entry = createDiscountEntry({
    discount: getState().discount,
    labels: { percent: "Percentage", cash: "Cash" },
    // Wrapped in a function because modal is assigned further down; it must not be called before
    // that.
    redraw: () => modal.redraw(),
  });
  const confirm = () => {
    const type = entry.getType();
    const value = entry.read();
    // Undefined is something unreadable, while 0 is a valid entry that takes the discount away.
    if (value === undefined) return entry.refuse("Enter a valid number.");
    // an amount can be for dishes that are still to come
    const why = type === "percent" && whyTooMuch(type, value, 0);
    if (why) return entry.refuse(why);
    // No discount is kept as undefined, not as one of 0.
    changeDiscount(value > 0 ? { type, value } : undefined);
    modal.close();
  };
  // Takes effect at once and leaves the dialog open for another entry. Cancel after it does not
  // bring the old discount back.
  const clear = () => {
    changeDiscount(undefined);
    entry.empty();
  };
  const modal = openModal({
    title: "Discount",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div id="discountModal">
      ${form(
        confirm,
        html`${tabs({ label: "Kind of discount", options: KINDS, chosen: entry.getType(), onChoose: entry.choose })}
        ${entry.view()}
        ${preview({ type: entry.getType(), value: entry.read() ?? 0 }, clear)}
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: () => modal.close() })}
          ${button({ label: "Confirm", look: "main" })}
        </div>`,
      )}
    </div>`,
  });
  // Only now is there a modal that the entry can redraw.
  entry.start();
}

/**
 * The values stay literal types through "as const", so they can be told from any other string.
 */
const KINDS = [
  { value: "percent", label: "Percentage" },
  { value: "cash", label: "Cash" },
] as const;

/**
 * The typed discount stands last in the spread and so replaces the one in the terms. An entry that
 * cannot be read counts as 0 here. The button to clear depends on the discount the order already
 * has, not on the typed one.
 */
function preview(discount: NonNullable<OrderScreen["discount"]>, onClear: () => void) {
  const totals = calculateCartTotalsFromCart(cart.lines, { ...orderTerms(), discount });
  // Both are rounded to cents before they are subtracted, so the three rows agree: 2000 and 1800
  // give a discount of 200.
  const [total, after] = [toCents(totals.subtotal), toCents(totals.subtotalAfterDiscount)];
  return html`<dl class="discount-preview ui-number">
    <dt>Total</dt><dd id="discountTotalValue">${moneyText(total)}</dd>
    <dd class="discount-clear">
      ${getState().discount && button({ label: "Clear discount", shape: "bare", look: "quiet", sign: "cross", onTap: onClear })}
    </dd>
    <dt>Discount</dt><dd id="discountAmountValue">-${moneyText(total - after)}</dd>
    <dt>Total after discount</dt><dd id="discountAfterValue">${moneyText(after)}</dd>
  </dl>`;
}

/** Also from the × beside the discount in the cart. */
export function changeDiscount(discount: OrderScreen["discount"]): void {
  // Asked again, as the × in the cart comes here without the dialog.
  const locked = lockedTerms();
  if (locked) {
    showToast(locked, "info", { place: "left" });
    return;
  }
  change({ discount });
  noteDiscount();
}
