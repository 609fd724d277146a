/*
 * Checks against the test cloud that registerDevice makes a device for the signed-in branch, keeps
 * it at later starts, and takes its name back from another computer only after a logout. The steps
 * build on each other: the device made first is the one the laptop then takes.
 */
import { doc, getDocFromServer, updateDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import { getStoredDeviceId, noteFormerDevice } from "../../services/devices/binding";
import { getDeviceDocument } from "../../services/devices/registry";
import { registerDevice } from "./device";

test("a computer becomes a device of the restaurant that has signed in, whoever had it before", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  // A stored id alone must not be enough: this one belongs to another branch, so a new device is
  // expected.
  Object.assign(localStorage, { deviceId: "former", deviceBranchCode: "FOREIGN" });
  await registerDevice(branch);
  const made = getStoredDeviceId();
  expect(await getDeviceDocument(made)).toMatchObject({ name: "Register", branchCode: branch });
  await registerDevice(branch);
  expect(getStoredDeviceId()).toBe(made);

  // the boss opens the board on a laptop as this device
  const device = doc(branchCollection("devices"), made);
  const takeName = () => updateDoc(device, { chosenBy: "laptop" });
  // Acts as a start of the register, then asks the server, so that no cached document answers.
  const isHere = async () => {
    await registerDevice(branch);
    return (await getDocFromServer(device)).get("chosenBy") !== "laptop";
  };
  await takeName();
  expect(await isHere()).toBe(false);
  // The note of a logout is good for one taking back. The laptop's next claim therefore stands.
  noteFormerDevice();
  expect(await isHere(), "after a logout").toBe(true);
  await takeName();
  expect(await isHere(), "at the next start").toBe(false);
});
