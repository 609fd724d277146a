/*
 * Checks how printer profiles, routes and addresses are kept on a device and how settings shared
 * by the branch are merged into them. The tests call the real modules over an in-memory
 * localStorage, planting older or partial data directly and reading it back through the public
 * functions. The storage keys end in the branch, so the current branch decides what a test can
 * see. Within a test the steps build on each other, while the storage starts afresh before each
 * one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { applyBranchSettingsFromCloud } from "./branch-settings";
import { chooseReceiptPrinter } from "./first-printer";
import { storeOwnPrinter } from "./own-printer";
import { getProfile, loadProfiles, savePrinterConfig, upsertProfile } from "./profiles";
import {
  clearRouteOverrideForDevice,
  deleteCustomRoute,
  getAllRouteContexts,
  getRoute,
  getRouteCopyCount,
  setRoute,
  setRouteCopyCount,
  setRouteOverrideForDevice,
  upsertCustomRoute,
} from "./routes";
import { DEFAULT_PRINTER_CONFIG } from "./rules/printer-config";
import { loadAddress } from "./settings-store";

const stored = new Map<string, string>();
/**
 * While true, each write through the stubbed storage throws, and the map keeps its former values.
 */
let isFull = false;

/**
 * Switches the branch without clearing anything, so the entries of the former branch stay in the
 * map. It returns that map, which lets a caller chain another set.
 */
const workFor = (branch: string) => stored.set("restaurantUid", "owner").set("restaurantBranch", branch);

beforeEach(() => {
  stored.clear();
  workFor("MAIN");
  isFull = false;
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, value: string) {
      if (isFull) throw new DOMException("", "QuotaExceededError");
      stored.set(key, value);
    },
    removeItem: (key: string) => stored.delete(key),
  });
});

/**
 * Writes past the modules' own saving, so a test can plant shapes that they would not write today.
 * The key is always that of MAIN, whichever branch is current.
 */
const keep = (key: string, value: unknown) => stored.set(`zel:printer:${key}:v1:MAIN`, JSON.stringify(value));

test("the single printer of an older device becomes the panel's", () => {
  savePrinterConfig({ ...DEFAULT_PRINTER_CONFIG, enabled: true, ipAddress: "10.0.0.9", fontSize: "normal" });
  keep("restaurantInfo", { name: " Harbour Grill ", phone: "" });
  expect(loadProfiles().map(({ id, enabled }) => `${id}${enabled ? " on" : ""}`)).toEqual([
    "customer",
    "panel on",
    "kitchen",
    "kiosk1",
    "kiosk2",
    "kiosk3",
    "panelapk",
  ]);
  // The id is trimmed before the lookup, the size "normal" comes back as 12 points, and the name
  // is filled in from the restaurant's details.
  expect(getProfile(" panel ")).toMatchObject({
    ipAddress: "10.0.0.9",
    fontSize: 12,
    restaurantName: "Harbour Grill",
  });
});

test("profiles of older devices are completed, and a kitchen keeps the time and the name", () => {
  // An object instead of a list is accepted too. Its keys a and b do not matter: the profiles go
  // by their ids and come first, before the built-in ones that are added.
  keep("profiles", {
    a: { id: "grill", content: { showDate: false } },
    b: { id: "kitchen", contentMarginChars: 3 },
  });
  expect(
    loadProfiles()
      .map(({ id }) => id)
      .slice(0, 4),
  ).toEqual(["grill", "kitchen", "customer", "panel"]);
  expect(getProfile("grill")).toMatchObject({
    port: 9100,
    content: { showDate: false, showOrderNotes: true },
  });
  expect(getProfile("kitchen")).toMatchObject({ contentMarginChars: 1 });
  upsertProfile({ id: "kitchen", enabled: true, name: "Grill" });
  upsertProfile({ id: "kitchen", fontSize: 20 });
  // The second call names neither `enabled` nor `name`, yet only the name survives from the first;
  // the profile ends switched off.
  expect(getProfile("kitchen")).toMatchObject({ enabled: false, name: "Grill", fontSize: 20 });
});

test("another restaurant on the same device finds nothing of the former one, which finds it all again", () => {
  keep("restaurantInfo", { name: "Harbour Grill" });
  upsertProfile({ id: "panel", enabled: true, ipAddress: "10.0.0.9" });
  setRoute("kitchen", "panel");
  const here = () => {
    const { enabled, ipAddress, restaurantName } = getProfile("panel")!;
    return [enabled, ipAddress, restaurantName, getRoute("kitchen")];
  };
  workFor("SOUTH");
  // SOUTH has nothing stored, so the kitchen route falls back to the profile of its own name.
  expect(here()).toEqual([false, "", "", "kitchen"]);
  workFor("MAIN");
  expect(here()).toEqual([true, "10.0.0.9", "Harbour Grill", "panel"]);
});

test("routes: one printer serves all until somebody says otherwise", () => {
  stored.set("deviceId", "tablet");
  expect(["customer", "drawer", "KITCHEN", "panelapk", "bar"].map((route) => getRoute(route))).toEqual([
    "panel",
    "panel",
    "kitchen",
    "panelapk",
    undefined,
  ]);
  setRoute("customer", "front");
  expect(getRoute("drawer")).toBe("panel");
  // Planted routes that name only the customer's profile: the drawer now follows it, since a
  // missing drawer looks to customer before panel.
  keep("routes", { customer: "front" });
  expect(getRoute("drawer")).toBe("front");

  // The name becomes the id "kitchen", which is built in and therefore refused. "Self Delivery!"
  // below becomes "self_delivery": the blank and the mark turn into underscores, and the one at
  // the end is cut off.
  expect(upsertCustomRoute({ name: "Kitchen", profileId: "x" })).toBe(false);
  expect(upsertCustomRoute({ name: "Self Delivery!", profileId: "x" })).toBe(true);
  expect(getAllRouteContexts().at(-1)).toBe("self_delivery");
  // Overrides for a device hold built-in purposes only, so a custom route cannot have one.
  expect(setRoute("self delivery", "y", "tablet")).toBe(false);
  setRouteCopyCount("self_delivery", 4);
  setRouteCopyCount("kitchen", 9);
  // Self delivery is held to 2 copies although 4 were asked for, 9 is cut to the general limit of
  // 5, and a route without a count prints 1.
  expect(["self_delivery", "kitchen", "panel"].map(getRouteCopyCount)).toEqual([2, 5, 1]);
  deleteCustomRoute("self_delivery");
  expect(getRouteCopyCount("self_delivery")).toBe(1);

  // Without a device id the override belongs to this device, "tablet"; the next one belongs to
  // "phone" and shows only when that id is asked for.
  setRouteOverrideForDevice("kitchen", "grill");
  setRouteOverrideForDevice("kitchen", "other", "phone");
  const lookups = [{}, { skipDeviceOverride: true }, { deviceId: "phone" }];
  expect(lookups.map((lookup) => getRoute("kitchen", lookup))).toEqual(["grill", "kitchen", "other"]);
  clearRouteOverrideForDevice("kitchen");
  expect(getRoute("kitchen")).toBe("kitchen");
});

test("settings that a full device could not take over are tried again", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const document = {
    psPrinterProxyUrl: "http://10.0.0.2:17810/print",
    psPrinterSharedUpdatedAt: { seconds: 5 },
  };
  isFull = true;
  expect(applyBranchSettingsFromCloud(document)).toBe(0);
  isFull = false;
  // The same document counts once it can be stored, and then no more. A failed attempt must
  // therefore not be remembered as applied, or the address would be lost.
  expect([applyBranchSettingsFromCloud(document), applyBranchSettingsFromCloud(document)]).toEqual([1, 0]);
  expect(loadAddress("printerProxyUrl")).toBe("http://10.0.0.2:17810/print");
  // An empty address is news as well: it removes the stored one.
  expect(applyBranchSettingsFromCloud({ psPrinterProxyUrl: "" })).toBe(1);
  expect(loadAddress("printerProxyUrl")).toBe("");
});

test("no news replaces printers that wait to be saved for the branch", () => {
  const news = { psPrinterRoutesV1: { kitchen: "fryer" } };
  setRoute("kitchen", "oven");
  // Only a waiting entry for the current branch holds news back; one for SOUTH leaves MAIN open to
  // it.
  keep("sharing", { waiting: ["MAIN"] });
  expect([applyBranchSettingsFromCloud(news), getRoute("kitchen")]).toEqual([0, "oven"]);
  keep("sharing", { waiting: ["SOUTH"] });
  expect([applyBranchSettingsFromCloud(news), getRoute("kitchen")]).toEqual([1, "fryer"]);
});

test("printers under the field's older name are a branch's printers, and so are its next ones", () => {
  for (const printerName of ["First", "Second"]) {
    applyBranchSettingsFromCloud({ psPrinterProfiles: [{ id: "panel", enabled: true, printerName }] });
    expect(getProfile("panel")?.printerName).toBe(printerName);
  }
});

test("a counter keeps its own printer whatever the branch's devices share, and a new computer finds it there", () => {
  const shared = {
    psPrinterProfilesV1: [
      { id: "panel", enabled: true, printerName: "Shared" },
      { id: "panel_front", enabled: true, printerName: "Front" },
      { id: "panel_pickup", enabled: true, printerName: "Pickup" },
    ],
    psPrinterRoutesV1: { panel: "panel", drawer: "panel" },
    psPrinterDeviceRouteOverridesV1: { front: { panel: "panel_front" }, pickup: { panel: "panel_pickup" } },
  };
  const printerOf = (route: string) => getProfile(getRoute(route)!)?.printerName;
  stored.set("deviceId", "front");
  storeOwnPrinter({ ...DEFAULT_PRINTER_CONFIG, enabled: true, printerName: "New" });
  applyBranchSettingsFromCloud(shared);
  // The shared override sends this device to "panel_front", but its own printer wins, and customer
  // and drawer go along with panel.
  expect(["panel", "customer", "drawer"].map(printerOf)).toEqual(["New", "New", "New"]);
  // The branch's route is untouched: the own printer is reached through the device's override
  // alone.
  expect(getRoute("panel", { skipDeviceOverride: true })).toBe("panel");
  upsertProfile({ id: getRoute("panel")!, printerName: "Newer" });
  expect(printerOf("panel")).toBe("Newer");

  // Only the device id survives here, as on a replaced computer. The shared override for "front"
  // then decides, and the drawer, left out of the routes this time, follows panel.
  stored.clear();
  workFor("MAIN").set("deviceId", "front");
  applyBranchSettingsFromCloud({ ...shared, psPrinterRoutesV1: { panel: "panel" } });
  expect(["panel", "drawer"].map(printerOf)).toEqual(["Front", "Front"]);
});

// A receipt printer wins over an office printer listed before it. An office printer is accepted
// for gdi but never for raw, and the shared EPSON prefix is not enough to qualify. PDF and fax
// entries are passed over even when nothing else is installed.
test.each([
  [["Save as PDF", "Office"], "gdi", "Office"],
  [["Office", "TM-20"], "gdi", "TM-20"],
  [["Save as PDF", "Fax"], "gdi", undefined],
  [["Office"], "raw", undefined],
  [["Office", "TM-20"], "raw", "TM-20"],
  [["EPSON_ET_2850_Series"], "raw", undefined],
  [["EPSON_ET_2850_Series", "EPSON_TM_T20III"], "raw", "EPSON_TM_T20III"],
] as const)("of %j, printed on by %s, a new counter takes %s", (installed, outputMode, chosen) => {
  expect(chooseReceiptPrinter(installed, outputMode)).toBe(chosen);
});
