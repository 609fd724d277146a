import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { readJson, writeJson } from "../../base/store";
import { asRecord, isRecord, textOf, wordOf } from "../../base/text";
import { awaitAnswer, awaitWrite } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { askForDocument, followDocument } from "../cloud/follow";
import { getStoredDeviceId } from "../devices/binding";
import { isSilentDevice } from "../devices/heartbeat";
import { type DeviceRecord, getBranchDevicesForPicker } from "../devices/registry";
import { isPanelPrintSinkDevice } from "../devices/rules/device-types";
import { branchKey } from "../identity/branch-key";
import { getRestaurantContext } from "../identity/context";
import { readSettings } from "../platform/settings";
import type { PrintedOrder } from "../printing/rules/order";
import { printToPrinter, type TicketResult, withCopiesOf } from "./print";
import { getKitchenPrinters } from "./printers";
import {
  deviceForPrinter,
  kv2PrinterIdFromJob,
  NO_BINDINGS,
  type PanelPrintV2DeviceConfig,
  type PrintingDevice,
  printerOnDevice,
  sanitizeBindings,
} from "./rules/bindings";
import type { PrintJob } from "./rules/job";
import type { KitchenPrintV2Printer } from "./rules/printers";

/** Which of the branch's kitchen printers a counter prints, and on what hardware. Each counter has a document of its own. */

export const STATE_DOC_ID = "panelPrintV2";

/** Fires when this device's own have become others. */
export const ownBindingsChanged = createSignal();

const COPY = "zel:panel:printV2Device:v1";
const storedCopy = () => {
  const copy = readJson(branchKey(COPY), asRecord);
  return copy && sanitizeBindings(copy);
};

let own: PanelPrintV2DeviceConfig | undefined;

/** This device's own; nothing until they were read, here or in the cloud. */
export function findOwnBindings(): PanelPrintV2DeviceConfig | undefined {
  own ??= storedCopy();
  return own;
}

/** Until the cloud has others. */
export function takeOwnBindings(config: PanelPrintV2DeviceConfig): PanelPrintV2DeviceConfig {
  own = config;
  writeJson(branchKey(COPY), config);
  ownBindingsChanged.emit();
  return config;
}

function pathOf(deviceId: string): string {
  const { branch } = getRestaurantContext();
  return `branches/${branch}/devices/${deviceId}/state/${STATE_DOC_ID}`;
}

export function followOwnBindings(): () => void {
  const deviceId = getStoredDeviceId();
  if (deviceId === "") return () => {};
  return followDocument(
    pathOf(deviceId),
    (document) => takeOwnBindings(readBindings(document.data()) ?? findOwnBindings() ?? NO_BINDINGS),
    (error) => console.warn("[PANEL-PRINT-V2-DEVICE] listener error:", error),
  );
}

/** A device without a document has none. One that says neither is of no use. */
function readBindings(stored: unknown): PanelPrintV2DeviceConfig | undefined {
  if (!isRecord(stored)) return NO_BINDINGS;
  return Array.isArray(stored.bindings) || stored.version ? sanitizeBindings(stored) : undefined;
}

/** Of any device of the branch, as the cloud has them. */
export async function loadBindings(deviceId: string): Promise<PanelPrintV2DeviceConfig> {
  const document = await awaitAnswer(askForDocument(doc(getCloud().database, pathOf(deviceId))));
  return readBindings(document.data()) ?? NO_BINDINGS;
}

/** Why the branch's kitchen printers print no tickets, or not all of them, and what to do; empty when they do. */
export async function findTicketGap(): Promise<string> {
  const devices = await getBranchDevicesForPicker([getRestaurantContext().branch]);
  if (!devices.some(({ type }) => type === "kitchen")) {
    const where = readSettings().localCloud ? "open /kitchen-app.html there, and" : "open its app there, and";
    return `No screen works in the kitchen yet: ${where} tickets are printed.`;
  }
  const counters = await readCounters(devices);
  const names = getKitchenPrinters()
    .filter((printer) => isUnprinted(printer, counters) || isGuessed(printer, counters))
    .map(({ name }) => `"${name}"`)
    .join(", ");
  return names && `No counter prints ${names} yet: tick it under "Device printers".`;
}

/** The branch's kitchen printers that no counter prints. */
export async function findUnprinted(): Promise<KitchenPrintV2Printer[]> {
  const counters = await readCounters(await getBranchDevicesForPicker([getRestaurantContext().branch]));
  return getKitchenPrinters().filter((printer) => isUnprinted(printer, counters));
}

/** Without any counter the kitchen prints by itself. */
const isUnprinted = ({ id }: KitchenPrintV2Printer, counters: readonly Counter[]) =>
  counters.length > 0 && !deviceForPrinter(counters, id)?.isTill;

/** It is plugged in at one counter, and its tickets go to another one, which nobody has set up. */
function isGuessed({ id, connectionType }: KitchenPrintV2Printer, counters: readonly Counter[]): boolean {
  const isSetUp = ({ bindings }: Counter) => bindings.bindings.length > 0;
  const counter = deviceForPrinter(counters, id);
  return connectionType === "usb" && counters.some(isSetUp) && counter !== undefined && !isSetUp(counter);
}

interface Counter extends PrintingDevice {
  id: string;
  name: string;
}

/** Which counters still print for these printers at another address, and where that is changed; empty when none does. */
export async function findOtherAddresses(printers: readonly KitchenPrintV2Printer[]): Promise<string> {
  if (printers.length === 0) return "";
  const counters = await readCounters(await getBranchDevicesForPicker([getRestaurantContext().branch]));
  const others = printers.flatMap((printer) =>
    counters
      .filter(({ bindings }) => {
        const own = bindings.bindings.find(({ printerId }) => printerId === printer.id);
        const hasOwn = own?.enabled && own.connectionType !== "usb" && own.ipAddress !== "";
        return hasOwn && (own.ipAddress !== printer.ipAddress || own.port !== printer.port);
      })
      .map(({ name }) => `${name} keeps its own address for "${printer.name}".`),
  );
  return others.length > 0 ? `${others.join(" ")} Change it under "Device printers".` : "";
}

/** The devices that the kitchen may ask for tickets. */
export function readCounters(devices: readonly DeviceRecord[]): Promise<Counter[]> {
  return Promise.all(
    devices.filter(isPanelPrintSinkDevice).map(async (device) => ({
      id: device.id,
      name: textOf(device.name) || device.id,
      bindings: await loadBindings(device.id),
      isTill: wordOf(device.type) === "register",
      isOff: isSilentDevice(device, currentTime()),
    })),
  );
}

export async function saveBindings(deviceId: string, config: object): Promise<PanelPrintV2DeviceConfig> {
  if (deviceId === "") throw new Error("Missing branch or device");
  const next = sanitizeBindings(config);
  const write = setDoc(
    doc(getCloud().database, pathOf(deviceId)),
    { ...next, updatedAt: serverTimestamp() },
    { merge: true },
  );
  await awaitWrite(write);
  if (deviceId === getStoredDeviceId()) takeOwnBindings(next);
  return next;
}

/** Prints a ticket that another device asked for, on this device's hardware. */
export async function printCloudJob(order: PrintedOrder, job: Partial<PrintJob>): Promise<TicketResult> {
  const id = kv2PrinterIdFromJob(job);
  if (id === "") return { success: false, error: "Missing kv2 printer id" };
  const printer = printerOnDevice(getKitchenPrinters(), findOwnBindings() ?? NO_BINDINGS, id);
  if (!printer) return { success: false, error: `Device not configured for printer "${id}"` };
  return printToPrinter(order, withCopiesOf(printer, job), { reason: "cloud-job" });
}
