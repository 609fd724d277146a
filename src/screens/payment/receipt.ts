import { fromCents } from "../../base/money";
import { sendMessage } from "../../services/frames/frames";
import { printCounterReceipt } from "../../services/kitchen-print/jobs/via-kitchen";
import { moneyOf } from "../../services/orders/rules/money/money";
import { paymentTypeOf } from "../../services/orders/rules/money/tenders";
import { stateOf } from "../../services/orders/rules/state";
import type { TodayOrderRow } from "../../services/orders/today";
import { isOnAndroid } from "../../services/platform/android";
import { openCashDrawerByContext } from "../../services/printing/drawer";
import { withFirstPrinter } from "../../services/printing/first-printer";
import { printReceipt } from "../../services/printing/print";
import { mayHavePrinted, type PrintResult } from "../../services/printing/rules/result";
import { getOrder, getPayment, say } from "./state";

/** The customer's receipt of the order as it is now. A printer without paper is told, and the payment stands. */
export async function printPaidReceipt(): Promise<void> {
  const now = getOrder();
  if (!now) return;
  // another till has split or merged it while its guest paid, and he gets the receipt of what he has paid
  const order = (stateOf(now) === "replaced" && getPayment()?.told) || now;
  const money = moneyOf(order);
  const printed = {
    ...order,
    remainingDue: fromCents(money.due),
    changeDue: fromCents(getPayment()?.change ?? 0),
    ...(money.due === 0 && { paymentType: paymentTypeOf(money) ?? order.paymentType }),
  };
  let result = await printCounterReceipt("customer", printed);
  // the terminal has a printer of its own
  for (const profile of isOnAndroid() ? ["panelapk", "panel"] : []) {
    // one that was merely late may have come out
    if (!mayHavePrinted(result)) result = await printReceipt(printed, profile);
  }
  tellOfPrinter(receiptHelp(result), order);
}

/** The last sentence about a drawer that stayed shut: a counter without one hears it once, not with each payment. */
let toldOfDrawer = "";

export async function openDrawer(order: TodayOrderRow): Promise<void> {
  const result = await withFirstPrinter(openCashDrawerByContext);
  const help = result.success ? "" : result.help;
  // a printer that says itself what it lacks is there, and mostly a drawer, too
  const isKnown = !result.success && result.error.startsWith("The printer");
  if (isKnown || help !== toldOfDrawer) tellOfPrinter(help, order);
  toldOfDrawer = help;
}

const SETUP = "Open Corvanta Desktop -> Settings -> Printer Setup";

/** What to do before the next receipt. For all else, and for what the printer itself has answered, its own advice holds. */
const RECEIPT_HELP: [found: RegExp, help: string][] = [
  [
    /^printer (disabled|not enabled)|not configured/i,
    `Printer is disabled/not configured.\n${SETUP}, enable the printer (Customer profile), then try again.`,
  ],
  [
    /windows printer name/i,
    `USB printing needs a Windows printer name.\n${SETUP} -> Connection: USB and select Printer Name.`,
  ],
  [
    /missing printer ip/i,
    `Network printing needs printer IP + port.\n${SETUP} -> Connection: Network and set IP/Port.`,
  ],
  [
    /failed to fetch|fetch failed|unreachable|no proxy configured|gdi proxy failed|websocket (connection )?error/i,
    "Printer service is not connected.\nPlease make sure Zel Printer Service is running, then try again.",
  ],
];

function receiptHelp(result: PrintResult): string {
  if (result.success) return "";
  return RECEIPT_HELP.find(([found]) => found.test(result.error))?.[1] ?? result.help;
}

/** Mostly the next guest's order is on the screen by then, or the board. */
function tellOfPrinter(help: string, order: TodayOrderRow): void {
  if (help === "") return;
  if (getOrder()?.screenKey === order.screenKey) say(help, true);
  if (parent !== window) sendMessage(parent, "zuriz-ivere:payment:printer-problem", { message: help });
}
