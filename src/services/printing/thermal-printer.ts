import {
  applyBranchSettingsFromCloud,
  subscribeBranchSettingsFromCloud,
  writeBranchSettingsToCloud,
} from "./branch-settings";
import { openCashDrawer, openCashDrawerByContext } from "./drawer";
import { readKitchenSettingsAhead } from "./kitchen/sort-settings";
import { printedOn } from "./paint";
import { printByContext, printReceipt } from "./print";
import {
  getProfile,
  loadPrinterConfig,
  loadProfiles,
  savePrinterConfig,
  saveProfiles,
  upsertProfile,
} from "./profiles";
import * as routes from "./routes";
import { ESC_POS, toEscPos } from "./rules/paper/escpos";
import { layOut } from "./rules/receipt/build";
import { isSelfDeliveryRouteId } from "./rules/routes";
import { buildBranchSettingsFirestorePayload } from "./shared-settings";
import { drawerDiagnostic, testConnection, testConnectionByContext } from "./test-prints";

/** Everything that prints, by the names that technicians and the kitchen app's pages use. Screens import instead. */
const thermalPrinter = {
  buildReceipt: (...input: Parameters<typeof layOut>) => toEscPos(layOut(...input), printedOn(input[1])),
  loadConfig: loadPrinterConfig,
  saveConfig: savePrinterConfig,
  loadProfiles,
  saveProfiles,
  getProfile,
  upsertProfile,
  ...routes,
  isSelfDeliveryRouteId,
  buildBranchSettingsFirestorePayload,
  applyBranchSettingsFromCloud,
  writeBranchSettingsToCloud,
  subscribeBranchSettingsFromCloud,
  printReceipt,
  printByContext,
  openCashDrawerByContext,
  openCashDrawer,
  testConnection,
  testConnectionByContext,
  drawerDiagnostic,
  getCommands: () => ({ ...ESC_POS }),
};

declare global {
  interface Window {
    ThermalPrinter?: typeof thermalPrinter;
    openCashDrawer?: () => ReturnType<typeof openCashDrawer>;
  }
}

/** Called once by every screen that prints: the first ticket of the day then waits for nothing. */
export function startPrinting(): void {
  window.ThermalPrinter = thermalPrinter;
  window.openCashDrawer ??= () => openCashDrawerByContext("drawer");
  // the printers that an older version has left belong to the branch that the device is in now
  loadProfiles();
  readKitchenSettingsAhead();
}
