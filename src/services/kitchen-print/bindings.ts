import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { createSignal } from "../../base/signal";
import { readJson, writeJson } from "../../base/store";
import { asRecord, isRecord } from "../../base/text";
import { awaitAnswer, awaitWrite } from "../cloud/branch";
import { askBranchSettings } from "../cloud/branch-settings";
import { getCloud } from "../cloud/client";
import { askForDocument, followDocument } from "../cloud/follow";
import { getStoredDeviceId } from "../devices/binding";
import { branchKey } from "../identity/branch-key";
import { getRestaurantContext } from "../identity/context";
import type { PrintedOrder } from "../printing/rules/order";
import { printToPrinter, type TicketResult, withCopiesOf } from "./print";
import { getKitchenPrinters, takeKitchenPrinters } from "./printers";
import {
  kv2PrinterIdFromJob,
  NO_BINDINGS,
  type PanelPrintV2DeviceConfig,
  sanitizeBindings,
} from "./rules/bindings";
import type { PrintJob } from "./rules/job";
import type { KitchenPrintV2Printer } from "./rules/printers";
import { printerHere, printersFor } from "./rules/who-prints";

/** Which of the branch's kitchen printers a counter prints, and on what hardware. Each counter has a document of its own. */

export const STATE_DOC_ID = "panelPrintV2";

/** Fires when this device prints other printers than before, or on other hardware. */
export const ownBindingsChanged = createSignal();

const COPY = "zel:panel:printV2Device:v1";
const storedCopy = () => {
  const copy = readJson(branchKey(COPY), asRecord);
  return copy && sanitizeBindings(copy);
};

let own: PanelPrintV2DeviceConfig | undefined;

/** What this device prints; nothing until that was read, here or in the cloud. */
export function findOwnBindings(): PanelPrintV2DeviceConfig | undefined {
  own ??= storedCopy();
  return own;
}

/** Sets what this device prints, until the cloud says otherwise. */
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

/**
 * What a device's document says that it prints. Without a document it has no bindings; one that names none and has no version
 * says nothing.
 */
function readBindings(stored: unknown): PanelPrintV2DeviceConfig | undefined {
  if (!isRecord(stored)) return NO_BINDINGS;
  return Array.isArray(stored.bindings) || stored.version ? sanitizeBindings(stored) : undefined;
}

/** What any device of the branch prints, as the cloud has it. */
export async function loadBindings(deviceId: string): Promise<PanelPrintV2DeviceConfig> {
  const document = await awaitAnswer(askForDocument(doc(getCloud().database, pathOf(deviceId))));
  return readBindings(document.data()) ?? NO_BINDINGS;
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

const notTicked = ({ id, name }: KitchenPrintV2Printer): TicketResult => ({
  success: false,
  error: `Device not configured for printer "${id}"`,
  help: `The till that was asked does not print ${name} any more. Tick it there in Settings, Printer Setup, under "Device printers", or wait a minute and print it again.`,
});

/** Prints a ticket that another device asked for, on this device's hardware. */
export async function printCloudJob(order: PrintedOrder, job: Partial<PrintJob>): Promise<TicketResult> {
  const id = kv2PrinterIdFromJob(job);
  if (id === "") return { success: false, error: "Missing kv2 printer id" };
  const own = findOwnBindings() ?? NO_BINDINGS;
  // a printer that was only just added is not known here yet
  if (!getKitchenPrinters().some((printer) => printer.id === id))
    takeKitchenPrinters(await askBranchSettings(getRestaurantContext().branch));
  const printers = printersFor({ ...job, orderPayload: order }, getKitchenPrinters());
  for (const printer of printers) {
    const here = printerHere(printer, own);
    if (!here) return notTicked(printer);
    const result = await printToPrinter(order, withCopiesOf(here, job), { reason: "cloud-job" });
    if (!result.success) return own.bindings.length > 0 ? withPlace(result) : result;
  }
  // where no printer is left for the ticket, its own was deleted: the dishes stand on the main one's, or on another that the
  // kitchen has asked for since
  return { success: true, error: null };
}

/**
 * The failure, with the place where this counter's own entry for the printer stands: to change the branch's would be in vain.
 */
function withPlace(result: TicketResult): TicketResult {
  if (result.success || !result.help) return result;
  const place = "in Settings, Printer Setup";
  return { ...result, help: result.help.replace(`${place}.`, `${place}, under "Device printers".`) };
}
