import { messageOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { tellIfSlow } from "../../../../base/wait";
import {
  getFriendlyPanelPrintErrorMessage,
  PRINTER_DISABLED,
} from "../../../../services/counter/notices/alerts";
import {
  printCounterReceipt,
  shouldPanelPrintViaKitchen,
} from "../../../../services/kitchen-print/jobs/via-kitchen";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { isOnAndroid } from "../../../../services/platform/android";
import { autoSetupGdiPrinterOnStartup } from "../../../../services/printing/first-printer";
import { printReceipt } from "../../../../services/printing/print";
import { getProfile } from "../../../../services/printing/profiles";
import { getRoute } from "../../../../services/printing/routes";
import { mayHavePrinted, type PrintResult } from "../../../../services/printing/rules/result";
import { ignoreSecondTap } from "../../../../ui/overlays/second-tap";
import { showToast } from "../../../../ui/overlays/toast";
import { forgetPrinterProblems } from "../../overlays/payment";

/** A printer at work is faster. A print service that hangs takes half a minute to be given up. */
const SLOW_MS = 4 * SECOND;

/** The orders whose receipt is on its way: a second tap would print it twice. */
const printing = new Set<string>();

/** Prints the order's receipt on the counter's own printer, and says what became of it. */
export async function printSelectedOrderReceiptFromZurizIvere(
  order: TodayOrderRow | undefined,
): Promise<void> {
  if (order && printing.has(order.id)) return;
  for (const close of traced.splice(0)) close();
  trace("clicked");
  if (!order) {
    trace("no order selected");
    showToast("Please select an order first.", "info", { ttlMs: 3_500 });
    return;
  }
  trace(`order ok id=${order.id.slice(0, 12)}`);
  printing.add(order.id);
  // the printer may be done before it comes
  ignoreSecondTap();
  // by the time that a printer answers, another order may be selected
  const name = `Receipt of #${getDisplayNumber(order)}`;
  try {
    const result = await tellIfSlow(print(order), SLOW_MS, () => {
      showToast(`${name}: the printer has not answered yet.`, "info", { ttlMs: 7_500 });
    });
    if (result?.success && !result.isSent) forgetPrinterProblems();
    if (!result) showToast(PRINTER_DISABLED, "info", { ttlMs: 5_500 });
    else if (result.isSent) showToast(`${name} was sent to the kitchen's printer.`, "success");
    else if (result.success) showToast("Print job dispatched.", "success", { ttlMs: 2_200 });
    else showToast(failureText(result), "error", { ttlMs: 7_500 });
  } catch (error) {
    trace(`exc=${messageOf(error).slice(0, 80)}`);
    showToast(getFriendlyPanelPrintErrorMessage(error), "error", { ttlMs: 7_500 });
  } finally {
    printing.delete(order.id);
  }
}

type Result = PrintResult & { isSent?: boolean };

/** Nothing when this counter's printer is switched off. */
async function print(order: TodayOrderRow): Promise<Result | undefined> {
  const isAndroid = isOnAndroid();
  const context = isAndroid ? "panelapk" : "panel";
  trace(`apk=${isAndroid ? "Y" : "N"} ctx=${context}`);
  const isOff = () => !getProfile(getRoute(context) ?? context)?.enabled && !shouldPanelPrintViaKitchen();
  // a new counter's printer may stand beside it, and nobody has opened Settings yet
  if (isOff()) await autoSetupGdiPrinterOnStartup();
  const profileId = getRoute(context) ?? context;
  const profile = getProfile(profileId);
  const { connectionType, ipAddress, enabled } = profile ?? {};
  const isOn = enabled === undefined ? "?" : Number(enabled);
  trace(`pid=${profileId} conn=${connectionType || "?"} ip=${ipAddress || "?"} en=${isOn}`);

  if (isOff()) {
    trace("cfg disabled, will try panelapk profile directly");
    const direct = isAndroid ? await printDirectly(order, "direct") : undefined;
    return direct?.success ? direct : undefined;
  }
  const result = await printCounterReceipt(context, order);
  trace(`byCtx=${outcomeOf(result)}`);
  // one that was merely late may have come out
  if (!isAndroid || mayHavePrinted(result)) return result;
  return (await printDirectly(order, "fb")) ?? result;
}

/** By the Android app itself, past the route. */
async function printDirectly(order: TodayOrderRow, way: string): Promise<PrintResult | undefined> {
  try {
    const result = await printReceipt(order, "panelapk");
    trace(`${way} panelapk=${outcomeOf(result)}`);
    return result;
  } catch (error) {
    trace(`${way} panelapk=fail: ${messageOf(error).slice(0, 80)}`);
    return undefined;
  }
}

const outcomeOf = (result: PrintResult) => (result.success ? "ok" : `fail: ${result.error.slice(0, 80)}`);

/** The general sentence says only where to look; which printer it is and what it lacks, the result knows. */
function failureText(result: Extract<PrintResult, { success: false }>): string {
  const { error, help } = result;
  // nobody is told to try again before having looked
  if (mayHavePrinted(result)) return help;
  const text = getFriendlyPanelPrintErrorMessage(error);
  return text === getFriendlyPanelPrintErrorMessage("") ? `${text} ${textOf(help)}` : text;
}

/** Closes the notices of the last print: they give way to those of the next. */
const traced: (() => void)[] = [];

/** Each step, for whoever helps by telephone: the person at the counter reads it out. */
function trace(step: string): void {
  console.warn("[PRINT-DBG]", step);
  traced.push(showToast(`PRINT: ${step}`, "info", { ttlMs: 5_500 }));
}
