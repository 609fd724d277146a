/*
 * Runs against the browser's real storage and checks that a branch's value and its copy under the
 * plain name follow each other, while a change of branch hands nothing over.
 */
import { beforeEach, expect, test } from "vitest";
import { readText, writeText } from "../../base/store";
import { setAccount } from "./context";
import { sharedKey } from "./shared-key";

beforeEach(() => localStorage.clear());

const go = (branch: string) => setAccount({ uid: "owner", branch, branchCodes: ["A", "B"], record: {} });
/** As another application of the device does it. */
function writeElsewhere(name: string, newValue: string): void {
  localStorage.setItem(name, newValue);
  // A browser sends this event only to the other windows, so the one that writes has to raise it
  // itself.
  dispatchEvent(new StorageEvent("storage", { key: name, newValue, storageArea: localStorage }));
}

test("other applications find what holds in the device's branch under its plain name, and change it there", () => {
  localStorage.setItem("tax", "7");
  go("A");
  // an older version has left it
  expect(readText(sharedKey("tax"))).toBe("7");
  writeText(sharedKey("tax"), "8");
  expect(localStorage.tax).toBe("8");
  writeElsewhere("tax", "9");
  expect(readText(sharedKey("tax"))).toBe("9");
  // news of another window that comes late takes back nothing
  dispatchEvent(new StorageEvent("storage", { key: "tax", newValue: "8", storageArea: localStorage }));
  expect([readText(sharedKey("tax")), localStorage.tax]).toEqual(["9", "9"]);

  go("B");
  // The 9 under the plain name is noted as A's, so B does not take it over and, having no value
  // yet, clears it.
  expect([readText(sharedKey("tax")), readText("tax")]).toEqual([undefined, undefined]);
  writeText(sharedKey("tax"), "5");
  go("A");
  writeText(sharedKey("tax"), "9.5");
  expect(localStorage).toMatchObject({ "tax:A": "9.5", "tax:B": "5" });
});
