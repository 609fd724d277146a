import { doc, getDoc, serverTimestamp, setDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { subscribeBranchSettingsFromCloud, writeBranchSettingsToCloud } from "./branch-settings";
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

let own: SignedInForTest;
const settings = () => doc(own.cloud.database, `branches/${own.branch}/settings/config`);

beforeAll(async () => {
  own = await signInForTest();
});

test("devices share their printers, and neither an echo nor another setting undoes a change made here", async () => {
  const heard: number[] = [];
  upsertCustomRoute({ name: "Bar", profileId: "bar" });
  setRouteCopyCount("bar", 3);
  setRouteLanguageMode("kitchen", "both");
  setRouteOverrideForDevice("kitchen", "grill", "tablet");
  const stop = subscribeBranchSettingsFromCloud(own.branch, (_, applied) => heard.push(applied));

  expect(await writeBranchSettingsToCloud({ branch: own.branch })).toEqual({
    ok: true,
    message: "Saved shared printer settings (1 branch)",
  });
  // changed here before the echo has been heard
  setRoute("kitchen", "grill");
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
