import { onStoreChange, readJson, readText, remove, writeJson, writeText } from "../../base/store";
import { findHomeBranch } from "../identity/context";
import { sharedKey } from "../identity/shared-key";

/** A page that pays an order of another branch prints on this device's printers all the same. */
const keyOf = (name: string) => sharedKey(name, findHomeBranch());

/** A printer setting as this device keeps it for its branch. Whatever it holds is read by the rules of the setting. */
export function loadSetting(key: string): unknown {
  return readJson(keyOf(key), (value) => value);
}

/** False when the device refused it: then nothing has changed. */
export function storeSetting(key: string, value: unknown, name: string): boolean {
  const stored = writeJson(keyOf(key), value);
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
  return (readText(keyOf(key)) ?? "").trim();
}

export function saveAddress(key: AddressKey, address: string): boolean {
  if (address !== "") return writeText(keyOf(key), address) === "stored";
  remove(keyOf(key));
  return true;
}
