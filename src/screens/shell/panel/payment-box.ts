import { html, nothing, type TemplateResult } from "lit-html";
import { type Cents, moneyText } from "../../../base/money";
import type { TodayOrderRow } from "../../../services/orders/today";
import { showPanelFriendlyMessage } from "../notices/messages";
import { removeDiscount } from "./hooks";
import { paymentFigures } from "./payment-figures";

/** What the order costs, what was paid on it, and what is due. */
export function paymentBox(order: TodayOrderRow): TemplateResult {
  const figures = paymentFigures([order]);
  const { subtotal, discount, tax, total, cash, card, change, tips, due } = figures;
  const costs = [
    line("Subtotal:", subtotal),
    discount > 0 && line("Discount:", -discount, "", figures.isPaidInFull ? nothing : discountButton(order)),
    line("Tax:", tax),
    line("Total:", total, "payment-total"),
  ];
  const paid = [
    cash > 0 && line("Paid Cash:", cash),
    cash > 0 && change > 0 && line("Back:", change, "payment-change"),
    card > 0 && line("Paid Card:", card),
    tips > 0 && line("Tip:", tips),
    cash > 0 &&
      card > 0 &&
      html`<div class="payment-both"><dt>Paid:</dt>
      <dd class="ui-number">${moneyText(card)} card ${moneyText(cash)} cash</dd></div>`,
    due > 0 && line("Due:", due, "payment-due"),
  ];
  // the line of both tenders is a long one, and what is due stands larger than the rest
  const more = cash > 0 && card > 0 ? 1.4 : 0.4;
  return html`${column(costs, 0)}${column(paid, more)}`;
}

/** Its type gets smaller with the number of lines. */
function column(lines: (TemplateResult | false)[], more: number) {
  const shown = lines.filter((line) => line !== false);
  return html`<dl style="--lines: ${shown.length + more}">${shown}</dl>`;
}

function line(label: string, amount: Cents, look = "", action: unknown = nothing) {
  return html`<div class=${look}><dt>${label}</dt><dd class="ui-number">${moneyText(amount)}${action}</dd></div>`;
}

function discountButton(order: TodayOrderRow) {
  const tap = () => {
    if (removeDiscount.isFilled()) removeDiscount(order);
    else showPanelFriendlyMessage("Discounts cannot be removed from here yet.");
  };
  return html`<button
    type="button"
    class="payment-remove"
    title="Remove discount"
    aria-label="Remove discount"
    @click=${tap}
  >×</button>`;
}
