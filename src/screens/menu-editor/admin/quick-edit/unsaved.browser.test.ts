/*
 * Runs the saving of quick edits against a test cloud that can be made slow or refusing. It
 * follows one card through a late write, a refused read and a return to its first price, and looks
 * at the stored document after each save.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import { menuPathFor } from "../../../../services/menu/documents";
import { refreshMenuFromFirestore } from "../../../../services/menu/menus";
import { NEW_SUBMENU } from "../../../../services/menu/rules/editing/card-form";
import type { MenuState } from "../../../../services/menu/rules/menu-types";
import { change } from "../../state";
import { changeOnSpot, statusOf } from "./unsaved";

test("what is put back while the cloud is silent is put back there too, and a new submenu is made once", async () => {
  const { cloud, branch, uid, setFaults } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const place = { branch, viewId: "lunch" };
  const menu = doc(cloud.database, menuPathFor(place));
  const cards = [{ id: "steak", title: "Steak", price: 5 }];
  await setDoc(menu, { kioskSubmenus: { grill: { id: "grill", name: "Grill", cards } } });
  await refreshMenuFromFirestore(place);
  change({ viewId: "lunch", isAdminMode: true });
  // Reads the document itself and not the screen's copy. The names are sorted so that the order of
  // the submenus does not matter, and a submenu made twice would show up as a second name.
  const stored = async () => {
    const { kioskSubmenus = {} } = (await getDoc(menu)).data() as MenuState;
    const names = Object.values(kioskSubmenus).map(({ name }) => name);
    return [kioskSubmenus.grill?.cards?.[0]?.price, ...names.sort()];
  };

  const spot = { viewId: "lunch", page: "grill", id: "steak" };
  // The write is held up for 11 seconds, which is why the poll below may take up to 30.
  await setFaults({ documents: [{ path: menu.path, late: "write", lateMs: 11_000 }] });
  changeOnSpot(spot, { price: "6", behavior: "OPEN_SUBMENU", target: NEW_SUBMENU, newSubmenu: "汤" });
  await expect.poll(stored, { timeout: 30_000 }).toEqual([6, "Grill", "汤"]);
  // the next try gets no further than this, and says nothing of the first
  await setFaults({ documents: [{ path: menu.path, refuse: "read" }] });
  // Waits until the refusal has shown, so that a try has really failed before the faults are
  // lifted.
  await expect.poll(() => statusOf(spot).text).toContain("permissions");
  await setFaults({});
  // 5 is the price from the start, while the cloud now holds 6. Compared with the first menu this
  // would look like no change at all, yet it has to be written.
  changeOnSpot(spot, { price: "5" });
  await expect.poll(stored).toEqual([5, "Grill", "汤"]);
});
