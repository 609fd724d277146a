import { readFlag } from "../../base/text";
import { getDisplayMode, SHELL_MODE } from "./device-mode";
import { isInDesktopHost } from "./host";
import { readSettings } from "./settings";

/** Which page this is and where it comes from. */

/** The shell calls it first of all: later its address may no longer tell. */
export function markAsShell(): void {
  document.documentElement.dataset.zurizIvereVariant = "v2";
}

export function isShell(): boolean {
  return (
    document.documentElement.dataset.zurizIvereVariant === "v2" || /zuriz-ivere/i.test(location.pathname)
  );
}

/** Whether this is the shell, or another screen of a device that works with it. */
export function isShellDevice(): boolean {
  return isShell() || isHostedDashboard() || getDisplayMode().toLowerCase() === SHELL_MODE;
}

/** The dashboard that is served to any browser under host names of its own. */
export function isHostedDashboard(): boolean {
  return readSettings().hostedHosts?.includes(location.hostname) ?? false;
}

/** The page is served by the machine that shows it, as the desktop host and the Android app do. */
export function isServedHere(): boolean {
  return /^(localhost|127\.0\.0\.1|)$/.test(location.hostname);
}

/**
 * The screen runs as a web page in somebody's browser, which is no device of the restaurant and needs none,
 * unless the address says `requireDeviceId`.
 */
export function isWebWithoutDevice(): boolean {
  const wantsDevice = readFlag(new URLSearchParams(location.search).get("requireDeviceId"));
  return !wantsDevice && !isServedHere() && !isInDesktopHost();
}
