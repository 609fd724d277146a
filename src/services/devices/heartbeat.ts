import { serverTimestamp } from "firebase/firestore";
import { firstText, messageOf, textOf, wordOf } from "../../base/text";
import { MINUTE, readTime, SECOND } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { findHomeBranch, findRestaurantContext } from "../identity/context";
import { type DesktopApp, detectHost } from "../platform/host";
import { getDeviceType, getStoredDeviceId } from "./binding";
import { isOtherComputer } from "./other-computer";
import { updateDevice } from "./registry";
import { getCurrentPageType } from "./rules/page-types";

const INITIAL_DELAY_MS = 15 * SECOND;
const HEARTBEAT_INTERVAL_MS = 5 * MINUTE;
/** In the morning the kitchen takes a till that has slept for one that is off, until it has told of itself. */
const LOOK_AGAIN = 10 * SECOND;

/** The device's document says what runs on it and since when it was last seen, for as long as the page is open. */
export function startHeartbeat(): void {
  // the shell shortens its address later
  const path = location.pathname;
  let writing = false;
  /** By the clock: other than a timer it goes on while the device sleeps. */
  let lastBeat = Date.now();
  const beat = async () => {
    // without a connection the first one waits; more of them would say nothing new
    if (writing) return;
    writing = true;
    lastBeat = Date.now();
    await sendHeartbeat(path).catch(() => undefined);
    writing = false;
  };
  setTimeout(beat, INITIAL_DELAY_MS);
  setInterval(() => Math.abs(Date.now() - lastBeat) >= HEARTBEAT_INTERVAL_MS && beat(), LOOK_AGAIN);
  document.addEventListener("visibilitychange", () => document.visibilityState === "visible" && beat());
}

/**
 * One that was logged out, has left a ticket lying, or has long not told of itself. Somebody may have opened it just to have a
 * look.
 */
export function isSilentDevice(device: Record<string, unknown>, now: number): boolean {
  const seenAt = readTime(device.runtimeLastSeenAt) ?? readTime(device.createdAt) ?? now;
  return (
    isLast(device, "loggedOutAt") ||
    isLast(device, "leftTicketAt") ||
    now - seenAt > 3 * HEARTBEAT_INTERVAL_MS
  );
}

/** One that has told of itself since it should have last. Somebody may work there, whatever becomes of its tickets. */
export function isDeviceAtWork(device: Record<string, unknown>, now: number): boolean {
  const seenAt = readTime(device.runtimeLastSeenAt) ?? 0;
  return !isLast(device, "loggedOutAt") && now - seenAt < HEARTBEAT_INTERVAL_MS + MINUTE;
}

/** What says that a device is off, until it tells of itself again. */
type Farewell = "loggedOutAt" | "leftTicketAt";

const isLast = (device: Record<string, unknown>, farewell: Farewell) =>
  (readTime(device[farewell]) ?? 0) > (readTime(device.runtimeLastSeenAt) ?? 0);

/** Before somebody logs the device out: the kitchen would go on sending it tickets. */
export async function noteLoggedOut(): Promise<void> {
  const deviceId = getStoredDeviceId();
  if (deviceId !== "" && !isOtherComputer()) await noteOff(deviceId, "loggedOutAt");
}

/** Another till was switched off without a logout, and this one prints its ticket: the next ones are to come here at once. */
export const noteLeftTicket = (deviceId: string) => noteOff(deviceId, "leftTicketAt");

/** Told later this would be wrong, so it is now or never. */
async function noteOff(deviceId: string, farewell: Farewell): Promise<void> {
  try {
    const [{ changeRecords, recordAt }, { serverTimestamp }] = await Promise.all([
      import("../cloud/records"),
      import("firebase/firestore/lite"),
    ]);
    const device = recordAt(`${branchCollection("devices", findHomeBranch()).path}/${deviceId}`);
    await changeRecords(
      async (transaction) => void transaction.update(device, { [farewell]: serverTimestamp() }),
      2 * SECOND,
    );
  } catch (error) {
    console.warn(`[DEVICE] The kitchen hears later that ${deviceId} is off:`, messageOf(error));
  }
}

/** Does nothing before the device is set up, and fails for one that has been deleted meanwhile. */
export async function sendHeartbeat(path: string): Promise<void> {
  const deviceId = getStoredDeviceId();
  if (deviceId === "" || !findRestaurantContext()) return;
  const app = window.desktopApp;
  const type = getCurrentPageType(path);
  // whoever edits a menu at the counter makes no other device of it
  const isVisit = type === "new_panel" && !["", type].includes(getDeviceType());
  await updateDevice(deviceId, {
    ...runtimeApp(path, app),
    runtimeVersion: firstText(app?.version, window.__appVersion) || null,
    runtimePlatform: runtimePlatform(app),
    runtimePagePath: path.slice(0, 200) || null,
    runtimeOrigin: location.origin,
    runtimeLastSeenAt: serverTimestamp(),
    ...(type && !isVisit && { type }),
  });
}

/** By the program's own name or the page's; the first that fits. */
const APPS: [id: string, name: string, path: RegExp][] = [
  ["corvanta-kitchen", "Corvanta Kitchen", /kitchen/],
  ["corvanta-desktop", "Corvanta Panel", /zuriz-ivere/],
  ["corvanta-register", "Corvanta Register", /register/],
  ["corvanta-m2", "Corvanta M2", /m2\.html|m2\//],
  ["corvanta-new-panel", "Corvanta New Panel", /new-panel/],
  ["corvanta-online-order", "Corvanta Online Order", /online-order/],
  ["corvanta-customer", "Corvanta Customer Display", /customer/],
  ["corvanta-kiosk", "Corvanta Kiosk", /kiosk/],
];

export function runtimeApp(
  path: string,
  app: DesktopApp = {},
): { runtimeAppId: string; runtimeAppName: string } {
  const program = wordOf(app.name);
  const product = textOf(app.productName);
  const known = APPS.find(([id, , pattern]) => id === program || pattern.test(path.toLowerCase()));
  if (known) return { runtimeAppId: known[0], runtimeAppName: product || known[1] };
  if (product !== "") return { runtimeAppId: program || "corvanta", runtimeAppName: product };
  return { runtimeAppId: "corvanta-web", runtimeAppName: "Corvanta Web" };
}

function runtimePlatform(app: DesktopApp | undefined): string {
  if (app?.isPackaged) return ["electron", textOf(app.platform)].filter(Boolean).join("-");
  return detectHost().isAppBridge ? "capacitor" : "web";
}
