/*
 * Checks that the title bar saves only what was changed in it, so that a name stored meanwhile by
 * somebody else survives.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { render } from "lit-html";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { signInForTest } from "../../../services/cloud/test-cloud";
import { menuPathFor } from "../../../services/menu/documents";
import { refreshMenuFromFirestore } from "../../../services/menu/menus";
import { takeMenu } from "../menu/menu";
import { change, onDraw } from "../state";
import { titleBar } from "./title-bar";

test("a new text size leaves the page the name that somebody else has just given it", async () => {
  const { uid, branch, cloud } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const place = { branch, viewId: "lunch" };
  const menu = doc(cloud.database, menuPathFor(place));
  // Written without merging, so each call replaces the whole document, including any text size.
  const store = (name: string) =>
    setDoc(menu, { kioskSubmenus: { tea: { id: "tea", name, title: name, cards: [] } } });
  await store("Drinks");
  await refreshMenuFromFirestore(place);
  change({ viewId: "lunch", isAdminMode: true, flow: { way: ["tea"], picks: [] } });
  takeMenu();
  const bar = document.body.appendChild(document.createElement("div"));
  // Typing asks for a redraw, and without this the Save button would stay disabled.
  onDraw(() => render(titleBar([]), bar));

  // who arranges the menu goes on seeing it as it was
  await store("Cold Drinks");
  // No takeMenu() follows this time: the bar still compares with "Drinks", so the size is its only
  // change.
  await refreshMenuFromFirestore(place);
  await page.getByLabelText("Text Size").fill("30");
  await page.getByRole("button", { name: "Save" }).click();
  // Polled, because the click returns before the save has reached the cloud.
  await expect
    .poll(async () => (await getDoc(menu)).get("kioskSubmenus.tea"))
    .toMatchObject({ name: "Cold Drinks", title: "Cold Drinks", textSizePx: 30 });
});
