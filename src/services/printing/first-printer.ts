import { readText, writeText } from "../../base/store";
import { messageOf, readFlag } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { askBranchSettings } from "../cloud/branch-settings";
import { branchKey } from "../identity/branch-key";
import { findHomeBranch } from "../identity/context";
import { isInAndroidApp } from "../platform/host";
import { applyBranchSettingsFromCloud, saveCounterPrinter } from "./branch-settings";
import { loadOwnPrinter, storeOwnPrinter } from "./own-printer";
import { loadProfiles, upsertProfile } from "./profiles";
import { setRoute } from "./routes";
import {
  completeConfig,
  PRINT_SERVICE_ADDRESS,
  type PrinterConfig,
  type PrinterProfile,
} from "./rules/printer-config";
import type { PrintResult } from "./rules/result";
import { BUILT_IN_ROUTE_CONTEXTS } from "./rules/routes";
import { saveAddress } from "./settings-store";
import { makesFiles, readInstalledPrinters } from "./transports/installed-printers";

/** Once it has found one, a device never looks again: from then on somebody may have chosen otherwise. */
const DONE = "ps:autoGdiSetupDone:v1";
/** A service that is there answers at once. */
const LIMIT_MS = 1_200;
/** A guest may wait for the receipt. */
const CLOUD_LIMIT = 3 * SECOND;
const PAUSE = MINUTE;

let looking: Promise<void> | undefined;
let lookedAt = Number.NEGATIVE_INFINITY;

/**
 * Gives a counter that has never had a printer the receipt printer that is installed on its computer. Whoever calls
 * while it is looking waits for what it finds. After a search in vain, as when the print service was not started yet,
 * the next call looks again.
 */
export function autoSetupGdiPrinterOnStartup(): Promise<void> {
  looking ??= look().finally(() => {
    looking = undefined;
    lookedAt = performance.now();
  });
  return looking;
}

/** The same for what comes with every sale: a counter that does without a printer looks for one only now and then. */
export async function findFirstPrinter(): Promise<void> {
  if (looking || performance.now() > lookedAt + PAUSE) await autoSetupGdiPrinterOnStartup();
}

/** Receipts and the cash drawer: a new counter's printer may stand beside it, and nobody has printed yet. */
export async function withFirstPrinter<Result extends PrintResult>(
  use: () => Promise<Result>,
): Promise<Result> {
  const result = await use();
  if (result.success || !result.error.startsWith("Printer disabled")) return result;
  await findFirstPrinter();
  return use();
}

async function look(): Promise<void> {
  const branch = findHomeBranch();
  if (!branch || readFlag(readText(branchKey(DONE, branch)))) return;
  try {
    if (await setUp(branch)) writeText(branchKey(DONE, branch), "1");
  } catch (error) {
    console.warn("[PRINTER] No printer was set up:", messageOf(error));
  }
}

/** Answers whether there is one now. */
async function setUp(branch: string): Promise<boolean> {
  // when they came later, the branch's printers would replace what is set up here
  applyBranchSettingsFromCloud(await askBranchSettings(branch, CLOUD_LIMIT));
  // one of its own that is off was switched off by somebody
  if (loadOwnPrinter() || loadProfiles().some(({ enabled }) => enabled)) return true;

  const driven = await findInstalledPrinter();
  if (!driven) return false;

  saveAddress("printerProxyUrl", PRINT_SERVICE_ADDRESS);
  const isAndroid = isInAndroidApp();
  // in the branch's list the next new counter would take it for its own, and look for none
  if (!isAndroid && storeOwnPrinter(completeConfig({ ...driven, name: "Panel Receipt" }))) {
    void saveCounterPrinter(branch);
    return true;
  }

  const panel = isAndroid ? "panelapk" : "panel";
  const profiles: Partial<PrinterProfile>[] = [
    { ...driven, id: "customer", name: "Customer Receipt" },
    { ...driven, id: "panel", name: "Panel Receipt" },
  ];
  if (isAndroid) {
    const name = "Panel APK (Direct TCP)";
    profiles.push({ ...PRINTER, id: "panelapk", name, connectionType: "networkandroid", outputMode: "raw" });
  }
  if (!profiles.map(upsertProfile).every(Boolean)) return false;
  for (const route of BUILT_IN_ROUTE_CONTEXTS) {
    if (route !== "panelapk")
      setRoute(route, ["panel", "customer", "drawer"].includes(route) ? panel : route);
  }
  return true;
}

const PRINTER = { enabled: true, template: "receipt", proxyUrl: PRINT_SERVICE_ADDRESS } as const;

/** The receipt printer that is installed on this computer. */
export async function findInstalledPrinter() {
  const installed = await readInstalledPrinters(PRINT_SERVICE_ADDRESS, LIMIT_MS);
  if (!installed.ok) return undefined;
  const { printers, outputMode } = installed;
  const printerName = chooseReceiptPrinter(printers, outputMode);
  return printerName ? ({ ...PRINTER, connectionType: "usb", outputMode, printerName } as const) : undefined;
}

/**
 * The one that sounds like a receipt printer, else the first. None of those that only make files, and without drivers none that
 * may be the office's: it would take the commands, and no receipt comes out.
 */
export function chooseReceiptPrinter(
  installed: readonly string[],
  outputMode: PrinterConfig["outputMode"],
): string | undefined {
  const printers = installed.filter((name) => !makesFiles(name));
  const found = printers.find((name) => /receipt|thermal|pos|tm|star/i.test(name));
  return found ?? (outputMode === "gdi" ? printers[0] : undefined);
}
