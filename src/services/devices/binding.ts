import { onStoreChange, readText, remove, writeText } from "../../base/store";
import { firstText, readAddress, textOf, wordOf } from "../../base/text";
import { STORAGE_FULL } from "../identity/context";
import { findBranchCode } from "../identity/rules/restaurant-record";
import { getDisplayMode, isMenuForGuests } from "../platform/device-mode";
import { isStaffPage } from "./rules/page-types";

/**
 * What this installation remembers of the device it is bound to, so that it starts, pays and prints without
 * asking the cloud. Other applications of the restaurant read these keys too.
 */

export const DEVICE_ID = "deviceId";
const SECRET = "deviceSecret";
/** Other applications write the first and may have written the others. */
const EXIT_PASSWORDS = ["kioskExitPassword", "kioskAdminPassword", "kioskExitPin", "kioskAdminPin"];
/** Older programs have written the later ones. */
const READER_HINTS = ["stripeReaderId", "m2ReaderHint", "readerHint", "m2ReaderSerial", "readerSerial"];
const LOCATIONS = [
  "stripeLocationId",
  "deviceStripeLocationId",
  "terminalLocationId",
  "stripe_terminal_location_id",
];
const OF_THE_BRANCH = [...READER_HINTS, ...LOCATIONS, "printSinkDeviceId", "printProfileId"];
const BRANCH = "deviceBranchCode";
const TYPE = "deviceType";
const NAME = "deviceName";
/** Which device this was before somebody logged out. */
const FORMER = "formerDeviceId";

const PRINT_PROFILES = ["panel", "kitchen", "customer", "kiosk1", "kiosk2", "kiosk3"];

/** This device's id in the branch's device registry; empty before the device is set up. */
export function getStoredDeviceId(): string {
  return textOf(readText(DEVICE_ID));
}

/** By which the card reader's functions know the device. */
export function getDeviceSecret(): string {
  return textOf(readText(SECRET));
}

export function saveDeviceSecret(secret: string): void {
  keep(SECRET, secret);
}

/** Binds this installation. The secret of the device it was before would only be refused. */
export function bindDevice(device: Record<string, unknown> & { id: string }, secret: string): void {
  cacheDeviceRuntimeBindings(device);
  saveDeviceSecret(secret);
  if (writeText(DEVICE_ID, device.id) !== "stored") throw new Error(STORAGE_FULL);
}

export function cacheDeviceRuntimeBindings(device: Record<string, unknown>): void {
  keep("stripeReaderId", device.stripeReaderId);
  keep("stripeLocationId", device.stripeLocationId);
  keep("m2ReaderHint", firstText(device.m2ReaderHint, device.stripeReaderId));
  keep("printSinkDeviceId", device.printSinkDeviceId);
  keep("printProfileId", printProfileOf(device.printProfileId) ?? "panel");
  keep("kioskExitPassword", firstText(...EXIT_PASSWORDS.map((name) => device[name])));
  keep(BRANCH, branchOfDevice(device));
  keep(TYPE, device.type);
  keep(NAME, device.name);
}

/** The branch whose collection holds the device; older documents carry it under other names. */
export function branchOfDevice(device: Record<string, unknown>): string {
  return firstText(device.branchCode, device.branchId, device.branch);
}

export function printProfileOf(value: unknown): string | undefined {
  const profile = wordOf(value);
  return PRINT_PROFILES.includes(profile) ? profile : undefined;
}

/**
 * Kiosks ask for it before they let anybody out. A new device takes it over from the one that was here, but not from
 * that of another restaurant.
 */
export function getKioskExitPassword(branches: readonly string[]): string {
  return isDeviceOf(branches) ? firstText(...EXIT_PASSWORDS.map(readText)) : "";
}

/** Whether this device is one of these branches, as far as it knows. */
export function isDeviceOf(branches: readonly string[]): boolean {
  const branch = getDeviceBranch();
  return branch === "" || findBranchCode(branches, branch) !== undefined;
}

/** The branch that it was set up in; empty where nothing is known of that. */
export function getDeviceBranch(): string {
  return textOf(readText(BRANCH));
}

function getDeviceName(): string {
  return textOf(readText(NAME));
}

/** What it was set up as; empty where nothing is known of that. */
export function getDeviceType(): string {
  return wordOf(readText(TYPE));
}

/** The screen that it is for: as somebody has chosen on it, else as it was set up. */
export const getDeviceMode = (): string => getDisplayMode() || getDeviceType();

/** Guests stand where somebody has chosen "Customer Menu", unless staff open a counter's screen there. */
export const isForGuests = (): boolean =>
  isMenuForGuests() && !isStaffPage(location.pathname, readAddress(document.referrer)?.pathname ?? "");

/** As somebody at the counter calls it: by its name, else by what it is for. */
export function describeDevice(): string {
  const type = getDeviceType();
  return firstText(getDeviceName(), type === "register" ? "admin" : type, getStoredDeviceId());
}

/** Hears when another window sets this device up. */
export function onDeviceBoundElsewhere(listener: () => void): void {
  onStoreChange(DEVICE_ID, ({ key, foreign, value }) => {
    if (key === DEVICE_ID && foreign && value) listener();
  });
}

const READER_FIELDS = ["stripeReaderId", "stripeLocationId", "m2ReaderHint"] as const;
export type ReaderFields = Record<(typeof READER_FIELDS)[number], string>;

export function readReaderFields(): ReaderFields {
  return {
    stripeReaderId: textOf(readText("stripeReaderId")),
    stripeLocationId: firstText(...LOCATIONS.map(readText)),
    m2ReaderHint: firstText(...READER_HINTS.slice(1).map(readText)),
  };
}

/** As somebody has set them: an empty one takes the binding away, also that of an older program. */
export function setReaderFields(fields: Partial<ReaderFields>): void {
  const isHintSet = "stripeReaderId" in fields || "m2ReaderHint" in fields;
  const older = [
    ...(isHintSet ? READER_HINTS.slice(2) : []),
    ...("stripeLocationId" in fields ? LOCATIONS.slice(1) : []),
  ];
  for (const key of older) remove(key);
  for (const [key, value] of Object.entries(fields)) keep(key, value);
}

/** With which reader an Android terminal takes cards, and the place where the card processor has it. */
export function getReaderBinding(): { readerHint?: string; locationId?: string } {
  const [readerHint, locationId] = [READER_HINTS, LOCATIONS].map((keys) => firstText(...keys.map(readText)));
  return { ...(readerHint && { readerHint }), ...(locationId && { locationId }) };
}

/** What the cloud does not say stays as it was set up. */
export function keepReaderBinding(found: Record<string, unknown>): void {
  for (const key of ["stripeReaderId", "m2ReaderHint", "stripeLocationId"]) {
    if (textOf(found[key]) !== "") keep(key, found[key]);
  }
}

/** The device has to be set up again. Its card reader and its printer are those of the branch it was in. */
export function clearDeviceId(): void {
  noteFormerDevice();
  for (const key of [DEVICE_ID, ...OF_THE_BRANCH, BRANCH, TYPE, NAME]) remove(key);
}

/** Somebody logs out. */
export function noteFormerDevice(): void {
  if (getStoredDeviceId() !== "") writeText(FORMER, getStoredDeviceId());
}

export function forgetFormerDevice(): void {
  remove(FORMER);
}

/** Whether this installation was that device last. */
export function wasDevice(deviceId: string): boolean {
  return readText(FORMER) === deviceId;
}

/** Takes away what lets this installation act as its device. */
export function forgetDeviceSecrets(): void {
  for (const key of [SECRET, ...EXIT_PASSWORDS]) remove(key);
}

function keep(key: string, value: unknown): void {
  const text = textOf(value);
  if (text === "") remove(key);
  else writeText(key, text);
}
