import { readNumber } from "../../../base/money";
import { firstText, isRecord, messageOf, textOf } from "../../../base/text";
import type { PrinterConfig } from "../rules/printer-config";
import type { Sent } from "./send";

/** What the Android app offers to its screens. */
interface AppBridge {
  isNativePlatform?(): boolean;
  Plugins?: { CorvantaPrinterTcp?: PrinterPlugin };
}

interface PrinterPlugin {
  send(request: {
    host: string;
    port: number;
    data: string;
    encoding: "base64";
    timeoutMs: number;
  }): Promise<unknown>;
}

const app = globalThis as { Capacitor?: AppBridge; CorvantaPrinterTcp?: PrinterPlugin };

export function isInAndroidApp(): boolean {
  try {
    return app.Capacitor?.isNativePlatform?.() === true;
  } catch {
    return false;
  }
}

/** Prints over a connection that the app itself opens to the printer. */
export async function sendFromApp(bytes: number[], config: PrinterConfig): Promise<Sent> {
  const host = textOf(config.ipAddress);
  const port = readNumber(config.port) || 9100;
  if (host === "") return { success: false, error: "Network Android: missing printer IP" };
  const plugin = app.Capacitor?.Plugins?.CorvantaPrinterTcp ?? app.CorvantaPrinterTcp;
  if (!plugin) return { success: false, error: NO_PLUGIN };
  const data = btoa(bytes.map((byte) => String.fromCharCode(byte)).join(""));
  const reason = await plugin
    .send({ host, port, data, encoding: "base64", timeoutMs: 7_000 })
    .then(refusalOf, (error) => messageOf(error) || "TCP failed");
  if (reason === undefined) return { success: true, message: "Print job sent via direct Android TCP" };
  if (/plugin unavailable/i.test(reason)) return { success: false, error: NO_PLUGIN };
  return { success: false, error: `Network Android: ${reason} (check IP ${host}:${port} and same Wi‑Fi)` };
}

const NO_PLUGIN = "Network Android requires Kitchen APK with CorvantaPrinterTcp. Rebuild/reinstall the app.";

function refusalOf(answer: unknown): string | undefined {
  if (!isRecord(answer)) return "Unknown TCP error";
  if (answer.success === true || answer.ok === true) return undefined;
  return firstText(answer.error, answer.message) || "Unknown TCP error";
}
