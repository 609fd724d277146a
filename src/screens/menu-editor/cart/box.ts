import { html, nothing, render, type TemplateResult } from "lit-html";
import { moneyText } from "../../../base/money";
import { cartRows } from "../../../services/cart/views/rows";
import { isForGuests } from "../../../services/devices/binding";
import type { OrderLine } from "../../../services/orders/rules/items/line";
import { calculateCartTotalsFromCart, storedTotals } from "../../../services/orders/rules/totals";
import { taxRateChanged } from "../../../services/orders/tax-rate";
import { getServiceFees } from "../../../services/payments/fee-settings";
import { guestFeesText } from "../../../services/payments/rules/fee-texts";
import { soldOutOf } from "../flow/line";
import { cart, getState, onDraw, redraw } from "../state";
import { BUTTONS, checkout, clearCart, isBusy, keepOrderKey, orderTerms, sendToKitchen } from "./checkout";
import { tellSoldOut } from "./sold-out";
import "./cart.css";

/** The order that is being made: its lines, what they cost, and the way out. */
export function startCart(place: HTMLElement): void {
  keepOrderKey();
  taxRateChanged.listen(redraw);
  onDraw(() => {
    render(cartBox(), place);
    showNewRow(place);
  });
}

function cartBox(): TemplateResult {
  const isEmpty = cart.lines.length === 0;
  const off = isEmpty ? "true" : nothing;
  const busy = (way: keyof typeof BUTTONS) => (isBusy(way) ? "true" : nothing);
  const { subtotalCents, taxCents, totalCents } = storedTotals(
    calculateCartTotalsFromCart(cart.lines, orderTerms()),
  );
  const row = (label: string, id: string, cents: number) =>
    html`<dt>${label}</dt><dd id=${id} class="ui-number">${moneyText(cents)}</dd>`;
  // a cashier knows them; a guest would first hear of them when the order is at the counter
  const fees = isForGuests() ? guestFeesText(getServiceFees(), "sourceFront") : "";
  // while a dish or the menu is being made, that has the next step
  const isWaiting = getState().flow.way.length > 1 || getState().isAdminMode;
  return html`<header>
      <h2>Cart</h2>
      <button type="button" id="cartClearBtn" aria-disabled=${off} @click=${() => clearCart()}>Clear</button>
    </header>
    <div id="cartItems" class="cart-items">${cartRows(cart, { hasUnitPrices: true, mayAdd })}</div>
    <dl class=${isEmpty ? "none" : ""}>
      ${row("Subtotal:", "cartSubtotal", subtotalCents)}${row("Tax:", "cartTax", taxCents)}
      <dt class="total">Total:</dt><dd id="cartTotal" class="total ui-number">${moneyText(totalCents)}</dd>
      ${fees && html`<dd class="fees">${fees}</dd>`}
    </dl>
    <footer class=${isWaiting || isEmpty ? "waiting" : ""}>
      <button type="button" id="cartCheckoutBtn" aria-disabled=${off} aria-busy=${busy("checkout")} @click=${checkout}>${BUTTONS.checkout}</button>
      <button type="button" id="sendToKitchenBtn" aria-disabled=${off} aria-busy=${busy("kitchen")} @click=${sendToKitchen}>${BUTTONS.kitchen}</button>
    </footer>`;
}

/** Another one of a line is sold as its cards would sell it. */
function mayAdd(line: OrderLine): boolean {
  const { menu } = getState();
  const soldOut = menu ? soldOutOf(menu, line) : [];
  tellSoldOut(soldOut);
  return soldOut.length === 0;
}

let rows = 0;

/** What has just been added has to be seen, also at the end of a long cart. */
function showNewRow(place: HTMLElement): void {
  const before = rows;
  rows = cart.lines.length;
  if (rows === before + 1)
    place.querySelector(".cart-rows")?.lastElementChild?.scrollIntoView({ block: "nearest" });
}
