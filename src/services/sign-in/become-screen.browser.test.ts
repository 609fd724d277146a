/*
 * Plays a loss of power right after becomeScreen: the local storage is emptied, and the next start
 * has to find the device and its guest mode again from the journal.
 */
import { doc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { DEVICE_ID, getStoredDeviceId } from "../devices/binding";
import { notedAt, recoverUnsentWork } from "../outbox/journal";
import { isMenuForGuests, MODE_KEYS } from "../platform/device-mode";
import { becomeScreen } from "./become-screen";
import { findNextStep } from "./next-step";

test("a screen that is unplugged and carried to its guests right after the setup is theirs once it has power again", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch, deviceId: "screen" });
  await setDoc(doc(branchCollection("devices"), "screen"), { type: "register" });
  await recoverUnsentWork();
  // The page "#" keeps location.replace from loading another document, which would end the test.
  await becomeScreen({ mode: "new_panel", page: "#", isForGuests: true });
  // becomeScreen does not wait for its notes, so the test does before it empties the storage.
  await expect.poll(() => Promise.all([DEVICE_ID, ...MODE_KEYS].map(notedAt))).not.toContain(undefined);
  localStorage.clear();
  expect(await findNextStep(uid, "registered", true)).toMatchObject({
    kind: "work",
    device: { id: "screen" },
  });
  // the cloud may not have it any more, and somebody sets it up anew
  localStorage.setItem(DEVICE_ID, "other");
  // An id set since then wins over the noted one.
  await recoverUnsentWork();
  expect([getStoredDeviceId(), isMenuForGuests()]).toEqual(["other", true]);
});
