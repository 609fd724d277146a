/*
 * Follows one card through three calls of `saveCard()`: the change arrives but its answer is lost,
 * then nothing gets out, then the cloud answers again. What may have arrived is handed from call
 * to call as `sent`, so that the last save can undo it.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { NO_ANSWER } from "../../cloud/client";
import { signInForTest } from "../../cloud/test-cloud";
import { menuPathFor } from "../documents";
import { editMenu, MaybeSavedError } from "../edit-menu";
import { refreshMenuFromFirestore } from "../menus";
import { joinMenu, type Menu } from "../rules/cards/join";
import { type CardForm, cardFormOf, NEW_SUBMENU } from "../rules/editing/card-form";
import { findStoredCard, saveCard } from "./card-entry";

test("what is put back in a form after a lost answer is put back in the cloud, too", async () => {
  const { cloud, branch, uid } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const [viewId, home] = ["lunch", { page: "grill", id: "steak" }];
  const document = doc(cloud.database, menuPathFor({ branch, viewId }));
  const cards = [{ id: "steak", title: "Steak", price: 5 }];
  await setDoc(document, { kioskSubmenus: { grill: { id: "grill", name: "Grill", cards } } });
  await refreshMenuFromFirestore({ branch, viewId });
  const stored = async () => joinMenu({ menustate: (await getDoc(document)).data() });

  const card = findStoredCard(viewId, home)!;
  const form = cardFormOf(card, "card");
  // `opened` keeps the price of 5 throughout, as a form left open would, and only the typed fields
  // differ.
  const save = (typed: Partial<CardForm>, more: Pick<Parameters<typeof saveCard>[0], "edit" | "sent">) => {
    const entry = { ...home, madeAt: 1, opened: { card, form }, form: { ...form, ...typed } };
    return saveCard({ viewId, entry, ...more });
  };
  const loseAnswer = async (change: (menu: Menu) => Menu) => {
    // Writing the change before failing makes it a lost answer and not a lost change. The trip
    // through JSON drops undefined fields, which `setDoc()` refuses.
    await setDoc(document, JSON.parse(JSON.stringify(change(await stored()))));
    throw new MaybeSavedError();
  };
  const opens = { behavior: "OPEN_SUBMENU", target: NEW_SUBMENU } as const;
  const silent = await save({ price: "6", ...opens, newSubmenu: "Soups" }, { edit: loseAnswer });
  expect((await stored()).kioskSubmenus.grill!.cards).toMatchObject([{ price: 6 }]);

  const sent = "sent" in silent ? silent.sent : undefined;
  const noAnswer = () => Promise.reject(new Error(NO_ANSWER));
  // This error says that the try itself never went out, so the older `sent` remains what may have
  // arrived.
  expect(await save({}, { edit: noAnswer, sent }), "still nobody knows").toEqual(silent);
  const edit = (change: (menu: Menu) => Menu) => editMenu({ viewId }, change);
  // The form is back at 5, which looks unchanged against `opened`. `saveCard()` therefore sends
  // the 6 with Soups once more, then saves the 5 as a change of that card and takes out the
  // submenu nobody opens now.
  expect(await save({ ...opens, newSubmenu: "Stews" }, { edit, sent })).toEqual({ end: "saved" });
  const { kioskSubmenus } = await stored();
  expect(kioskSubmenus.grill!.cards).toMatchObject([{ price: 5, submenuId: "sub_stews" }]);
  expect(Object.keys(kioskSubmenus).sort()).toEqual(["grill", "sub_stews"]);
});
