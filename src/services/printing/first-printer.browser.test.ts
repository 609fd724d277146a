/*
 * Checks when a counter sets up the installed receipt printer by itself and when it leaves its
 * printers alone. Calls to port 17810 count as searches, while other requests reach the real
 * `fetch`, which the cloud needs. The tests share local storage, so the second one clears the mark
 * that the first leaves.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { autoSetupGdiPrinterOnStartup, findFirstPrinter } from "./first-printer";
import { storeOwnPrinter } from "./own-printer";
import { printerOf } from "./print";
import { getProfile, upsertProfile } from "./profiles";
import { getRoute } from "./routes";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
  Object.assign(localStorage, {
    restaurantUid: own.uid,
    restaurantBranch: own.branch,
    deviceId: "till",
  });
});

test("a counter that never had a printer finds the one that is installed, and looks no more", async () => {
  const fetchElsewhere = window.fetch;
  // Only `Receipt` matches the names that `chooseReceiptPrinter` looks for, so it wins although it
  // comes last.
  const asked = vi.fn(async () => Response.json({ printers: ["Save as PDF", "Office", "Receipt"] }));
  vi.stubGlobal("fetch", (address: RequestInfo | URL, options?: RequestInit) =>
    String(address).includes(":17810/") ? asked() : fetchElsewhere(address, options),
  );
  // somebody starts the print service after the first print has failed
  asked.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await autoSetupGdiPrinterOnStartup();
  expect(getProfile(getRoute("panel")!)?.enabled).toBe(false);
  // the next guest is not kept waiting
  await findFirstPrinter();
  // The failed search ended less than a minute ago, so `findFirstPrinter` returns without another.
  expect(asked).toHaveBeenCalledTimes(1);
  // Not awaited, so that the next call joins this search through `looking`: the total below is 2,
  // one failed and one shared.
  void autoSetupGdiPrinterOnStartup();
  // the receipt of a second order
  await autoSetupGdiPrinterOnStartup();
  for (const route of ["panel", "customer", "drawer"]) {
    expect(getProfile(getRoute(route)!)).toMatchObject({ enabled: true, printerName: "Receipt" });
  }
  // the account's record came later than the printer
  localStorage.restaurantRecord = JSON.stringify({ name: "Harbour Grill" });
  expect(printerOf(getRoute("panel")).restaurantName).toBe("Harbour Grill");
  expect(getProfile(getRoute("kitchen")!)?.enabled).toBe(false);
  expect(localStorage[`ps:autoGdiSetupDone:v1:${own.branch}`]).toBe("1");
  await autoSetupGdiPrinterOnStartup();
  expect(asked).toHaveBeenCalledTimes(2);
  // the computer becomes another counter, whose printer this is not
  localStorage.deviceId = "pickup";
  expect(getProfile(getRoute("panel")!)).toMatchObject({ id: "panel", enabled: false });
  vi.unstubAllGlobals();
});

test.each([
  [
    "any printer is switched on",
    () => upsertProfile({ id: "kitchen", enabled: true, ipAddress: "192.168.1.60" }),
  ],
  [
    "somebody has switched the counter's own off",
    () => upsertProfile({ id: "kitchen", enabled: false }) && storeOwnPrinter(getProfile("panel")!),
  ],
])("where %s, none is set up", async (_, prepare) => {
  // With the mark in place `look` would return at once, and the test would pass without reaching
  // `setUp`.
  localStorage.removeItem(`ps:autoGdiSetupDone:v1:${own.branch}`);
  localStorage.deviceId = "bar";
  upsertProfile({ id: "panel", enabled: false });
  upsertProfile({ id: "customer", enabled: false });
  // Runs after both profiles are off, so the second case stores an own printer that is off; its
  // mere presence makes `setUp` answer true.
  prepare();
  const asked = vi.spyOn(window, "fetch");
  await autoSetupGdiPrinterOnStartup();
  expect(localStorage[`ps:autoGdiSetupDone:v1:${own.branch}`]).toBe("1");
  expect(asked.mock.calls.filter(([address]) => String(address).includes(":17810/"))).toEqual([]);
  expect(getProfile("panel")?.enabled).toBe(false);
});
