/*
 * Runs choosing, making, checking and listing devices against a signed-in test cloud, in a real
 * browser. The three devices of `beforeAll` are written once and shared, so a later test finds
 * them as the earlier ones left them; what this installation stores is emptied before each test.
 * Refusals and a lost connection come from `own.setFaults`, where a new call takes the place of
 * the former one.
 */
import { doc, getDocFromServer, onSnapshot, serverTimestamp, setDoc, updateDoc } from "firebase/firestore";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { getDeviceSecret, getStoredDeviceId } from "./binding";
import { checkDeviceSetup } from "./check";
import { isDeviceAtWork, isSilentDevice } from "./heartbeat";
import { getBranchDevicesForPicker } from "./registry";
import { createDeviceForSetup, selectDeviceForSetup } from "./setup";

let own: SignedInForTest;

/**
 * Without `merge` this replaces the whole document. `fields` comes last, so it could also give
 * another type than `register`.
 */
const add = (id: string, fields: object) =>
  setDoc(doc(own.cloud.database, `branches/${own.branch}/devices/${id}`), { type: "register", ...fields });

beforeAll(async () => {
  own = await signInForTest();
  await Promise.all([
    add("counter", { name: "Front" }),
    add("unread", { name: "Back" }),
    add("retired", { active: false }),
  ]);
});
beforeEach(() => {
  localStorage.clear();
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: own.branch });
});

test("only a device that the branch has and uses is bound; until then the former one stays", async () => {
  Object.assign(localStorage, { deviceId: "former", deviceSecret: "of the former" });
  // `selectDeviceForSetup` reads just these two fields of a device, so no full record is needed.
  const bind = (id: string) => selectDeviceForSetup({ id, branchCode: own.branch });
  await expect(bind("retired")).rejects.toThrow("Selected device is inactive.");
  await expect(bind("deleted")).rejects.toThrow("Selected device was not found in allowed branches.");
  // Both refusals throw before `bind` is reached, so neither the id nor the secret of the former
  // device is touched.
  expect([getStoredDeviceId(), getDeviceSecret()]).toEqual(["former", "of the former"]);

  const functions = ["generateDeviceSecret", "createDeviceSecret"];
  // With both names refused, `askForSecret` warns twice and gives back "". The device is bound all
  // the same, and the former one's secret must not stay beside the new id.
  await own.setFaults({ calls: functions.map((name) => ({ name, refuse: "Not today" })) });
  await bind("counter");
  expect([getStoredDeviceId(), getDeviceSecret()]).toEqual(["counter", ""]);

  // Now only the first name is refused, so the loop goes on to `createDeviceSecret` and gets a
  // secret from it.
  await own.setFaults({ calls: [{ name: "generateDeviceSecret", refuse: "Unknown function" }] });
  await bind("counter");
  expect(getDeviceSecret()).not.toBe("");
});

test("a device that was logged out is on again once it is chosen, and a new computer has still to show that it can print", async () => {
  const device = doc(own.cloud.database, `branches/${own.branch}/devices/replaced`);
  await add("replaced", {
    loggedOutAt: serverTimestamp(),
    chosenBy: "a computer that has died",
    printServiceAnsweredAt: serverTimestamp(),
  });
  const choose = async () => {
    await selectDeviceForSetup({ id: "replaced", branchCode: own.branch });
    // Read from the server, as a local copy could hide what was really stored.
    // `printServiceAnsweredAt` is taken out first, so `isOff` rests on the other fields alone.
    const { printServiceAnsweredAt, ...stored } = (await getDocFromServer(device)).data()!;
    return { isOff: isSilentDevice(stored, Date.now()), canPrint: printServiceAnsweredAt !== undefined };
  };
  expect(await choose()).toEqual({ isOff: false, canPrint: false });
  // Stands for an answer of the print service since this computer took over. Choosing the device
  // again from here must not wipe it.
  await updateDoc(device, { printServiceAnsweredAt: serverTimestamp() });
  expect(await choose(), "the same computer, after each login").toEqual({ isOff: false, canPrint: true });
});

test("a counter that was made a moment ago is in use, as whoever sets up the next one has to see", async () => {
  await createDeviceForSetup({ type: "register", name: "First", branchCode: own.branch });
  const first = (await getBranchDevicesForPicker()).find(({ name }) => name === "First")!;
  expect(isDeviceAtWork(first, Date.now())).toBe(true);
});

test("a device that is gone, retired or kept from the account is set up anew, not one that could not be asked for", async () => {
  // Puts the id straight into storage, as an earlier session would have left it, without going
  // through `selectDeviceForSetup`.
  const check = async (deviceId: string, branches = [own.branch], isManager = false) => {
    localStorage.deviceId = deviceId;
    return (await checkDeviceSetup(branches, isManager)).kind;
  };
  // The checks run one after the other, which they must: each overwrites the same `deviceId`.
  expect([await check("retired"), await check("deleted")]).toEqual(["needsSetup", "needsSetup"]);
  expect(await check("counter", ["FOREIGN", own.branch])).toBe("ready");
  await own.setFaults({ documents: [{ path: `branches/${own.branch}/devices/*`, refuse: "read" }] });
  // of one that was just read the kit may still have a copy
  expect(await check("unread")).toBe("needsSetup");
  // another window may have opened another restaurant
  expect(await check("unread", [own.branch], true)).toBe("unconfirmed");
  // The refusal has to end before the listener starts: `onSnapshot` has no error handler here, so
  // a refused read would leave the promise open for good.
  await own.setFaults({});
  // of what is followed the kit has a copy, and takes it for the cloud's
  const counter = doc(own.cloud.database, `branches/${own.branch}/devices/counter`);
  // Resolves with the first snapshot. The listener is never stopped, so `counter` is still
  // followed when the connection closes.
  await new Promise((resolve) => onSnapshot(counter, resolve));
  await own.setFaults({ connection: "closed" });
  expect([await check("unread"), await check("counter")]).toEqual(["unconfirmed", "unconfirmed"]);
  await own.setFaults({});
});

test("a branch that refuses hides no other; when all do, that is no empty list", async () => {
  const devices = await getBranchDevicesForPicker(["FOREIGN", own.branch]);
  // `add` stores no `branchCode`, yet the list has to give one, as `selectDeviceForSetup` looks
  // for the device in that branch.
  expect(devices.find(({ id }) => id === "counter")).toMatchObject({ name: "Front", branchCode: own.branch });
  expect(devices.find(({ id }) => id === "retired")).toBeUndefined();
  await expect(getBranchDevicesForPicker(["FOREIGN"])).rejects.toThrow();
});
