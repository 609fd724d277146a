import { doc, getDoc, updateDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../../cloud/test-cloud";
import { refreshView } from "../configs";
import { menuPathFor, viewPathFor } from "../documents";
import { getCachedViewConfig } from "../place";
import { requireLevel } from "./required-levels";

test("a star is there at once, leaves those of others alone, and goes when the cloud refuses it", async () => {
  const own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
  const place = { branch: own.branch, viewId: "main" };
  const view = doc(own.cloud.database, viewPathFor(place));
  const here = () => getCachedViewConfig(place)?.m2RequiredLevels;

  // the first thing that anybody does in a new branch makes its menu
  expect(await requireLevel(place, "level2", true)).toBe("saved");
  expect((await getDoc(view)).data()).toMatchObject({ systemType: "m2", m2RequiredLevels: ["level2"] });
  expect((await getDoc(doc(own.cloud.database, menuPathFor(place)))).exists()).toBe(true);

  await updateDoc(view, { m2RequiredLevels: ["level2", "level4"] });
  const saving = Promise.all([requireLevel(place, "level2", false), requireLevel(place, "level3", true)]);
  await expect.poll(here).toEqual(["level3"]);
  await saving;
  expect((await getDoc(view)).get("m2RequiredLevels")).toEqual(["level4", "level3"]);
  await refreshView(place);
  expect(here()).toEqual(["level4", "level3"]);

  await own.setFaults({ documents: [{ path: viewPathFor(place), refuse: "write" }] });
  await expect(requireLevel(place, "level3", false)).rejects.toThrow("may not change the menu");
  await expect.poll(here).toEqual(["level4", "level3"]);
});
