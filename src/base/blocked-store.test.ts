import { expect, test } from "vitest";

test("a browser that keeps its store from the page leaves one that starts and says so", async () => {
  Object.defineProperty(globalThis, "localStorage", {
    configurable: true,
    get() {
      throw new DOMException("Access is denied for this document.", "SecurityError");
    },
  });
  Object.assign(globalThis, { addEventListener: () => {} });
  const { hasStore, readText, writeText } = await import("./store");
  expect([hasStore(), readText("a"), writeText("a", "b")]).toEqual([false, undefined, "unavailable"]);
});
