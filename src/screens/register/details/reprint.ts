import { printCounterReceipt } from "../../../services/kitchen-print/jobs/via-kitchen";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showRegisterNotice, tellOfPrinter } from "../notices";

let isPrinting = false;

/** The customer's receipt once more, and what became of it. */
export async function reprintReceipt(order: OrderRow): Promise<void> {
  if (isPrinting) return;
  isPrinting = true;
  // the printer may be done before it comes
  ignoreSecondTap();
  showRegisterNotice("Printing the receipt…");
  const result = await printCounterReceipt("customer", order).finally(() => {
    isPrinting = false;
  });
  if (!result.success) tellOfPrinter(result);
  else if (result.isSent) showRegisterNotice("The receipt prints in the kitchen.", { type: "success" });
  else showRegisterNotice("The receipt is printed.", { type: "success" });
}
