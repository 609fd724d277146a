/*
 * Passes a ticket's bytes to a plugin of the Android app and turns whatever comes back into a
 * Sent. The bytes travel as base64 beside the printer's host and port. A refusal and a rejected
 * call both end as a reason text, while no reason means success, so one check after the call
 * decides the result.
 */
import { readNumber } from "../../../base/money";
import { firstText, isRecord, messageOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { appWindow } from "../../platform/host";
import type { PrinterConfig } from "../rules/printer-config";
import type { Sent } from "./sent";

interface PrinterPlugin {
  send(request: {
    host: string;
    port: number;
    data: string;
    encoding: "base64";
    timeoutMs: number;
  }): Promise<unknown>;
}

declare global {
  interface Window {
    CorvantaPrinterTcp?: PrinterPlugin;
  }
}

/** Prints over a connection that the app itself opens to the printer. */
export async function sendFromApp(bytes: number[], config: PrinterConfig): Promise<Sent> {
  const host = textOf(config.ipAddress);
  // A port that reads as 0 or as no number becomes 9100; the address has no such default, and an
  // empty one ends the job here.
  const port = readNumber(config.port) || 9100;
  if (host === "") return { success: false, error: "Network Android: missing printer IP" };
  const { Capacitor, CorvantaPrinterTcp } = appWindow();
  // The plugin that Capacitor has registered goes first, the one on the window second.
  const plugin = (Capacitor?.Plugins?.CorvantaPrinterTcp as PrinterPlugin | undefined) ?? CorvantaPrinterTcp;
  if (!plugin) return { success: false, error: NO_PLUGIN };
  // One character per byte, since btoa refuses characters above 255: the bytes 27 and 64 become
  // "G0A=".
  const data = btoa(bytes.map((byte) => String.fromCharCode(byte)).join(""));
  // an app that hangs would hold up every later ticket of this printer
  const sending = withLimit(
    plugin.send({ host, port, data, encoding: "base64", timeoutMs: 7_000 }),
    20 * SECOND,
    "timeout",
  );
  const reason = await sending.then(refusalOf, (error) => messageOf(error) || "TCP failed");
  if (reason === undefined) return { success: true, message: "Print job sent via direct Android TCP" };
  // A plugin can be present and still report that it is unavailable; that gives the same advice as
  // having none.
  if (/plugin unavailable/i.test(reason)) return { success: false, error: NO_PLUGIN };
  return { success: false, error: `Network Android: ${reason} (check IP ${host}:${port} and same Wi‑Fi)` };
}

const NO_PLUGIN = "Network Android requires Kitchen APK with CorvantaPrinterTcp. Rebuild/reinstall the app.";

/**
 * Undefined means that the job was taken. An answer that is no record counts as a refusal.
 */
function refusalOf(answer: unknown): string | undefined {
  if (!isRecord(answer)) return "Unknown TCP error";
  if (answer.success === true || answer.ok === true) return undefined;
  return firstText(answer.error, answer.message) || "Unknown TCP error";
}
