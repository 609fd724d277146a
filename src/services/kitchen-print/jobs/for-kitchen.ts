import { textOf } from "../../../base/text";
import { findInstalledPrinter } from "../../printing/first-printer";
import { markFor, printByContext, printCopies, printReceipt } from "../../printing/print";
import type { PrintedOrder } from "../../printing/rules/order";
import { completeConfig } from "../../printing/rules/printer-config";
import { type PrintResult, printFailure } from "../../printing/rules/result";
import { isPanelRoutedJob, normalizeRouteId } from "../rules/job";
import { consumeJobs, type JobPolicy, openState } from "./consumer";

/** A kitchen device prints the receipts of counters that have no printer. */
export function startKitchenPanelPrintJobs(
  deviceId: string,
  news: Pick<JobPolicy, "printed" | "failed"> = {},
): () => void {
  const consumer = consumeJobs({
    ...news,
    deviceId,
    stateOf: openState(deviceId, (job) => isPanelRoutedJob(job) && textOf(job.targetDeviceId) === deviceId),
    print: (order, { profileId }) => {
      const route = normalizeRouteId(profileId);
      return printCopies(route, () => printInKitchen(order, route));
    },
  });
  return consumer.end;
}

/**
 * Prints on the printer that the branch shares for receipts. Where there is none, or one of a counter alone, on the printer
 * that stands here.
 */
async function printInKitchen(order: PrintedOrder, route: string): Promise<PrintResult> {
  const shared = await printByContext(route, order, { skipDeviceOverride: true });
  if (shared.success) return shared;
  // the failure is also read at the counter, which may have a receipt printer in its own settings
  const name = "The kitchen's printer";
  if (/printer disabled|no printer named/i.test(shared.error)) {
    const installed = await findInstalledPrinter();
    if (installed) return printReceipt(markFor(route, order), completeConfig({ ...installed, name }));
    return {
      ...shared,
      help: "The kitchen's computer has no receipt printer. Install one there, and start Zel Printer Service.",
    };
  }
  const { help } = printFailure(shared.error, { name });
  return { ...shared, help: help.replace("the counter's computer", "the kitchen's computer") };
}
