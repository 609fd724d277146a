import { expect, test } from "vitest";
import { signInForTest } from "../../services/cloud/test-cloud";
import { getStoredDeviceId } from "../../services/devices/binding";
import { getDeviceDocument } from "../../services/devices/registry";
import { registerDevice } from "./device";

test("a computer becomes a device of the restaurant that has signed in, whoever had it before", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  Object.assign(localStorage, { deviceId: "former", deviceBranchCode: "FOREIGN" });
  await registerDevice(branch);
  const made = getStoredDeviceId();
  expect(await getDeviceDocument(made)).toMatchObject({ name: "Register", branchCode: branch });
  await registerDevice(branch);
  expect(getStoredDeviceId()).toBe(made);
});
