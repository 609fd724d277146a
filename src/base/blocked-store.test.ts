/*
 * Checks that the store module still loads where touching `localStorage` throws, and then reports
 * no store, no text and a failed write.
 */
import { expect, onTestFinished, test, vi } from "vitest";

test("a browser that keeps its store from the page leaves one that starts and says so", async () => {
  const own = Object.getOwnPropertyDescriptor(globalThis, "localStorage");
  // files that come after this one share its process
  onTestFinished(() => {
    Reflect.deleteProperty(globalThis, "localStorage");
    if (own) Object.defineProperty(globalThis, "localStorage", own);
    vi.unstubAllGlobals();
  });
  Object.defineProperty(globalThis, "localStorage", {
    configurable: true,
    get() {
      throw new DOMException("Access is denied for this document.", "SecurityError");
    },
  });
  vi.stubGlobal("addEventListener", () => {});
  // Imported here and not at the top, since a static import would run before the throwing getter
  // is in place.
  const { hasStore, readText, writeText } = await import("./store");
  expect([hasStore(), readText("a"), writeText("a", "b")]).toEqual([false, undefined, "unavailable"]);
});
