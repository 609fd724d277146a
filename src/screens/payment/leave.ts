import { createSignal } from "../../base/signal";
import { readAddress } from "../../base/text";
import { isForGuests } from "../../services/devices/binding";
import { sendMessage } from "../../services/frames/frames";
import { BESIDE } from "../../services/payments/payment-window";
import { closeOrder } from "./state";

/** The screen goes on in the shell: what still waits for something then has nobody in front of it. */
export const paymentLeft = createSignal();

/**
 * Back to the board, or to the page that opened this one. The screen stays loaded in the shell, and takes a card that is
 * at the reader to its end.
 */
export function leavePayment(): void {
  paymentLeft.emit();
  if (parent !== window) {
    closeOrder();
    sendMessage(parent, "zuriz-ivere:payment:close", {});
    return;
  }
  if (new URLSearchParams(location.search).has(BESIDE)) close();
  // the browser keeps a window that somebody has opened by hand
  if (!closed) location.href = returnAddress();
}

/** Only to a page of this system: the address may come from anywhere. */
function returnAddress(): string {
  const parameters = new URLSearchParams(location.search);
  for (const asked of [parameters.get("return"), parameters.get("returnUrl"), document.referrer]) {
    const address = asked ? readAddress(asked, location.href) : undefined;
    if (address?.origin === location.origin && address.pathname !== location.pathname) return address.href;
  }
  // guests stand there, and the board is for staff
  return isForGuests() ? "new-panel.html" : "zuriz-ivere.html";
}
