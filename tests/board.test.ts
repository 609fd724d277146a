/*
 * Tests the board of a till with orders that are voided, refused, tried again or malformed. They
 * come in three ways: placed in the cloud as by another device, written into the page's local
 * storage as waiting tasks, or set straight into the database. The page has to show a void at once
 * and keep it over a reload, and the cloud has to agree in the end. The tests share one demo
 * restaurant, so each uses guests of its own and leaves the list of voided orders closed.
 */
import type { Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { DocumentReference, type Fields, SERVER_TIME } from "../local/database/types";
import { callAt } from "../local/demo/clock";
import { BRANCH, OWNER } from "../local/demo/restaurant";
import { placeOrder } from "../local/functions/orders/place-order";
import { MINUTE } from "../src/base/time";
import type { PlaceOrderResponse } from "../src/services/orders/rules/order-document";
import { startDemo } from "./journeys";
import { tellShell } from "./order-screen";

const { cloud, shareCounter } = await startDemo();
const takeCounter = shareCounter("Front counter", { isOld: true });
let page: Page;

beforeEach(async () => {
  page = await takeCounter();
});

const card = (text: string) => page.getByRole("option").filter({ hasText: text });
const panel = () => page.getByRole("complementary");
const toast = (text: string) => page.getByRole("status").getByText(text);

/**
 * The number follows from the first letter, "Ann" giving 555-0165, so guests whose orders are
 * counted need different initials or they would share a number.
 */
const phoneOf = (customerName: string) => `555-01${customerName.charCodeAt(0)}`;

/** A void is for the lines that somebody has seen: the cloud's order has the same as the till's. */
const SOUP = { lineId: "line_1", itemId: "soup", name: "Soup", quantity: 2 };

/** Somebody orders a soup on another device. */
function orderSoup(customerName: string, clientOrderId?: string, more = {}): Promise<PlaceOrderResponse> {
  const items = [{ ...SOUP, item: "Soup", path: [], price: 5 }];
  const metadata = { source: "register", customerName, customerPhone: phoneOf(customerName), ...more };
  const request = { items, metadata, paymentType: "pay_later", clientOrderId };
  return callAt({ database: cloud.database, branch: BRANCH, at: Date.now() }, placeOrder, request);
}

const stored = ({ orderId }: PlaceOrderResponse) =>
  cloud.database.get(`branches/${BRANCH}/orders/${orderId}`)?.fields;
/**
 * This is false as well for an order that the cloud does not have, so it can be polled before the
 * order exists.
 */
const isVoided = (order: PlaceOrderResponse) => stored(order)?.noshow === true;

/** A tap that follows the last one too soon would ask for the details. */
async function select(customerName: string): Promise<void> {
  const tap = async () => {
    await card(customerName).click();
    return panel().innerText();
  };
  await expect.poll(tap, { interval: 600 }).toContain(customerName);
}

async function reload(): Promise<void> {
  await page.reload();
  await card("#").first().waitFor();
}

/**
 * Needs a selected order of 10.80, which is what two soups cost with tax. Given a refusal, it
 * waits for that message and cancels. Either way the dialog is gone at the end, so the next tap
 * meets the board.
 */
async function voidWith(pin: string, refusal = ""): Promise<void> {
  // a hurried second tap asks no second question
  await page.getByRole("button", { name: "Void", exact: true }).dblclick();
  await page
    .getByRole("dialog")
    .getByText(/^Void Order #\w+, .*\$10\.80$/)
    .waitFor();
  await page.keyboard.type(pin);
  await page.keyboard.press("Enter");
  if (refusal) {
    await page.getByRole("alert").getByText(refusal).waitFor();
    await page.getByRole("button", { name: "Cancel" }).click();
  }
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

test("an unpaid order is found, and voided with the right PIN once the cloud has taken it", async () => {
  const ann = await orderSoup("Ann");
  await page.getByRole("button", { name: "Unpaid" }).click();
  await select("Ann");
  await panel().getByText(`#${ann.displayNumber}`, { exact: true }).waitFor();
  await expect.poll(() => panel().innerText()).toMatch(/Orders:\s*1\s+2- Soup\s+\$10\.00.+Due:\s*\$10\.80/s);

  await voidWith("9999", "Invalid PIN.");
  // The refusal takes 6 seconds but the card must be gone within 5: the till shows the void at
  // once and takes it back when the cloud says no.
  cloud.switches.set({ calls: [{ name: "setNoShow", refuse: "It is being cooked.", lateMs: 6_000 }] });
  await voidWith("1111");
  await card("Ann").waitFor({ state: "detached", timeout: 5_000 });
  await toast(`Order #${ann.displayNumber} was not voided: It is being cooked.`).waitFor();
  cloud.switches.set({ connection: "closed" });
  await select("Ann");
  await voidWith("1111");
  await panel().getByText("Select an order to view items").waitFor();
  // the page forgets nothing that the cloud still has to do
  await reload();
  // The reloaded page knows of the void from its own storage alone, for in the cloud Ann's order
  // is not voided yet.
  expect(await card("Ann").count()).toBe(0);
  expect(isVoided(ann)).toBe(false);

  cloud.switches.set({});
  await expect.poll(() => isVoided(ann)).toBe(true);
  // by whom, the PIN has proved
  expect(stored(ann)?.cancelledBy).toBe(OWNER.name);
  // Voided orders are listed only while this is on. The second click puts the board back for the
  // next test.
  const voided = page.getByRole("button", { name: "Voided" });
  await voided.click();
  await card("Ann").waitFor();
  await voided.click();
});

test("a guest who has paid a part calls off his order before the kitchen begins, and the till says what he gets back", async () => {
  // Wanted in 20 minutes with a lead of 1, so the kitchen would not begin for about 19 minutes.
  const times = { scheduledFor: Date.now() + 20 * MINUTE, kitchenLeadTimeMin: 1 };
  const dee = await orderSoup("Dee", undefined, times);
  // Written straight into the order, as no payment is played here. 10.80 less 5.00 leaves the 5.80
  // that is due.
  await cloud.database.transaction((transaction) =>
    transaction.update(`branches/${BRANCH}/orders/${dee.orderId}`, { amountPaid: 5, cashPaid: 5 }),
  );
  await select("Dee");
  await expect.poll(() => panel().innerText()).toMatch(/Due:\s*\$5\.80/);
  await voidWith("1111");
  await page.getByText("Cancelled, $5.00 was paid. ").waitFor();
  await expect.poll(() => isVoided(dee)).toBe(true);
});

test("an order that the cloud cannot have goes for good; one that it may have is voided there", async () => {
  // Marked as refused for good, so the cloud has no such order and the void can simply remove it
  // from the till.
  const refused = { deadAt: "2026-01-18", deadReason: "The kitchen is closed.", isRefused: true };
  await takeOrder("loc_uma", "Uma", { attempts: 2, refusals: 1, ...refused });
  await select("Uma");
  await voidWith("1111");
  await toast("Order removed.").waitFor();
  await reload();
  expect(await card("Uma").count()).toBe(0);
  // once the cloud has heard who allowed it
  const kept = () => page.evaluate(() => JSON.stringify(localStorage));
  await expect.poll(kept).not.toContain("Uma");

  cloud.switches.set({ calls: [{ name: "placeOrder", refuse: "Busy", code: "unavailable" }] });
  // One attempt and no refusal: the cloud may have the order although no answer came, so the void
  // has to be kept until that order is found there.
  await takeOrder("loc_xaver", "Xaver", { attempts: 1, refusals: 0 });
  await select("Xaver");
  const isFirstOrder = () => expect.poll(() => panel().innerText()).toMatch(/Orders:\s*1\s/);
  await isFirstOrder();
  await voidWith("1111");
  // The same order turns up in the cloud, tied to the till's own by the id loc_xaver. The waiting
  // void has to reach it, and both together must count as one order.
  const xaver = await orderSoup("Xaver", "loc_xaver");
  await expect.poll(() => isVoided(xaver)).toBe(true);
  await card("Xaver").waitFor({ state: "detached" });
  const voided = page.getByRole("button", { name: "Voided" });
  await voided.click();
  await select("Xaver");
  await isFirstOrder();
  await voided.click();
});

test("an order that the cloud will not take says why, and reaches it once somebody tries again", async () => {
  cloud.switches.set({ calls: [{ name: "placeOrder", refuse: "The kitchen is closed." }] });
  const cartItems = [{ itemId: "soup", name: "Soup", quantity: 1, price: 5 }];
  const metadata = { customerName: "Vera", localTotals: { subtotal: 5, tax: 0.4, total: 5.4 } };
  const payload = { clientOrderId: "loc_vera", cartItems, metadata };
  const task = { id: "vera", type: "placeOrder", payload, createdAt: new Date().toISOString() };
  // The task is stored for the restaurant that is signed in on this page, and nextAttemptAt 0
  // makes it due at once. The page learns of it by the reload.
  await page.evaluate((waiting) => {
    const { restaurantUid: uid, restaurantBranch: branch } = localStorage;
    const counts = { attempts: 0, refusals: 0, nextAttemptAt: 0 };
    localStorage["zel:outbox:placeOrder:v1:vera"] = JSON.stringify({ uid, branch, ...waiting, ...counts });
  }, task);
  await reload();
  await card("Vera").getByText("Not sent: The kitchen is closed.").waitFor();
  const banner = page.getByRole("status").filter({ hasText: "was not sent: The kitchen is closed." });
  // The refusal has to be lifted first, or the new attempt would meet it again.
  cloud.switches.set({});
  await banner.getByRole("button", { name: "Try again" }).click();
  await banner.waitFor({ state: "detached" });
  await card("Vera").getByText("Not sent").waitFor({ state: "detached" });
  const orders = () => cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  const ofVera = () => orders().filter(({ fields }) => fields.clientOrderId === "loc_vera");
  // what is tried again stands there as any new order, until the cloud has it
  await expect.poll(ofVera).toHaveLength(1);
});

test("an order from outside, whatever stands in it, takes no other from the board and stays text", async () => {
  const markup = "<img src=x onerror=document.title='run'>";
  // Values of the wrong kind on purpose: a null line, and text where the path should be a list.
  // Taken as HTML, the name would load a broken image whose handler sets the title to "run".
  const items = [null, { name: markup, quantity: 1, path: "none", refunds: {} }];
  await cloud.database.transaction((transaction) => {
    const add = (id: string, order: Fields) =>
      transaction.set(`branches/${BRANCH}/orders/${id}`, { ...order, createdAt: SERVER_TIME });
    add("odd_lines", { displayNumber: "501", customerName: markup, items });
    const link = new DocumentReference("customers/zoe");
    add("no_lines", { displayNumber: "502", items: "none", customer: link });
  });
  await orderSoup("Zoe");
  // #501 comes last, so that the panel shows its lines when the markup is looked for.
  for (const name of ["Zoe", "#501"]) await select(name);
  expect(await panel().innerText()).toContain(markup);
  expect(await page.title()).not.toBe("run");
});

/** As the order screen leaves an order that the cloud has not confirmed. */
async function takeOrder(id: string, customerName: string, tries: object): Promise<void> {
  const now = Date.now();
  const items = [{ ...SOUP, totalPrice: 10 }];
  const customer = { customerName, customerPhone: phoneOf(customerName) };
  const payload = { clientOrderId: id, cartItems: items, metadata: customer };
  // The next attempt is an hour away, so the till does not send the order by itself during a test.
  const times = { createdAt: new Date(now).toISOString(), nextAttemptAt: now + 3_600_000 };
  const task = { id, type: "placeOrder", payload, ...tries, ...times };
  // A browser reports a change in storage only to other documents, not to the one that made it, so
  // the event is sent by hand here.
  await page.evaluate((waiting) => {
    const { restaurantUid: uid, restaurantBranch: branch } = localStorage;
    const key = `zel:outbox:placeOrder:v1:${waiting.id}`;
    localStorage[key] = JSON.stringify({ uid, branch, ...waiting });
    // it stands in a frame of its own
    dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
  }, task);
  const order = { id, ...customer, displayNumber: "88", createdAt: now, items, total: 10.8 };
  await tellShell(page, "zuriz-ivere-v2:local-order-created", { order });
}
