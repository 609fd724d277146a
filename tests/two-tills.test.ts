/*
 * Drives two browsers as tills of one restaurant through clashing payments, voids and a split
 * while one is offline with a fast clock, then compares both boards, the warnings and the cloud's
 * cash with what was taken. Orders and cash enter through the script inside a screen's frame,
 * while voids click through the board as a person would. The helpers share the cloud, the
 * restaurant, the list of tills and the running drawer, which the hooks set up and clear. The
 * steps depend on their order, since order numbers follow the calls of takeOrder.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { RunningLocal } from "../local/server/start";
import { DAY } from "../src/base/time";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { moneyOfAll } from "../src/services/orders/rules/money/money";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import type { TodayOrdersStore } from "../src/services/orders/today";
import { type Device, logIn, switchOn } from "./browser";
import { addRestaurant, buildTestPages, startTestCloud } from "./local-cloud";
import { splitElsewhere } from "./shop/cloud/elsewhere";

/**
 * Both names exist only in the browser: this one in the board's page, device inside the frame.
 * Only functions handed to evaluate may use them.
 */
declare const __psV2TodayOrdersStore: TodayOrdersStore;
declare const device: typeof import("./counter-page");

let pagesDir: string;
let cloud: RunningLocal;
let restaurant: TestRestaurant;
const tills: Till[] = [];

beforeEach(async () => {
  drawer = 0;
  pagesDir = await buildTestPages("counter-page.ts", ["m2", "payment"], { besideScreens: true });
  cloud = await startTestCloud({ pagesDir });
  restaurant = await addRestaurant(cloud.database);
});
afterEach(async () => {
  // Emptying the list while reading it leaves nothing of this test for the next one. The browsers
  // stop before their profile folders are removed.
  const used = tills.splice(0);
  for (const { device } of used) await device.pullPlug();
  await cloud.close();
  for (const folder of [pagesDir, ...used.map(({ profile }) => profile)]) {
    await rm(folder, { recursive: true, maxRetries: 5 });
  }
});

/**
 * One object stands for a till through its restarts: Object.assign swaps in the new device and
 * page, so its place in tills stays valid and afterEach stops the browser that runs now.
 */
interface Till {
  profile: string;
  device: Device;
  page: Page;
  /** By how many milliseconds its clock is fast. */
  ahead: number;
}

async function openTill(ahead: number): Promise<Till> {
  const profile = await mkdtemp(join(tmpdir(), "till-"));
  const till = await start({ profile, ahead });
  // Listed before the login, so that afterEach also stops a till whose login fails.
  tills.push(till);
  await logIn(till.page, restaurant);
  await till.page.getByRole("button", { name: "Create Device" }).click();
  await till.page.getByText("No orders found.").waitFor();
  return till;
}

async function start({ profile, ahead }: Pick<Till, "profile" | "ahead">): Promise<Till> {
  const device = await switchOn(profile);
  // Only new Date() without arguments and Date.now() are shifted; a given time stays as it is.
  // Inside the handler Date is already the proxy, so Date.now() there includes the shift. The
  // script must be added before the page opens, or the page would start with the real clock.
  await device.context.addInitScript(`Date = new Proxy(Date, {
    construct: (real, given) => Reflect.construct(real, given.length ? given : [Date.now()]),
    get: (real, name) => (name === "now" ? () => real.now() + ${ahead} : Reflect.get(real, name)),
  })`);
  const page = await device.context.newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  return { profile, device, page, ahead };
}

/** Stands where the order screen or the payment screen does. */
async function counter({ page }: Till, screen: "m2" | "payment" = "m2") {
  // Looked up anew at each poll, because the frame may not be there yet; until its script has set
  // device, the result is not true and the poll goes on.
  const frame = () => page.frame({ url: new RegExp(`/${screen}\\.html`) });
  await expect.poll(() => frame()?.evaluate(() => "device" in window)).toBe(true);
  return frame()!;
}

/** A dish of this price; with tax the order costs 8 % more. */
async function takeOrder(till: Till, id: string, prices: number[]): Promise<void> {
  const frame = await counter(till);
  // The function runs in the browser and sees none of the variables here, so id and prices travel
  // as its argument.
  await frame.evaluate(
    ([order, costs]) => {
      const line = (totalPrice: number, at: number) => ({
        lineId: `line_${at}`,
        itemId: "soup",
        name: "Soup",
        quantity: 1,
        totalPrice,
        basePrice: totalPrice,
      });
      device.takeOrder(order, costs.map(line));
    },
    [id, prices] as const,
  );
}

async function takeCash(till: Till, id: string, cents: number): Promise<void> {
  const frame = await counter(till, "payment");
  // The till's index keeps two payments for one order apart: cash_twice_0 and cash_twice_1.
  const payment = { id: `cash_${id}_${tills.indexOf(till)}`, tender: "cash" as const, cents };
  const row = await till.page.evaluate((order) => __psV2TodayOrdersStore.find({ clientOrderId: order }), id);
  await frame.evaluate(([order, taken]) => device.payOrder(order, taken), [row!, payment] as const);
  // Counted in cents across both tills, and only once payOrder has gone through.
  drawer += cents;
}

let drawer = 0;

/** What a device writes down at once, for the case that its power goes. */
async function journalled(till: Till, id: string): Promise<void> {
  const frame = await counter(till);
  await frame.evaluate(async (wanted) => {
    const records = await device.openRecords("unsent");
    // Reads again until the text turns up in the stored records; only the test's time limit ends
    // it otherwise.
    while (!JSON.stringify([...(await records.read(""))]).includes(wanted));
  }, id);
}

/**
 * Orders are found by their total, so the totals on a board must differ: a click fails when two
 * cards match.
 */
const card = ({ page }: Till, total: string) => page.getByRole("option").filter({ hasText: total });

async function voidOrder(till: Till, total: string): Promise<void> {
  const { page } = till;
  // a mouse that rests where it clicked before means the card that stood there
  await page.mouse.move(0, 0);
  await card(till, total).click();
  await page.getByRole("button", { name: "Void", exact: true }).click();
  // The PIN goes to whatever has the focus, so the dialog must be open, and for this order, before
  // typing begins.
  await page.getByRole("dialog").getByText(total).waitFor();
  await page.keyboard.type(restaurant.bossPin);
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

/** What every card says, up to its time. */
async function boardOf({ page }: Till): Promise<string[]> {
  const cards = await page.getByRole("option").allInnerTexts();
  // Drops the time and a date before it, which differ between runs and clocks, and sorts, so that
  // the order of the cards does not matter.
  return cards.map((text) => text.replace(/\s+/g, " ").replace(/( [\d/]+)? \d+:\d+ [ap]m$/, "")).sort();
}

test("two tills in an hour of bad luck: drawer, boards and cloud agree, and every cent in doubt has its sentence", async () => {
  const [steady, unlucky] = [await openTill(0), await openTill(9 * DAY)];
  // it was set up long ago: a browser writes down late for which restaurant it works
  await unlucky.device.switchOff();
  Object.assign(unlucky, await start(unlucky));
  const orders = { twice: [10], voided: [20], kept: [30], split: [5, 35], untouched: [50] };
  // One after the other, so that they become #1 to #5 in this order; mistake is then #6 and
  // unplugged #7.
  for (const [id, prices] of Object.entries(orders)) await takeOrder(steady, id, prices);
  // The second till must know all five before it loses the network, as it pays and voids them from
  // its own copy.
  await expect.poll(() => boardOf(unlucky)).toHaveLength(5);

  // whoever has voided once can do so without the network
  await takeOrder(unlucky, "mistake", [70]);
  await voidOrder(unlucky, "$75.60");
  await unlucky.device.context.setOffline(true);
  // $10.80 is taken twice, so $21.60 lies in the drawer for #1 and $10.80 is too much.
  for (const till of [steady, unlucky]) await takeCash(till, "twice", 1080);
  await voidOrder(steady, "$21.60");
  await takeCash(unlucky, "voided", 2160);
  await takeCash(steady, "kept", 3240);
  await voidOrder(unlucky, "$32.40");
  await splitElsewhere(cloud.database, restaurant.branch, "split");
  // This till still sees one order of $43.20; the cloud has to spread the cash over $5.40 and
  // $37.80.
  await takeCash(unlucky, "split", 4320);
  await takeOrder(unlucky, "unplugged", [60]);
  await takeCash(unlucky, "unplugged", 6480);
  // Must come before the plug is pulled, or the payment could be lost with the power.
  await journalled(unlucky, "cash_unplugged");
  await unlucky.device.pullPlug();
  // The new browser context starts online, so this restart also ends the time without network.
  Object.assign(unlucky, await start(unlucky));

  // Sorted as boardOf sorts. #6 is absent, voided with no money taken, whereas #2 stays because
  // cash was paid on it.
  const states = [
    "#1 walkin $10.80 Overpaid $10.80",
    "#2 walkin $21.60 Cancelled, $21.60 was paid",
    "#3 walkin $32.40 Paid",
    "#4-A walkin $5.40 Paid",
    "#4-B walkin $37.80 Paid",
    "#5 walkin $54.00 Unpaid",
    "#7 walkin $64.80 Paid",
  ];
  for (const till of [steady, unlucky]) {
    await expect.poll(() => boardOf(till)).toEqual(states);
  }
  // of several sentences one is shown at a time, and the next when that is dismissed
  let told = "";
  // Each call adds the banner's text to told and dismisses it, then returns the sentences still
  // unseen, so a poll that times out names what is missing.
  const readOn = async () => {
    told += await unlucky.page.evaluate(() => {
      const banner = document.querySelector<HTMLElement>(".warning-banner");
      const text = banner?.textContent ?? "";
      banner?.querySelector<HTMLElement>("[aria-label=Dismiss]")?.click();
      return text;
    });
    return [
      /#\d+ was not voided: Money was taken/,
      /#1: Overpaid \$10.80/,
      /#2: Cancelled, \$21.60 was paid/,
    ].filter((sentence) => !sentence.test(told));
  };
  await expect.poll(readOn).toEqual([]);
  const bills = cloud.database.query({ collection: `branches/${restaurant.branch}/orders` });
  // The drawer holds 2 × 1080 + 2160 + 3240 + 4320 + 6480 = 18360 cents.
  expect(moneyOfAll(bills.map(({ fields }) => fields as OrderDoc)).cash).toBe(drawer);
});
