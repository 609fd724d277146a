/*
 * Keeps the panel and the footer in step with the selected order. One draw function renders both,
 * and it is also handed down as redraw, so a finished customer count or footer action refreshes
 * the two together. Nothing here ends the listening, so each further call of startPanel would add
 * another set of draws.
 */
import { html, render } from "lit-html";
import { onStoreChange } from "../../../base/store";
import { isDrawnLater, ordersChanged } from "../../../services/counter/orders";
import { DETAILS_SCALE, readDetailsScale } from "../../../services/devices/preferences";
import type { TodayOrderRow } from "../../../services/orders/today";
import { renderCartItemsList } from "../../../services/orders/views/item-lines";
import { getSelectedOrder, selectionChanged } from "../selection";
import { billChanged } from "./bill-changes";
import { footer } from "./footer/footer";
import { infoBox } from "./info-box";
import { paymentBox } from "./payment-box";
import { shownLines } from "./shown-items";
import "./panel.css";

/** Shows the selected order in one place and its actions in the other, and both follow it from then on. */
export function startPanel(places: { panel: HTMLElement; footer: HTMLElement }): void {
  const draw = () => {
    const order = getSelectedOrder();
    try {
      render(panel(order, draw), places.panel);
    } catch (error) {
      // the order that was shown before must not stand there for this one
      console.error("[PANEL]", error);
      render(html`<p class="panel-empty">This order cannot be shown here.</p>`, places.panel);
    }
    // Outside the try, so the buttons are drawn even for an order whose panel failed.
    render(footer(order, draw), places.footer);
  };
  // A style property on the container is enough for a new scale; no draw is needed.
  const scale = () => places.panel.style.setProperty("--scale", String(readDetailsScale()));
  ordersChanged.listen(draw);
  // When the draw is skipped here, the footer still shows the earlier order for a while, which is
  // why its tap reads the selection itself.
  selectionChanged.listen(() => isDrawnLater() || draw());
  billChanged.listen(draw);
  onStoreChange(DETAILS_SCALE, scale);
  scale();
  // Without this first draw both places would stay empty until something changed.
  draw();
}

function panel(order: TodayOrderRow | undefined, redraw: () => void) {
  return html`
    <section class="panel-info" aria-label="Order">${order && infoBox(order, redraw)}</section>
    <section class="panel-items" aria-label="Items">
      ${
        order
          ? renderCartItemsList(shownLines(order), {
              quantityText: wholeQuantity,
              isRefunded: order.type === "refund",
              refundMethod: order.refundMethod,
            })
          : html`<p class="panel-empty">Select an order to view items</p>`
      }
    </section>
    <section class="panel-payment" aria-label="Payment">${order && paymentBox(order)}</section>`;
}

/**
 * Cuts the fraction off instead of rounding: 2.5 becomes "2-" and 0.5 becomes "0-".
 */
const wholeQuantity = (quantity: number) => `${Math.trunc(quantity)}-`;
