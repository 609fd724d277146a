/*
 * Takes the status line of the device page through three states of the cloud: silent, refusing the
 * state of one counter, and readable. In the second the list of devices is there while one
 * counter's bindings are not, and the page must go on saying that it does not know.
 */
import { doc, setDoc } from "firebase/firestore";
import { render } from "lit-html";
import { expect, test } from "vitest";
import { branchCollection } from "../../../../services/cloud/branch";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import { takeKitchenPrinters } from "../../../../services/kitchen-print/printers";
import { createDevicePrinters } from "./devices";

test("while the other counters cannot be read the page says so, and tells what the kitchen lacks once they can", async () => {
  const { uid, branch, setFaults } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  // Both counters bind "kitchen" alone, switched on at `front` and off at `bar`. Nobody binds
  // "pass", which is the gap expected at the end.
  for (const [id, enabled] of Object.entries({ front: true, bar: false })) {
    const device = doc(branchCollection("devices"), id);
    await setDoc(device, { type: "register" });
    const bindings = [{ printerId: "kitchen", enabled }];
    await setDoc(doc(device, "state", "panelPrintV2"), { version: 1, bindings });
  }
  const usb = { connectionType: "usb", printerName: "POS-80" };
  takeKitchenPrinters({
    kitchenPrintV2Printers: [
      { id: "kitchen", ...usb },
      { id: "pass", name: "Pass", ...usb },
    ],
  });
  // Has to be in the document: the page looks its section up there before it tries again.
  const page = document.body.appendChild(document.createElement("div"));
  const devices = createDevicePrinters(() => render(devices.view(), page));
  const said = () => page.querySelector(".printers-status")?.textContent;
  await setFaults({ connection: "silent" });
  devices.load();
  await expect.poll(said, { timeout: 30_000 }).toContain("could not be read yet");
  await setFaults({ documents: [{ path: "branches/*/devices/bar/state/*", refuse: "everything" }] });
  // the list of devices is there by now
  await expect.poll(() => page.querySelectorAll("[name=pp2-device] option").length).toBe(2);
  // One unread counter is enough to hold back any word on gaps.
  expect(said()).toContain("could not be read yet");
  await setFaults({});
  // Nothing calls `load` again here; the page's own next try finds the cloud readable.
  await expect.poll(said).toContain('No counter prints "Pass" yet');
});
