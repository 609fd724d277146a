import { fromCents } from "../../base/money";
import { moneyOf } from "../../services/orders/rules/money/money";
import { isOnAndroid } from "../../services/platform/android";
import { printCopies, printReceipt } from "../../services/printing/print";
import type { PrintResult } from "../../services/printing/rules/result";
import { getOrder, getPayment, say } from "./state";

/** The customer's receipt of the order as it is now. A printer without paper is told, and the payment stands. */
export async function printPaidReceipt(): Promise<void> {
  const order = getOrder();
  if (!order) return;
  const { due, cash, card } = moneyOf(order);
  const paymentType =
    cash > 0 && card > 0 ? "mixed" : cash > 0 ? "cash" : card > 0 ? "card" : order.paymentType;
  const printed = {
    ...order,
    remainingDue: fromCents(due),
    changeDue: fromCents(getPayment()?.change ?? 0),
    ...(due === 0 && { paymentType }),
  };
  let result: PrintResult = await printCopies("customer", printed);
  // the terminal has a printer of its own
  for (const profile of isOnAndroid() ? ["panelapk", "panel"] : []) {
    if (!result.success) result = await printReceipt(printed, profile);
  }
  if (!result.success) say(result.help, true);
}
