/*
 * Checks that a failed read of the kiosks is reported as a failure, not as an empty list, when the
 * cache holds no kiosk to fall back on.
 */
import { doc, onSnapshot, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { readKiosks } from "./kiosks";

test("kiosks that cannot be read are not taken for none by a counter that knows only itself", async () => {
  const { branch, cloud, setFaults } = await signInForTest();
  const device = (id: string) => doc(cloud.database, `branches/${branch}/devices/${id}`);
  await setDoc(device("counter"), { type: "register" });
  await setDoc(device("door"), { type: "public", name: "Door" });
  // The listener is left running, so this device's cache knows the counter, whose type "register"
  // makes it no kiosk.
  await new Promise((resolve) => onSnapshot(device("counter"), resolve));
  expect(await readKiosks(branch)).toMatchObject([{ name: "Door" }]);
  await setFaults({
    documents: [{ path: `branches/${branch}/devices`, refuse: "read", status: "PERMISSION_DENIED" }],
  });
  await expect(readKiosks(branch)).rejects.toThrow();
});
