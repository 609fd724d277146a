/*
 * Checks against a signed-in test cloud that one reading ahead provides both the order of tickets
 * and the category maps. The documents are written first and the reading starts unawaited; the
 * maps are polled last, because the menus are read only once the settings turn out to sort by
 * category.
 */
import { doc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../../cloud/test-cloud";
import { DEFAULT_PRINTER_CONFIG } from "../rules/printer-config";
import { findKitchenSort, knownCategories, readKitchenSettingsAhead } from "./sort-settings";

test("the branch's order of tickets is read ahead, and the next screen has it at once", async () => {
  const { cloud, branch, uid } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const put = (path: string, fields: object) =>
    setDoc(doc(cloud.database, `branches/${branch}/${path}`), fields);
  // Firestore lists a view only if it has a document of its own, hence the empty one for the bar.
  // The deleted submenu must leave no "gone" in the maps.
  await Promise.all([
    put("settings/config", { kitchenItemCategorySortConfig: { order: ["Drinks"] } }),
    put("views/main/menu/menustate", {
      kioskMenuData: { categories: [{ id: "c1", title: "Drinks", submenuId: "s1" }] },
    }),
    put("views/main/menu/sub__s1", { id: "s1", cards: [{ id: "cola", title: "Cola" }] }),
    put("views/main/menu/sub__s2", { id: "s1", cards: [{ id: "gone" }], _deleted: true }),
    put("views/bar/menu/menustate/m2QuickItems/beer", { level: "category", title: "Bar" }),
    put("views/bar", {}),
  ]);

  readKitchenSettingsAhead();
  // Neither argument brings an order and none is stored for this branch, so this call waits for
  // the reading already under way.
  const sort = await findKitchenSort({}, DEFAULT_PRINTER_CONFIG);
  expect(sort).toEqual({
    kitchenItemCategorySortConfig: { version: 1, order: [{ key: "drinks", name: "Drinks" }] },
  });
  // under the names that other applications of the device know
  const stored = (sort: string) => JSON.parse(localStorage.getItem(`zel:printer:${sort}:v1`)!);
  expect(stored("kitchenItemCategorySortConfig")).toMatchObject({
    branch,
    config: sort.kitchenItemCategorySortConfig,
  });
  // one that was cleared would else hold here for ever
  expect(stored("kitchenOptionalSortConfig")).toMatchObject({ branch, config: {} });
  await expect
    .poll(() => knownCategories()?.byItemId)
    .toEqual(new Map(Object.entries({ cola: "drinks", beer: "bar" })));
});
