import { html, nothing, type TemplateResult } from "lit-html";
import { type CustomerOrders, countCustomerOrders } from "../../../services/orders/customer-orders";
import { normalizePhone } from "../../../services/orders/rules/phones";
import { getState, redraw } from "../state";

/** Of the phone number that was asked about last: nothing while its orders are being counted. */
let shown: { phone: string; orders?: CustomerOrders | "unknown" } = { phone: "" };

/** How often the guest has ordered here, once there is a phone number. */
export function customerStats(): TemplateResult | typeof nothing {
  const { phone } = getState().guest;
  if (phone === "") return nothing;
  if (shown.phone !== phone) ask(phone);
  const { orders } = shown;
  const voided = typeof orders === "object" ? orders.voided : 0;
  const total = typeof orders === "object" ? orders.total : orders ? "—" : "…";
  return html`<span id="cartHeaderStats" class="visible">
    <span id="cartStatOrders" class="cart-pill ui-number">Orders: ${total}</span>
    ${voided > 0 ? html`<span id="cartStatVoided" class="cart-pill cart-pill-voided ui-number">Voided: ${voided}</span>` : nothing}
  </span>`;
}

function ask(phone: string): void {
  const asked: typeof shown = { phone };
  shown = asked;
  const show = (orders: CustomerOrders | "unknown") => {
    asked.orders = orders;
    if (shown === asked) redraw();
  };
  countCustomerOrders(phone, normalizePhone(phone)).then(show, () => show("unknown"));
}
