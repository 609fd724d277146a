import { isRecord, recordOf, textOf } from "../../base/text";
import type { BranchSettings } from "../cloud/branch-settings";
import { stableSig } from "../menu/rules/signature";
import { loadOwnPrinter, ownPrinterId } from "./own-printer";
import { loadProfiles, saveProfiles } from "./profiles";
import {
  getRouteCopyCount,
  loadCustomRoutes,
  loadDeviceRouteOverrides,
  loadRouteCopies,
  loadRouteLanguageModes,
  loadRoutes,
  saveCustomRoutes,
  saveDeviceRouteOverrides,
  saveRouteCopies,
  saveRouteLanguageModes,
  saveRoutes,
} from "./routes";
import { isCounterPrinter } from "./rules/counter-printer";
import { DEFAULT_PRINTER_CONFIG, type PrinterProfile, readProfiles } from "./rules/printer-config";
import { BUILT_IN_ROUTE_CONTEXTS } from "./rules/routes";
import { loadAddress, saveAddress } from "./settings-store";

/** The printer settings that the devices of a branch share, as each has them and as the branch's document holds them. */

/**
 * Each counter brings its own printer into the list by itself, and what a device knows of the paper in a kitchen printer is its
 * own. In nobody else's save these are news, or missing.
 */
const isLeftAlone = (id: unknown) => isCounterPrinter(id) || textOf(id).startsWith("kv2_");

const PROFILES = "psPrinterProfilesV1";
const DEVICE_ROUTES = "psPrinterDeviceRouteOverridesV1";

function profilesIn(settings: BranchSettings, leftAlone: boolean): unknown[] {
  const profiles = settings[PROFILES];
  if (!Array.isArray(profiles)) return [];
  return profiles.filter((profile) => isLeftAlone(recordOf(profile).id) === leftAlone);
}

function deviceRoutesIn(settings: BranchSettings, toCounters: boolean): Record<string, object> {
  const devices = Object.entries(recordOf(settings[DEVICE_ROUTES])).map(([device, routes]) => {
    const found = Object.entries(recordOf(routes)).filter(([, id]) => isCounterPrinter(id) === toCounters);
    return [device, Object.fromEntries(found)] as const;
  });
  return Object.fromEntries(devices.filter(([, routes]) => Object.keys(routes).length > 0));
}

/** This device's settings for a branch that has these now: counters and kitchen there keep what is their own. */
export function keepCounterPrinters(settings: BranchSettings, stored: BranchSettings): BranchSettings {
  const devices = deviceRoutesIn(settings, false);
  for (const [device, routes] of Object.entries(deviceRoutesIn(stored, true))) {
    devices[device] = { ...devices[device], ...routes };
  }
  const profiles = [...profilesIn(settings, false), ...profilesIn(stored, true)];
  return { ...settings, [PROFILES]: profiles, [DEVICE_ROUTES]: devices };
}

interface SharedSetting {
  field: string;
  /** Its name in documents that nobody has saved for years. */
  olderField?: string;
  /** As the document holds it. */
  collect(): unknown;
  /** Whether the value is one that a device may take over. */
  fits(value: unknown): boolean;
  /** Stores it on this device; false when the device refused it. */
  apply(value: unknown): boolean;
}

const perRoute = (read: (context: (typeof BUILT_IN_ROUTE_CONTEXTS)[number]) => unknown) =>
  Object.fromEntries(BUILT_IN_ROUTE_CONTEXTS.map((context) => [context, read(context)]));
const isThere = (value: unknown) => value !== undefined;

const SHARED: SharedSetting[] = [
  {
    field: PROFILES,
    olderField: "psPrinterProfiles",
    collect: () => loadProfiles().filter(({ id }) => !isLeftAlone(id)),
    fits: (value) => Array.isArray(value) && value.length > 0,
    apply(value) {
      // a replaced computer finds its counter's printer there
      const missing = loadOwnPrinter() ? "" : ownPrinterId();
      const profiles = (value as PrinterProfile[]).filter(
        (profile) => profile && (!isCounterPrinter(profile.id) || profile.id === missing),
      );
      const own = loadProfiles().filter(
        ({ id }) => isLeftAlone(id) && !profiles.some((profile) => profile.id === id),
      );
      return saveProfiles([...profiles, ...own]);
    },
  },
  {
    field: "psPrinterRoutesV1",
    olderField: "psPrinterRoutes",
    collect: loadRoutes,
    fits: isRecord,
    apply: (value) => saveRoutes(value as object),
  },
  {
    field: "psPrinterRouteLanguageModesV1",
    collect() {
      const modes = loadRouteLanguageModes();
      return perRoute((context) => modes[context] ?? "default");
    },
    fits: isRecord,
    apply: saveRouteLanguageModes,
  },
  {
    field: "psPrinterRouteCopiesV1",
    collect: () => perRoute(getRouteCopyCount),
    fits: isRecord,
    // the restaurant's own routes are not in it: their counts stay
    apply: (value) => saveRouteCopies({ ...loadRouteCopies(), ...(value as object) }),
  },
  {
    field: "psPrinterCustomRoutesV1",
    collect: loadCustomRoutes,
    fits: Array.isArray,
    apply: saveCustomRoutes,
  },
  {
    field: DEVICE_ROUTES,
    collect: loadDeviceRouteOverrides,
    fits: isRecord,
    apply: saveDeviceRouteOverrides,
  },
  {
    field: "psPrinterProxyUrl",
    collect: () => loadAddress("printerProxyUrl"),
    fits: isThere,
    apply: (value) => saveAddress("printerProxyUrl", textOf(value)),
  },
  {
    field: "psPrinterWsUrl",
    collect: () => loadAddress("printerWsUrl"),
    fits: isThere,
    apply: (value) => saveAddress("printerWsUrl", textOf(value)),
  },
];
/** The settings of this device as the cloud keeps them. */
export function buildBranchSettingsFirestorePayload(): BranchSettings {
  const settings = Object.fromEntries(SHARED.map(({ field, collect }) => [field, collect()]));
  // the database refuses fields without a value; their JSON form has none
  return JSON.parse(JSON.stringify(settings));
}

/** What the branch has at the top of its receipts; empty texts when it has no printers. */
export function restaurantIn(stored: BranchSettings) {
  const profiles = readProfiles(underTodaysNames(stored)[PROFILES]);
  const receipt = profiles?.find(({ id }) => id === "customer") ?? DEFAULT_PRINTER_CONFIG;
  const { restaurantName, restaurantAddress, restaurantPhone } = receipt;
  return { restaurantName, restaurantAddress, restaurantPhone };
}

/** Equal for equal printer settings, whatever else the document holds. Empty when it holds none. */
export function contentOf(stored: BranchSettings): string {
  const document = underTodaysNames(stored);
  const values = SHARED.map(({ field }) => document[field]);
  if (values.every((value) => value === undefined)) return "";
  const shared: BranchSettings = {
    ...document,
    [PROFILES]: profilesIn(document, false),
    [DEVICE_ROUTES]: deviceRoutesIn(document, false),
  };
  return stableSig(SHARED.map(({ field }) => shared[field]));
}

/** Stores on this device what the document holds: how many settings, and whether the device had room for all. */
export function takeOver(stored: BranchSettings): { count: number; isWhole: boolean } {
  const document = underTodaysNames(stored);
  const found = SHARED.filter(({ field, fits }) => fits(document[field]));
  const applied = found.filter(({ field, apply }) => apply(document[field]));
  return { count: applied.length, isWhole: applied.length === found.length };
}

function underTodaysNames(document: BranchSettings): BranchSettings {
  const renamed = SHARED.flatMap(({ field, olderField = field }) => {
    const value = document[field] ?? document[olderField];
    return value === undefined ? [] : [[field, value]];
  });
  return { ...document, ...Object.fromEntries(renamed) };
}
