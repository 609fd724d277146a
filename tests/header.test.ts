/*
 * Follows one till through three presses of Refresh: the page itself cannot be had, then the cloud
 * is silent, then all answers. A mark put into the stored menu shows whether that copy was kept or
 * dropped, and the dish's new name shows whether the menu was read anew. Two stored warnings must
 * wait their turn behind each other meanwhile. The order of the steps matters, as each press
 * starts from what the one before left in the browser's storage.
 */
import { expect, test } from "vitest";
import { logIn, openBrowser } from "./browser";
import { addRestaurant, startTestCloud } from "./local-cloud";

test("Refresh reads the menu anew, but takes none away that could not be read again, nor the page, and no warning covers it", async () => {
  const cloud = await startTestCloud();
  const browser = await openBrowser();
  const page = await browser.newPage();
  try {
    const restaurant = await addRestaurant(cloud.database);
    const branch = `branches/${restaurant.branch}`;
    // Changes the dish alone: `menuVersion` stays 1, so it gives no hint that the menu is another
    // one.
    const setDish = (name: string) =>
      cloud.database.transaction((transaction) =>
        transaction.set(`${branch}/views/main/menu/menustate/m2QuickItems/soup`, { name, level: "category" }),
      );
    await cloud.database.transaction((transaction) => {
      transaction.set(`${branch}/views/main`, { systemType: "m2" });
      transaction.set(`${branch}/menuMeta/m2QuickMenu:main`, { menuVersion: 1 });
    });
    await setDish("Soup");
    const dishHere = () => page.evaluate(() => window.Brain?.getM2QuickMenu()?.items[0]?.name);
    await page.goto(`${cloud.address}/zuriz-ivere.html`);
    await logIn(page, restaurant);
    await page.getByRole("button", { name: "Create Device" }).click();
    const refresh = async () => {
      // Listens before the click, as a quick page could otherwise have loaded before anybody waits
      // for it.
      const started = page.waitForEvent("load");
      await page.getByRole("button", { name: "Refresh" }).click();
      await started;
      return page.evaluate(() => localStorage.getItem("zel:menuBundle:v1:branches/OLD/newmenu/menustate"));
    };
    await page.getByText("No orders found.").waitFor();
    await expect.poll(dishHere).toBe("Soup");
    // as a program does that tells nobody
    await setDish("Lentil soup");
    await page.evaluate(() => {
      // No real menu, just a mark: still "{}" after a refresh means that the copy was left alone,
      // null that it was removed.
      localStorage["zel:menuBundle:v1:branches/OLD/newmenu/menustate"] = "{}";
      const warnings = { msg: "A payment did not reach the cloud.", earlier: ["A change was not saved."] };
      localStorage["ps:warningBanner:v1"] = JSON.stringify(warnings);
    });
    // the restaurant's computer is off, and a web server says so for it
    await page.route("**/zuriz-ivere.html*", (route) => route.fulfill({ status: 502 }));
    // Not by `refresh()`, which waits for a load: here the old page has to stay and say why.
    await page.getByRole("button", { name: "Refresh" }).click();
    await page.getByText("This page cannot be loaded now").waitFor();
    await page.unroute("**/zuriz-ivere.html*");
    cloud.switches.set({ connection: "silent" });
    expect(await refresh()).toBe("{}");
    cloud.switches.set({});
    await page.getByText("A payment did not reach the cloud.").waitFor();
    await page.getByRole("button", { name: "Dismiss" }).click();
    // Comes up only after the newer warning is dismissed, so `earlier` has outlived the reloads,
    // too.
    await page.getByText("A change was not saved.").waitFor();
    expect(await refresh()).toBe(null);
    await expect.poll(dishHere).toBe("Lentil soup");
  } finally {
    await browser.close();
    await cloud.close();
  }
});
