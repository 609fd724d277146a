import { markAndroid } from "./android";
import { detectHost, type Host, lookForApp } from "./host";
import { createUpdates, type Updates } from "./updates";

/** For the hosts' own scripts and for whoever looks into a device at its console; our code asks `host.ts`. */
interface CorvantaPlatform extends Host {
  readonly __ready: true;
  isDesktop: boolean;
  isMobile: boolean;
  /** Empty where the host names none. */
  getAppVersionSync(): string;
  updates: Updates;
  /** Looks again. */
  refresh(): CorvantaPlatform;
  describe(): Host & { appVersion: string; updatesSupported: boolean };
}

declare global {
  interface Window {
    CorvantaPlatform?: CorvantaPlatform;
  }
}

/** Tells what the screen runs on, and keeps looking. */
export function publishPlatform(): void {
  const platform = createPlatform();
  window.CorvantaPlatform = platform;
  const look = () => {
    markAndroid();
    return platform.refresh().isAppBridge;
  };
  look();
  document.addEventListener("deviceready", look);
  lookForApp(look);
}

function createPlatform(): CorvantaPlatform {
  const host = detect();
  const platform: CorvantaPlatform = {
    __ready: true,
    ...host,
    getAppVersionSync: () => window.desktopApp?.version ?? "",
    updates: createUpdates(host.isDesktopHost),
    refresh: () => Object.assign(platform, detect()),
    describe: () => ({
      name: platform.name,
      isDesktopHost: platform.isDesktopHost,
      isAndroid: platform.isAndroid,
      isIos: platform.isIos,
      isAppBridge: platform.isAppBridge,
      bridgePlatform: platform.bridgePlatform,
      appVersion: platform.getAppVersionSync(),
      updatesSupported: platform.updates.isSupported(),
    }),
  };
  return platform;
}

function detect() {
  const host = detectHost();
  return { ...host, isDesktop: host.isDesktopHost, isMobile: host.isAndroid || host.isIos };
}
