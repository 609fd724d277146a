/*
 * Runs against a test cloud and checks that, of two overlapping choices, the later one is stored.
 */
import { doc, getDocFromServer } from "firebase/firestore";
import { expect, test } from "vitest";
import { delay } from "../../../base/wait";
import { branchSettingsPath } from "../../../services/cloud/rules/branch-settings";
import { signInForTest } from "../../../services/cloud/test-cloud";
import { viewChoice } from "./view-options";

test("guests have the menu that was chosen last, also when the cloud was slow with the one before", async () => {
  const { branch, cloud, setFaults } = await signInForTest();
  const path = branchSettingsPath(branch);
  const choice = viewChoice(branch, "kioskViewId", () => {});
  await choice.pick("breakfast");
  await setFaults({ documents: [{ path, lateMs: 700 }] });
  const first = choice.pick("lunch");
  // Shorter than the 700 ms delay, so "lunch" should still be on its way when "dinner" is picked.
  await delay(200);
  await setFaults({});
  await Promise.all([first, choice.pick("dinner")]);
  // Read from the server, because the local cache could show a choice that never arrived there.
  const settings = await getDocFromServer(doc(cloud.database, path));
  expect(settings.get("kioskViewId")).toBe("dinner");
});
