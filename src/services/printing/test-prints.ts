import { currentTime } from "../../base/clock";
import { wordOf } from "../../base/text";
import { shouldFallbackToKitchenDirectTcp } from "./print";
import { getProfile, loadPrinterConfig } from "./profiles";
import { getRoute } from "./routes";
import { plainPaper } from "./rules/paper/steps";
import {
  drivesPrinter,
  installedPrinter,
  isInstalledPrinter,
  PAPERS,
  type PrinterConfig,
  paperChars,
} from "./rules/printer-config";
import { dateAndTime } from "./rules/receipt/order-time";
import { type PrintResult, printFailure } from "./rules/result";
import { sendPaper, withOrWithoutDriver } from "./transports/send";

/** Carries the last line past the edge at which the paper is torn off. */
const TO_TEAR_OFF = Array(6).fill("");

/** Prints a few lines of plain text, past the driver: what comes out proves the printer, not the layout. */
export async function testConnection(config: PrinterConfig = loadPrinterConfig()): Promise<PrintResult> {
  const installed = isInstalledPrinter(config);
  if (!config.enabled || (!installed && !config.ipAddress))
    return printFailure("Printer not configured", config);
  if (installed && !installedPrinter(config)) return printFailure("Missing Windows Printer Name", config);
  // a driver fits its letters to the paper
  const rulers = drivesPrinter(config) ? [] : paperRulers();
  const paper = plainPaper(["TEST PRINT", timeNow(), ...rulers, ...TO_TEAR_OFF]);
  return sendPaper(paper, { ...config, outputMode: "raw" });
}

export async function testConnectionByContext(context = "kitchen"): Promise<PrintResult> {
  const route = wordOf(context) || "kitchen";
  const profileId = getRoute(route) ?? getRoute("customer") ?? "customer";
  const first = await testConnection(getProfile(profileId));
  if (!shouldFallbackToKitchenDirectTcp(route, profileId, first)) return { ...first, profileId };
  const second = await testConnection(getProfile("kitchen"));
  return {
    ...second,
    profileId: second.success ? "kitchen" : profileId,
    routedProfileId: profileId,
    fallbackUsed: second.success,
  };
}

/** For a technician: text without any command. A drawer that opens on it is opened by the printer's own settings. */
export async function drawerDiagnostic(config: PrinterConfig = loadPrinterConfig()): Promise<PrintResult> {
  if (!config.enabled) return printFailure("Printer not configured", config);
  const paper = plainPaper([
    "DRAWER DIAGNOSTIC TEST",
    "If the drawer opened, the problem",
    "is the printer DIP switch, not code.",
    timeNow(),
    ...TO_TEAR_OFF,
  ]);
  return withOrWithoutDriver(config, (config) => sendPaper(paper, config));
}

/** A line as long as each paper is wide: those that are too long for this one break. */
function paperRulers(): string[] {
  const rulers = PAPERS.map(({ label, paper }) => `${label} `.padEnd(paperChars(paper) - 1, "-").concat("|"));
  rulers.sort((one, other) => one.length - other.length);
  return ["", "In Printer Setup, choose the last", "paper whose line is not broken:", ...rulers];
}

function timeNow(): string {
  return dateAndTime(currentTime()).join(" ");
}
