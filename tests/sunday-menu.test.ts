/*
 * Builds a Sunday menu by way of the editor, in one page per restaurant, and then orders from it.
 * One page clones the daily view, tidies the copy and takes in cards that were copied in the other
 * page, and the last steps sell one of them. The menus that served as sources are read from the
 * cloud before the first edit and compared at the end, so the printer routes have to be set up
 * before that reading.
 */
import type { Page } from "playwright";
import { expect, test } from "vitest";
import type { MenuState, MenuSubmenu } from "../src/services/menu/rules/menu-types";
import { card, enterAdminMode, openEditor, press } from "./editor";
import { startDemo } from "./journeys";

const demo = await startDemo();
const { cloud } = demo;

const open = (page: Page, name: string) => card(page, name).getByText(name).first().click();

/** Of an owner who has two restaurants. */
async function openAdmin(branch: string): Promise<Page> {
  const page = await openEditor(demo, `Front counter Zuriz Ivere • ${branch}`, "two@corvanta.test");
  await enterAdminMode(page);
  return page;
}

/**
 * Waits for the message and closes it with OK, so that it is gone before the next press.
 */
async function says(page: Page, text: string): Promise<void> {
  await page.getByText(text).waitFor();
  await press(page, "OK");
}

/** Both kitchens have a bar, and only one has a grill. */
async function sendToBar(dish: string): Promise<void> {
  const path = "branches/B2/views/brunch/menu/menustate";
  const { fields } = cloud.database.get(path)!;
  const { kioskSubmenus = {} } = fields as unknown as MenuState;
  const cards = Object.values(kioskSubmenus).flatMap(({ cards = [] }) => cards);
  // Names a grill that B1 has no printer for, so that pasting there has a route to drop: ["grill",
  // "bar"] has to become ["bar"].
  cards.find(({ title }) => title === dish)!.extraPrinterRoutes = ["grill", "bar"];
  const bar = {
    id: "bar",
    name: "Bar",
    connectionType: "network",
    ipAddress: "192.0.2.7",
    groupIds: ["bar"],
  };
  await cloud.database.transaction((transaction) => {
    transaction.set(path, fields);
    transaction.merge("branches/B1/settings/config", { kitchenPrintV2Printers: [bar] });
  });
}

/**
 * The time of the last write is set to 0, so that two readings differ only where the menu itself
 * does.
 */
const menuOf = (branch: string, view: string) =>
  cloud.database
    .query({ collection: `branches/${branch}/views/${view}/menu` })
    .map(({ path, fields }) => [path, { ...fields, updatedAt: 0 }]);

test("a Sunday menu is made of the daily one and of dishes from the other restaurant, and both stay as they were", async () => {
  await sendToBar("Shakshuka");
  const [here, there] = [await openAdmin("B1"), await openAdmin("B2")];
  const [daily, brunch] = [menuOf("B1", "kiosk"), menuOf("B2", "brunch")];
  await press(here, "Settings");
  await press(here, "Clone View");
  await here.locator("#newViewName").fill("Sunday");
  await here.keyboard.press("Enter");
  await says(here, '✅ View "Sunday" cloned');

  // cold drinks share their sizes, as soups do
  await open(here, "Sandwiches");
  // on a tablet the tools of an open submenu need the most room
  await here.setViewportSize({ width: 1024, height: 768 });
  await press(here, "Settings");
  await press(here, "Close");
  await press(here, "Duplicate");
  await says(here, "✅ Submenu duplicated: dup-Sandwiches");
  // The copy takes the title of its original, so the merge meets two submenus called Sandwiches.
  await here.locator("#submenuTitleInput").fill("Sandwiches");
  await press(here, "Save");
  await says(here, "✅ Submenu settings saved.");
  await press(here, "Show all submenus in this view");
  await press(here, "Merge Duplicates");
  await here.getByText("4 submenu(s) will be removed.").waitFor();
  await press(here, "Merge");
  await says(here, "Submenus removed: 4");
  await here.getByPlaceholder("Filter submenus...").fill("salads");
  await press(here, "Delete");
  await here.getByText("Its 6 card(s) go with it.").waitFor();
  // Two questions follow each other with a button of the same name; waiting for the text of each
  // keeps the second click from hitting the first question.
  await here.getByRole("dialog").last().getByRole("button", { name: "Delete" }).click();
  await here.getByText("Examples: Salads and Soups").waitFor();
  await here.getByRole("dialog").last().getByRole("button", { name: "Delete" }).click();
  await says(here, "✅ Deleted submenu: Salads and Soups");
  await press(here, "Close");

  await there.locator("#viewSelect").selectOption("brunch");
  await open(there, "Eggs");
  for (const name of ["Benedict", "Shakshuka", "Avocado Toast"])
    await card(there, name).getByTitle("Select for copy").click();
  await press(there, "Copy");
  await press(there, "Done Copy");
  await says(there, "✅ 3 card(s) copied (with 3 submenu(s)).");

  // no card has led to this page, so nobody sells from it
  await press(here, "Exit Admin");
  await card(here, "Burgers").waitFor();
  await enterAdminMode(here);
  await open(here, "Desserts");
  const before = menuOf("B1", "sunday");
  cloud.switches.set({ documents: [{ path: "branches/*/views/*/menu/*", refuse: "write" }] });
  await press(here, "Paste");
  await says(here, "❌ Paste blocked by permissions.");
  // A refused paste must leave nothing behind, neither cards nor submenus; the same copied cards
  // are then pasted once writing is allowed.
  expect(menuOf("B1", "sunday")).toEqual(before);
  cloud.switches.set({});
  await press(here, "Paste");
  await says(here, "✅ 3 card(s) pasted (with 3 submenu(s) & their cards).");
  const desserts = cloud.database.get("branches/B1/views/sunday/menu/sub__sub_desserts")
    ?.fields as unknown as MenuSubmenu;
  const shakshuka = desserts.cards?.find(({ title }) => title === "Shakshuka");
  expect(shakshuka?.extraPrinterRoutes).toEqual(["bar"]);
  await press(here, "Auto Layout");
  // The 7 cards are the 3 pasted ones and 4 that were among the desserts before.
  await says(here, "✅ Auto layout done for 7 card(s).");

  await press(here, "Exit Admin");
  await open(here, "Shakshuka");
  await open(here, "Bacon");
  await open(here, "Add to order");
  // The price may stand before or after the option in the row's text, and the s flag lets the dot
  // run across its line breaks.
  await expect
    .poll(() => here.locator(".cart-item").innerText())
    .toMatch(/Shakshuka.*Bacon.*14\.25|14\.25.*Bacon/s);
  expect(menuOf("B1", "kiosk")).toEqual(daily);
  expect(menuOf("B2", "brunch")).toEqual(brunch);
});
