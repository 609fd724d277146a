/*
 * Plays leaving a page and coming back to it on a real IndexedDB: the open transaction must abort,
 * a new one must throw, and after the return one can begin again.
 */
import { expect, test, vi } from "vitest";
import { endTransactionsOnLeaving } from "./leaving";

test("a page that Safari keeps after it was left locks no other one out of the database", async () => {
  const opening = indexedDB.open("left");
  opening.onupgradeneeded = () => opening.result.createObjectStore("orders");
  await new Promise((resolve) => opening.addEventListener("success", resolve));
  const begin = () => opening.result.transaction("orders", "readwrite");
  // Comes first, as `endTransactionsOnLeaving` does nothing for other vendors.
  vi.spyOn(navigator, "vendor", "get").mockReturnValue("Apple Computer, Inc.");
  endTransactionsOnLeaving();
  const ended = new Promise((resolve) => begin().addEventListener("abort", resolve));
  dispatchEvent(new PageTransitionEvent("pagehide"));
  await ended;
  expect(begin).toThrow("The page was left.");
  dispatchEvent(new PageTransitionEvent("pageshow"));
  expect(begin).not.toThrow();
});
