import { html, nothing } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import type { TodayOrderRow } from "../../../services/orders/today";
import type { Due } from "../../../services/payments/rules/due";

/** What all ways to pay share. */

/** What a form needs of the dialog around it. */
export interface PaymentForm {
  /** As they stand at this moment. */
  getTickets: () => readonly TodayOrderRow[];
  getDue: () => Due;
  /** Its receipt prints by itself once it is paid. */
  isNew: boolean;
  redraw: () => void;
  /** False once somebody has cancelled. */
  isOpen: () => boolean;
  close: () => void;
}

/** What this way of paying adds, above what is due. */
export function feeLines({ fees }: Due): unknown {
  if (fees.length === 0) return nothing;
  return html`<p class="payment-fees">
    ${fees.map(({ name, amount }) => html`<span>${name}: <b class="ui-number">${moneyText(toCents(amount))}</b></span>`)}
  </p>`;
}
