/*
 * Shows the order's number, its customer and how many orders that customer has. The count comes
 * later: the first draw starts it and shows "…", and its answer is stored in shown before redraw
 * brings the box back to read it. Only one count is remembered, so going to another customer's
 * order and back counts anew.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  type CustomerOrders,
  countCustomerOrders,
  customerOf,
} from "../../../services/orders/customer-orders";
import { getDisplayNumber, sharedNumberOf } from "../../../services/orders/rules/numbers";
import { waitsForKitchen } from "../../../services/orders/rules/payment-state";
import { namesOf } from "../../../services/orders/rules/today/today-order";
import type { TodayOrderRow } from "../../../services/orders/today";

/** What is known of the shown customer's orders: nothing while they are being counted. */
let shown: { key: string; orders?: CustomerOrders | "unknown" } = { key: "" };

/** Which order it is, and whose. `redraw` is called once the customer's orders are counted. */
export function infoBox(order: TodayOrderRow, redraw: () => void): TemplateResult {
  const { name, phone, phoneKey } = customerOf(order);
  const line = (label: string, text: unknown) => html`<div><dt>${label}</dt><dd>${text}</dd></div>`;
  const number = `#${getDisplayNumber(order)}`;
  // The "#" counts as a letter: "#1234567" has 8 and keeps the normal look, one more makes it a
  // code.
  return html`<div class="info-box">
    <h2 class="info-number ${number.length > 8 ? "info-code" : ""}" style="--letters: ${number.length}">${number}</h2>
    <dl class="info-customer">
      ${name ? line("Customer:", html`<span title=${name}>${name}</span>`) : nothing}
      ${phone ? line("Phone:", phone) : nothing}
      ${phone ? line("Orders:", ordersText(order, phone, phoneKey, redraw)) : nothing}
      ${waitsForKitchen(order) ? line("Kitchen:", "once paid") : nothing}
    </dl>
  </div>`;
}

function ordersText(order: TodayOrderRow, phone: string, phoneKey: string, redraw: () => void) {
  const key = `${order.screenKey}|${phoneKey}`;
  if (shown.key !== key) {
    // Set before the count starts, so that redraws in the meantime find the same key and start no
    // second one.
    shown = { key };
    const show = (orders: CustomerOrders | "unknown") => {
      // A late answer for an order that is no longer shown is dropped.
      if (shown.key !== key) return;
      shown = { key, orders };
      redraw();
    };
    // A failed count is kept as "unknown", so redraws show "—" instead of trying again each time.
    countCustomerOrders(phone, phoneKey).then(show, () => show("unknown"));
  }
  const { orders } = shown;
  if (orders === undefined) return "…";
  if (orders === "unknown") return "—";
  // an order that was taken here may have reached the cloud after the count
  const isCounted = [...namesOf(order), sharedNumberOf(order)].some((name) => orders.ids.has(name));
  // With 3 orders counted and none of this order's names among them, 4 is shown.
  const total = orders.total + (isCounted ? 0 : 1);
  const voided = html` <small class="info-voided">(Voided: ${orders.voided})</small>`;
  return html`${total}${orders.voided > 0 ? voided : nothing}`;
}
