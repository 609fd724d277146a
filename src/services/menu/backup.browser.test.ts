/*
 * Takes a view's menu through copy, damage and restore in the test cloud, and checks what comes
 * back and what is left alone. The first half uses a view with a menu, submenus, layouts and
 * enough quick items to need several parts. The second half uses a view of quick items alone,
 * beside an older branch menu that must stay out of it. The steps build on each other: each copy
 * replaces the one before, and each restore reads the latest.
 */
import {
  collection,
  deleteDoc,
  doc,
  getDoc,
  getDocs,
  setDoc,
  Timestamp,
  writeBatch,
} from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { backUpMenu, readBackup, restoreMenu } from "./backup";
import { menuPathFor, viewPathFor } from "./documents";
import { readMenuDocuments } from "./menus";
import { joinMenu } from "./rules/cards/join";

const say = () => {};

test("a menu comes back as it was, and half a copy takes the place of nothing", async () => {
  const { branch, uid, cloud, setFaults } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const place = { branch, viewId: "lunch" };
  const at = (path: string) => doc(cloud.database, `${viewPathFor(place)}/${path}`);
  // Reads the documents afresh and joins them, so submenus kept in documents of their own appear
  // beside those within the menu.
  const menuNow = async () => joinMenu(await readMenuDocuments(place));
  const itemPath = (id: string) => `menu/menustate/m2QuickItems/${id}`;
  const itemOf = (id: string, price: number) => ({ id, level: "category", name: id, price, updatedAt: 1 });
  const item = (id: string, price: number) => setDoc(at(itemPath(id)), itemOf(id, price));
  const layout = (columns: number) => setDoc(at("layoutContexts/cat%3Asoups"), { layout: { columns } });
  const soups = (price: number) => ({ id: "soups", cards: [{ id: "lentil", price }] });
  const menu = {
    kioskMenuData: { categories: [{ id: "cat_soups", submenuId: "soups" }], viewFontSizePx: 20 },
    kioskSubmenus: { drinks: { id: "drinks", cards: [{ id: "tea", price: 2 }] } },
  };
  await setDoc(doc(cloud.database, viewPathFor(place)), { systemType: "new_panel", name: "Lunch" });
  await setDoc(at("menu/menustate"), menu);
  await setDoc(at("menu/sub__soups"), soups(5));
  await Promise.all([item("cola", 2), layout(4)]);
  // more than one document holds
  const dishes = writeBatch(cloud.database);
  for (let index = 0; index < 401; index++)
    dishes.set(at(itemPath(`dish${index}`)), itemOf(`dish${index}`, 1));
  await dishes.commit();

  expect(await readBackup(place)).toBe(undefined);
  await backUpMenu(place, say);
  const parts = async () =>
    (await getDocs(collection(cloud.database, `${viewPathFor(place)}/menuBackup`))).size;
  // The snapshot and four parts, as the snapshot lies in the same collection.
  expect(await parts()).toBe(5);

  // an evening on which somebody has ruined it
  await setDoc(at("menu/menustate"), { kioskMenuData: { categories: [] }, kioskSubmenus: {} });
  await setDoc(at("menu/sub__soups"), soups(50));
  await setDoc(at("menu/sub__new"), { id: "new", cards: [{ id: "pie", price: 3 }] });
  // One quick item is changed and one is new: the restore must undo the first and keep the second.
  await Promise.all([item("cola", 200), item("added", 3), layout(9)]);

  // The reads come before any write, so a refused one must leave the former copy whole. The
  // restore below relies on that copy.
  await setFaults({ documents: [{ path: `${menuPathFor(place)}/m2QuickItems`, refuse: "read" }] });
  await expect(backUpMenu(place, say)).rejects.toThrow();
  await setFaults({});

  const backup = (await readBackup(place))!;
  expect(await restoreMenu(place, backup, say)).toBe("saved");
  const restored = await menuNow();
  expect(restored.kioskMenuData).toEqual(menu.kioskMenuData);
  // Drinks were wiped and come back, soups go from 50 to 5 again, and the submenu added since the
  // copy stays.
  expect(restored.kioskSubmenus).toEqual({
    ...menu.kioskSubmenus,
    soups: soups(5),
    new: { id: "new", cards: [{ id: "pie", price: 3 }] },
  });
  const priceOf = async (id: string) => (await getDoc(at(itemPath(id)))).get("price");
  expect([await priceOf("cola"), await priceOf("added")]).toEqual([2, 3]);
  expect((await getDoc(at("layoutContexts/cat%3Asoups"))).get("layout")).toEqual({ columns: 4 });

  // the next copy takes the place of the first, with all its parts
  await backUpMenu(place, say);
  // The former parts are deleted without being awaited, so for a moment up to nine documents can
  // lie there: four old parts, four new ones and the snapshot.
  await expect.poll(parts).toBe(5);

  // of a menu that has quick items alone, nothing comes from the one that the branch had before, neither into the copy nor with it
  const quick = { branch, viewId: "counter" };
  // The menu that a view without anything of its own would fall back to.
  await setDoc(doc(cloud.database, `branches/${branch}/newmenu/menustate`), menu);
  const cola = doc(cloud.database, `${menuPathFor(quick)}/m2QuickItems/cola`);
  // as other programs write it
  const record = {
    ...itemOf("cola", 2),
    createdAt: Timestamp.fromMillis(5),
    options: [{ at: Timestamp.fromMillis(7) }],
  };
  await setDoc(cola, record);
  const { contents } = await backUpMenu(quick, say);
  // An empty menu shows that the fallback wasn't taken, since the view has a quick item. Times
  // must survive at the top of a record and inside a list.
  expect([contents.menu, contents.items]).toEqual([{}, { cola: record }]);
  await deleteDoc(cola);
  expect(await restoreMenu(quick, (await readBackup(quick))!, say)).toBe("saved");
  expect((await getDoc(cola)).get("price")).toBe(2);
  // With neither menu nor submenus in the copy, the restore doesn't touch the menu document, so
  // none of the older branch menu is written into this view.
  expect((await getDoc(doc(cloud.database, menuPathFor(quick)))).get("kioskSubmenus")).toBe(undefined);
}, 60_000);
