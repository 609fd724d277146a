import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import { menuPathFor } from "../../../../services/menu/documents";
import { editMenu } from "../../../../services/menu/edit-menu";
import { findStoredCard, saveCard } from "../../../../services/menu/edits/card-entry";
import { refreshMenuFromFirestore } from "../../../../services/menu/menus";
import { type CardForm, cardFormOf, NEW_SUBMENU } from "../../../../services/menu/rules/editing/card-form";
import type { MenuState } from "../../../../services/menu/rules/menu-types";
import { change } from "../../state";
import { changeCard } from "./unsaved";

test("what was put back while the cloud was silent is put back there too", async () => {
  const { cloud, branch, uid, setFaults } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const card = { page: "grill", id: "steak" };
  const menuOf = (viewId: string) => doc(cloud.database, menuPathFor({ branch, viewId }));
  // on the card itself and in its form: each view has its own turn
  for (const viewId of ["spot", "form"]) {
    await setDoc(menuOf(viewId), {
      kioskSubmenus: {
        grill: { id: "grill", name: "Grill", cards: [{ id: "steak", title: "Steak", price: 5 }] },
      },
    });
    await refreshMenuFromFirestore({ branch, viewId });
  }
  change({ viewId: "spot", isAdminMode: true });
  const stored = async (viewId: string) => {
    const { kioskSubmenus = {} } = (await getDoc(menuOf(viewId))).data() as MenuState;
    const names = Object.values(kioskSubmenus).map(({ name }) => name);
    return [kioskSubmenus.grill?.cards?.[0]?.price, ...names.sort()];
  };
  const form = cardFormOf(findStoredCard("form", card)!, "card");
  const opened = { card: findStoredCard("form", card)!, form };
  const save = (typed: Partial<CardForm>, sent?: Parameters<typeof saveCard>[0]["sent"]) =>
    saveCard({
      viewId: "form",
      entry: { ...card, madeAt: 1, opened, form: { ...form, ...typed } },
      sent,
      edit: (change) => editMenu({ viewId: "form" }, change),
    });

  await setFaults({ documents: [{ path: "branches/*/views/*/menu/*", late: "write", lateMs: 12_000 }] });
  const opens = { behavior: "OPEN_SUBMENU", target: NEW_SUBMENU } as const;
  changeCard({ viewId: "spot", ...card }, { price: "6", ...opens, newSubmenu: "汤" });
  const saving = await save({ price: "6", ...opens, newSubmenu: "Soups" });
  if (saving.end !== "unknown") throw new Error(saving.end);
  await expect.poll(() => stored("spot")).toEqual([6, "Grill", "汤"]);
  await expect.poll(() => stored("form")).toEqual([6, "Grill", "Soups"]);

  await setFaults({});
  changeCard({ viewId: "spot", ...card }, { price: "5" });
  expect(await save({ ...opens, newSubmenu: "Stews" }, saving.sent)).toEqual({ end: "saved" });
  await expect.poll(() => stored("spot")).toEqual([5, "Grill", "汤"]);
  expect(await stored("form")).toEqual([5, "Grill", "Stews"]);
});
