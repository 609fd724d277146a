import { serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { messageOf, textOf, wordOf } from "../../base/text";
import { MINUTE, readTime } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { readRecord } from "../cloud/records";
import { getStoredDeviceId } from "../devices/binding";
import { isSilentDevice } from "../devices/heartbeat";
import { PRINT_SERVICE_ANSWERED_AT as ANSWERED_AT, isOtherComputer } from "../devices/other-computer";
import { type DeviceRecord, getBranchDevicesForPicker, updateDevice } from "../devices/registry";
import { isPanelPrintSinkDevice } from "../devices/rules/device-types";
import { getRestaurantContext } from "../identity/context";
import { isInAndroidApp } from "../platform/host";
import { readSettings } from "../platform/settings";
import { readInstalledPrinters } from "../printing/transports/installed-printers";
import { loadBindings } from "./bindings";
import { getKitchenPrinters } from "./printers";
import type { KitchenPrintV2Printer } from "./rules/printers";
import { type Counter, gapsIn, whoPrints } from "./rules/who-prints";

/** The branch's counters as the kitchen knows them: what each of them prints, and whether it is on. */

/** Notes that this device has a way to printers, once that is known: what is ticked nowhere goes to such a till alone. */
export function notePrintService(): () => void {
  const look = async () => {
    if (!isInAndroidApp() && !(await readInstalledPrinters()).ok) return;
    const deviceId = getStoredDeviceId();
    const device = await readRecord(`${branchCollection("devices").path}/${deviceId}`);
    clearInterval(timer);
    if (device && !device[ANSWERED_AT]) await updateDevice(deviceId, { [ANSWERED_AT]: serverTimestamp() });
  };
  const tryLook = () =>
    look().catch((error) => console.warn("[DEVICE] Its print service:", messageOf(error)));
  const timer = setInterval(tryLook, MINUTE);
  void tryLook();
  return () => clearInterval(timer);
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
      hasPrintService: device[ANSWERED_AT] !== undefined,
      seenAt: readTime(device.runtimeLastSeenAt) ?? readTime(device.createdAt) ?? 0,
    })),
  );
}

/**
 * The same devices as a counter asks for them, which knows that it is on itself: right after its start the cloud has yet to
 * hear of it.
 */
export async function readOtherCounters(devices: readonly DeviceRecord[]): Promise<Counter[]> {
  const counters = await readCounters(devices);
  return counters.map((counter) => ({
    ...counter,
    isOff: counter.isOff && counter.id !== getStoredDeviceId(),
  }));
}

/** A new computer may know its printers by other names than the one before it. */
export async function withOwnPrinters(counters: readonly Counter[]): Promise<Counter[]> {
  // one that is back from repair may have others than the computer that is this counter now
  if (isOtherComputer()) return [...counters];
  const answer = await readInstalledPrinters();
  const installed = answer.ok ? answer.printers : undefined;
  return counters.map((counter) => ({
    ...counter,
    ...(installed && counter.id === getStoredDeviceId() && { installed }),
  }));
}

const readDevices = () => getBranchDevicesForPicker([getRestaurantContext().branch]);

/** What keeps the kitchen without tickets, whatever is set up for its printers; empty when nothing does. */
export function screenGap(devices: readonly DeviceRecord[]): string {
  if (devices.some(({ type }) => type === "kitchen")) return "";
  const where = readSettings().localCloud ? "open /kitchen-app.html there, and" : "open its app there, and";
  return `No screen works in the kitchen yet: ${where} tickets are printed.`;
}

/** Why the branch's kitchen printers print no tickets, or not all of them, and what to do; empty when they do. */
export async function findTicketGap(): Promise<string> {
  const devices = await readDevices();
  const counters = await readOtherCounters(devices);
  return screenGap(devices) || gapsIn({ printers: getKitchenPrinters(), counters, now: currentTime() });
}

/** The branch's kitchen printers that no counter prints. */
export async function findUnprinted(): Promise<KitchenPrintV2Printer[]> {
  const counters = await readOtherCounters(await readDevices());
  return getKitchenPrinters().filter((printer) => {
    const { counter, troubles } = whoPrints(printer, counters);
    return !counter && troubles.length > 0;
  });
}
