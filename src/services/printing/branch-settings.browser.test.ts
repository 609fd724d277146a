/*
 * Exercises the sharing of printers on one branch document in the test cloud: the module under
 * test plays this device, and direct writes through `settings()` play the others. The tests run in
 * order and build on one another, since document, local storage and the module's memory carry
 * over. Once a subscription has ended, a foreign change stays unknown here until this device saves
 * or asks.
 */
import { doc, getDoc, serverTimestamp, setDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { page } from "vitest/browser";
import { askBranchSettings } from "../cloud/branch-settings";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import {
  saveCounterPrinter,
  subscribeBranchSettingsFromCloud,
  writeBranchSettingsToCloud,
} from "./branch-settings";
import { storeOwnPrinter } from "./own-printer";
import { getProfile } from "./profiles";
import {
  getRoute,
  getRouteCopyCount,
  getRouteLanguageMode,
  setRoute,
  setRouteCopyCount,
  setRouteLanguageMode,
  setRouteOverrideForDevice,
  upsertCustomRoute,
} from "./routes";
import { DEFAULT_PRINTER_CONFIG } from "./rules/printer-config";
import { shareOwnPrinter } from "./share-own-printer";

let own: SignedInForTest;
const settings = () => doc(own.cloud.database, `branches/${own.branch}/settings/config`);

beforeAll(async () => {
  own = await signInForTest();
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: own.branch });
});

test("devices share their printers, and neither an echo nor another setting undoes a change made here", async () => {
  const heard: number[] = [];
  upsertCustomRoute({ name: "Bar", profileId: "bar" });
  setRouteCopyCount("bar", 3);
  setRouteLanguageMode("kitchen", "both");
  setRouteOverrideForDevice("kitchen", "grill", "tablet");
  // The callback runs just when settings changed hands, so an empty `heard` means that nothing was
  // taken over from the branch.
  const stop = subscribeBranchSettingsFromCloud(own.branch, (_, applied) => heard.push(applied));

  expect(await writeBranchSettingsToCloud({ branch: own.branch })).toEqual({
    ok: true,
    message: "Saved shared printer settings (1 branch)",
  });
  // changed here before the echo has been heard
  setRoute("kitchen", "grill");
  // The printers in the document stay the same, so `contentOf` gives a text already in `known` and
  // the unsaved route `grill` survives. The cloud keeps `kitchen`, as `setRoute` alone sends
  // nothing.
  await setDoc(settings(), { taxRate: 9 }, { merge: true });
  await expect
    .poll(async () => (await getDoc(settings())).data())
    .toMatchObject({
      taxRate: 9,
      psPrinterRoutesV1: { kitchen: "kitchen", drawer: "panel" },
      psPrinterRouteLanguageModesV1: { kitchen: "both", panel: "default" },
      psPrinterRouteCopiesV1: { kitchen: 1 },
      psPrinterDeviceRouteOverridesV1: { tablet: { kitchen: "grill" } },
    });
  expect([getRoute("kitchen"), heard]).toEqual(["grill", []]);

  // another device
  const { psPrinterProfilesV1 } = (await getDoc(settings())).data()!;
  const profiles = [{ ...psPrinterProfilesV1[0], id: "grill", ipAddress: "192.168.1.60" }];
  // Merging goes into maps field by field but replaces a list whole: `grill` becomes the only
  // profile in it, while routes not named here stay as stored.
  await setDoc(
    settings(),
    {
      psPrinterProfilesV1: profiles,
      psPrinterRoutesV1: { panel: "grill" },
      psPrinterRouteCopiesV1: { kitchen: 2 },
      psPrinterRouteLanguageModesV1: { kitchen: "default" },
      psPrinterSharedUpdatedAt: serverTimestamp(),
    },
    { merge: true },
  );
  await expect.poll(() => getProfile("grill")?.ipAddress).toBe("192.168.1.60");
  expect(getRoute("customer")).toBe("panel");
  expect([getRouteCopyCount("kitchen"), getRouteCopyCount("bar")]).toEqual([2, 3]);
  expect(getRouteLanguageMode("kitchen")).toBe("default");
  stop();
});

test("a save goes out only on the settings that it was made from, also when it waited for the connection", async () => {
  const routes = async () => (await getDoc(settings())).data()?.psPrinterRoutesV1;
  const save = (printer: string) => {
    setRoute("kitchen", printer);
    return writeBranchSettingsToCloud({ branch: own.branch });
  };
  const stop = subscribeBranchSettingsFromCloud(own.branch);
  await own.setFaults({ connection: "closed" });
  expect((await save("oven")).message).toContain("once the connection is back");
  await own.setFaults({});
  await expect.poll(routes, { timeout: 60_000 }).toMatchObject({ kitchen: "oven" });
  stop();

  // With the subscription ended, the save finds content outside `known` and asks. The other one's:
  // the save is dropped, `fryer` is taken over and `ok` is false. This device's: it is sent again,
  // now allowed to replace `grill`, and both sides end with `wok`.
  for (const [theirs, answer, kitchen] of [
    ["fryer", "The other one's", "fryer"],
    ["grill", "This device's", "wok"],
  ] as const) {
    await setDoc(settings(), { psPrinterRoutesV1: { kitchen: theirs } }, { merge: true });
    const saving = save("wok");
    await page.getByRole("button", { name: answer }).click();
    expect((await saving).ok).toBe(kitchen === "wok");
    expect([getRoute("kitchen"), await routes()]).toMatchObject([kitchen, { kitchen }]);
  }

  // the line breaks on the answer, and nobody is asked again
  await setDoc(settings(), { psPrinterRoutesV1: { kitchen: "fryer" } }, { merge: true });
  const saving = save("oven");
  const answer = page.getByRole("button", { name: "This device's" });
  await expect.element(answer).toBeVisible();
  // a second copy of the module has a memory of its own, as another window has
  const path = "/src/services/printing/branch-settings.ts?other-window";
  // Local storage is shared, but the queue behind `inTurn` is not: on the first copy this save
  // would wait for the open question instead of answering.
  const otherWindow: typeof import("./branch-settings") = await import(/* @vite-ignore */ path);
  const saved = await otherWindow.writeBranchSettingsToCloud({ branch: own.branch });
  expect(saved.message).toContain("Another window");
  // The answer is stored in `overruled` before the second sending, which fails here. The retry
  // finds the content with `fryer` listed there and replaces it without a question.
  await own.setFaults({ connection: "closed" });
  await answer.click();
  expect((await saving).message).toContain("once the connection is back");
  await own.setFaults({});
  await expect.poll(routes, { timeout: 60_000 }).toMatchObject({ kitchen: "oven" });
}, 150_000);

test("two counters get their own printers in the same minute, and no save of all printers takes one away, or a station's", async () => {
  const stop = subscribeBranchSettingsFromCloud(own.branch);
  const pickup = { ...DEFAULT_PRINTER_CONFIG, id: "panel_pickup", printerName: "Pickup" };
  const grill = { ...DEFAULT_PRINTER_CONFIG, id: "kv2_grill", paperWidth: 58 };
  const stored = (await getDoc(settings())).data()!;
  await setDoc(
    settings(),
    {
      psPrinterProfilesV1: [...stored.psPrinterProfilesV1, pickup, grill],
      psPrinterDeviceRouteOverridesV1: { pickup: { panel: pickup.id } },
    },
    { merge: true },
  );
  localStorage.deviceId = "front";
  storeOwnPrinter({ ...DEFAULT_PRINTER_CONFIG, printerName: "Front" });
  // Both change the same document at once. `send` passes what is stored at that moment to
  // `keepCounterPrinters`, so this device's list does not push out `panel_pickup`, `panel_front`
  // or `kv2_grill`.
  const [, saved] = await Promise.all([
    shareOwnPrinter(own.branch),
    writeBranchSettingsToCloud({ branch: own.branch }),
  ]);
  // Nobody clicks in this test: had the save asked whose settings are to hold, it would wait until
  // the time limit.
  expect(saved.message).toBe("Saved shared printer settings (1 branch)");
  // the copy that is followed here may not have the later of the two yet
  expect(await askBranchSettings(own.branch)).toMatchObject({
    psPrinterProfilesV1: expect.arrayContaining(
      ["panel", "panel_pickup", "panel_front", "kv2_grill"].map((id) => expect.objectContaining({ id })),
    ),
    psPrinterDeviceRouteOverridesV1: { pickup: { panel: "panel_pickup" }, front: { drawer: "panel_front" } },
  });
  stop();
});

test("the first counter that gets a printer gives the branch its list", async () => {
  // Without `merge` this replaces the document, so no printers are left and `contentOf` gives an
  // empty text. That makes `saveCounterPrinter` save all printers before it shares the counter's
  // own.
  await setDoc(settings(), { taxRate: 9 });
  localStorage.deviceId = "front";
  storeOwnPrinter({ ...DEFAULT_PRINTER_CONFIG, printerName: "Front" });
  await saveCounterPrinter(own.branch);
  expect(await askBranchSettings(own.branch)).toMatchObject({
    taxRate: 9,
    psPrinterProfilesV1: expect.arrayContaining(
      ["panel", "panel_front"].map((id) => expect.objectContaining({ id })),
    ),
  });

  // replaced in an outage that is over before the page has noticed it
  await own.setFaults({ connection: "closed" });
  storeOwnPrinter({ ...DEFAULT_PRINTER_CONFIG, printerName: "New" });
  // When the settings cannot be read, `saveCounterPrinter` does not take the branch for an empty
  // one and leaves the rest to `shareOwnPrinter`. No subscription runs here that could bring news
  // of the connection.
  await saveCounterPrinter(own.branch);
  await own.setFaults({});
  await expect
    .poll(async () => (await askBranchSettings(own.branch)).psPrinterProfilesV1, { timeout: 60_000 })
    .toContainEqual(expect.objectContaining({ id: "panel_front", printerName: "New" }));

  // another computer works as this counter: corrected by each other, the two would never end
  const theirs = [{ id: "panel_front", printerName: "Back office" }];
  await setDoc(settings(), { psPrinterProfilesV1: theirs }, { merge: true });
  // The subscription passes its news along in the same way, whereas `saveCounterPrinter` passes no
  // settings after a change made here. With them, a differing `panel_front` stays as the other
  // computer wrote it.
  await shareOwnPrinter(own.branch, await askBranchSettings(own.branch));
  expect((await askBranchSettings(own.branch)).psPrinterProfilesV1).toEqual(theirs);
});
