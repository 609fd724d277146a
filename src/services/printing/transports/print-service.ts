import { readNumber } from "../../../base/money";
import { messageOf, readAddress, recordOf, textOf } from "../../../base/text";
import type { DriverLine } from "../rules/paper/driver-lines";
import {
  installedPrinter,
  isInstalledPrinter,
  PRINT_SERVICE_ADDRESS,
  type PrinterConfig,
} from "../rules/printer-config";
import { driverPoints } from "../rules/receipt/sheet";
import { UNSURE } from "../rules/result";
import { loadAddress } from "../settings-store";
import type { Permissions, Refusal, Sent } from "./sent";

/** The program on the counter's computer that passes jobs to printers. */

const DRIVER_LIMIT_MS = 20_000;
/** Longer than a service waits for a printer in the network: its own answer says more. */
const BYTES_LIMIT_MS = 30_000;

/** Where the service takes jobs for this printer; empty when it is told to use none. */
export function printAddress(config: PrinterConfig): string {
  const address = (config.proxyUrl || loadAddress("printerProxyUrl") || PRINT_SERVICE_ADDRESS).trim();
  const url = readAddress(address);
  if (!url) return address;
  const takesJobs = /^\/print(\/|$)/.test(url.pathname) && !/\/(printers|health)\/?$/i.test(url.pathname);
  return takesJobs ? url.href : new URL("/print", url).href;
}

/** Nothing when the service gave no answer, so that another road may be tried. */
export async function sendBytes(
  address: string,
  data: number[],
  config: PrinterConfig,
  permissions: Permissions,
): Promise<Sent | undefined> {
  const { ipAddress, port } = config;
  const printerName = isInstalledPrinter(config) ? installedPrinter(config) : undefined;
  try {
    const refusal = await post(
      address,
      { printerName, ipAddress, port, data, ...permissions },
      BYTES_LIMIT_MS,
    );
    return refusal ?? { success: true, message: "Print job sent via proxy" };
  } catch (error) {
    // it may have the job by now: no other road, or the ticket comes out twice
    if (isTimeout(error)) return { success: false, error: UNSURE };
    console.warn("[PRINTER] Proxy failed, falling back to other methods:", messageOf(error));
    return undefined;
  }
}

export async function sendLines(
  address: string,
  lines: DriverLine[],
  config: PrinterConfig,
  permissions: Permissions,
): Promise<Sent> {
  const job = {
    mode: "gdi",
    printerName: installedPrinter(config),
    lines,
    fontFamily: textOf(config.gdiFontFamily) || "Consolas",
    fontSize: driverPoints(config),
    paperWidth: readNumber(config.paperWidth) || 80,
    ...permissions,
  };
  let refused: Refusal | undefined;
  let silence = "";
  for (const next of [address, ...secondAddress(address)]) {
    try {
      const refusal = await post(next, job, DRIVER_LIMIT_MS);
      if (!refusal) return { success: true, message: "GDI print job sent via proxy" };
      refused = refusal;
    } catch (error) {
      // it may have printed by now: at the next address the ticket would come out twice
      if (isTimeout(error)) return { success: false, error: "GDI proxy timeout" };
      silence ||= messageOf(error);
    }
    console.warn("[PRINTER] GDI proxy attempt failed:", next, refused?.error ?? silence);
  }
  // what a service said about the printer helps more than that another one is not there
  return refused ?? { success: false, error: silence || "GDI proxy failed" };
}

/** Older services draw for drivers on a port of their own. */
function secondAddress(address: string): string[] {
  const url = readAddress(address);
  if (!url || !["127.0.0.1", "localhost"].includes(url.hostname) || url.port !== "17810") return [];
  url.port = "17812";
  return [url.href];
}

/** Gives the refusal of the service, or nothing when it has taken the job. Fails when there is no answer. */
async function post(address: string, job: object, limitMs: number): Promise<Refusal | undefined> {
  const response = await fetch(address, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(job),
    signal: AbortSignal.timeout(limitMs),
  });
  const text = await response.text().catch(() => {
    // it had begun with the job: no other road, either
    throw new DOMException(UNSURE, "TimeoutError");
  });
  const answer = parse(text);
  if (response.ok && answer.success === true) return undefined;
  const reason = textOf(answer.error);
  if (response.ok) return { success: false, error: reason || "Proxy returned failure" };
  const detail = reason || text.slice(0, 240).trim();
  return { success: false, error: `Proxy HTTP ${response.status}${detail && `: ${detail}`}` };
}

function isTimeout(error: unknown): boolean {
  return error instanceof DOMException && error.name === "TimeoutError";
}

function parse(text: string): Record<string, unknown> {
  try {
    const answer: unknown = JSON.parse(text);
    return recordOf(answer);
  } catch {
    return {};
  }
}
