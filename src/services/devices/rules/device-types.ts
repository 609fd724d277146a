import { textOf, wordOf } from "../../../base/text";

/** What a device runs: which screen it opens, and whether kitchen tickets can go to it. */
export type DeviceType = "register" | "kitchen" | "customer" | "admin" | "public" | "m2" | "new_panel";

/** The screens of a counter. A device may change between them without being set up anew; all of them print. */
export const PANEL_PRINT_SINK_DEVICE_TYPES: readonly string[] = ["register", "new_panel", "m2"];

type TypedDevice = Record<string, unknown>;

export function isPanelPrintSinkDeviceType(type: unknown): boolean {
  return PANEL_PRINT_SINK_DEVICE_TYPES.includes(wordOf(type));
}

export function isPanelPrintSinkDevice(device: TypedDevice): boolean {
  return isDeviceActive(device) && isPanelPrintSinkDeviceType(device.type);
}

/** Devices from before the field was there count as active. */
export function isDeviceActive({ active }: TypedDevice): boolean {
  return active !== false;
}

const LABELS: Record<string, string> = {
  register: "Admin",
  admin: "Admin",
  kitchen: "Kitchen",
  customer: "Customer Display",
  public: "Public Kiosk",
  m2: "M2",
  new_panel: "New Panel",
};

/** As the form for a new device names it. Lists of devices say "Zuriz Ivere" for a counter: `deviceTypeInList`. */
export function formatDeviceTypeLabel(type: unknown): string {
  return LABELS[wordOf(type)] ?? wordOf(type);
}

export function deviceTypeInList(type: unknown): string {
  return wordOf(type) === "register" ? "Zuriz Ivere" : formatDeviceTypeLabel(type) || "Unknown";
}

/** A name to begin with, so that nobody has to think of one. */
export function getDeviceNameSuggestion(type: unknown): string {
  return isAdminNamedDeviceType(type) ? "admin" : formatDeviceTypeLabel(type);
}

export function isAdminNamedDeviceType(type: unknown): boolean {
  return ["register", "admin"].includes(wordOf(type));
}

/** "Front counter (Zuriz Ivere)" */
export function getDevicePickerLabel({ id, name, type }: TypedDevice & { id: string }): string {
  const typeLabel = wordOf(type) === "" ? "" : deviceTypeInList(type);
  if (textOf(name) === "") return typeLabel || id;
  return typeLabel === "" ? textOf(name) : `${textOf(name)} (${typeLabel})`;
}
