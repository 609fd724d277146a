import { timedId } from "../../../base/ids";
import { readJson, writeJson } from "../../../base/store";
import { firstText, isRecord, messageOf, readFlag, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay, LateError } from "../../../base/wait";
import { callCloud } from "../../cloud/functions";
import { getStoredDeviceId } from "../../devices/binding";
import { branchKey } from "../../identity/branch-key";
import { findHomeBranch, getRestaurantContext } from "../../identity/context";
import { withFirstPrinter } from "../../printing/first-printer";
import { printByContext, printCopies } from "../../printing/print";
import type { PrintedOrder } from "../../printing/rules/order";
import { type PrintResult, printFailure } from "../../printing/rules/result";
import { MaybeQueuedError, normalizeRouteId, orderNumberText, sanitizeOrderForPrintJob } from "../rules/job";

/** A counter without a printer has its receipts printed by a device of the kitchen. */

export interface PanelPrintViaKitchenSettings {
  enabled: boolean;
  /** The kitchen device; empty when none is chosen. */
  deviceId: string;
}

const KEY = "ps:panelPrintViaKitchen:v1";
const keyHere = () => branchKey(KEY, findHomeBranch());

export function getPanelPrintViaKitchenSettings(): PanelPrintViaKitchenSettings {
  const stored = readJson(keyHere(), (value) => (isRecord(value) ? value : undefined));
  return { enabled: readFlag(stored?.enabled), deviceId: textOf(stored?.deviceId) };
}

export function setPanelPrintViaKitchenSettings(
  patch: Partial<PanelPrintViaKitchenSettings>,
): PanelPrintViaKitchenSettings {
  const settings = { ...getPanelPrintViaKitchenSettings(), ...patch };
  const next = { enabled: Boolean(settings.enabled), deviceId: textOf(settings.deviceId) };
  writeJson(keyHere(), next);
  return next;
}

export function shouldPanelPrintViaKitchen(): boolean {
  const { enabled, deviceId } = getPanelPrintViaKitchenSettings();
  return enabled && deviceId !== "";
}

/** These settings as the device's document holds them. */
export function getPanelPrintViaKitchenCloudPatch() {
  const { enabled, deviceId } = getPanelPrintViaKitchenSettings();
  return { psPanelPrintViaKitchenEnabled: enabled, psPanelPrintViaKitchenDeviceId: deviceId || null };
}

/** Takes over the settings of the device's document, and answers whether it has any. */
export function applyPanelPrintViaKitchenFromCloud(document: unknown): boolean {
  if (!isRecord(document)) return false;
  const { psPanelPrintViaKitchenEnabled: enabled, psPanelPrintViaKitchenDeviceId: deviceId } = document;
  if (enabled === undefined && deviceId === undefined) return false;
  setPanelPrintViaKitchenSettings({
    ...(enabled !== undefined && { enabled: enabled === true || enabled === 1 }),
    ...(deviceId !== undefined && { deviceId: textOf(deviceId) }),
  });
  return true;
}

interface ViaKitchen {
  targetDeviceId?: string;
  profileId?: string;
  reason?: string;
  orderNumber?: unknown;
}

const RETRY_AFTER_MS = 250;
/** A guest waits for the receipt. */
const PATIENCE = 5 * SECOND;

async function enqueuePanelPrintViaKitchen(
  order: PrintedOrder | undefined,
  options: ViaKitchen = {},
): Promise<unknown> {
  if (!order) throw new Error("Missing order for print job");
  const orderId = firstText(order.id, order.orderId);
  if (orderId === "") throw new Error("Missing order.id for print job");
  const targetDeviceId = textOf(options.targetDeviceId) || getPanelPrintViaKitchenSettings().deviceId;
  if (targetDeviceId === "") throw new Error("Kitchen device is not selected in Printer Setup");
  const { uid } = getRestaurantContext();
  const deviceId = getStoredDeviceId();
  const job = {
    kind: "kitchen_ticket" as const,
    profileId: normalizeRouteId(options.profileId),
    orderId,
    orderNumber: orderNumberText(order, options.orderNumber),
    requestedByDeviceId: deviceId || null,
    requestedByMode: "panel",
    requestedByUid: uid,
    reason: textOf(options.reason).slice(0, 40) || "panel_manual",
    targetDeviceId,
  };
  const orderPayload = sanitizeOrderForPrintJob(order);
  // few counters print so, and the payment screen would load all that it needs with each start
  const { queueJob } = await import("./queue");
  // one id for all tries: each of them may have arrived
  const id = timedId("job");
  let doubt: MaybeQueuedError | undefined;
  for (let attempt = 1; attempt <= 2; attempt++) {
    try {
      const whole = { ...job, ...(orderPayload && { orderPayload }) };
      // a job that may be there is worth waiting for
      const limit = doubt ? 2 * PATIENCE : PATIENCE;
      return await queueJob(id, whole, limit).catch((error) => {
        if (!orderPayload || !/permission/i.test(messageOf(error))) throw error;
        return queueJob(id, job, limit);
      });
    } catch (error) {
      console.warn("[PANEL] The print job was not queued:", messageOf(error));
      if (error instanceof MaybeQueuedError) doubt = error;
      // a silent cloud stays silent
      else if (!doubt && error instanceof Error && error.cause instanceof LateError) throw error;
    }
    if (attempt === 1) await delay(RETRY_AFTER_MS);
  }
  // by the cloud's function it would be another job, and print twice
  if (doubt) throw doubt;
  const { requestedByUid, orderNumber, requestedByDeviceId, ...request } = job;
  return callCloud("enqueueOrderPrintJob", {
    ...request,
    ...(orderNumber && { orderNumber }),
    ...(requestedByDeviceId && { requestedByDeviceId }),
  });
}

/**
 * Prints a receipt of this counter where its receipts print. `isSent` when the kitchen has it to print, which does not say
 * that it came out. What cannot be sent there prints here; what may be there already does not.
 */
export async function printCounterReceipt(
  context: string,
  order: PrintedOrder,
): Promise<PrintResult & { isSent?: boolean }> {
  if (shouldPanelPrintViaKitchen()) {
    try {
      await enqueuePanelPrintViaKitchen(order);
      return { success: true, message: "Sent to the kitchen's printer", isSent: true };
    } catch (error) {
      if (error instanceof MaybeQueuedError) {
        return printFailure("Kitchen timeout", { name: "The kitchen's printer" });
      }
      console.warn("[PANEL] The kitchen was not reached, so the receipt prints here:", messageOf(error));
    }
  }
  return withFirstPrinter(() => printCopies(context, () => printByContext(context, order)));
}
