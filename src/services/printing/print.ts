import { currentTime } from "../../base/clock";
import { firstText, wordOf } from "../../base/text";
import { findKitchenSort, knownCategories } from "./kitchen/sort-settings";
import { withRestaurant } from "./printed-restaurant";
import { getProfile, loadPrinterConfig } from "./profiles";
import { getRoute, getRouteCopyCount, getRouteLanguageMode } from "./routes";
import { sanitizeRouteLanguageMode } from "./rules/language";
import type { PrintedOrder } from "./rules/order";
import type { Step } from "./rules/paper/steps";
import { isNetworkAndroid, mayCutPaper, type PrinterConfig } from "./rules/printer-config";
import { layOut } from "./rules/receipt/build";
import { mayHavePrinted, type PrintResult, printFailure } from "./rules/result";
import { sendPaper, withOrWithoutDriver } from "./transports/send";

interface PrintOptions {
  /** Prints with the kitchen's template and item lines, whatever the profile shows. */
  forceKitchenTicket?: boolean;
  /** Leaves the items and options in the order's own order. */
  skipKitchenSortResolve?: boolean;
  /** Uses the branch's route, not this device's own. */
  skipDeviceOverride?: boolean;
}

/**
 * Prints one order once. The printer is a profile's id or settings of the caller's own; without either, or with an
 * unknown id, the device's single printer serves. The order given is never changed.
 */
export async function printReceipt(
  order: PrintedOrder,
  printer?: string | PrinterConfig,
  options: PrintOptions = {},
): Promise<PrintResult> {
  const config = printerOf(printer);
  if (!config.enabled) return printFailure("Printer disabled", config);
  const onKitchen = typeof printer === "string" && wordOf(printer) === "kitchen";
  const marked = {
    ...order,
    ...(onKitchen && { __printRouteContext: firstText(order.__printRouteContext, "kitchen") }),
  };
  try {
    return await withOrWithoutDriver(config, async (config) =>
      sendPaper(await layOutFor(marked, config, options), config, mayCutPaper(config)),
    );
  } catch (error) {
    console.error("[PRINTER] Failed to build receipt:", error);
    return printFailure("Failed to build receipt", config);
  }
}

/** What the printer is to print of the order. */
export async function layOutFor(
  order: PrintedOrder,
  printer?: string | PrinterConfig,
  options: PrintOptions = {},
): Promise<Step[]> {
  const config = printerOf(printer);
  const forced = sanitizeRouteLanguageMode(order.__forcedRouteLanguageMode);
  const marked: PrintedOrder = {
    ...order,
    ...(forced !== "default" && { __printRouteLanguageMode: forced }),
    ...(config.__kv2ReceiptLayout && { __kv2ReceiptLayout: true }),
  };
  const sorted = !options.skipKitchenSortResolve && !order.__kv2ReceiptLayout;
  const ticket: PrinterConfig = {
    ...config,
    ...(options.forceKitchenTicket && {
      template: "kitchen_ticket",
      content: { ...config.content, kitchenStyle: true, showItems: true },
    }),
    ...(sorted && (await findKitchenSort(order, config))),
  };
  const goesByCategory = ticket.kitchenItemCategorySortConfig ?? marked.kitchenItemCategorySortConfig;
  return layOut(marked, ticket, {
    maps: goesByCategory ? knownCategories() : undefined,
    now: currentTime(),
  });
}

export function printerOf(printer: string | PrinterConfig | undefined): PrinterConfig {
  if (typeof printer === "object") return withRestaurant(printer);
  return withRestaurant((printer && getProfile(printer)) || loadPrinterConfig());
}

/** Says on the order what it is printed for. */
export function markFor(route: string, order: PrintedOrder): PrintedOrder {
  const forced = sanitizeRouteLanguageMode(order.__forcedRouteLanguageMode);
  return {
    ...order,
    __printRouteContext: route,
    __printRouteLabel: route.toUpperCase(),
    __printRouteLanguageMode: forced === "default" ? getRouteLanguageMode(route) : forced,
    ...(route === "kitchen" && { __forceShowItemPrices: true }),
  };
}

/** Prints one order on the printer that serves a purpose, in the language of its route. */
export async function printByContext(
  context: string,
  order: PrintedOrder,
  options: PrintOptions = {},
): Promise<PrintResult> {
  const route = wordOf(context);
  const profileId = getRoute(route, options);
  const marked = markFor(route, order);
  const routed = profileId ?? "";
  const first = await printReceipt(marked, profileId, options);
  if (!shouldFallbackToKitchenDirectTcp(route, routed, first)) return { ...first, profileId: routed };
  const second = await printReceipt(marked, "kitchen", options);
  if (second.success) return { ...second, profileId: "kitchen", routedProfileId: routed, fallbackUsed: true };
  return { ...first, profileId: routed, routedProfileId: routed, fallbackTried: true };
}

/** Prints as many tickets as the route asks for. Ends at the first that fails, and says how many came out. */
export async function printCopies(context: string, print: () => Promise<PrintResult>): Promise<PrintResult> {
  const copies = getRouteCopyCount(context);
  let result = await print();
  for (let printed = 1; printed < copies && result.success; printed++) {
    result = await print();
    if (!result.success) result.help = `${printed} of ${copies} tickets came out. ${result.help}`;
  }
  return result;
}

const NOT_REACHED = /failed to fetch|network request failed|proxy|websocket/i;

/**
 * A kitchen ticket whose printer cannot be reached is tried once more on the kitchen profile, when that one prints
 * straight from the Android app and so needs none of the services that have failed.
 */
export function shouldFallbackToKitchenDirectTcp(
  route: string,
  profileId: string,
  result: PrintResult,
): boolean {
  if (route !== "kitchen" || ["", "kitchen"].includes(wordOf(profileId))) return false;
  if (result.success || mayHavePrinted(result) || !NOT_REACHED.test(result.error)) return false;
  const kitchen = getProfile("kitchen");
  return Boolean(kitchen?.enabled && isNetworkAndroid(kitchen));
}
