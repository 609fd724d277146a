import { firstText, isRecord } from "../../base/text";
import { getStoredDeviceId } from "../devices/binding";
import { findAccount, getChosenRestaurant } from "../identity/context";
import { type RestaurantRecord, restaurantOf } from "../identity/rules/restaurant-record";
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
  if (!isOwn) return undefined;
  const own = completeConfig(stored as unknown as PrinterProfile);
  // one that was set up before the account was known would head its receipts with "Restaurant"
  return own.restaurantName ? own : { ...own, ...printedRestaurant() };
}

/** False when the device has no room for it, or is none. */
export function storeOwnPrinter(config: PrinterConfig): boolean {
  const id = ownPrinterId();
  return id !== "" && storeSetting(KEY, { ...config, id }, "own printer");
}

function printedRestaurant(): Partial<PrinterConfig> {
  const { record = {}, branchCodes = [] } = findAccount() ?? {};
  const restaurant: RestaurantRecord = restaurantOf(record, getChosenRestaurant()) ?? {};
  const restaurantName = firstText(restaurant.name, restaurant.restaurantName);
  // with several branches nobody knows whose address it is
  if (branchCodes.length > 1) return { restaurantName };
  return {
    restaurantName,
    restaurantAddress: firstText(restaurant.address, restaurant.restaurantAddress),
    restaurantPhone: firstText(restaurant.phone, restaurant.restaurantPhone),
  };
}
