/*
 * Cuts the power of a till right after an order is queued and checks that the order still reaches
 * the cloud, once. A browser profile on disk links the two starts: openPage switches a device on
 * with the same folder each time, so what was written there can be recovered. Recovery has to come
 * before the sign-in and the start of the outbox, which then empties the queue.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningLocal } from "../local/server/start";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { type Device, switchOn } from "./browser";
import { addRestaurant, buildTestPages, startTestCloud } from "./local-cloud";

/**
 * A type for the compiler only; the object itself lives on the page's window, and the code that
 * uses it runs in the browser.
 */
declare const device: typeof import("./orders-page");

let pagesDir: string;
let profile: string;
let cloud: RunningLocal;
let restaurant: TestRestaurant;
let till: Device | undefined;

beforeAll(async () => {
  pagesDir = await buildTestPages("orders-page.ts");
  profile = await mkdtemp(join(tmpdir(), "till-"));
  cloud = await startTestCloud({ pagesDir });
  restaurant = await addRestaurant(cloud.database);
});
afterAll(async () => {
  await till?.pullPlug();
  await cloud.close();
  for (const folder of [pagesDir, profile]) await rm(folder, { recursive: true, maxRetries: 5 });
});

async function openPage(): Promise<Page> {
  till = await switchOn(profile);
  const page = await till.context.newPage();
  await page.goto(cloud.address);
  await page.waitForFunction(() => "device" in window);
  // Written at each start, as the page cannot rely on these entries having outlived the power cut.
  await page.evaluate(({ uid, branch }) => {
    Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  }, restaurant);
  return page;
}

test("an order that was taken a moment before the power went reaches the cloud after it", async () => {
  let page = await openPage();
  await page.evaluate(async () => {
    const records = await device.openRecords("unsent");
    const cartItems = [{ itemId: "burger", name: "Burger", localBasePrice: 9.5 }];
    const payload = { clientOrderId: "loc_1", cartItems };
    device.enqueue(device.QUEUES.orders, { type: "placeOrder", payload });
    // Waits until the record can be read back. If the plug were pulled sooner, there might be
    // nothing to recover.
    while ((await records.read("")).size === 0);
  });
  await till?.pullPlug();

  page = await openPage();
  // Reads the variable page when called, so it looks at the page opened after the cut.
  const waiting = () => page.evaluate(() => device.listTasks(device.QUEUES.orders).length);
  // the browser itself has forgotten it
  expect(await waiting()).toBe(0);
  await page.evaluate(() => device.recoverUnsentWork());
  expect(await waiting()).toBe(1);
  await page.evaluate(async ({ email, password }) => {
    await device.signInWithEmailAndPassword(device.getCloud().auth, email, password);
    device.getOrderOutbox();
  }, restaurant);
  await expect.poll(waiting).toBe(0);
  const orders = cloud.database.query({ collection: `branches/${restaurant.branch}/orders` });
  expect(orders.map(({ fields }) => fields.clientOrderId)).toEqual(["loc_1"]);
});
