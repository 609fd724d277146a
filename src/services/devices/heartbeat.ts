import { serverTimestamp } from "firebase/firestore";
import { firstText, textOf, wordOf } from "../../base/text";
import { MINUTE, readTime, SECOND } from "../../base/time";
import { findRestaurantContext } from "../identity/context";
import { type DesktopApp, detectHost } from "../platform/host";
import { getDeviceType, getStoredDeviceId } from "./binding";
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

/** One that has long not told of itself. Somebody may have opened it just to have a look. */
export function isSilentDevice(
  { runtimeLastSeenAt, createdAt }: Record<string, unknown>,
  now: number,
): boolean {
  return now - (readTime(runtimeLastSeenAt) ?? readTime(createdAt) ?? now) > 3 * HEARTBEAT_INTERVAL_MS;
}

/** One that has told of itself since it should have last. */
export function isDeviceAtWork({ runtimeLastSeenAt }: Record<string, unknown>, now: number): boolean {
  return now - (readTime(runtimeLastSeenAt) ?? 0) < HEARTBEAT_INTERVAL_MS + MINUTE;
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
