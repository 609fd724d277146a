import { showPanelWarningBanner } from "./warning-banner";

/**
 * The kit for the cloud's database gives up for good when it finds no room on the device. Until the next start this
 * counter then hears of no order and prints no ticket, and looks as if all were well.
 */
export function tellOfDeadDatabase(): void {
  addEventListener("error", function tell({ message }) {
    if (!/INTERNAL ASSERTION FAILED/.test(message)) return;
    removeEventListener("error", tell);
    showPanelWarningBanner(
      "This counter gets no news and prints no kitchen tickets. Restart it. If this comes back, its storage is full: contact support.",
      { persist: false },
    );
  });
}
