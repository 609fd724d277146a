import { messageOf } from "../../base/text";
import { type DesktopUpdater, findPlugin, lookForApp } from "./host";
import type { UpdateStatus } from "./rules/update-news";

/** New versions come from the desktop host, or from the Android app's live updates. */
export interface Updates extends DesktopUpdater {
  isSupported(): boolean;
}

/** The plugin `LiveUpdate` of the Android app. */
interface LiveUpdate {
  getLatest(): Promise<UpdateStatus>;
  /** Starts the screens anew, from the version that was loaded last. */
  reload(): Promise<{ ok: boolean }>;
  /** Without it the app goes back to the version before: the new one did not start. */
  notifyReady(): Promise<unknown>;
  addListener(
    event: "updateAvailable",
    listener: (news: { bundle: { version: string } }) => void,
  ): Promise<{ remove(): unknown }>;
}

const liveUpdate = () => findPlugin<LiveUpdate>("LiveUpdate");

export function createUpdates(onDesktop: boolean): Updates {
  return onDesktop ? desktopUpdates : appUpdates;
}

export const NO_RESET = "Reset is not available on this version. Please update the panel app first.";

const desktopUpdates: Updates = {
  isSupported: () => window.desktopUpdater !== undefined,
  getStatus: async () => window.desktopUpdater?.getStatus?.() ?? { state: "disabled" },
  reset: async () => window.desktopUpdater?.reset?.() ?? { ok: false, error: NO_RESET },
  checkNow: async () => window.desktopUpdater?.checkNow?.() ?? { state: "disabled" },
  installNow: async () => window.desktopUpdater?.installNow?.() ?? { ok: false },
  onStatus: (listener) => window.desktopUpdater?.onStatus?.(listener) ?? (() => undefined),
};

const appUpdates: Updates = {
  isSupported: () => liveUpdate() !== undefined,
  getStatus: async () => ({ state: "idle" }),
  reset: async () => ({ ok: false, error: NO_RESET }),
  async checkNow() {
    try {
      return (await liveUpdate()?.getLatest?.()) ?? { state: "disabled" };
    } catch (error) {
      return { state: "error", error: messageOf(error) };
    }
  },
  async installNow() {
    try {
      return (await liveUpdate()?.reload?.()) ?? { ok: false };
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
  },
  onStatus(listener) {
    const listening = liveUpdate()?.addListener?.("updateAvailable", ({ bundle }) =>
      listener({ state: "available", version: bundle.version }),
    );
    return () => listening?.then((handle) => handle.remove());
  },
};

/** The app hears of it once the screen's own code has had its turn. */
export function tellAppOfStart(): void {
  lookForApp(() => {
    const app = liveUpdate();
    app?.notifyReady?.().catch(console.warn);
    return app !== undefined;
  });
}
