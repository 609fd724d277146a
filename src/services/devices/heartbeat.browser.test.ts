/*
 * Follows one device document through heartbeat, logout, new heartbeat and deletion, and checks
 * how a page and its program are named. sendHeartbeat and noteLoggedOut write server times, and
 * isDeviceAtWork and isSilentDevice judge the device by comparing them. Each state is read back
 * from the server, so the steps build on each other and their order matters.
 */
import { deleteDoc, doc, getDocFromServer, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { writeText } from "../../base/store";
import { MINUTE } from "../../base/time";
import { signInForTest } from "../cloud/test-cloud";
import { setAccount } from "../identity/context";
import { isDeviceAtWork, isSilentDevice, noteLoggedOut, runtimeApp, sendHeartbeat } from "./heartbeat";

test("the device's document says what runs on it, and a deleted device stays deleted", async () => {
  const { branch, cloud, uid } = await signInForTest();
  // Without an account and a stored device id, sendHeartbeat returns without writing.
  setAccount({ uid, branch, branchCodes: [branch], record: {} });
  writeText("deviceId", "front");
  const device = doc(cloud.database, `branches/${branch}/devices/front`);
  await setDoc(device, { name: "Front counter", type: "m2" });

  await sendHeartbeat("/zuriz-ivere.html");
  const sent = (await getDocFromServer(device)).data()!;
  // At work means seen less than 6 minutes ago, the interval of 5 and one to spare: 0 passes, 7
  // does not.
  expect([0, 7].map((later) => isDeviceAtWork(sent, Date.now() + later * MINUTE))).toEqual([true, false]);
  // opened for a moment, it never got so far
  const seen = { createdAt: sent.runtimeLastSeenAt };
  // Without a heartbeat the creation time counts, and silence begins after 15 minutes.
  expect([5, 20].map((later) => isSilentDevice(seen, Date.now() + later * MINUTE))).toEqual([false, true]);
  expect(sent).toMatchObject({
    name: "Front counter",
    type: "register",
    runtimeAppId: "corvanta-desktop",
    runtimeAppName: "Corvanta Panel",
    runtimePlatform: "web",
    runtimeVersion: null,
    runtimePagePath: "/zuriz-ivere.html",
    runtimeOrigin: location.origin,
    runtimeLastSeenAt: expect.anything(),
  });

  const states = async () => {
    const stored = (await getDocFromServer(device)).data()!;
    return [isDeviceAtWork(stored, Date.now()), isSilentDevice(stored, Date.now())];
  };
  await noteLoggedOut();
  expect(await states(), "nobody waits for a device that was logged out").toEqual([false, true]);
  // The logout time stays in the document, but the newer heartbeat outweighs it.
  await sendHeartbeat("/zuriz-ivere.html");
  expect(await states(), "somebody has logged in there again").toEqual([true, false]);

  await deleteDoc(device);
  await expect(sendHeartbeat("/zuriz-ivere.html")).rejects.toThrow();
  expect((await getDocFromServer(device)).exists()).toBe(false);
});

// The first fitting entry wins, by program name or path: "Corvanta-Desktop" on /m2.html meets the
// desktop entry before the M2 one.
test.each([
  ["/kitchen-optional-groups.html", {}, "corvanta-kitchen", "Corvanta Kitchen"],
  ["/m2.html", {}, "corvanta-m2", "Corvanta M2"],
  ["/m2.html", { name: "Corvanta-Desktop", productName: "Front" }, "corvanta-desktop", "Front"],
  ["/payment.html", { productName: "Other" }, "corvanta", "Other"],
  ["/payment.html", {}, "corvanta-web", "Corvanta Web"],
])("%s in %o runs %s", (path, program, runtimeAppId, runtimeAppName) => {
  expect(runtimeApp(path, program)).toEqual({ runtimeAppId, runtimeAppName });
});
