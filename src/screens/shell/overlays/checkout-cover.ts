import { coverBoard } from "../orders";
import "./overlay.css";

/** Stands between the order screen and the payment screen, so that nobody taps on the board in between. */
const cover = document.createElement("div");
cover.id = "psCheckoutLoadingOverlay";
cover.className = "checkout-cover";
cover.hidden = true;
cover.innerHTML = `<div class="checkout-spinner"></div><p role="status">Saving &amp; opening payment…</p>`;

/** The function given back takes it away in the next frame, when the payment screen has drawn. */
export function coverCheckout(): () => void {
  if (!cover.isConnected) document.body.append(cover);
  cover.hidden = false;
  const reveal = coverBoard();
  return () =>
    requestAnimationFrame(() => {
      cover.hidden = true;
      reveal();
    });
}
