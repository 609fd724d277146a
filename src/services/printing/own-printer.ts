import { isRecord } from "../../base/text";
import { getStoredDeviceId } from "../devices/binding";
import { counterPrinterId } from "./rules/counter-printer";
import { completeConfig, type PrinterConfig, type PrinterProfile } from "./rules/printer-config";
import { loadSetting, storeSetting } from "./settings-store";

/**
 * The receipt printer that stands at this counter. It counts before those that the branch shares, whatever news of them
 * comes. Their list has a copy of it, for the day on which the counter's computer is replaced.
 */

const KEY = "zel:printer:own:v1";

/** Empty for a page that is no device of the restaurant: it has no printer of its own. */
export function ownPrinterId(): string {
  const deviceId = getStoredDeviceId();
  return deviceId === "" ? "" : counterPrinterId(deviceId);
}

export function loadOwnPrinter(): PrinterProfile | undefined {
  const stored = loadSetting(KEY);
  const isOwn = isRecord(stored) && stored.id !== "" && stored.id === ownPrinterId();
  return isOwn ? completeConfig(stored as unknown as PrinterProfile) : undefined;
}

/** False when the device has no room for it, or is none. */
export function storeOwnPrinter(config: PrinterConfig): boolean {
  const id = ownPrinterId();
  return id !== "" && storeSetting(KEY, { ...config, id }, "own printer");
}
