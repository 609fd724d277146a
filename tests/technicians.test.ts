/*
 * Checks how the shell gets on with older applications in the same browser, and with what they
 * have left in its storage. The shell is a till opened for an added restaurant, whose cloud holds
 * one menu at the price of 3 under its view and another at 2 under newmenu, so that a price tells
 * which menu was read or changed. The tests share that cloud. Code given to evaluate runs in the
 * browser, so whatever it needs from a test is passed in as an argument.
 */
import { rm } from "node:fs/promises";
import type { Page } from "playwright";
import { afterAll, beforeEach, expect, test } from "vitest";
import { DAY } from "../src/base/time";
import { startJourneys } from "./journeys";
import { addRestaurant, buildTestPages } from "./local-cloud";

/**
 * Only a type for the calls below: the value exists in the page, not here, so it may be used just
 * inside code that the page runs.
 */
declare const device: typeof import("./older-application-page");

const pagesDir = await buildTestPages("older-application-page.ts", ["older"], { besideScreens: true });
const { cloud, openNewTill, share } = await startJourneys({ pagesDir });
const restaurant = await addRestaurant(cloud.database);
const branch = `branches/${restaurant.branch}`;
let shell: Page;

const takeShell = share(async (device) => {
  await cloud.database.transaction((transaction) => {
    transaction.set(`${branch}/views/main`, { systemType: "new_panel" });
    transaction.set(`${branch}/views/main/menu/manifest`, { bundleVersion: 7, bundleHash: "a" });
    transaction.set(`${branch}/views/main/menu/menustate`, menuAt(3));
    transaction.set(`${branch}/newmenu/menustate`, { ...menuAt(2), layout: { rects: {} } });
    transaction.set("orders/own", { restaurantId: restaurant.uid, total: 5, paymentType: "card" });
    transaction.set("orders/foreign", { restaurantId: "another", total: 5 });
  });
  return openNewTill(restaurant, device);
});
beforeEach(async () => {
  shell = await takeShell();
});
afterAll(() => rm(pagesDir, { recursive: true, maxRetries: 5 }));

/**
 * The price also serves as updatedAt, and the tea stands in two lists that an edit has to keep
 * alike.
 */
function menuAt(price: number) {
  const tea = { id: "tea", title: "Tea", price, behavior: "ADD_TO_CART" };
  const drinks = { id: "drinks", name: "Drinks", cards: [tea] };
  return {
    bundleVersion: 7,
    bundleHash: "a",
    updatedAt: price,
    kioskMenuData: { categories: [{ id: "cat_drinks", name: "Drinks", submenuId: "drinks" }], cards: [tea] },
    kioskSubmenus: { drinks },
  };
}
const priceInShell = () =>
  shell.evaluate(() => window.Brain?.getMenuState()?.kioskMenuData.cards?.[0]?.price);

test("an older application reads the menu that the shell has, and another only when its manifest says so", async () => {
  await expect.poll(priceInShell).toBe(3);
  // A page of the same context shares the shell's storage, so the menu that the shell has stored
  // is there for it.
  const page = await shell.context().newPage();
  await page.goto(`${cloud.address}/older.html`);
  await page.waitForFunction("window.device");
  await page.evaluate(({ email, password }) => device.signIn(email, password), restaurant);
  const menu = `${branch}/views/main/menu`;
  const refresh = () => page.evaluate((path) => device.refresh(path), `${menu}/menustate`);
  expect(await refresh()).toEqual(["same-manifest", 3]);

  // Only the manifest changes, from 7 and a to 8 and b; the menu stays as it was, so the price is
  // again 3 although the menu is fetched.
  await cloud.database.transaction((transaction) =>
    transaction.set(`${menu}/manifest`, { bundleVersion: 8, bundleHash: "b" }),
  );
  expect(await refresh()).toEqual(["fetched", 3]);
  // what it has stored is a menu to the shell as well
  await shell.reload();
  await expect.poll(priceInShell).toBe(3);
  await page.close();
});

test("the shell answers older applications, and lets them mark their own orders alone", async () => {
  // A refusal is caught within the page and comes back as its message, so that the tests can
  // compare it like a result.
  const ask = (name: "updateMenuItem" | "updateOrderPayment", ...given: unknown[]) =>
    shell.evaluate(
      ([called, uid, ...others]) =>
        (window.kioskCoreAPI![called as "updateMenuItem"] as (...all: unknown[]) => Promise<unknown>)(
          uid,
          ...others,
        ).catch((error: Error) => error.message),
      [name, restaurant.uid, ...given],
    );
  await shell.waitForFunction("window.kioskCoreAPI");
  const { items } = await shell.evaluate((uid) => window.kioskCoreAPI!.getMenuItems(uid), restaurant.uid);
  expect(items).toMatchObject([{ id: "tea", price: 3 }]);

  // The text "4.50" becomes the number 4.5, and the id in the change is ignored: the item stays
  // tea.
  const changed = await ask("updateMenuItem", "tea", { price: "4.50", id: "coffee", secret: 1 });
  expect(changed).toMatchObject({ item: { id: "tea", price: 4.5 } });
  expect(await ask("updateMenuItem", "tea", { price: "free" })).toBe("price must be a number.");
  expect(await ask("updateMenuItem", "cake", { price: 1 })).toBe("Menu item not found.");
  const stored = cloud.database.get(`${branch}/newmenu/menustate`)!.fields;
  const tea = { id: "tea", price: 4.5, title: "Tea", behavior: "ADD_TO_CART" };
  expect(stored).toMatchObject({
    kioskMenuData: { cards: [tea] },
    kioskSubmenus: { drinks: { cards: [tea] } },
  });
  expect([stored.layout, stored.updatedAt]).not.toContain(2);

  // Capitals and outer spaces in the status do not matter: " PAID " is stored as paid, and the
  // payment type stays card.
  expect(await ask("updateOrderPayment", "own", " PAID ")).toEqual({ success: true });
  expect(cloud.database.get("orders/own")?.fields).toMatchObject({
    paymentStatus: "paid",
    paymentType: "card",
  });
  expect(await ask("updateOrderPayment", "gone", "paid")).toBe("Order not found.");
  const foreign = "Cannot modify orders from another restaurant.";
  expect(await ask("updateOrderPayment", "foreign", "paid")).toBe(foreign);
  expect(await ask("updateOrderPayment", "own", "free")).toBe('Invalid payment status "free".');
});

test("an order of yesterday and its cash, which an older program has given up, reach the cloud once and count for yesterday", async () => {
  const yesterday = Date.now() - DAY;
  await shell.evaluate((takenAt) => {
    // Both tasks carry this id: the payment can name its order only by it, as the cloud has not
    // seen the order yet.
    const clientOrderId = "loc_older";
    const common = { createdAt: new Date(takenAt).toISOString(), nextAttemptAt: 0, lastError: null };
    const lists = {
      "m2:checkout:v1": {
        id: "task_1",
        type: "m2_placeOrder",
        payload: {
          clientOrderId,
          createdAtClient: takenAt,
          cartItems: [{ lineId: "1", itemId: "tea", name: "Tea", quantity: 1, unitPrice: 3, totalPrice: 3 }],
          viewId: "main",
          paymentType: "pay_later",
          sentMode: "checkout",
        },
      },
      "panel:payments:v1:dead": {
        id: "task_2",
        type: "updateOrderPayment",
        payload: {
          orderId: clientOrderId,
          clientOrderId,
          paymentStatus: "paid",
          paymentType: "cash",
          paymentDetails: { amountReceived: 5, applyAmount: 3, paymentId: "cash_1" },
        },
      },
    };
    localStorage.setItem("zel:ops:v1:MAIN", "{}");
    for (const [name, task] of Object.entries(lists))
      localStorage.setItem(`zel:outbox:${name}`, JSON.stringify({ tasks: [{ ...task, ...common }] }));
  }, yesterday);
  await shell.reload();
  const orders = () => cloud.database.query({ collection: `${branch}/orders` }).map(({ fields }) => fields);
  // 3 of the 5 received count as paid, and the payment keeps yesterday's time rather than that of
  // its arrival. A list of one entry matches only if there is one order.
  const paid = { clientOrderId: "loc_older", cashPaid: 3, payments: [{ at: yesterday }] };
  await expect.poll(orders).toMatchObject([paid]);
  const left = () =>
    Object.keys(localStorage).filter((key) => /^zel:(ops:|outbox:\D+:v1(:dead)?$)/.test(key));
  expect(await shell.evaluate(left)).toEqual([]);
});

test("a device without its menus gets them back from a file while the cloud is away, and sells at the cloud's price again", async () => {
  await expect.poll(priceInShell).toBe(3);
  const backup = await shell.evaluate(async () => {
    const file = await window.Brain!.exportLocalCache();
    // Just the keys that the file holds are removed, so the menu has to come back from it while
    // the cloud is away.
    for (const key of Object.keys(file.keys)) localStorage.removeItem(key);
    // The stored values are JSON texts within the JSON file, hence the backslashes before the
    // quotes. The price of 1 marks the menu as the file's.
    return JSON.stringify(file).replace(/\\"price\\":3/g, '\\"price\\":1');
  });
  cloud.switches.set({ connection: "closed" });
  const result = await shell.evaluate((text) => window.Brain!.importLocalCache({ backup: text }), backup);
  const { applied, skipped } = result as Extract<typeof result, { ok: true }>;
  expect(applied).toContain(`zel:menuBundle:v1:${branch}/views/main/menu/menustate`);
  expect(skipped.filter((key) => !/deviceConfig$|lastSyncAt$|lastError$/.test(key))).toEqual([]);
  await shell.reload();
  await expect.poll(priceInShell).toBe(1);
  cloud.switches.set({});
  await expect.poll(priceInShell).toBe(3);
  // Given while the cloud is there, the same file must not leave its price of 1 on the till.
  await shell.evaluate((text) => window.Brain!.importLocalCache({ backup: text }), backup);
  await expect.poll(priceInShell).toBe(3);
});
