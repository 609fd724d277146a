import "./overlay.css";

/** Stands over a payment screen that has still to be loaded after an order, so that nobody taps on what is not there yet. */
const cover = document.createElement("div");
cover.id = "psCheckoutLoadingOverlay";
cover.className = "checkout-cover";
cover.innerHTML = `<div class="checkout-spinner"></div><p role="status">Saving &amp; opening payment…</p>`;

export function coverCheckout(opening: Promise<void>): void {
  document.body.append(cover);
  opening.finally(() => cover.remove());
}
