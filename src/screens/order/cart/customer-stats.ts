/*
 * Shows how many orders, and how many voided ones, the guest's phone number has. Drawing itself
 * starts the count when the guest object has changed, then goes on with what is known so far. The
 * answer is written into the entry it was asked for and draws again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type CustomerOrders, countCustomerOrders } from "../../../services/orders/customer-orders";
import type { CustomerInfo } from "../../../services/orders/rules/customer-info";
import { normalizePhone } from "../../../services/orders/rules/phones";
import { getState, redraw } from "../state";

/** Of the guest who was asked about last: nothing while the orders are being counted. */
let shown: { guest?: CustomerInfo; orders?: CustomerOrders | "unknown" } = {};

/** How often the guest has ordered here, once there is a phone number. */
export function customerStats(): TemplateResult | typeof nothing {
  const { guest } = getState();
  if (guest.phone === "") return nothing;
  // Compared by identity: the same guest object is counted once, however often the cart is drawn.
  if (shown.guest !== guest) ask(guest);
  const { orders } = shown;
  const voided = typeof orders === "object" ? orders.voided : 0;
  // "…" while the count runs, "—" when it failed.
  const total = typeof orders === "object" ? orders.total : orders ? "—" : "…";
  return html`<span id="cartHeaderStats" class="cart-stats visible">
    <span id="cartStatOrders" class="cart-pill ui-number">Orders: ${total}</span>
    ${voided > 0 ? html`<span id="cartStatVoided" class="cart-pill cart-pill-voided ui-number">Voided: ${voided}</span>` : nothing}
  </span>`;
}

function ask(guest: CustomerInfo): void {
  const asked: typeof shown = { guest };
  shown = asked;
  const show = (orders: CustomerOrders | "unknown") => {
    asked.orders = orders;
    // An answer for an earlier guest draws nothing.
    if (shown === asked) redraw();
  };
  countCustomerOrders(guest.phone, normalizePhone(guest.phone)).then(show, () => show("unknown"));
}
