import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { chromium, type Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningLocal } from "../local/server/start";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { findChromium } from "./chromium";
import { addRestaurant, buildTestPages, startTestCloud } from "./local-cloud";

declare const device: typeof import("./orders-page");

let pagesDir: string;
let profile: string;
let cloud: RunningLocal;
let restaurant: TestRestaurant;
let running: ChildProcess | undefined;

beforeAll(async () => {
  pagesDir = await buildTestPages("orders-page.ts");
  profile = await mkdtemp(join(tmpdir(), "till-"));
  cloud = await startTestCloud({ pagesDir });
  restaurant = await addRestaurant(cloud.database);
});
afterAll(async () => {
  await pullPlug();
  await cloud.close();
  for (const folder of [pagesDir, profile]) await rm(folder, { recursive: true, maxRetries: 5 });
});

/** A browser that keeps its data, with the till's page. */
async function switchOn(): Promise<Page> {
  const options = ["--headless", "--no-sandbox", "--remote-debugging-port=0", `--user-data-dir=${profile}`];
  running = spawn(findChromium(), options, { detached: true, stdio: ["ignore", "ignore", "pipe"] });
  for await (const line of createInterface(running.stderr!)) {
    const [address] = /ws:\/\/\S+/.exec(line) ?? [];
    if (!address) continue;
    const browser = await chromium.connectOverCDP(address);
    const page = await browser.contexts()[0]!.newPage();
    await page.goto(cloud.address);
    await page.waitForFunction(() => "device" in window);
    await page.evaluate(({ uid, branch }) => {
      Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
    }, restaurant);
    return page;
  }
  throw new Error("Chromium did not start.");
}

/** All of its processes end at once, without a chance to store anything. */
async function pullPlug(): Promise<void> {
  if (!running || running.exitCode !== null || running.signalCode !== null) return;
  const exit = once(running, "exit");
  process.kill(-running.pid!, "SIGKILL");
  await exit;
}

test("an order that was taken a moment before the power went reaches the cloud after it", async () => {
  let page = await switchOn();
  await page.evaluate(async () => {
    const records = await device.openRecords("unsent");
    const cartItems = [{ itemId: "burger", name: "Burger", localBasePrice: 9.5 }];
    const payload = { clientOrderId: "loc_1", cartItems };
    device.enqueue(device.QUEUES.orders, { type: "placeOrder", payload });
    while ((await records.read("")).size === 0);
  });
  await pullPlug();

  page = await switchOn();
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
