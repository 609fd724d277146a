import { coverBoard } from "../../../services/counter/orders";
import "./overlay.css";

/** Stands between the order screen and the payment screen, so that nobody taps on the board in between. */
const cover = document.createElement("div");
cover.id = "psCheckoutLoadingOverlay";
cover.className = "checkout-cover";
cover.innerHTML = `<div class="checkout-spinner"></div><p role="status">Saving &amp; opening payment…</p>`;

/** Stays until the work has ended, however it ends. */
export async function coverCheckout(work: () => Promise<void>): Promise<void> {
  document.body.append(cover);
  const reveal = coverBoard();
  try {
    await work();
  } finally {
    cover.remove();
    reveal();
  }
}
