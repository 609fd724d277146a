import { onStoreChange, readJson, readText, remove, writeJson, writeText } from "../../base/store";
import { sharedKey } from "../identity/shared-key";

/** A printer setting as this device keeps it for its branch. Whatever it holds is read by the rules of the setting. */
export function loadSetting(key: string): unknown {
  return readJson(sharedKey(key), (value) => value);
}

/** False when the device refused it: then nothing has changed. */
export function storeSetting(key: string, value: unknown, name: string): boolean {
  const stored = writeJson(sharedKey(key), value);
  if (stored !== "stored") console.error(`[PRINTER] Failed to save ${name}:`, stored);
  return stored === "stored";
}

/** Hears of each change of a printer setting, whoever made it. */
export function onPrinterSettings(listener: () => void): () => void {
  return onStoreChange("zel:printer:", listener);
}

/** Addresses of the device's print services, for printers that name none of their own. */
type AddressKey = "printerProxyUrl" | "printerWsUrl";

export function loadAddress(key: AddressKey): string {
  return (readText(sharedKey(key)) ?? "").trim();
}

export function saveAddress(key: AddressKey, address: string): boolean {
  if (address !== "") return writeText(sharedKey(key), address) === "stored";
  remove(sharedKey(key));
  return true;
}
