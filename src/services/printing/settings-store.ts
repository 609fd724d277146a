import { readText, remove, writeJson, writeText } from "../../base/store";

/** Stores a printer setting on this device. False when the device refused it: then nothing has changed. */
export function storeSetting(key: string, value: unknown, name: string): boolean {
  const stored = writeJson(key, value);
  if (stored !== "stored") console.error(`[PRINTER] Failed to save ${name}:`, stored);
  return stored === "stored";
}

/** Addresses of the device's print services, for printers that name none of their own. */
export type AddressKey = "printerProxyUrl" | "printerWsUrl";

export function loadAddress(key: AddressKey): string {
  return (readText(key) ?? "").trim();
}

export function saveAddress(key: AddressKey, address: string): boolean {
  if (address !== "") return writeText(key, address) === "stored";
  remove(key);
  return true;
}

/** What a key holds is read by the rules of its setting, whatever it is. */
export const asStored = (value: unknown): unknown => value;
