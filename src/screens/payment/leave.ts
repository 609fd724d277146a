import { sendMessage } from "../../services/frames/frames";

/**
 * Back to the board, or to the page that opened this one. The screen stays loaded in the shell, and takes a card that is
 * at the reader to its end.
 */
export function leavePayment(): void {
  if (parent !== window) {
    sendMessage(parent, "zuriz-ivere:payment:close", {});
    return;
  }
  location.href = returnAddress();
}

/** Only to a page of this system: the address may come from anywhere. */
function returnAddress(): string {
  const parameters = new URLSearchParams(location.search);
  for (const asked of [parameters.get("return"), parameters.get("returnUrl"), document.referrer]) {
    const address = asked && URL.canParse(asked, location.href) ? new URL(asked, location.href) : undefined;
    if (address?.origin === location.origin && address.pathname !== location.pathname) return address.href;
  }
  return "zuriz-ivere.html";
}
