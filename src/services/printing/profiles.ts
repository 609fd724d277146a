import { asRecord, recordOf, textOf } from "../../base/text";
import { loadOwnPrinter, ownPrinterId, storeOwnPrinter } from "./own-printer";
import {
  completeConfig,
  DEFAULT_PRINTER_CONFIG,
  type PrinterConfig,
  type PrinterProfile,
  profilesFromSingle,
  readProfiles,
} from "./rules/printer-config";
import { loadSetting, storeSetting } from "./settings-store";

/**
 * The printers of this device. Nothing is kept in memory: a change made on one screen holds for the next print of
 * every screen.
 */

const SINGLE = "zel:printer:config:v1";
const PROFILES = "zel:printer:profiles:v1";
const RESTAURANT = "zel:printer:restaurantInfo:v1";

/** The single printer of older devices. It still serves where no profile does. */
export function loadPrinterConfig(): PrinterConfig {
  const stored = asRecord(loadSetting(SINGLE));
  return { ...DEFAULT_PRINTER_CONFIG, ...stored, ...restaurantInfo() };
}

export function savePrinterConfig(config: PrinterConfig): boolean {
  return storeSetting(SINGLE, config, "config");
}

export function loadProfiles(): PrinterProfile[] {
  const restaurant = restaurantInfo();
  return storedProfiles().map((profile) => ({ ...profile, ...restaurant }));
}

function storedProfiles(): PrinterProfile[] {
  const stored = readProfiles(loadSetting(PROFILES));
  const profiles = stored ?? profilesFromSingle(loadPrinterConfig());
  if (!stored) saveProfiles(profiles);
  const own = loadOwnPrinter();
  return own ? [...profiles.filter(({ id }) => id !== own.id), own] : profiles;
}

export function saveProfiles(profiles: PrinterProfile[]): boolean {
  const own = profiles.find((profile) => profile && profile.id === ownPrinterId());
  const others = profiles.filter((profile) => profile && profile !== own);
  return (!own || storeOwnPrinter(own)) && storeSetting(PROFILES, others, "profiles");
}

export function getProfile(id: string): PrinterProfile | undefined {
  return loadProfiles().find((profile) => profile.id === id.trim());
}

/** For whoever stores it again: with this device's restaurant info in it, nobody could take that away any more. */
export function getStoredProfile(id: string): PrinterProfile | undefined {
  return storedProfiles().find((profile) => profile.id === id);
}

/** Adds or replaces a profile. Settings that it does not name return to their defaults. */
export function upsertProfile(profile: Partial<PrinterProfile>): boolean {
  const id = textOf(profile.id);
  if (id === "") return false;
  const next = completeConfig({ ...profile, id });
  const profiles = storedProfiles();
  const index = profiles.findIndex((one) => one.id === id);
  if (index < 0) profiles.push(next);
  else profiles[index] = { ...profiles[index], ...next };
  return saveProfiles(profiles);
}

export interface RestaurantInfo {
  name: string;
  phone: string;
  address: string;
}

export function loadRestaurantInfo(): RestaurantInfo {
  const { name, phone, address } = recordOf(loadSetting(RESTAURANT));
  return { name: textOf(name), phone: textOf(phone), address: textOf(address) };
}

/** An empty text leaves what each profile says. */
export function saveRestaurantInfo({ name, phone, address }: RestaurantInfo): boolean {
  const info = { name: name.trim(), phone: phone.trim(), address: address.trim() };
  return storeSetting(RESTAURANT, info, "restaurant info");
}

/** The restaurant's own name, address and phone stand on every ticket, whatever a profile says. */
function restaurantInfo(): Partial<PrinterConfig> {
  const info = loadRestaurantInfo();
  const fields = [
    ["restaurantName", info.name],
    ["restaurantPhone", info.phone],
    ["restaurantAddress", info.address],
  ];
  return Object.fromEntries(fields.filter(([, text]) => text !== ""));
}
