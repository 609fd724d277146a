/*
 * Checks that an order put into a device's outbox becomes exactly one order in the cloud, whatever
 * happens on the way. The device's modules run in a real browser page, where the tests call them
 * through page.evaluate, while the cloud's side is read straight from its database. Pages of one
 * context share storage and sign-in, so a task or a session left by one page is there for the
 * next. The last test follows the same order on the list of today's orders.
 */
import { rm } from "node:fs/promises";
import type { BrowserContext, Page } from "playwright";
import { afterAll, beforeEach, expect, test } from "vitest";
import type { Faults } from "../local/switches/switches";
import { startJourneys } from "./journeys";
import { addRestaurant, buildTestPages } from "./local-cloud";

/**
 * Exists only in the page, so it may be used inside the functions given to evaluate and nowhere
 * else here.
 */
declare const device: typeof import("./orders-page");
/**
 * Moves only Date.now, and only in the page where it is called; timers there keep their real pace.
 */
declare const skip: (ms: number) => void;
/**
 * The board test puts it on the page's window, so it is gone with that page.
 */
declare const store: import("../src/services/orders/today").TodayOrdersStore;

const pagesDir = await buildTestPages("orders-page.ts");
const { cloud, share } = await startJourneys({ pagesDir });
const restaurant = await addRestaurant(cloud.database);
let till: BrowserContext;

const takeTill = share(async (device) => {
  till = device;
  // an hour of waiting passes at once
  await till.addInitScript(`let skipped = 0; const now = Date.now; Date.now = () => now() + skipped;
    window.skip = (ms) => { skipped += ms; };`);
  // the device stands in the second branch of its account
  const { uid, branch } = restaurant;
  // FIRST is the account's own branch, so an order that ignored the branch chosen on the device
  // would end up there and inCloud would not find it.
  await cloud.database.transaction((transaction) =>
    transaction.merge(`restaurants/${uid}`, { branchCode: "FIRST", branchCodes: ["FIRST", branch] }),
  );
  const page = await openPage();
  await signIn(page);
  await page.close();
});
beforeEach(takeTill);
afterAll(() => rm(pagesDir, { recursive: true }));

async function openPage(): Promise<Page> {
  const page = await till.newPage();
  await page.goto(cloud.address);
  // The page's modules may still be running when goto returns, and without them each evaluate
  // would fail.
  await page.waitForFunction(() => "device" in window);
  return page;
}

const signIn = (page: Page) =>
  page.evaluate(async ({ uid, branch, email, password }) => {
    // Both are set before the sign-in, so that code which reacts to it already finds the
    // restaurant and the branch.
    localStorage.restaurantUid = uid;
    localStorage.restaurantBranch = branch;
    await device.signInWithEmailAndPassword(device.getCloud().auth, email, password);
  }, restaurant);
const order = (page: Page, id: string) =>
  page.evaluate((clientOrderId) => {
    // Called before the task is queued, so that the page has an outbox to send it.
    device.getOrderOutbox();
    const cartItems = [{ itemId: "burger", title: "Burger", localBasePrice: 9.5 }];
    const payload = { clientOrderId, cartItems, paymentType: "pay_later", timeoutMs: 500 } as const;
    device.enqueue(device.QUEUES.orders, { type: "placeOrder", payload });
  }, id);
const waiting = (page: Page) => page.evaluate(() => device.listTasks(device.QUEUES.orders));
const inCloud = (id: string) =>
  cloud.database.query({
    collection: `branches/${restaurant.branch}/orders`,
    where: [["clientOrderId", "==", id]],
  });

// The second row works by its numbers: the answer comes after 700 ms, but the order waits only
// 500. In the third the cloud has taken the order and the device cannot know it, so a further
// attempt must not make another.
test.each<[string, Faults]>([
  [
    "refused by a cloud over its quota",
    { calls: [{ name: "placeOrder", refuse: "Too much at once", code: "resource-exhausted", times: 1 }] },
  ],
  ["answered too late", { calls: [{ name: "placeOrder", lateMs: 700, times: 1 }] }],
  // for as often as it takes: the browser itself sends a request again when an old connection breaks
  ["answered, and the answer lost", { calls: [{ name: "placeOrder", loseAnswer: true }] }],
  ["sent without a connection", { connection: "closed" }],
])("an order that is %s becomes one order", async (fault, faults) => {
  const page = await openPage();
  cloud.switches.set(faults);
  await order(page, fault);
  // The fault is lifted only after the task has noted an error, or the order might slip through
  // untouched.
  await expect.poll(async () => (await waiting(page))[0]?.lastError).toBeTruthy();
  cloud.switches.set({});
  // the limit that makes an answer late is also that of an attempt while the cloud's disk is slow
  const sendAgain = () =>
    page.evaluate(() => {
      // A task that has failed waits before its next attempt; a minute skipped in each round of
      // the poll makes it due.
      skip(60_000);
      return device.getOrderOutbox().flush();
    });
  await expect.poll(() => sendAgain().then(() => waiting(page))).toEqual([]);
  expect(inCloud(fault)).toHaveLength(1);
  await page.close();
});

test("a page that is closed while it sends leaves its order to the others", async () => {
  const [page, other] = [await openPage(), await openPage()];
  // The other page needs a running outbox of its own before the first one closes, or nobody would
  // take over.
  await other.evaluate(() => device.getOrderOutbox());
  cloud.switches.set({ calls: [{ name: "placeOrder", lateMs: 300, times: 1 }] });
  await order(page, "closed");
  // The task is seen from the other page through their common storage. One attempt means that the
  // request is under way, and the 300 ms leave time to close the page in the middle of it.
  await expect.poll(async () => (await waiting(other))[0]?.attempts).toBe(1);
  await page.close();
  await expect.poll(() => waiting(other)).toEqual([]);
  await expect.poll(() => inCloud("closed")).toHaveLength(1);
  await other.close();
});

test("an order stands once on the board, from the tap to the cloud's copy", async () => {
  const page = await openPage();
  // the shell follows the day before anybody has signed in
  await page.evaluate(async (context) => {
    // The context is still signed in from the preparation, and this test has to begin without a
    // user.
    await device.signOut(device.getCloud().auth);
    const store = await device.TodayOrdersStore.open(context);
    // The listener is in place before the sync starts, so its first failure cannot pass unheard.
    const refused = new Promise((resolve) => {
      addEventListener("ps:v2:today-sync", ({ detail }) => detail.event === "snapshot_failed" && resolve(0));
    });
    new device.TodayOrdersSync(store).start();
    await refused;
    Object.assign(window, { store });
  }, restaurant);
  // Gives a pair for each order: its clientOrderId, and whether it still goes by that id, as it
  // does until the cloud's copy replaces the local one.
  const board = () =>
    page.evaluate(() =>
      store.listForRender().map(({ id, clientOrderId }) => [clientOrderId, id === clientOrderId]),
    );
  await signIn(page);
  await page.evaluate(() => store.upsertLocalOrder({ id: "loc_1", total: 9.5, createdAtClient: Date.now() }));
  expect(await board()).toEqual([["loc_1", true]]);
  await order(page, "loc_1");
  // False means that the entry now has the cloud's id while keeping its clientOrderId.
  await expect.poll(async () => (await board())[0]).toEqual(["loc_1", false]);
  const all = cloud.database.query({ collection: `branches/${restaurant.branch}/orders` });
  // Orders of the earlier tests are in this branch too, so equal counts show that loc_1 does not
  // stand there twice, as a local and a cloud order.
  await expect.poll(async () => (await board()).length).toBe(all.length);
  await page.close();
});
