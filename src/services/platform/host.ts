import { textOf } from "../../base/text";
import type { UpdateStatus } from "./rules/update-news";

/**
 * The programs that show our screens (the desktop host, the Android app) put entries of their own on the window.
 * In a browser all of them are missing.
 */
declare global {
  interface Window {
    /** What the desktop host says of itself. */
    desktopApp?: DesktopApp;
    desktopUpdater?: Partial<DesktopUpdater>;
    Capacitor?: AppBridge;
    /** The version of what the Android app has loaded. */
    __appVersion?: string;
  }
}

export interface DesktopApp {
  name?: string;
  productName?: string;
  version?: string;
  platform?: string;
  isPackaged?: boolean;
}

export interface DesktopUpdater {
  getStatus(): Promise<UpdateStatus>;
  checkNow(): Promise<UpdateStatus>;
  installNow(): Promise<{ ok: boolean; error?: string }>;
  /** Gives up a download that hangs, with what there is of its file. */
  reset(): Promise<{ ok: boolean; removed?: string[]; error?: string }>;
  /** The function given back ends the listening. */
  onStatus(listener: (status: UpdateStatus) => void): () => void;
}

/** Of the Android app, in its top window only. It may come up to some seconds after the page. */
interface AppBridge {
  getPlatform?(): string;
  Plugins?: Record<string, object | undefined>;
}

export interface Host {
  name: "electron" | "android" | "ios" | "web";
  isDesktopHost: boolean;
  isAndroid: boolean;
  isIos: boolean;
  /** The Android app, not only a browser on Android. */
  isAppBridge: boolean;
  /** As the app names it; empty without one. */
  bridgePlatform: string;
}

const DESKTOP_ENTRIES = ["desktopApp", "desktopUpdater", "desktopKitchen", "desktopCredentials"];

/** What shows this screen, as far as it can be told at this moment. */
export function detectHost(userAgent = navigator.userAgent): Host {
  const { Capacitor } = window;
  const isAppBridge = typeof Capacitor?.getPlatform === "function";
  const bridgePlatform = isAppBridge ? textOf(Capacitor.getPlatform?.()).toLowerCase() : "";
  const isAndroid = bridgePlatform === "android" || /\bandroid\b/i.test(userAgent);
  const isIos = bridgePlatform === "ios" || /\b(iphone|ipad|ipod)\b/i.test(userAgent);
  const isDesktopHost = DESKTOP_ENTRIES.some((entry) => entry in window) || /\belectron\b/i.test(userAgent);
  const name = isDesktopHost ? "electron" : isAndroid ? "android" : isIos ? "ios" : "web";
  return { name, isDesktopHost, isAndroid, isIos, isAppBridge, bridgePlatform };
}

/** A desktop host that also manages its windows' keyboard focus and its own updates. */
export function isInDesktopHost(): boolean {
  return typeof window.desktopUpdater?.checkNow === "function";
}

/** The Android app's bridge can come seconds after the page: `isThere` is asked until then. */
export function lookForApp(isThere: () => boolean): void {
  let looks = 0;
  const timer = setInterval(() => {
    looks += 1;
    if (isThere() || looks === 24) clearInterval(timer);
  }, 250);
}

/** The app and its card reader show themselves to the top window alone, and frames print receipts and take cards, too. */
export function appWindow(): Window {
  try {
    const { top } = window;
    return top?.Capacitor || top?.StripeTerminalM2Bridge ? top : window;
  } catch {
    // somebody else's page shows ours, and keeps its window to itself
    return window;
  }
}

export function isInAndroidApp(): boolean {
  const platform = appWindow().Capacitor?.getPlatform?.();
  return platform !== undefined && platform !== "web";
}

/** A plugin of the Android app. Frames have none: they ask the shell. */
export function findPlugin<Plugin extends object>(
  name: string,
  of: Window = window,
): Partial<Plugin> | undefined {
  return of.Capacitor?.Plugins?.[name] as Partial<Plugin> | undefined;
}
