/*
 * Checks that leaving a page changes neither the hash nor the storage while requests fail, and
 * succeeds once one is answered.
 */
import { expect, test, vi } from "vitest";
import { openPage } from "../platform/open-page";
import { becomeScreen } from "./become-screen";

const WAYS = {
  "a page beside this one, in an app that opens no window": () => openPage("#other"),
  "another screen of the restaurant": () => becomeScreen({ mode: "new_panel", page: "#other" }),
};

test.for(Object.entries(WAYS))("%s waits for the restaurant's computer", async ([, leave]) => {
  vi.spyOn(window, "open").mockReturnValue(null);
  const ask = vi.spyOn(window, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  location.hash = "";
  await leave();
  expect([location.hash, localStorage.length]).toEqual(["", 0]);
  ask.mockResolvedValue(new Response());
  await leave();
  expect(location.hash).toBe("#other");
  // Both ways share this storage, so an entry left by the first would break the second one's
  // expected length of 0.
  localStorage.clear();
});
