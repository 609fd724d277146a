/*
 * Takes an order and cash on a small counter page, cuts the connection and then the power, and
 * checks that both reach the cloud after a restart. The browser's profile folder outlives each
 * start, so a new one finds what the last had stored.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { RunningLocal } from "../local/server/start";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { type Device, logIn, switchOn } from "./browser";
import { addRestaurant, buildTestPages, startTestCloud } from "./local-cloud";

/**
 * Exists only in the page, so use it only inside evaluate; here it gives the types.
 */
declare const device: typeof import("./small-counter-page");

let pagesDir: string;
let profile: string;
let cloud: RunningLocal;
let restaurant: TestRestaurant;
let till: Device | undefined;

beforeEach(async () => {
  pagesDir = await buildTestPages("small-counter-page.ts");
  profile = await mkdtemp(join(tmpdir(), "till-"));
  cloud = await startTestCloud({ pagesDir });
  restaurant = await addRestaurant(cloud.database);
});
afterEach(async () => {
  // The browser has to end before its profile folder can be removed.
  await till?.pullPlug();
  await cloud.close();
  for (const folder of [pagesDir, profile]) await rm(folder, { recursive: true, maxRetries: 5 });
});

async function openPage(): Promise<Page> {
  till = await switchOn(profile);
  // Runs before the page's own scripts, so it shows localStorage as the last run left it.
  await till.context.addInitScript("window.keptByBrowser = JSON.stringify(localStorage)");
  const page = await till.context.newPage();
  await page.goto(cloud.address);
  return page;
}

const states = (page: Page) =>
  page.evaluate(() => device.listOrders().map(({ paymentStatus }) => paymentStatus));

test("a page of a few lines loses neither order nor cash when the network goes and then the power", async () => {
  let page = await openPage();
  const isReady = () => expect.poll(() => page.evaluate(() => device.getOrdersState())).toBe("ready");
  await logIn(page, restaurant);
  await isReady();
  // the evening before: a browser takes seconds to store who is signed in
  await till?.switchOff();
  page = await openPage();
  await isReady();
  await page.evaluate(() => device.takeOrder("loc_1"));
  const orders = () =>
    cloud.database
      .query({ collection: `branches/${restaurant.branch}/orders` })
      .map(({ fields: { clientOrderId, amountPaid, payments } }) => [clientOrderId, amountPaid, payments]);
  await expect.poll(() => orders().length).toBe(1);
  cloud.switches.set({ connection: "closed" });
  await page.evaluate(async () => {
    device.takeCash("loc_1", 1080);
    const records = await device.openRecords("unsent");
    // The power may go only once the payment is in the records; sooner, the test would depend on
    // luck.
    while (!JSON.stringify([...(await records.read(""))]).includes("cash_"));
  });
  await till?.pullPlug();

  page = await openPage();
  // The payment was not in localStorage, so what follows shows that the records brought it back.
  expect(await page.evaluate("keptByBrowser")).not.toContain("cash_");
  await expect.poll(() => states(page)).toEqual(["paid"]);
  cloud.switches.set({});
  // 1080 cents arrive as 10.8, in one payment and not two.
  await expect.poll(orders).toEqual([["loc_1", 10.8, [expect.anything()]]]);
  expect(await states(page)).toEqual(["paid"]);
});
