import { isNewOrderOpen, leaveNewOrder, startNewOrder } from "./new-order";
import { isPaymentOpen, leavePayment, startPayment } from "./payment";
import { startReports } from "./reports";

/** Their frames have to be in the page before the shell loads them ahead. */
export function startOverlays(): void {
  startNewOrder();
  startPayment();
  startReports();
  addEventListener("keydown", ({ key }) => {
    if (key !== "Escape") return;
    if (isPaymentOpen()) leavePayment();
    else if (isNewOrderOpen()) leaveNewOrder();
  });
}
