import { createSignal } from "../../base/signal";
import { isForGuests } from "../../services/devices/binding";
import { sendMessage } from "../../services/frames/frames";
import { BESIDE, findOpeningPage } from "../../services/platform/open-page";
import { BACK_LATER, mayLoadPage } from "../../services/platform/served";
import { closeOrder } from "./state";

/** The screen goes on in the shell: what still waits for something then has nobody in front of it. */
export const paymentLeft = createSignal();

/**
 * Back to the board, or to the page that opened this one. The screen stays loaded in the shell, and takes a card that is
 * at the reader to its end.
 */
export async function leavePayment(): Promise<void> {
  paymentLeft.emit();
  if (parent !== window) {
    closeOrder();
    sendMessage(parent, "zuriz-ivere:payment:close", {});
    return;
  }
  if (new URLSearchParams(location.search).has(BESIDE)) close();
  // the browser keeps a window that somebody has opened by hand
  if (closed || !(await mayLoadPage(BACK_LATER))) return;
  // where guests stand, the board is for staff
  location.href = findOpeningPage() ?? (isForGuests() ? "new-panel.html" : "zuriz-ivere.html");
}
