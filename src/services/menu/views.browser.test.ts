/*
 * Plays one long scenario against a signed-in test branch: views are added, replaced, renamed and
 * cloned, and at the end the editor has to find a view again. Sign-in comes first and supplies the
 * branch. The steps share the branch's documents and this device's storage, so their order
 * matters: Supper gets its menu from Lunch before it becomes the source of Brunch Two.
 */
import { doc, getDoc, setDoc, updateDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { branchSettingsPath } from "../cloud/rules/branch-settings";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { sharedKey } from "../identity/shared-key";
import { setDisplayMode } from "../platform/device-mode";
import { menuPathFor, quickMenuMetaPathFor, viewPathFor } from "./documents";
import { chooseEditorView, deviceConfigCacheKey, getActiveViewIdSafe, getEditorView } from "./place";
import { addView, cloneView, readEditorViews, renameView } from "./views";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
});

test("a new view has an empty menu of its own, and none takes away what the counter sells", async () => {
  const at = (path: string) => doc(own.cloud.database, path);
  const view = (viewId: string) => ({ branch: own.branch, viewId });
  const add = (name: string, more = {}) => addView({ name, systemType: "new_panel" }, more);
  // a counter's view can be without a document
  await setDoc(at(quickMenuMetaPathFor(view("main"))), { menuVersion: 1 });
  // The quick menu's document makes the place count as an "m2" menu, and findView throws on the
  // wrong kind before mayReplace is looked at.
  await expect(add("Main", { mayReplace: true })).rejects.toThrow("another kind");
  // Compared again further down: neither the editor's work nor the cached setting below may move
  // the counter to another view.
  const counter = getActiveViewIdSafe();
  // this device was the menu editor for a while
  const set = { branch: own.branch, deviceId: "", source: "branch", viewId: "lunch_menu_2", savedAt: 1 };
  localStorage.setItem(deviceConfigCacheKey(own.branch, ""), JSON.stringify(set));

  expect(await add(" Lunch Menu #2")).toEqual({ kind: "added", id: "lunch_menu_2" });
  const menu = at(menuPathFor(view("lunch_menu_2")));
  expect((await getDoc(menu)).data()).toMatchObject({ kioskMenuData: { categories: [] }, kioskSubmenus: {} });

  await setDoc(menu, { kioskMenuData: { categories: [{ id: "soups" }] } });
  expect(await add("lunch menu 2")).toEqual({ kind: "taken", id: "lunch_menu_2" });
  // The view's document is written anew, but its menu exists already and is left alone, so the
  // soups stay.
  expect(await add("lunch menu 2", { mayReplace: true })).toMatchObject({ kind: "added" });
  expect((await getDoc(menu)).get("kioskMenuData.categories")).toEqual([{ id: "soups" }]);

  await renameView(view("lunch_menu_2"), "Lunch ");
  // The quick menu at "main" is not in the list, since it has no document among the views.
  expect(await readEditorViews()).toMatchObject([
    { id: "lunch_menu_2", name: "Lunch", systemType: "new_panel" },
  ]);

  const beside = (viewId: string, name: string) => at(menuPathFor(view(viewId)).replace("menustate", name));
  await setDoc(beside("lunch_menu_2", "sub__soups"), { id: "soups" });
  await add("Supper");
  await setDoc(beside("supper", "sub__old"), { id: "old" });
  expect(await cloneView(view("lunch_menu_2"), "Supper")).toEqual({ kind: "taken", id: "supper" });
  await cloneView(view("lunch_menu_2"), "Supper", { mayReplace: true });
  const copied = await Promise.all(
    ["menustate", "sub__soups", "sub__old"].map((name) => getDoc(beside("supper", name))),
  );
  // The copy takes the place of what Supper had: sub__old goes and does not mix with the submenus
  // from Lunch.
  expect(copied.map((document) => document.exists())).toEqual([true, true, false]);
  expect(copied[0]!.get("kioskMenuData.categories")).toEqual([{ id: "soups" }]);
  await expect(cloneView(view("lunch_menu_2"), "main", { mayReplace: true })).rejects.toThrow("another kind");
  // the answer to the first try got lost, and the form is still open
  const form = { madeAt: 7 };
  const made = await add("Brunch", form);
  await cloneView(view("supper"), "Brunch Two", form);
  const begun = ["brunch", "brunch_two"].map((id) => at(viewPathFor(view(id))));
  // A second try of add that wrote the document anew would lose these hours.
  for (const reference of begun) await updateDoc(reference, { hours: "late" });
  expect(await add("Brunch", form)).toEqual(made);
  expect(await cloneView(view("supper"), "Brunch Two", form)).toMatchObject({ kind: "added" });
  for (const reference of begun) expect((await getDoc(reference)).get("hours")).toBe("late");
  // Another madeAt gives another formId, so the name now counts as somebody else's.
  expect(await add("Brunch", { madeAt: 8 })).toMatchObject({ kind: "taken" });
  // two people at the same moment
  const picnics = await Promise.all([1, 2].map((madeAt) => add("Picnic", { madeAt })));
  // Either one may win, hence the sorting. The loser finds a view with the other's formId.
  expect(picnics.map(({ kind }) => kind).sort()).toEqual(["added", "taken"]);
  // in a second window of the menu editor
  localStorage.setItem(sharedKey("newPanelCurrentView"), "supper");
  expect([getEditorView(), getActiveViewIdSafe()]).toEqual(["lunch_menu_2", counter]);
  // where guests stand, the newest may be half made
  await setDoc(at(branchSettingsPath(own.branch)), { kioskViewId: "supper" });
  for (const [isForGuests, first] of [
    [true, "supper"],
    [false, "picnic"],
  ] as const) {
    setDisplayMode("new_panel", { isForGuests });
    // An id that is not in the list forces a new choice: the kiosks' view where guests stand,
    // otherwise the newest, which is Picnic.
    chooseEditorView("gone");
    await readEditorViews();
    expect(getEditorView()).toBe(first);
  }
  await expect(renameView(view("gone"), "Gone")).rejects.toThrow("deleted");
  // A failed rename must not bring a deleted view back as a document with little more than a name.
  expect((await getDoc(at(viewPathFor(view("gone"))))).exists()).toBe(false);
});
