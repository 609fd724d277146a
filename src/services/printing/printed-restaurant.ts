import { firstText } from "../../base/text";
import { followBranchSettings } from "../cloud/branch-settings";
import { findAccount, getChosenRestaurant } from "../identity/context";
import { type RestaurantRecord, restaurantOf } from "../identity/rules/restaurant-record";
import type { PrinterConfig } from "./rules/printer-config";
import { restaurantIn } from "./shared-settings";

let visited: ReturnType<typeof restaurantIn> | undefined;

/** This counter's printers then print receipts as they are in another branch, whose order is paid here. */
export function printAsBranch(branch: string): void {
  visited = restaurantIn({});
  followBranchSettings(branch, (settings) => {
    visited = restaurantIn(settings);
  });
}

/** A printer that was set up without the restaurant's name has that of the account at the top of its receipts. */
export function withRestaurant(printer: PrinterConfig): PrinterConfig {
  const config = { ...printer, ...visited };
  if (config.restaurantName) return config;
  const { record = {}, branchCodes = [] } = findAccount() ?? {};
  const restaurant: RestaurantRecord = restaurantOf(record, getChosenRestaurant()) ?? {};
  const restaurantName = firstText(restaurant.name, restaurant.restaurantName);
  // with several branches nobody knows whose address it is
  if (branchCodes.length > 1) return { ...config, restaurantName };
  return {
    ...config,
    restaurantName,
    restaurantAddress:
      config.restaurantAddress || firstText(restaurant.address, restaurant.restaurantAddress),
    restaurantPhone: config.restaurantPhone || firstText(restaurant.phone, restaurant.restaurantPhone),
  };
}
