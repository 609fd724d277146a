import { delay } from "../../../base/wait";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { isPrinterSetupOnly } from "../start/printer-setup";
import { openSettings } from "./open";

/** Opens the printer setup that another app has asked for. Whoever may not change it finds the whole shell as usual. */
export async function openPrinterSetupOnly(logOut: () => Promise<void>): Promise<void> {
  if (!isPrinterSetupOnly()) return;
  // the board is drawn first, or the PIN would be asked over an empty page
  await delay(120);
  if (!(await psRequirePin("printerSetup", { reason: "Printer Setup", action: "printerSetup" }))) return;
  await openSettings(logOut, "printer");
}
