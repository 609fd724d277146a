import { messageOf, recordOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { DEFAULT_PRINTER_CONFIG } from "../rules/printer-config";
import { printAddress } from "./print-service";

/** Installed "printers" that make a file and report success, whatever is sent to them. */
export function makesFiles(printerName: string): boolean {
  return /pdf|xps|onenote|fax|microsoft print|document writer/i.test(printerName);
}

export type InstalledPrinters =
  /** The mode is the one in which the service prints on them: through their drivers, if it has any. */
  { ok: true; printers: string[]; outputMode: "gdi" | "raw" } | { ok: false; error: string };

/** The printers of the counter's own computer, as its print service knows them. */
export async function readInstalledPrinters(
  address = printAddress({ ...DEFAULT_PRINTER_CONFIG, proxyUrl: "" }),
  limit = 5 * SECOND,
): Promise<InstalledPrinters> {
  try {
    const response = await fetch(new URL("/printers", address), { signal: AbortSignal.timeout(limit) });
    const answer = recordOf(await response.json());
    if (!response.ok || answer.success === false) return { ok: false, error: textOf(answer.error) };
    const names = Array.isArray(answer.printers) ? answer.printers : [];
    const printers = names.map((name) => textOf(recordOf(name).name ?? name)).filter(Boolean);
    return { ok: true, printers, outputMode: answer.drivers === false ? "raw" : "gdi" };
  } catch (error) {
    console.warn("[PRINTER] The installed printers are not known:", messageOf(error));
    return { ok: false, error: "" };
  }
}
