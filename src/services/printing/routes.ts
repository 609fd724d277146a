/*
 * Answers from stored settings which printer profile, ticket language and copy count a purpose
 * gets, and writes changes back. Lookups by purpose go through `findRoute`, whose result steers
 * the rest: a string is a built-in route, an object is a custom one. A custom route carries its
 * profile and language in its own record, while built-in routes have theirs in separate maps; copy
 * counts for both kinds share one map by id. Overrides per device exist for built-in routes alone.
 * Setters load a whole map, change one entry and store the map again, and the same `read…`
 * function shapes it in both directions.
 */
import { textOf } from "../../base/text";
import { getStoredDeviceId } from "../devices/binding";
import { loadOwnPrinter } from "./own-printer";
import { routesTo } from "./rules/counter-printer";
import { type RouteLanguageMode, sanitizeRouteLanguageMode } from "./rules/language";
import {
  BUILT_IN_ROUTE_CONTEXTS,
  type CustomRoute,
  type DeviceRouteOverrides,
  isBuiltInRouteContext,
  isSelfDeliveryRouteId,
  normalizeRouteContextId,
  type PrinterRoutes,
  type RouteContext,
  type RouteCopies,
  readCopies,
  readCustomRoutes,
  readDeviceRoutes,
  readRouteLanguages,
  readRoutes,
  sanitizeCustomRouteEntry,
  sanitizeRouteCopyCount,
} from "./rules/routes";
import { loadSetting, storeSetting } from "./settings-store";

/**
 * Which printer profile serves which purpose on this device, in which language, and how often. What no screen calls is there
 * for technicians, and for the kitchen app's pages: `thermal-printer.ts` hands all of it out.
 */

const ROUTES = "zel:printer:routes:v1";
/**
 * Holds built-in routes only; a custom route's mode is the `languageMode` of its record under
 * CUSTOM.
 */
const LANGUAGES = "zel:printer:route-language:v1";
const COPIES = "zel:printer:route-copies:v1";
const CUSTOM = "zel:printer:custom-routes:v1";
const DEVICES = "zel:printer:device-routes:v1";

/** The built-in purposes, then the restaurant's own routes. */
export function getAllRouteContexts(): string[] {
  return [...BUILT_IN_ROUTE_CONTEXTS, ...loadCustomRoutes().map((route) => route.id)];
}

/** The route that a text names, in any letter case; nothing when there is none. */
function findRoute(context: unknown): RouteContext | CustomRoute | undefined {
  const id = normalizeRouteContextId(context);
  // Built-in ids are tried first, so a custom route with the same id would not be found.
  return isBuiltInRouteContext(id) ? id : loadCustomRoutes().find((route) => route.id === id);
}

export interface RouteLookup {
  /** The device whose own profiles count; this one when absent. */
  deviceId?: string;
  /** For jobs that a device prints for the branch. */
  skipDeviceOverride?: boolean;
}

/** The id of the profile that serves a purpose. */
export function getRoute(context: string, lookup: RouteLookup = {}): string | undefined {
  const route = findRoute(context);
  // An unknown purpose ends here as undefined, and `printReceipt` then falls back to the device's
  // single printer.
  if (typeof route !== "string") return route?.profileId;
  // An absent `deviceId` goes on as undefined, so the default parameter of the called function
  // fills in this device.
  const own = lookup.skipDeviceOverride ? undefined : getRouteOverridesForDevice(lookup.deviceId)[route];
  return own ?? loadRoutes()[route];
}

/** With a device id the profile serves that device alone. */
export function setRoute(context: string, profileId: string, deviceId?: string): boolean {
  const route = findRoute(context);
  const profile = profileId.trim();
  if (!route || profile === "") return false;
  // A custom route has one profile for all devices, so a request for a single device is refused
  // with false.
  if (typeof route !== "string") return !deviceId && upsertCustomRoute({ ...route, profileId: profile });
  if (deviceId) return setRouteOverrideForDevice(route, profile, deviceId);
  return saveRoutes({ ...loadRoutes(), [route]: profile });
}

export function loadRoutes(): PrinterRoutes {
  return readRoutes(loadSetting(ROUTES));
}

export function saveRoutes(routes: Partial<PrinterRoutes>): boolean {
  return storeSetting(ROUTES, readRoutes(routes), "routes");
}

export function loadCustomRoutes(): CustomRoute[] {
  return readCustomRoutes(loadSetting(CUSTOM));
}

export function saveCustomRoutes(routes: unknown): boolean {
  return storeSetting(CUSTOM, readCustomRoutes(routes), "custom routes");
}

/**
 * Adds a custom route or replaces the one with the same id. The record is replaced whole, so
 * callers that change one field spread the existing route in first.
 */
export function upsertCustomRoute(route: Partial<CustomRoute>): boolean {
  const next = sanitizeCustomRouteEntry(route);
  if (!next) return false;
  const routes = loadCustomRoutes();
  const index = routes.findIndex((one) => one.id === next.id);
  // A replaced route keeps its position. With three routes and no match this is `splice(3, 1,
  // next)`, which removes nothing and appends; a match at 1 swaps that entry.
  routes.splice(index < 0 ? routes.length : index, 1, next);
  return saveCustomRoutes(routes);
}

export function deleteCustomRoute(id: string): boolean {
  const gone = normalizeRouteContextId(id);
  if (gone === "" || isBuiltInRouteContext(gone)) return false;
  // An id that matches no route still stores the list and returns the result of storing.
  return saveCustomRoutes(loadCustomRoutes().filter((route) => route.id !== gone));
}

export function loadRouteLanguageModes(): ReturnType<typeof readRouteLanguages> {
  return readRouteLanguages(loadSetting(LANGUAGES));
}

export function saveRouteLanguageModes(modes: unknown): boolean {
  return storeSetting(LANGUAGES, readRouteLanguages(modes), "route language modes");
}

export function getRouteLanguageMode(context: string): RouteLanguageMode {
  const route = findRoute(context);
  // An unknown route gives undefined here and so ends as "default", like a route without a mode.
  const mode = typeof route === "string" ? loadRouteLanguageModes()[route] : route?.languageMode;
  return mode ?? "default";
}

export function setRouteLanguageMode(context: string, mode: RouteLanguageMode): boolean {
  const route = findRoute(context);
  if (!route) return false;
  if (typeof route !== "string")
    return upsertCustomRoute({ ...route, languageMode: sanitizeRouteLanguageMode(mode) });
  return saveRouteLanguageModes({ ...loadRouteLanguageModes(), [route]: mode });
}

export function loadRouteCopies(): RouteCopies {
  // The callback tells `readCopies` whether an id names a present route, which reads the custom
  // routes; store a new custom route before its copy count.
  return readCopies(loadSetting(COPIES), (id) => findRoute(id) !== undefined);
}

export function saveRouteCopies(copies: unknown): boolean {
  return storeSetting(
    COPIES,
    readCopies(copies, (id) => findRoute(id) !== undefined),
    "route copies",
  );
}

/** How many tickets whoever prints on this route asks for, one print each. */
export function getRouteCopyCount(context: string): number {
  const route = findRoute(context);
  if (!route) return 1;
  const id = typeof route === "string" ? route : route.id;
  // Self-delivery routes get two tickets whatever count is stored; other routes without a stored
  // count get one.
  return isSelfDeliveryRouteId(id) ? 2 : (loadRouteCopies()[id] ?? 1);
}

export function setRouteCopyCount(context: string, count: number): boolean {
  const route = findRoute(context);
  if (!route) return false;
  const id = typeof route === "string" ? route : route.id;
  return saveRouteCopies({ ...loadRouteCopies(), [id]: sanitizeRouteCopyCount(count) });
}

/** The profiles that devices of the branch use in place of its routes. */
export function loadDeviceRouteOverrides(): DeviceRouteOverrides {
  return readDeviceRoutes(loadSetting(DEVICES));
}

export function saveDeviceRouteOverrides(devices: unknown): boolean {
  return storeSetting(DEVICES, readDeviceRoutes(devices), "device route overrides");
}

export function getRouteOverridesForDevice(deviceId = getStoredDeviceId()): Partial<PrinterRoutes> {
  const id = deviceId.trim();
  const own = id === getStoredDeviceId() ? loadOwnPrinter() : undefined;
  // The device's own printer is spread last, so for panel, panelapk, customer and drawer it wins
  // over a stored override. It counts only when the id asked for is this device's.
  return { ...loadDeviceRouteOverrides()[id], ...(own && routesTo(own.id)) };
}

export function setRouteOverrideForDevice(
  context: string,
  profileId: string,
  deviceId = getStoredDeviceId(),
): boolean {
  const route = findRoute(context);
  // Custom routes are refused, since overrides are kept by built-in route. An empty profile is
  // refused too, because `changeDevice` takes it as a removal.
  if (typeof route !== "string" || textOf(profileId) === "") return false;
  return changeDevice(deviceId, { [route]: profileId });
}

export function clearRouteOverrideForDevice(context: string, deviceId = getStoredDeviceId()): boolean {
  const route = findRoute(context);
  return typeof route === "string" && changeDevice(deviceId, { [route]: "" });
}

export function clearAllRouteOverridesForDevice(deviceId = getStoredDeviceId()): boolean {
  return changeDevice(deviceId, Object.fromEntries(BUILT_IN_ROUTE_CONTEXTS.map((context) => [context, ""])));
}

/** An empty profile takes the device's own one away. */
function changeDevice(deviceId: string, changes: Partial<PrinterRoutes>): boolean {
  const id = deviceId.trim();
  if (id === "") return false;
  const devices = loadDeviceRouteOverrides();
  // Both spreads are needed: the outer one keeps the other devices, the inner one this device's
  // other routes. A device without an entry spreads undefined, which adds nothing.
  return saveDeviceRouteOverrides({ ...devices, [id]: { ...devices[id], ...changes } });
}
