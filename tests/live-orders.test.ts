/*
 * Drives tills in a browser against a local cloud and checks that their order boards follow what
 * happens there. Orders enter through placeElsewhere, which runs the cloud's own order function as
 * a second device would, while changeInCloud writes records directly; the tests then wait for the
 * page to show the result. Both helpers work on the branch held in the shared variable restaurant,
 * so a test that uses takeTill must call it before it places anything. The cloud's clock follows
 * skipped, and its connection follows cloud.switches.
 */
import type { Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { Timestamp, type Transaction } from "../local/database/types";
import { placeOrder } from "../local/functions/orders/place-order";
import type { FunctionContext } from "../local/functions/types";
import { DAY, endOfDay, HOUR, MINUTE, readTime } from "../src/base/time";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import type { OrderStore } from "../src/services/ledger/order-store";
import type { PlaceOrderResponse } from "../src/services/orders/rules/order-document";
import type { TodayOrdersStore } from "../src/services/orders/today";
import { startJourneys } from "./journeys";
import { addRestaurant, deleteOrder } from "./local-cloud";
import { tellShell } from "./order-screen";
import { press, tillOf } from "./till";

/**
 * Both stores live in the browser page and not in this process, so only callbacks handed to
 * evaluate may touch them.
 */
declare const __psV2EventOrderStore: OrderStore;
declare const __psV2TodayOrdersStore: TodayOrdersStore;

/**
 * By how much the cloud's clock is ahead of this machine's. The shared till can take that time for its own, so journeys that
 * change it come after those that use that till.
 */
let skipped = 0;
/**
 * The clock is a closure over skipped, so a test that assigns the variable moves the cloud's time
 * at once, without a restart.
 */
const { cloud, browser, openNewTill, shareTill } = await startJourneys({ now: () => Date.now() + skipped });
let restaurant: TestRestaurant;

// A new restaurant for each test keeps orders of one test off the tills that another opens with
// openNewTill.
beforeEach(async () => {
  skipped = 0;
  restaurant = await addRestaurant(cloud.database);
});

const takeSharedTill = shareTill();

/**
 * Replaces the restaurant made by beforeEach with the one the shared till belongs to. Orders
 * placed before this call would go to a branch that this till does not show.
 */
async function takeTill(): Promise<Page> {
  const till = await takeSharedTill();
  restaurant = till.restaurant;
  return till.page;
}

/** As another device's order reaches the cloud, also while this one has no connection. */
async function placeElsewhere(
  customerName: string,
  order: { clientOrderId?: string; paymentStatus?: string } = {},
  { now = Date.now(), scheduledFor = 0, createdAtClient = 0, localDisplayNumber = "", timeZone = "" } = {},
) {
  const { uid, email, branch } = restaurant;
  const caller = { uid, email, claims: {}, branches: [branch] };
  // Wraps the database so that the creation time is overwritten inside the same transaction that
  // creates the order. Done in a second transaction, a till could see the order for a moment with
  // the real time.
  const database: FunctionContext["database"] = {
    ...cloud.database,
    // no till ever sees it as an order of another day
    transaction: (work) =>
      cloud.database.transaction((transaction) => {
        // The answer is read at once for its orderId, so this relies on work returning a plain
        // value and not a promise.
        const answer = work(transaction);
        const path = `branches/${branch}/orders/${(answer as PlaceOrderResponse).orderId}`;
        transaction.update(path, { createdAt: Timestamp.fromMillis(now) });
        return answer;
      }),
  };
  const context: FunctionContext = {
    database,
    settings: cloud.settings,
    caller,
    // A fixed time, so that the order function and the overwritten createdAt agree on when the
    // order was placed.
    now: () => now,
  };
  // One soup at 10. With the 8 percent tax that addRestaurant sets, this makes the $10.80 that
  // later tests look for.
  const items = [{ itemId: "soup", name: "Soup", item: "Soup", quantity: 1, path: [], price: 10 }];
  const said = { customerName, scheduledFor, createdAtClient, localDisplayNumber, timeZone };
  const metadata = { source: "register", branch, ...said };
  // The caller's fields are spread last and land at the top level of the request, beside metadata
  // and not in it.
  const request = { items, metadata, paymentType: "pay_later", ...order };
  return (await placeOrder(request, context)) as PlaceOrderResponse;
}

/** What the board shows is stored a moment later. */
async function reload(page: Page): Promise<void> {
  // The store is closed before the page goes, as a reload right after a change could otherwise
  // come before that change is stored.
  await page.evaluate(() => __psV2TodayOrdersStore.close());
  await page.reload();
}

/**
 * Goes past the cloud's functions, so no rule is applied and no trace is left. That is how the
 * tests imitate lost data, restored copies and other programs that write orders.
 */
function changeInCloud(orderId: string, change: (transaction: Transaction, path: string) => void) {
  return cloud.database.transaction((transaction) =>
    change(transaction, `branches/${restaurant.branch}/orders/${orderId}`),
  );
}

/**
 * The text may be any part of the row, such as a guest's name or a display number. A locator looks
 * anew each time it is used, so it can be made before the row exists.
 */
const order = (page: Page, text: string) => page.getByRole("option").filter({ hasText: text });
/**
 * The id is passed as an argument because the callback runs in the page and cannot see variables
 * of this process. While the ledger has no such order, both amounts are undefined, so a poll
 * simply goes on.
 */
const ledgerOf = (page: Page, id: string) =>
  page.evaluate((orderId) => {
    const { paidCents, totalCents } = __psV2EventOrderStore.getOrder(orderId) ?? {};
    return [paidCents, totalCents];
  }, id);

test("an order placed on a second device appears without a reload", async () => {
  // where it is about noon, as a minute ago is to be today
  const hoursAhead = 12 - new Date().getUTCHours();
  // Names of the form Etc/GMT carry the opposite sign: Etc/GMT-3 is three hours ahead of UTC. At
  // 15 hours UTC, hoursAhead is -3, the name is Etc/GMT+3, and the till's clock shows 12.
  const timeZone = `Etc/GMT${hoursAhead > 0 ? "-" : "+"}${Math.abs(hoursAhead)}`;
  const till = await openNewTill(restaurant, await browser.newContext({ timezoneId: timeZone }));
  await placeElsewhere("Ann");
  await order(till, "Ann").waitFor();
  // a device without the network has told its guest the same number
  const waited = { localDisplayNumber: "1", createdAtClient: Date.now() - MINUTE, timeZone };
  // Ann already has #1 from the cloud, and Ben's device gave him #1 as well, so the cloud's number
  // for him differs from what he was told.
  const { orderId } = await placeElsewhere("Ben", {}, waited);
  // of a long line the end is cut off
  const notice = till.getByText(/^Tell the guests, .+: #1 \(Ben, .+\) is now #2, #1 \(Ann, .+\) stays/);
  await notice.waitFor();
  // by then nobody waits any more
  const createdAt = Timestamp.fromMillis(Date.now() - 31 * MINUTE);
  // Both times move back together, so the device's time stays a minute before the cloud's, and
  // only the age of the order changes.
  const longAgo = { createdAt, createdAtClient: Date.now() - 32 * MINUTE };
  await changeInCloud(orderId, (transaction, path) => transaction.update(path, longAgo));
  await notice.waitFor({ state: "detached" });
});

test("an order that was placed days ago is there on the day it is due", async () => {
  const till = await takeTill();
  const now = Date.now();
  // Due today although created three days ago; Ben, due in two days, is the counterpart that must
  // stay off today's board.
  await placeElsewhere("Ann", {}, { now: now - 3 * DAY, scheduledFor: now });
  await placeElsewhere("Ben", {}, { now: now - 3 * DAY, scheduledFor: now + 2 * DAY });
  // websites and partners write the time in other forms
  const forms = { scheduledFor: Timestamp.fromMillis(now), scheduledReadyAt: now };
  for (const [field, time] of Object.entries(forms)) {
    // The field's name serves as the guest's name too, so the loop below can find each order by
    // the form of its time.
    const { orderId } = await placeElsewhere(field, {}, { now: now - 3 * DAY });
    await changeInCloud(orderId, (transaction, path) => transaction.update(path, { [field]: time }));
  }
  for (const name of ["Ann", ...Object.keys(forms)]) await order(till, name).waitFor();
  // Ann and the two other forms. Counting does not wait, so the rows must have been awaited first.
  expect(await order(till, "").count()).toBe(3);
  await till.getByRole("button", { name: "Scheduled" }).click();
  await order(till, "Ben").waitFor();
  // Pressed a second time to leave the view as it was, since other tests use the same till.
  await till.getByRole("button", { name: "Scheduled" }).click();
});

test("an order of an earlier day whose guest comes early stays on the board, and one that is due no more leaves it", async () => {
  const till = await takeTill();
  const now = Date.now();
  // The last moment of today: the order is on today's board, yet its time can still be told apart
  // from one set by sending it now.
  const due = { now: now - 3 * DAY, scheduledFor: endOfDay(now) };
  const [early, cleared] = [await placeElsewhere("Early", {}, due), await placeElsewhere("Gone", {}, due)];
  await order(till, "Gone").waitFor();
  await order(till, "Early").click();
  await till.getByRole("button", { name: "Edit", exact: true }).click();
  await press(tillOf(till), "Clear ready time");
  await press(tillOf(till), "Kitchen");
  // Reads the cloud's record and not the screen, and is polled because the edit arrives there some
  // time after the key is pressed.
  const readyAt = () =>
    readTime(
      cloud.database.get(`branches/${restaurant.branch}/orders/${early.orderId}`)!.fields.scheduledFor,
    );
  await expect.poll(readyAt).toBeLessThan(endOfDay(now));
  // Together with the poll above, this places the new time between the start of the test and the
  // end of the day, so the order was made due at once and not left without a time.
  expect(readyAt()).toBeGreaterThanOrEqual(now);
  // as older programs do it
  await changeInCloud(cleared.orderId, (transaction, path) =>
    transaction.update(path, { scheduledFor: null }),
  );
  // Without a due time only the creation time is left, which is three days ago, so the order no
  // longer belongs to today.
  await order(till, "Gone").waitFor({ state: "detached" });
  await order(till, "Early").waitFor();
});

test("an order that is deleted in the cloud leaves the tills that had it, also those that were off", async () => {
  // Dora is placed and deleted before the till opens, so this till has never received her order
  // from the cloud.
  const dora = await placeElsewhere("Dora");
  await deleteOrder(cloud, restaurant, dora.orderId);
  const till = await openNewTill(restaurant);
  const [ann, ben] = [await placeElsewhere("Ann"), await placeElsewhere("Ben")];
  await placeElsewhere("Cleo");
  for (const name of ["Ann", "Ben", "Cleo"]) await order(till, name).waitFor();
  await deleteOrder(cloud, restaurant, ann.orderId);
  await order(till, "Ann").waitFor({ state: "detached" });
  // it was taken here, and deleted before its copy came
  await till.evaluate((orderId) => {
    const items = [{ name: "Soup", quantity: 1, totalPrice: 10 }];
    const taken = { id: "loc_1", customerName: "Dora", items, total: 10.8, createdAtClient: Date.now() };
    __psV2TodayOrdersStore.upsertLocalOrder(taken);
    // Ties the local order to an id that the cloud has already deleted. The row must show first
    // and vanish later, when the till learns of the deletion.
    __psV2TodayOrdersStore.markResolved(taken.id, orderId);
  }, dora.orderId);
  await order(till, "Dora").waitFor();
  await till.evaluate(() => __psV2TodayOrdersStore.close());
  // Leaving the page stops its code, so Ben's order is deleted while this till is not running.
  await till.goto("about:blank");
  await deleteOrder(cloud, restaurant, ben.orderId);
  await till.goto(`${cloud.address}/zuriz-ivere.html`);
  // Cleo is awaited first to prove that the board is filled. On a board still empty, waiting for
  // Ben and Dora to be gone would succeed at once.
  await order(till, "Cleo").waitFor();
  for (const name of ["Ben", "Dora"]) await order(till, name).waitFor({ state: "detached" });
});

test("an order that nobody has deleted goes once somebody has read that the cloud has lost it", async () => {
  const till = await takeTill();
  const { orderId } = await placeElsewhere("Ann");
  await order(till, "Ann").waitFor();
  // Deletes the bare record, unlike deleteOrder, so the till can only notice that the order is
  // missing.
  await changeInCloud(orderId, (transaction, path) => transaction.delete(path));
  await till.getByText("1 order of this counter is missing in the cloud").waitFor();
  await reload(till);
  await order(till, "Ann").waitFor();
  await till.getByRole("button", { name: "Show them" }).waitFor();
  // whether it is there again, a silent cloud does not say
  cloud.switches.set({ connection: "silent" });
  await till.getByRole("button", { name: "Show them" }).click();
  await till.getByText("Cash $0.00, card $0.00, not paid $10.80.").waitFor();
  cloud.switches.set({});
  // Later closes the list and keeps the order, so it can still be paid below; Noted is what
  // finally removes it.
  await till.getByRole("button", { name: "Later" }).click();
  // somebody takes money for it, which no cloud will record
  await order(till, "Ann").click();
  await till.getByRole("button", { name: "Pay", exact: true }).click();
  await till.frameLocator("#paymentFrame").getByRole("button", { name: /^Cash/ }).click();
  await till.frameLocator("#paymentFrame").getByRole("button", { name: "Done" }).click();
  await till.getByText("A payment of $10.80 for order").waitFor();
  await till.getByRole("button", { name: "Dismiss" }).click();
  await till.getByRole("button", { name: "Show them" }).click();
  // The same $10.80 has moved from not paid to cash, which shows that the list counts a payment
  // known only to this till.
  await till.getByText("Cash $10.80, card $0.00, not paid $0.00.").waitFor();
  await till.getByRole("button", { name: "Noted" }).click();
  await order(till, "Ann").waitFor({ state: "detached" });
  await till.getByText("missing in the cloud").waitFor({ state: "detached" });
});

test("an order that the cloud has again is not told as missing, and stays", async () => {
  const till = await takeTill();
  const [ann, ben] = [await placeElsewhere("Ann"), await placeElsewhere("Ben")];
  for (const name of ["Ann", "Ben"]) await order(till, name).waitFor();
  // Taken before the deletion, as afterwards there would be no record to put back.
  const { fields } = cloud.database.get(`branches/${restaurant.branch}/orders/${ann.orderId}`)!;
  for (const { orderId } of [ann, ben])
    await changeInCloud(orderId, (transaction, path) => transaction.delete(path));
  await till.getByText("2 orders of this counter are missing in the cloud").waitFor();
  // somebody puts the newer data back
  await changeInCloud(ann.orderId, (transaction, path) => transaction.set(path, fields));
  await till.getByRole("button", { name: "Show them" }).click();
  // The sum of one order. If Ann still counted as missing, it would be $21.60.
  await till.getByText("Cash $0.00, card $0.00, not paid $10.80.").waitFor();
  await till.getByRole("button", { name: "Noted" }).click();
  await order(till, "Ben").waitFor({ state: "detached" });
  await order(till, "Ann").waitFor();
});

test("a payment that the cloud has lost is named", async () => {
  const till = await takeTill();
  const { orderId, displayNumber } = await placeElsewhere("Ann");
  const stored = () => cloud.database.get(`branches/${restaurant.branch}/orders/${orderId}`)!.fields;
  const before = stored();
  const paid = { amountPaid: 10.8, cashPaid: 10.8, paymentStatus: "paid" };
  // An hour ahead, so the paid version is clearly newer than the copy that is put back afterwards.
  const updatedAt = Timestamp.fromMillis(Date.now() + HOUR);
  await changeInCloud(orderId, (transaction, path) => transaction.update(path, { ...paid, updatedAt }));
  await order(till, "Ann").getByText("Paid", { exact: true }).waitFor();
  // as somebody puts an older copy back
  await changeInCloud(orderId, (transaction, path) => transaction.set(path, before));
  await till.getByText(`Paid, and unpaid again: #${displayNumber} ($10.80).`).waitFor();
  await till.getByRole("button", { name: "Dismiss" }).click();
});

async function chooseDay(till: Page, day: "Today" | "Yesterday"): Promise<void> {
  await till.getByRole("button", { name: "▼" }).first().click();
  const filter = till.locator(".ps-date-picker-popup");
  await filter.getByRole("button", { name: day }).click();
  await filter.getByRole("button", { name: "OK" }).click();
}

test("yesterday's orders are there, also what reached the cloud today, what a partner had placed before and a week's bill", async () => {
  const till = await takeTill();
  const yesterday = Date.now() - DAY;
  const updatedAt = Timestamp.fromMillis(yesterday);
  // Each row reaches yesterday by another way: Ann by her device's time, Ben by his ready time,
  // Dan by newestAt. Cid was created yesterday too, but is a refund and must not show.
  for (const [name, placed, change] of [
    ["Ann", { createdAtClient: yesterday }, {}],
    ["Ben", { now: yesterday - 2 * DAY }, { scheduledReadyAt: updatedAt }],
    ["Cid", { now: yesterday }, { type: "refund" }],
    ["Dan", { now: yesterday - 2 * DAY }, { newestAt: yesterday }],
  ] as const) {
    const { orderId } = await placeElsewhere(name, {}, placed);
    // what has only just changed comes with the news, whatever is asked for
    await changeInCloud(orderId, (transaction, path) => transaction.update(path, { ...change, updatedAt }));
  }
  await chooseDay(till, "Yesterday");
  for (const name of ["Ann", "Ben", "Dan"]) await order(till, name).waitFor();
  // money given back is no order
  expect(await order(till, "").count()).toBe(3);
  await chooseDay(till, "Today");
});

test("a till whose clock is wrong takes and shows today's orders, and says so until it is right", async () => {
  const device = await browser.newContext();
  // Runs before the page's own scripts on every load. The offset is read from localStorage at each
  // call, so a test can turn the clock while the page is open; until something is stored there,
  // the device is two days slow.
  await device.addInitScript((atFirst) => {
    const now = Date.now;
    Date.now = () => now() + Number(localStorage.skipped ?? atFirst);
  }, -2 * DAY);
  const till = await openNewTill(restaurant, device);
  await placeElsewhere("Ann");
  await order(till, "Ann").waitFor();
  await till.getByText("This device's clock is 2 days slow.").waitFor();
  // hours later it starts with an empty battery, and is still signed in; nothing of it is at work meanwhile
  const address = till.url();
  // A page of the same address shares the till's localStorage but runs none of its code, so the
  // clock can be changed while the till is off.
  await till.goto(`${cloud.address}/favicon.svg`);
  skipped = 3 * HOUR;
  await till.evaluate((ahead) => localStorage.setItem("skipped", String(ahead)), -9 * DAY);
  await till.goto(address);
  await till.getByText("This device's clock is 9 days slow.").waitFor();
  // Device and cloud are now both three hours ahead of this machine. The till compares itself with
  // the cloud, so the notice goes, and without a reload.
  await till.evaluate((ahead) => localStorage.setItem("skipped", String(ahead)), skipped);
  await till.getByText("This device's clock").waitFor({ state: "detached" });
});

test("a device cut off from the cloud goes on, and is whole again afterwards", async () => {
  // this one has never shown another day
  const till = await openNewTill(restaurant);
  await placeElsewhere("Ann");
  await order(till, "Ann").waitFor();

  cloud.switches.set({ connection: "silent" });
  await reload(till);
  // the kit by itself would take 30 seconds
  await order(till, "Ann").waitFor({ timeout: 25_000 });
  // Placed directly in the cloud's database, so the silent connection holds back only the till's
  // news of it.
  await placeElsewhere("Ben");
  const local = {
    id: "loc_1",
    clientOrderId: "loc_1",
    displayNumber: "77",
    customerName: "Cleo",
    total: 10.8,
  };
  const items = [{ lineId: "line_1", name: "Soup", quantity: 1, totalPrice: 10 }];
  const created = { ...local, items, subtotal: 10, tax: 0.8, createdAtClient: Date.now() };
  await tellShell(till, "zuriz-ivere-v2:local-order-created", { order: created });
  await order(till, "Cleo").waitFor();
  // The total rises from 10.80 to 11.30, so the ledger has to take over the new total as well as
  // the cash.
  const paid = { clientOrderId: "loc_1", amountPaid: 11.3, cashPaid: 11.3, total: 11.3 };
  for (let times = 0; times < 2; times++) {
    const message = { ...paid, paymentStatus: "paid" };
    await tellShell(till, "zuriz-ivere-v2:payment-optimistic", message, "paymentFrame");
  }
  // a fee came with the payment, and two messages tell of the same cash
  await order(till, "Cleo").filter({ hasText: /Paid/ }).filter({ hasText: "$11.30" }).waitFor();
  // In cents. Counting the repeated message as a second payment would give 2260 paid.
  await expect.poll(() => ledgerOf(till, "loc_1")).toEqual([1130, 1130]);
  await reload(till);
  await order(till, "Cleo").filter({ hasText: /Paid/ }).waitFor();
  // a day that nobody can read is neither empty nor on its way for ever
  await chooseDay(till, "Yesterday");
  await till.getByText("These days could not be read.").waitFor();
  await chooseDay(till, "Today");

  cloud.switches.set({});
  await order(till, "Ben").waitFor();
  // the queue of the order screen has reached the cloud
  const { orderId, displayNumber } = await placeElsewhere("Cleo", { clientOrderId: "loc_1" });
  await order(till, `#${displayNumber}`).filter({ hasText: "Cleo" }).waitFor();
  // Ann, Ben and one Cleo: a fourth row would mean that the local order and its cloud copy stand
  // side by side.
  expect(await order(till, "").allInnerTexts()).toHaveLength(3);
  // The payment is now found under the cloud's id, though it was recorded under loc_1.
  await expect.poll(() => ledgerOf(till, orderId)).toEqual([1130, 1130]);
});

test("the day changes at midnight, and an order that is still unsent stays reachable", async () => {
  // where it is the last hour of the day now, and a minute from now as well
  const hoursAhead = ((23 - new Date(Date.now() + 60_000).getUTCHours() + 12) % 24) - 12;
  // At 15:30 UTC the hours ahead are (23 - 15 + 12) % 24 - 12 = 8, so the zone is Etc/GMT-8 and
  // the device's clock shows 23:30.
  const device = await browser.newContext({
    timezoneId: `Etc/GMT${hoursAhead > 0 ? "-" : "+"}${Math.abs(hoursAhead)}`,
  });
  await device.addInitScript(() => {
    const now = Date.now;
    Date.now = () => now() + Number(localStorage.skipped ?? 0);
  });
  const till = await openNewTill(restaurant, device);
  await placeElsewhere("Ann");
  await order(till, "Ann").waitFor();
  const items = [{ name: "Soup", quantity: 1, totalPrice: 10 }];
  const unsent = { id: "loc_1", customerName: "Ben", items, total: 10.8, createdAtClient: Date.now() };
  await tellShell(till, "zuriz-ivere-v2:local-order-created", { order: unsent });
  await order(till, "Ben").waitFor();
  // One hour and 100 seconds, enough to carry a clock in the last hour of the day past midnight.
  // The cloud moves here and the device below by the same amount, so neither is wrong against the
  // other.
  skipped = 3_700_000;
  await till.evaluate(
    ({ uid, branch }) => {
      const task = { uid, branch, payload: { clientOrderId: "loc_1" }, createdAt: new Date().toISOString() };
      const key = "zel:outbox:m2:checkout:v1:task";
      localStorage[key] = JSON.stringify(task);
      // A browser sends storage events only to other windows, never to the one that wrote, so the
      // page has to be told by hand.
      dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
      localStorage.skipped = 3_700_000;
      // the device wakes
      dispatchEvent(new Event("focus"));
    },
    { uid: restaurant.uid, branch: restaurant.branch },
  );
  await order(till, "Ann").waitFor({ state: "detached" });
  // Ben's order is from yesterday as well; the task still waiting in localStorage is the
  // difference between him and Ann.
  await order(till, "Ben").waitFor();
  await reload(till);
  await order(till, "Ben").waitFor();
  expect(await order(till, "").allInnerTexts()).toHaveLength(1);
});
