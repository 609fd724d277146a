import { readNumber } from "../../../base/money";
import { firstText, isRecord, recordOf, textOf, wordOf } from "../../../base/text";
import { type RouteLanguageMode, sanitizeRouteLanguageMode } from "./language";

/** What is printed for which purpose. Restaurants add routes of their own, such as a bar or a fryer. */
export const BUILT_IN_ROUTE_CONTEXTS = [
  "customer",
  "kitchen",
  "panel",
  "panelapk",
  "drawer",
  "kiosk1",
  "kiosk2",
  "kiosk3",
] as const;
export type RouteContext = (typeof BUILT_IN_ROUTE_CONTEXTS)[number];

/** The id of the printer profile that serves each purpose. */
export type PrinterRoutes = Record<RouteContext, string>;
/** Only copies above 1 are kept. */
export type RouteCopies = Record<string, number>;
/** Profiles that a device uses in place of the branch's: device id, then purpose. */
export type DeviceRouteOverrides = Record<string, Partial<PrinterRoutes>>;

export interface CustomRoute {
  id: string;
  name: string;
  profileId: string;
  languageMode: RouteLanguageMode;
}

export function isBuiltInRouteContext(value: unknown): value is RouteContext {
  return (BUILT_IN_ROUTE_CONTEXTS as readonly unknown[]).includes(value);
}

export function normalizeRouteContextId(value: unknown): string {
  const id = wordOf(value);
  return id
    .replace(/[^a-z0-9_-]+/g, "_")
    .replace(/^_+|_+$/g, "")
    .slice(0, 40);
}

/** The routes with a profile for every purpose: a counter with one printer needs to name it only once. */
export function readRoutes(stored: unknown): PrinterRoutes {
  const routes = recordOf(stored);
  const profile = (context: RouteContext, ...others: unknown[]) =>
    firstText(routes[context], ...others, context);
  return {
    customer: profile("customer", routes.panel, "panel"),
    kitchen: profile("kitchen"),
    panel: profile("panel"),
    panelapk: profile("panelapk"),
    kiosk1: profile("kiosk1"),
    kiosk2: profile("kiosk2"),
    kiosk3: profile("kiosk3"),
    drawer: profile("drawer", routes.customer, routes.panel, "panel"),
  };
}

/** Nothing for a route without a name or a profile, or with the id of a built-in one. */
export function sanitizeCustomRouteEntry(stored: unknown): CustomRoute | undefined {
  if (!isRecord(stored)) return undefined;
  const id = normalizeRouteContextId(stored.id) || normalizeRouteContextId(stored.name);
  const profileId = textOf(stored.profileId);
  if (id === "" || isBuiltInRouteContext(id) || profileId === "") return undefined;
  return {
    id,
    name: firstText(stored.name, id).slice(0, 64),
    profileId,
    languageMode: sanitizeRouteLanguageMode(stored.languageMode ?? stored.language),
  };
}

/** The first of equal ids stays. */
export function readCustomRoutes(stored: unknown): CustomRoute[] {
  const routes = new Map<string, CustomRoute>();
  for (const entry of Array.isArray(stored) ? stored : []) {
    const route = sanitizeCustomRouteEntry(entry);
    if (route && !routes.has(route.id)) routes.set(route.id, route);
  }
  return [...routes.values()];
}

/** Only what differs from the first language is kept. */
export function readRouteLanguages(stored: unknown): Partial<Record<RouteContext, RouteLanguageMode>> {
  const modes = entriesOf(stored).map(
    ([key, mode]) => [normalizeRouteContextId(key), sanitizeRouteLanguageMode(mode)] as const,
  );
  return Object.fromEntries(modes.filter(([key, mode]) => isBuiltInRouteContext(key) && mode !== "default"));
}

export function sanitizeRouteCopyCount(value: unknown): number {
  return Math.min(5, Math.max(1, Math.floor(readNumber(value) ?? 1)));
}

export function readCopies(stored: unknown, isRoute: (id: string) => boolean): RouteCopies {
  const counts = entriesOf(stored).map(
    ([key, count]) => [normalizeRouteContextId(key), sanitizeRouteCopyCount(count)] as const,
  );
  return Object.fromEntries(counts.filter(([key, count]) => count > 1 && isRoute(key)));
}

/** The driver takes one ticket along, the other stays. */
export function isSelfDeliveryRouteId(context: unknown): boolean {
  const word = textOf(context)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, "");
  return word.includes("self") && word.includes("deliv");
}

export function readDeviceRoutes(stored: unknown): DeviceRouteOverrides {
  const devices = entriesOf(stored).map(
    ([device, routes]) => [device.trim(), sanitizeRouteOverridesMap(routes)] as const,
  );
  return Object.fromEntries(
    devices.filter(([device, routes]) => device !== "" && Object.keys(routes).length > 0),
  );
}

function sanitizeRouteOverridesMap(stored: unknown): Partial<PrinterRoutes> {
  const routes = recordOf(stored);
  const named = BUILT_IN_ROUTE_CONTEXTS.map((context) => [context, textOf(routes[context])] as const);
  return Object.fromEntries(named.filter(([, profile]) => profile !== ""));
}

function entriesOf(stored: unknown): [string, unknown][] {
  return isRecord(stored) ? Object.entries(stored) : [];
}
