import { html } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import { readTypedDiscount } from "../../../services/orders/rules/discount";
import type { DiscountType } from "../../../services/orders/rules/order-document";
import { calculateCartTotalsFromCart } from "../../../services/orders/rules/totals";
import { button } from "../../../ui/controls/button";
import { form, numberField } from "../../../ui/controls/field";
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
  const locked = lockedTerms();
  if (locked) {
    showToast(locked, "info", { place: "left" });
    return;
  }
  const { discount } = getState();
  let mode: DiscountType = discount?.type ?? "percent";
  const typed: Record<DiscountType, string> = { percent: "", cash: "" };
  if (discount) typed[discount.type] = String(discount.value);
  let error = "";

  const value = () => readTypedDiscount(mode, typed[mode]);
  const confirm = () => {
    const amount = value();
    if (amount === undefined) {
      error = "Enter a valid number.";
      modal.redraw();
      return;
    }
    // more than all is all, and the cloud takes nothing else
    const share = mode === "percent" ? Math.min(100, amount) : amount;
    changeDiscount(share > 0 ? { type: mode, value: share } : undefined);
    modal.close();
  };
  const clear = () => {
    changeDiscount(undefined);
    Object.assign(typed, { percent: "", cash: "" });
    modal.redraw();
  };
  const choose = (chosen: DiscountType) => {
    mode = chosen;
    error = "";
    modal.redraw();
    focusField();
  };
  const focusField = () => {
    const field = document.getElementById(FIELDS[mode].name) as HTMLInputElement | null;
    field?.focus();
    field?.select();
  };
  const modal = openModal({
    title: "Discount",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div id="discountModal">
      ${form(
        confirm,
        html`${tabs({ label: "Kind of discount", options: KINDS, chosen: mode, onChoose: choose })}
        ${numberField({
          ...FIELDS[mode],
          value: typed[mode],
          error,
          onInput: (text) => {
            typed[mode] = text;
            error = "";
            modal.redraw();
          },
        })}
        ${preview({ type: mode, value: value() ?? 0 }, clear)}
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: () => modal.close() })}
          ${button({ label: "Confirm", look: "main" })}
        </div>`,
      )}
    </div>`,
  });
  focusField();
}

const KINDS = [
  { value: "percent", label: "Percentage" },
  { value: "cash", label: "Cash" },
] as const;

const FIELDS = {
  percent: { name: "discountPercentInput", label: "Percentage", placeholder: "e.g. 10", after: "%" },
  cash: { name: "discountCashInput", label: "Cash", placeholder: "e.g. 2.00", before: "$" },
};

function preview(discount: NonNullable<OrderScreen["discount"]>, onClear: () => void) {
  const totals = calculateCartTotalsFromCart(cart.lines, { ...orderTerms(), discount });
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
  const locked = lockedTerms();
  if (locked) {
    showToast(locked, "info", { place: "left" });
    return;
  }
  change({ discount });
  noteDiscount();
}
