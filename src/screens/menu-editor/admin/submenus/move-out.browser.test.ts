/*
 * Runs the compaction on a menu document in a test cloud and checks where its inline submenu ends
 * up.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import { menuPathFor } from "../../../../services/menu/documents";
import { change } from "../../state";
import { migrateSubmenusToSeparateDocs } from "./move-out";

test("submenus inside a menu document get documents of their own, once somebody has agreed", async () => {
  const { uid, branch, cloud } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const menu = doc(cloud.database, menuPathFor({ branch, viewId: "lunch" }));
  const soups = { id: "soups", cards: [{ id: "tomato", price: 5 }] };
  await setDoc(menu, { kioskMenuData: { categories: [] }, kioskSubmenus: { soups } });
  change({ viewId: "lunch" });

  // Not awaited yet: the promise settles only after both dialogs have been answered, so waiting
  // here would block the clicks below.
  const done = migrateSubmenusToSeparateDocs();
  await page.getByRole("button", { name: "Compact" }).click();
  await page.getByRole("button", { name: "OK" }).click();
  await done;
  // The new document lies beside the menu's own, named by "sub__" and the submenu's key, and holds
  // the record unchanged.
  expect((await getDoc(doc(menu.parent, "sub__soups"))).data()).toEqual(soups);
  expect((await getDoc(menu)).get("kioskSubmenus")).toBeUndefined();
});
