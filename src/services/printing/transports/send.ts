/*
 * Chooses the road on which a job reaches its printer and reports the outcome as a PrintResult.
 * Paper goes either as lines to a driver or as the printer's own commands, while drawer jobs go as
 * commands only. Both pass through one gate that checks the printer's settings first and turns
 * failures and exceptions into results. Commands try several roads in turn, and moving on is
 * allowed only while no road has given an outcome, or a ticket could come out twice.
 */
import { announce } from "../../../base/announce";
import { messageOf, textOf } from "../../../base/text";
import { isInAndroidApp } from "../../platform/host";
import { printedOn } from "../paint";
import { toDriverLines } from "../rules/paper/driver-lines";
import { toBytes, toEscPos } from "../rules/paper/escpos";
import { stripCashDrawerKick } from "../rules/paper/guard";
import type { Step } from "../rules/paper/steps";
import {
  drivesPrinter,
  installedPrinter,
  isInstalledPrinter,
  isNetworkAndroid,
  type PrinterConfig,
} from "../rules/printer-config";
import { NO_DRIVERS, type PrintResult, printFailure } from "../rules/result";
import { sendFromApp } from "./android";
import { bridgeAddress, sendOverBridge } from "./bridge";
import { makesFiles } from "./installed-printers";
import { printAddress, sendBytes, sendLines } from "./print-service";
import type { Permissions, Sent } from "./sent";

/** Prints on paper, through the printer's driver when it is set to that. */
export function sendPaper(
  steps: Step[],
  config: PrinterConfig,
  allowCutCommand = false,
): Promise<PrintResult> {
  // Paper may not open the drawer on any road; whether it may cut is up to the caller.
  const permissions = { allowDrawerKick: false, allowCutCommand };
  // The work is passed as a function so that nothing is laid out or sent before the settings have
  // been checked.
  return send(config, () =>
    drivesPrinter(config)
      ? sendToDriver(steps, config, permissions)
      : sendCommands(
          stripCashDrawerKick(toEscPos(steps, printedOn(config)), allowCutCommand),
          config,
          permissions,
        ),
  );
}

/**
 * Prints as the printer is set up. Where the print service has no drivers, the paper is laid out anew for the printer's own
 * commands: it has other columns, and its end is cut.
 */
export async function withOrWithoutDriver(
  config: PrinterConfig,
  print: (config: PrinterConfig) => Promise<PrintResult>,
): Promise<PrintResult> {
  const result = await print(config);
  // Only the missing drivers lead to a second attempt. After any other failure, such as a timeout,
  // the first job may already be on paper.
  return !result.success && result.error === NO_DRIVERS ? print({ ...config, outputMode: "raw" }) : result;
}

/** Sends the printer's commands as they are: the only road on which the cash drawer opens. */
export function sendDrawerJob(job: string, config: PrinterConfig): Promise<PrintResult> {
  return send(config, () => sendCommands(job, config, { allowDrawerKick: true, allowCutCommand: false }));
}

/**
 * Does not reject when the work throws: callers can rely on the result alone.
 */
async function send(config: PrinterConfig, work: () => Promise<Sent>): Promise<PrintResult> {
  const fault = faultOf(config);
  if (fault) return printFailure(fault, config);
  try {
    const sent = await work();
    return sent.success ? sent : printFailure(sent.error, config);
  } catch (error) {
    console.error("[PRINTER] Failed to send print job:", error);
    return printFailure(messageOf(error), config);
  }
}

/**
 * Gives the first reason not to print, or undefined. An installed printer needs a name and no
 * address; any other needs both an IP address and a port.
 */
function faultOf(config: PrinterConfig): string | undefined {
  if (!config.enabled) return "Printer not enabled";
  if (!isInstalledPrinter(config)) {
    return config.ipAddress && config.port ? undefined : "Missing printer IP or port";
  }
  const name = installedPrinter(config);
  if (name === "") return "Missing Windows Printer Name";
  // Such a printer would report success although no paper comes out, so it is refused beforehand.
  if (!makesFiles(name)) return undefined;
  return "Selected printer is a virtual PDF/XPS printer. Use a physical printer for POS printing.";
}

/**
 * There is no other road from here: the answer of the print service is final.
 */
async function sendToDriver(steps: Step[], config: PrinterConfig, permissions: Permissions): Promise<Sent> {
  const address = printAddress(config);
  if (installedPrinter(config) === "") {
    return { success: false, error: "Windows Driver (GDI) requires a Windows Printer Name." };
  }
  if (address === "") {
    return { success: false, error: "Windows Driver (GDI) requires the local printer service (Proxy URL)." };
  }
  return sendLines(address, toDriverLines(steps), config, permissions);
}

/**
 * The roads in order: the app at once for a printer set up for it, then the print service, the app
 * again for a printer that is not installed, the bridge, and last the event.
 */
async function sendCommands(job: string, config: PrinterConfig, permissions: Permissions): Promise<Sent> {
  const data = toBytes(job);
  if (isNetworkAndroid(config) && isInAndroidApp()) return sendFromApp(data, config);
  const service = printAddress(config);
  // Undefined means that there is no service or that it gave no answer. A refusal or a timeout is
  // a Sent and ends the search: with a service that times out, neither bridge nor event gets the
  // job.
  const sent = service === "" ? undefined : await sendBytes(service, data, config, permissions);
  if (sent) return sent;
  // a tablet that took over a computer's printer has no print service
  if (isInAndroidApp() && !isInstalledPrinter(config)) return sendFromApp(data, config);
  const bridge = bridgeAddress(config);
  if (bridge !== "") {
    try {
      // A timeout or connection error of the bridge is returned as its result. Only a throw, as
      // for a malformed address, leads on to the event.
      return await sendOverBridge(bridge, data, config, permissions);
    } catch (error) {
      console.warn("[PRINTER] WebSocket failed, falling back to event:", messageOf(error));
    }
  }
  announceJob(job, data, config, permissions);
  // Names the first road that was set up: with both a service and a bridge address, the message
  // says "Proxy".
  const road = service !== "" ? "Proxy" : bridge !== "" ? "WebSocket" : undefined;
  return {
    success: false,
    error: road
      ? `${road} failed/unreachable. Started fallback event, but printing likely did not happen.`
      : "No proxy configured. Set Proxy URL (recommended) or install a browser extension handler.",
  };
}

/** The last resort: a browser extension may print it. Nobody confirms that, so it counts as not printed. */
function announceJob(rawData: string, data: number[], config: PrinterConfig, permissions: Permissions): void {
  const { ipAddress, port } = config;
  // Carries the job both as bytes and as the command string, so a listener can use either; the
  // permissions go along as they do on the service and bridge roads.
  announce("printer:print", {
    connectionType: isInstalledPrinter(config) ? "usb" : textOf(config.connectionType) || "network",
    printerName: isInstalledPrinter(config) ? installedPrinter(config) : "",
    ipAddress,
    port,
    data,
    rawData,
    ...permissions,
  });
}

declare global {
  interface WindowEventMap {
    "printer:print": CustomEvent<
      Permissions & {
        connectionType: string;
        printerName: string;
        ipAddress: string;
        port: number;
        data: number[];
        rawData: string;
      }
    >;
  }
}
