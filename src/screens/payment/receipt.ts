import { fromCents } from "../../base/money";
import { sendMessage } from "../../services/frames/frames";
import { printCounterReceipt } from "../../services/kitchen-print/jobs/via-kitchen";
import { moneyOf } from "../../services/orders/rules/money/money";
import type { TodayOrderRow } from "../../services/orders/today";
import { isOnAndroid } from "../../services/platform/android";
import { openCashDrawerByContext } from "../../services/printing/drawer";
import { findFirstPrinter } from "../../services/printing/first-printer";
import { printReceipt } from "../../services/printing/print";
import { mayHavePrinted, type PrintResult } from "../../services/printing/rules/result";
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
  let result = await withFirstPrinter(() => printCounterReceipt("customer", printed));
  // the terminal has a printer of its own
  for (const profile of isOnAndroid() ? ["panelapk", "panel"] : []) {
    // one that was merely late may have come out
    if (!mayHavePrinted(result)) result = await printReceipt(printed, profile);
  }
  tellOfPrinter(result, order);
}

/** A new counter's printer may stand beside it, and nobody has printed yet. */
async function withFirstPrinter(use: () => Promise<PrintResult>): Promise<PrintResult> {
  const result = await use();
  if (result.success || !result.error.startsWith("Printer disabled")) return result;
  await findFirstPrinter();
  return use();
}

/** The last sentence about a drawer that stayed shut: a counter without one hears it once, not with each payment. */
let toldOfDrawer = "";

export async function openDrawer(order: TodayOrderRow): Promise<void> {
  const result = await withFirstPrinter(openCashDrawerByContext);
  const help = result.success ? "" : result.help;
  if (help !== toldOfDrawer) tellOfPrinter(result, order);
  toldOfDrawer = help;
}

/** Mostly the next guest's order is on the screen by then, or the board. */
function tellOfPrinter(result: PrintResult, order: TodayOrderRow): void {
  if (result.success) return;
  if (getOrder()?.screenKey === order.screenKey) say(result.help, true);
  if (parent !== window) {
    sendMessage(parent, "zuriz-ivere:payment:printer-problem", { message: result.help });
  }
}
