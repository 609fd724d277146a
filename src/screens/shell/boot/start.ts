import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay, loadForSure } from "../../../base/wait";
import { awaitTodaysOrders, noteCloudState } from "../../../services/counter/orders";
import type { RestaurantContext } from "../../../services/identity/context";
import { startAutoSync } from "../../../services/menu/sync";
import { subscribeBranchSettingsFromCloud } from "../../../services/printing/branch-settings";
import { startPrinting } from "../../../services/printing/thermal-printer";
import { isPrinterSetupOnly } from "../start/printer-setup";
import { runSteps } from "../start/steps";
import { prewarmFrames } from "./frames";
import { startOrders } from "./orders";
import { startSettingsLoad } from "./settings";

/**
 * Brings the shell to life for the branch that the device works for. Called once: for another account or branch the
 * page starts anew. The board shows what the device knows; nothing here waits for the cloud.
 */
export async function startBoot(context: RestaurantContext): Promise<void> {
  runSteps([
    startPrinting,
    () => subscribeBranchSettingsFromCloud(context.branch),
    startAutoSync,
    // first the board, and what the cloud has for it: the frames would take the processor and the device's copy from it
    () => void Promise.race([awaitTodaysOrders(), delay(4 * SECOND)]).then(prewarmFrames),
    () => followPrinters(context.branch),
    startSettingsLoad,
  ]);
  try {
    await startOrders(context);
  } catch (error) {
    console.error("[BOOT]", error);
    noteCloudState({ message: `Initialization error: ${messageOf(error)}. Please reload and retry.` });
  }
  const clock = import("../../../services/channels/counter-clock");
  clock.then(({ keepCounterClock }) => keepCounterClock(context.branch), console.warn);
}

/** While another app sets up a counter's printers, its tickets still come out at the counter, not where that app runs. */
async function followPrinters(branch: string): Promise<void> {
  if (isPrinterSetupOnly()) {
    (await import("../../../services/kitchen-print/printers")).followKitchenPrinters(branch);
  } else {
    (await loadForSure(() => import("../../../services/counter/print-jobs"))).startPrintJobs(branch);
  }
}
