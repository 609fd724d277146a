/*
 * Checks how the host is told from the user agent and from entries on the window, and that the
 * Android app is told of the start even if its bridge comes late.
 */
import { afterEach, expect, test, vi } from "vitest";
import { detectHost, type Host } from "./host";
import { tellAppOfStart } from "./updates";

// The desktop host is known by an entry's mere presence, so a leftover `desktopCredentials` would
// turn every later row into "electron".
afterEach(() => vi.unstubAllGlobals());

const bridge = (platform: string) => ({ Capacitor: { getPlatform: () => platform } });

// Signs can overlap: "Android Electron/30" sets `isAndroid`, yet the name is "electron", as the
// desktop host is asked first.
test.each<[string, string, object, Partial<Host>]>([
  [
    "a browser",
    "Mozilla/5.0 (X11; Linux) Chrome/130",
    {},
    { name: "web", isAndroid: false, isAppBridge: false },
  ],
  ["a browser on Android", "Mozilla/5.0 (Linux; Android 14)", {}, { name: "android", isAppBridge: false }],
  ["the Android app", "WebView", bridge("Android"), { name: "android", isAppBridge: true, isAndroid: true }],
  ["an iPad", "Mozilla/5.0 (iPad; CPU OS 17)", {}, { name: "ios", isIos: true, isAndroid: false }],
  ["an old desktop host", "WebView", { desktopCredentials: {} }, { name: "electron", isDesktopHost: true }],
  ["a desktop host on Android", "Android Electron/30", {}, { name: "electron", isAndroid: true }],
])("%s is told by its signs", (_, userAgent, entries, host) => {
  for (const [name, value] of Object.entries(entries)) vi.stubGlobal(name, value);
  expect(detectHost(userAgent)).toMatchObject(host);
});

test("the Android app hears that its new version works, also when it comes after the page", async () => {
  const notifyReady = vi.fn(async () => undefined);
  tellAppOfStart();
  // The bridge appears 300 ms after the call, so a single look at the start would miss it.
  setTimeout(() => vi.stubGlobal("Capacitor", { Plugins: { LiveUpdate: { notifyReady } } }), 300);
  await expect.poll(() => notifyReady.mock.calls.length).toBe(1);
});
