/*
 * Checks the order screen of a till against menus that change in the cloud while a guest is being
 * served. Each test gets a restaurant of its own, saves a menu as another device would, taps
 * through dishes and reads the cart as lines of text. The rule behind most checks is that an open
 * order keeps the menu, prices and layout it began with, and that a change waits until the cart is
 * cleared or somebody applies it.
 */
import type { BrowserContext, Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import type { Fields } from "../local/database/types";
import { cardMenu, tabMenu } from "../local/demo/menu/card-menu";
import { quickMenu } from "../local/demo/menu/quick-menu";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

const { browser, cloud, devices, openNewTill } = await startJourneys();
let restaurant: TestRestaurant;

beforeEach(async () => {
  restaurant = await addRestaurant(cloud.database);
});

/** As another device saves it. */
async function saveMenu(version: number, changes: Record<string, object> = {}, view = "main"): Promise<void> {
  // Changes are keyed by item id and laid over the standard record, so { itm_bacon_burger: {
  // price: 15 } } alters that one price and leaves the other fields alone.
  const { items, groups } = quickMenu(0);
  const branch = `branches/${restaurant.branch}`;
  const menu = `${branch}/views/${view}/menu/menustate`;
  await cloud.database.transaction((transaction) => {
    const save = (path: string, record: object) => transaction.set(path, record as Fields);
    for (const item of items) save(`${menu}/m2QuickItems/${item.id}`, { ...item, ...changes[item.id] });
    for (const group of groups) save(`${menu}/m2QuickCustomizations/${group.id}`, group);
    // The version goes into the same transaction as the items and groups it stands for, so that a
    // till does not learn of a new version with old items.
    save(`${branch}/menuMeta/m2QuickMenu:${view}`, { menuVersion: version });
  });
}

async function openOrderScreen(device?: BrowserContext): Promise<Page> {
  const page = await openNewTill(restaurant, device);
  await page.goto(`${cloud.address}/m2.html`);
  return page;
}

const card = (page: Page, name: string) => page.getByRole("main").getByText(name, { exact: true });

/**
 * One after the other, because the card of the next step may appear only after the tap before it.
 */
async function tap(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) await card(page, name).click();
}

/**
 * Gives one text per cart row, the price first, such as "$3.25, Cola, Large, Ice". It does not
 * wait for rows to appear, so callers poll it.
 */
const lines = (page: Page) =>
  page.locator(".cart-item").evaluateAll((rows) =>
    rows.map((row) => {
      const texts = [...row.querySelectorAll<HTMLElement>(".cart-item-details")].map((text) =>
        text.textContent.trim(),
      );
      return [row.querySelector(".cart-item-price")?.textContent, ...texts].join(", ");
    }),
  );

test("a dish is finished after a reload, at the price that its guest was told and without what has sold out", async () => {
  await saveMenu(1);
  const till = await openOrderScreen();
  // Ice and Onion are included by default, so tapping them takes them out. The burger lacks its
  // last step when the page is reloaded.
  await tap(till, "Drinks", "Cola", "Large", "Ice", "Burgers", "Bacon Burger", "Onion", "Extra bacon");
  await till.reload();
  await tap(till, "Well done");
  const cola = "$3.25, Cola, Large, No ice";
  const burger = "Bacon Burger, Well done, Lettuce, Tomato, No onion, Pickles, House sauce";
  // The burger costs 12 and the extra bacon 2, which makes $14.00.
  await expect.poll(() => lines(till)).toEqual([cola, `$14.00, ${burger}, Extra bacon`]);

  await saveMenu(2, { itm_bacon_burger: { price: 15 }, itm_cheeseburger: { title: "Cheddar Burger" } });
  await till.getByText("Menu update detected (will apply after the order)").waitFor();
  // the order goes on with the prices that its guest was told, also after a reload
  await till.reload();
  // The old title proves that the reload did not bring in the waiting menu.
  await card(till, "Cheeseburger").waitFor();
  await till.getByRole("button", { name: "Apply Menu Update Now" }).click();
  await till.getByRole("button", { name: "Continue" }).click();
  await card(till, "Cheddar Burger").waitFor();
  // A tap on a choice in the cart opens that step of the dish again.
  await till.getByRole("listitem").getByText("Well done").click();
  await tap(till, "Extra bacon");
  // Though the menu now says 15, this burger keeps its 12: with two portions of bacon at 2 each it
  // comes to $16.00.
  await expect.poll(() => lines(till)).toContain(`$16.00, ${burger}, Extra bacon (x2)`);
  await cloud.database.transaction((transaction) =>
    transaction.set(`branches/${restaurant.branch}/settings/config`, {
      outOfStockByItem: { opt_extra_bacon: { active: true } },
    }),
  );
  await till.getByText("Out of stock: Extra bacon").waitFor();

  cloud.switches.set({ connection: "silent" });
  await tap(till, "Bacon Burger");
  // The first burger has lost its bacon and is back at $12.00, while the one begun after the
  // update costs the new $15.00. All this works without an answer from the cloud.
  await expect
    .poll(() => lines(till))
    .toEqual([
      cola,
      `$12.00, ${burger}`,
      "$15.00, Bacon Burger, Medium, Lettuce, Tomato, Onion, Pickles, House sauce",
    ]);
  await till.getByRole("listitem").getByText("Large").click();
  // Only the size changes: the price falls from 3.25 to 2.25, and the earlier wish for no ice
  // remains.
  await tap(till, "Small");
  await expect.poll(() => lines(till)).toContain("$2.25, Cola, Small, No ice");
});

test("a menu of cards sells by its last step, and a newer one waits for the next guest", async () => {
  const branch = `branches/${restaurant.branch}`;
  // The replacement works on the menu as JSON text, so a title is renamed wherever it occurs. Each
  // save carries a new updatedAt.
  const saveCards = (change: (text: string) => string = (text) => text) =>
    cloud.database.transaction((transaction) => {
      const menu = { ...JSON.parse(change(JSON.stringify(tabMenu()))), updatedAt: Date.now() };
      transaction.set(`${branch}/views/main`, { systemType: "new_panel" });
      transaction.set(`${branch}/views/main/menu/menustate`, menu as Fields);
    });
  await saveCards();
  const till = await openOrderScreen();
  await till.goto(`${cloud.address}/m2.html?allowLegacy=1`);
  await card(till, "Cheeseburger").waitFor();
  // Going to Bar and back drops the half-finished burger, so it is begun again; the cart must not
  // hold two of them.
  await tap(till, "Cheeseburger", "Well done", "Bar", "Kitchen", "Cheeseburger", "Well done");
  await till.getByRole("button", { name: "Extra bacon (Extra) +$4.00" }).waitFor();
  // A double tap on the last step still adds one burger.
  await till.getByRole("main").getByText("Add to order").dblclick();
  const burger = "Cheeseburger, Well done, Lettuce, Tomato, Onion, Pickles, House sauce";
  await expect.poll(() => lines(till)).toEqual([`$10.50, ${burger}`]);

  await saveCards((text) => text.replaceAll("Cheeseburger", "Cheddar Burger"));
  await till.getByText("Menu update detected (will apply after the order)").waitFor();
  await card(till, "Cheeseburger").waitFor();
  await till.getByRole("button", { name: "Clear", exact: true }).click();
  await card(till, "Cheddar Burger").waitFor();

  // A menu of another shape takes the place of the tabs. The cart is empty since Clear, so it
  // shows without further taps.
  const menu = cardMenu();
  await cloud.database.transaction((transaction) =>
    transaction.set(`${branch}/views/main/menu/menustate`, { ...(menu as Fields), updatedAt: Date.now() }),
  );
  await card(till, "Cheeseburger").waitFor();
  // a submenu that has a document of its own changes without the menu
  const burgers = JSON.stringify(menu.kioskSubmenus!.sub_burgers).replaceAll("Cheeseburger", "Swiss Burger");
  await cloud.database.transaction((transaction) =>
    transaction.set(`${branch}/views/main/menu/sub__sub_burgers`, JSON.parse(burgers)),
  );
  await card(till, "Swiss Burger").waitFor();
});

test("cards and areas that were arranged elsewhere move together, and only between two guests", async () => {
  await saveMenu(1);
  const till = await openOrderScreen();
  // A dish in progress keeps the order open, which is what holds the new arrangement back.
  await tap(till, "Burgers", "Cheeseburger");
  const place = () =>
    card(till, "Cheeseburger").evaluate((text) => [
      text.closest<HTMLElement>(".menu-card")!.style.gridArea,
      text.closest<HTMLElement>(".m2p-rect")!.style.height,
    ]);
  const before = await place();
  const view = `branches/${restaurant.branch}/views/main`;
  await cloud.database.transaction((transaction) => {
    const placements = { submenu2Grid: { itm_cheeseburger: 9 } };
    transaction.set(`${view}/menu/m2CellPlacementsV1`, {
      placements,
      columns: { submenu2Grid: { itm_cheeseburger: 7 } },
    });
    const rects = { m2RectBlue: { leftPct: 0.12, topPct: 0, colSpan: 7, rowSpan: 3 } };
    transaction.set(`${view}/layoutContexts/cat%3Acat_burgers`, { layout: { type: "m2_blue_page", rects } });
  });
  // by then the till has heard of both
  await expect
    .poll(() => till.evaluate(() => Object.keys(localStorage).join()))
    .toMatch(/m2CellPlacementsV1.*layoutCtx|layoutCtx.*m2CellPlacementsV1/);
  expect(await place()).toEqual(before);
  await till.getByRole("button", { name: "Clear", exact: true }).click();
  // Cell 9, counted from 0 in rows of 7, is the third cell of the second row, hence "2 / 3". A
  // rowSpan of 3 gives a height of 30%.
  await expect.poll(place).toEqual(["2 / 3", "30%"]);
});

test("a new counter sells from the branch's only menu, whatever its name, and of several it asks for one", async () => {
  const addView = (id: string) =>
    cloud.database.transaction((transaction) =>
      transaction.set(`branches/${restaurant.branch}/views/${id}`, { name: id, systemType: "m2" }),
    );
  await addView("counter_menu");
  await saveMenu(1, {}, "counter_menu");
  const device = await browser.newContext();
  devices.push(device);
  const said = new Set<string>();
  // The listener is installed before the first page opens, so it catches messages that are on the
  // screen too briefly for a poll.
  await device.exposeFunction("hear", (text: string) => said.add(text));
  await device.addInitScript(() => {
    const tell = () => {
      const text = document.querySelector(".menu-state")?.textContent;
      if (text) (window as unknown as { hear(text: string): void }).hear(text);
    };
    new MutationObserver(tell).observe(document, { childList: true, characterData: true, subtree: true });
  });
  const first = await openOrderScreen(device);
  await tap(first, "Drinks", "Cola", "Large");
  await expect.poll(() => lines(first)).toEqual(["$3.25, Cola, Large, Ice"]);
  // else somebody begins a second menu
  expect([...said]).toContain("The menu is being loaded");
  expect([...said].join()).not.toContain("No view");

  // With a second view the choice is no longer clear, and a till that has not chosen yet has to
  // ask.
  await addView("patio");
  const second = await openOrderScreen();
  await second.getByText("Choose this counter's menu in Settings, Device.").waitFor();
  cloud.switches.set({ connection: "silent" });
  // The first till settled on its menu earlier and opens it again without the cloud.
  await first.reload();
  await tap(first, "Drinks", "Cola");
});
