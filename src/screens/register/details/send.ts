/*
 * Sends an order to the kitchen from the register and tells the cashier how it went. A module-wide
 * flag lets one sending run at a time, and success and failure alike end in a message before the
 * flag falls.
 */
import { textOf } from "../../../base/text";
import { PaidOrderError } from "../../../services/orders/edits/paid-order";
import { sendOrderToKitchen } from "../../../services/orders/edits/whole-order";
import { getFullNumber } from "../../../services/orders/rules/numbers";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { showRegisterNotice, showRegisterPaidOrderMessage, tellOfFailure } from "../notices";

let isSending = false;

export async function sendToKitchen(order: OrderRow): Promise<void> {
  if (isSending) return;
  isSending = true;
  showRegisterNotice("Sending the order to the kitchen…");
  try {
    const isSent = await sendOrderToKitchen(textOf(order.id));
    const number = getFullNumber(order);
    showRegisterNotice(
      isSent ? `Order #${number} has been sent to kitchen!` : "Order has already been sent to kitchen.",
      { ttlMs: 6_500 },
    );
  } catch (error) {
    if (error instanceof PaidOrderError) showRegisterPaidOrderMessage("kitchen");
    else tellOfFailure("Failed to send order to kitchen", error);
  } finally {
    // Runs after a failure too: left true, the flag would make each later tap return at once until
    // the page is loaded again.
    isSending = false;
  }
}
