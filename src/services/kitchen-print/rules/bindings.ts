import { isRecord, recordOf, textOf } from "../../../base/text";
import type { ConnectionType } from "../../printing/rules/printer-config";
import type { PrintJob } from "./job";
import {
  type KitchenPrintV2Printer,
  normalizeConnection,
  outputModeForConnection,
  PROFILE_PREFIX,
  portOf,
  sanitizeLeftShiftChars,
} from "./printers";

/** One of the branch's kitchen printers as a counter prints it: whether at all, and on which hardware. */
export interface PanelPrintV2Binding {
  printerId: string;
  enabled: boolean;
  connectionType: ConnectionType;
  outputMode: "raw" | "gdi";
  printerName: string;
  ipAddress: string;
  port: number;
  leftShiftChars: number;
  /** When somebody last ticked the printer at this counter, or chose its hardware. */
  chosenAt?: number;
}

export interface PanelPrintV2DeviceConfig {
  version: 1;
  /** A device without bindings prints every ticket, as the branch has set the printers up. */
  bindings: PanelPrintV2Binding[];
}

export const NO_BINDINGS: PanelPrintV2DeviceConfig = { version: 1, bindings: [] };

export function sanitizeBinding(row: unknown, printerIdFallback = ""): PanelPrintV2Binding | undefined {
  if (!isRecord(row)) return undefined;
  const printerId = textOf(row.printerId) || printerIdFallback.trim();
  if (printerId === "") return undefined;
  const connectionType = normalizeConnection(row.connectionType);
  return {
    printerId,
    enabled: row.enabled !== false,
    connectionType,
    outputMode: outputModeForConnection(connectionType),
    printerName: textOf(row.printerName),
    ipAddress: textOf(row.ipAddress),
    port: portOf(row.port),
    leftShiftChars: sanitizeLeftShiftChars(row.leftShiftChars),
    ...(typeof row.chosenAt === "number" && { chosenAt: row.chosenAt }),
  };
}

/** Of two bindings for one printer the first stays. */
export function sanitizeBindings(raw: unknown): PanelPrintV2DeviceConfig {
  const { bindings } = recordOf(raw);
  const found = new Map<string, PanelPrintV2Binding>();
  for (const row of Array.isArray(bindings) ? bindings : []) {
    const binding = sanitizeBinding(row);
    if (binding && !found.has(binding.printerId)) found.set(binding.printerId, binding);
  }
  return { version: 1, bindings: [...found.values()] };
}

/** The branch's printer on this device's hardware; nothing when the device does not print it. */
export function mergePrinter(
  printer: KitchenPrintV2Printer | undefined,
  binding: PanelPrintV2Binding | undefined,
): KitchenPrintV2Printer | undefined {
  if (!printer || !binding?.enabled) return undefined;
  const { connectionType, outputMode, printerName, ipAddress, port, leftShiftChars } = binding;
  return {
    ...printer,
    connectionType,
    outputMode,
    printerName,
    port,
    leftShiftChars,
    ipAddress: ipAddress || printer.ipAddress,
  };
}

export function printerOnDevice(
  printers: readonly KitchenPrintV2Printer[],
  { bindings }: PanelPrintV2DeviceConfig,
  printerId: string,
): KitchenPrintV2Printer | undefined {
  const printer = printers.find(({ id }) => id === printerId.trim());
  if (bindings.length === 0) return printer;
  return mergePrinter(
    printer,
    bindings.find((binding) => binding.printerId === printerId.trim()),
  );
}

/** The kitchen printer that a job is for; empty when it is for none of them. */
export function kv2PrinterIdFromJob({ kv2PrinterId, profileId }: Partial<PrintJob>): string {
  const profile = textOf(profileId);
  const isOne = profile.toLowerCase().startsWith(PROFILE_PREFIX);
  return textOf(kv2PrinterId) || (isOne ? profile.slice(PROFILE_PREFIX.length) : "");
}

export function mayPrintJob({ bindings }: PanelPrintV2DeviceConfig, job: Partial<PrintJob>): boolean {
  const id = kv2PrinterIdFromJob(job);
  if (id === "" || bindings.length === 0) return true;
  return bindings.some((binding) => binding.printerId === id && binding.enabled);
}

/** Whether a device prints for the kitchen at all. One whose bindings are not known yet counts as printing. */
export const printsAny = ({ bindings } = NO_BINDINGS) =>
  bindings.length === 0 || bindings.some(({ enabled }) => enabled);
