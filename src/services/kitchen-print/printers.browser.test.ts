/*
 * Runs the printer list, the counters' bindings and ticket printing against a signed-in test
 * branch, with real cloud documents behind them. The tests share that branch and the printer list
 * held in memory, so each first sets the list it needs with `takeKitchenPrinters`. Only the
 * answers of the print address are made up.
 */
import { doc, getDocFromServer, setDoc } from "firebase/firestore";
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { setAccount } from "../identity/context";
import { saveBindings } from "./bindings";
import { findTicketGap } from "./counters";
import { printOrder } from "./print";
import { saveKitchenPrinters, takeKitchenPrinters } from "./printers";

beforeAll(async () => {
  const { uid, branch } = await signInForTest();
  setAccount({ uid, branch, branchCodes: [branch], record: {} });
});

test("a station that somebody else has added since this device last heard of the printers stays", async () => {
  const [kitchen, bar, dessert] = ["Kitchen", "Bar", "Dessert"].map((name) => ({ id: name, name }));
  const settings = doc(branchCollection("settings"), "config");
  // This becomes the `before` of the save below. Measured against it, Bar is new here and Dessert
  // is new in the cloud, so the merge keeps both.
  takeKitchenPrinters({ kitchenPrintV2Printers: [kitchen] });
  await setDoc(settings, { kitchenPrintV2Printers: [kitchen, dessert] });
  await saveKitchenPrinters([kitchen!, bar!]);
  const stored = (await getDocFromServer(settings)).get("kitchenPrintV2Printers");
  expect(stored.map(({ name }: { name: string }) => name)).toEqual(["Kitchen", "Bar", "Dessert"]);
});

test("who plugs a station in at one counter hears that its tickets would go to another one, which is not set up", async () => {
  const devices = branchCollection("devices");
  for (const type of ["kitchen", "register"]) await setDoc(doc(devices, type), { type });
  const usb = { connectionType: "usb", printerName: "POS-80" };
  takeKitchenPrinters({
    kitchenPrintV2Printers: [
      { id: "kitchen", ...usb },
      { id: "pass", name: "Pass", ...usb },
    ],
  });
  expect(await findTicketGap(), "nobody has chosen a counter").toBe("");
  await setDoc(doc(devices, "front"), { type: "register" });
  // A device without bindings prints every station; once it has one, it prints only those listed
  // and enabled, which leaves out "pass".
  await saveBindings("front", { bindings: [{ printerId: "kitchen", enabled: true, ...usb }] });
  expect(await findTicketGap()).toBe('No counter prints "Pass" yet: tick it under "Device printers".');
});

test.each([
  ["one copy of two came out, so the cook has it", [false, true], true],
  ["no copy came out", [false, false], false],
])("a ticket is told as missing only when no paper came: %s", async (_, answers, success) => {
  // Taken before the stub replaces it, or `printOrAsk` would call itself without end.
  const { fetch } = globalThis;
  // `shift` empties the list, so the table's own row is copied.
  const left = [...answers];
  // the cloud is asked meanwhile, too
  const printOrAsk: typeof fetch = async (address, options) =>
    String(address).includes(":17810/") ? Response.json({ success: left.shift() }) : fetch(address, options);
  vi.stubGlobal("fetch", printOrAsk);
  // a fault in the kitchen's own program costs no ticket
  vi.stubGlobal("_refreshSharedPrinterSettingsFromCloudBeforeDirectPrint", () => {
    // The refresh runs at most once in 30 seconds, even after a fault, so a row that follows
    // quickly does not get here.
    throw new Error("No settings");
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const grill = { id: "grill", copies: 2, connectionType: "network", ipAddress: "192.168.1.60" };
  takeKitchenPrinters({ kitchenPrintV2Printers: [grill] });
  expect(await printOrder({ items: [{ name: "Burger" }] }, { printerId: "grill" })).toMatchObject({
    success,
  });
  // Both answers were used: a refused first copy does not stop the second.
  expect(left).toEqual([]);
});
