import { textOf } from "../../../base/text";
import { type DeviceType, isPanelPrintSinkDeviceType, PANEL_PRINT_SINK_DEVICE_TYPES } from "./device-types";

/** Screens tell what kind of device they make of the one they run on by their address. */

const PAGE_TYPES: [path: RegExp, type: DeviceType][] = [
  [/index\.html|app\.js|\/$/, "admin"],
  [/m2\.html/, "m2"],
  [/new-panel/, "new_panel"],
  [/zuriz-ivere|register/, "register"],
  [/kitchen/, "kitchen"],
  [/customer/, "customer"],
  [/public-kiosk/, "public"],
];

/** Nothing on a screen that no device stands for, such as the reports. */
export function getCurrentPageType(path = location.pathname): DeviceType | undefined {
  return PAGE_TYPES.find(([pattern]) => pattern.test(path.toLowerCase()))?.[1];
}

/**
 * Only staff open a register or an order screen, also on a device where guests stand otherwise. A screen that no device stands
 * for, such as a payment, belongs to the one that has opened it.
 */
export function isStaffPage(path: string, openedFrom: string): boolean {
  const type = getCurrentPageType(path) ?? getCurrentPageType(openedFrom);
  return type === "register" || type === "m2";
}

/** A counter's screen: it can be set up as any device of a counter. */
export function isPanelSetupPagePath(path = location.pathname): boolean {
  return /zuriz-ivere|new-panel|register.*\.html$|\/register$/.test(path.toLowerCase());
}

/** The devices that setup offers on this screen; nothing when it offers all. */
export function getPageLockedDeviceTypes(path = location.pathname): readonly string[] | undefined {
  if (isPanelSetupPagePath(path) && !/customer/i.test(path)) return PANEL_PRINT_SINK_DEVICE_TYPES;
  const type = getPageLockedDeviceType(path);
  return type && [type];
}

/** What a device newly made on this screen is; nothing when the person chooses. */
export function getPageLockedDeviceType(path = location.pathname): DeviceType | undefined {
  return LOCKED_TYPES.find(([pattern]) => pattern.test(path.toLowerCase()))?.[1];
}

const LOCKED_TYPES: [path: RegExp, type: DeviceType | undefined][] = [
  [/customer/, undefined],
  [/new-panel/, "new_panel"],
  [/zuriz-ivere/, "register"],
  [/kiosk-v3|public-kiosk/, "public"],
  [/kitchen/, "kitchen"],
];

const PAGES: Readonly<Record<DeviceType, string>> = {
  admin: "index.html",
  m2: "m2.html",
  new_panel: "new-panel.html",
  register: "register.html",
  kitchen: "kitchen/kitchen.html",
  customer: "customer.html",
  public: "public-kiosk.html",
};

/** Where a device that was chosen here has to go; nothing when this is a screen for it. */
export function pageOfOtherDevice(deviceType: unknown, path = location.pathname): string | undefined {
  const [type, here] = [textOf(deviceType), getCurrentPageType(path)];
  if (type === "" || !here || type === here) return undefined;
  const areOfCounter = isPanelPrintSinkDeviceType(here) && isPanelPrintSinkDeviceType(type);
  return areOfCounter ? undefined : PAGES[type as DeviceType];
}
