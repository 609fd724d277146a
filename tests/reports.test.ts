/*
 * Drives the reports screen in a real browser against a local cloud, either as a page of its own
 * or inside the shell's frame, and compares its figures with sums that can be worked out by hand.
 * The cloud and the browser start once, while the hook before each test adds a restaurant with its
 * own orders, payout, role and employee, so that amounts do not mix. Figures show up only after an
 * unlock with a PIN. They are polled while loading may be under way, and read directly once
 * something else has shown that it is over.
 */
import type { FrameLocator, Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { type Changes, Timestamp } from "../local/database/types";
import { saveEmployee } from "../local/functions/employees";
import { DAY, dateText } from "../src/base/time";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { logIn } from "./browser";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

const { cloud, browser, openNewTill } = await startJourneys();
let restaurant: TestRestaurant;

beforeEach(async () => {
  restaurant = await addRestaurant(cloud.database);
  const { branch } = restaurant;
  const now = Timestamp.fromMillis(Date.now());
  const cash = {
    subtotal: 20,
    tax: 1.6,
    total: 21.6,
    cashPaid: 21.6,
    amountPaid: 21.6,
    paymentStatus: "paid",
  };
  // The expected texts below follow from these amounts. Cash on hand is 21.60 + 21.60 - 10.80 for
  // the refund - 5.00 for the payout = 27.40. Net sales leave the payout out: 21.60 + 21.60 -
  // 10.80 = 32.40. The no-show's 15 is in neither.
  const orders: Record<string, Changes> = {
    soup: { ...cash, displayNumber: "1", items: [{ name: "Soup", quantity: 2, totalPrice: 20 }] },
    twice: { ...cash, displayNumber: "2" },
    back: {
      ...{ type: "refund", orderNumber: "1-R1", refundMethod: "cash", paymentStatus: "paid" },
      ...{ subtotal: -10, tax: -0.8, total: -10.8 },
    },
    missed: { displayNumber: "3", total: 15, noshow: true, status: "cancelled" },
  };
  await cloud.database.transaction((transaction) => {
    for (const [id, order] of Object.entries(orders)) {
      // The refund and the no-show have no cashPaid, so their payment time is null. Times and
      // branch are spread first: an order that brought its own would win.
      const times = { createdAt: now, updatedAt: now, paidAt: order.cashPaid ? now : null };
      transaction.set(`branches/${branch}/orders/${id}`, { ...times, branch, ...order });
    }
    transaction.set(`branches/${branch}/payouts/ice`, { amount: 5, note: "Ice", createdAt: now });
    // Ben gets these two permissions and no more, as the last test counts on him seeing less than
    // the boss.
    const permissions = { viewReport: true, reportEdited: true };
    transaction.set(`branches/${branch}/roles/lead`, { name: "Lead", permissions });
  });
  await saveEmployee(cloud.database, branch, { name: "Ben", roleId: "lead", pin: "2222", isActive: true });
});

/**
 * The reports stand in a page or in the shell's frame, and the helpers need only locators, which
 * both offer.
 */
type Screen = Page | FrameLocator;

async function unlock(screen: Screen, pin: string): Promise<void> {
  await screen.getByPlaceholder("PIN").fill(pin);
  await screen.getByRole("button", { name: "Unlock" }).click();
}

/**
 * The label is matched as a part of the text, so several divs can match and `first` picks one.
 * Reading fails if that div holds more than one dd.
 */
const figure = (screen: Screen, label: string) =>
  screen.locator("#financialKpis div").filter({ hasText: label }).first().locator("dd").innerText();

test("an order whose deletion gets no answer is gone from the report, and payouts that are missing are named", async () => {
  const page = await browser.newPage();
  // Installed before the page loads, so that its timers run on the clock that is moved on by 21
  // seconds below.
  await page.clock.install();
  // the page waits to load itself anew, which is not while somebody reads
  await page.route(/\/assets\/own-sign-in-.*\.js/, (route) => route.abort(), { times: 2 });
  await page.goto(`${cloud.address}/reports.html`);
  await logIn(page, restaurant);
  await unlock(page, restaurant.bossPin);
  // Waiting for this sum proves that the payout was read before the switches refuse it.
  await expect.poll(() => figure(page, "Cash on Hand")).toBe("$27.40");
  await page.clock.fastForward(21_000);

  cloud.switches.set({
    calls: [{ name: "deleteOrderByPin", loseAnswer: true }],
    documents: [
      { path: "branches/*/payouts", refuse: "read" },
      { path: "branches/*/payouts/*", refuse: "read" },
    ],
  });
  await page.getByRole("button", { name: "#1", exact: true }).click();
  await page.getByText("2x Soup").waitFor();
  await page.getByRole("button", { name: "Delete from Database" }).click();
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  // Ben's PIN ends in the failure message with the question still open, so the boss's PIN can go
  // into the same field.
  await page.getByPlaceholder("PIN").fill("2222");
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  await page.getByText("Delete failed: Cloud deleteOrderByPin failed").waitFor();
  await page.getByPlaceholder("PIN").fill(restaurant.bossPin);
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  await page.getByText("The payouts could not be read").waitFor();
  // The deleted order takes its 21.60 along, and the unreadable payout is no longer subtracted:
  // 21.60 - 10.80 = 10.80. With the order still counted it would be 32.40.
  expect(await figure(page, "Cash on Hand")).toBe("$10.80");
  const logs = cloud.database.query({ collection: `branches/${restaurant.branch}/securityLogs` });
  // The log shows that the cloud did delete the order, although its answer was lost.
  expect(logs.map(({ fields }) => fields.reason)).toContain("Order #1 deleted: $21.60, $21.60 paid");

  // with a wrong year it would read for hours
  await page.getByLabel("Start Date").fill("0226-01-01");
  await page.getByRole("button", { name: "Run Reports" }).click();
  await page.getByText(/These days are more than ten years.*These figures are from/).waitFor();
  expect(await figure(page, "Cash on Hand")).toBe("$10.80");
  await page.close();
});

test("the orders of other days stand there from the first one on, however far the last ones were scrolled", async () => {
  await cloud.database.transaction((transaction) => {
    // These are 59 orders, each dated a millisecond after the one before, so #159 is the newest
    // and stands at the top.
    for (let number = 101; number < 160; number++) {
      const order = {
        displayNumber: String(number),
        total: 5,
        createdAt: Timestamp.fromMillis(Date.now() + number),
      };
      transaction.set(`branches/${restaurant.branch}/orders/${number}`, order);
    }
  });
  const page = await browser.newPage();
  await page.goto(`${cloud.address}/reports.html`);
  await logIn(page, restaurant);
  await unlock(page, restaurant.bossPin);
  await page.getByRole("button", { name: "All", exact: true }).click();
  const table = page.getByRole("region", { name: "Financial Orders" });
  await table.getByText("#159").waitFor();
  await table.evaluate((frame) => frame.scrollTo(0, frame.scrollHeight));
  // Rows far out of sight are taken out of the page, so a count of 0 proves that the scrolling
  // took effect.
  await expect.poll(() => table.getByText("#159").count()).toBe(0);
  // Starting yesterday keeps today's orders in the range. #159 is drawn again only if the table
  // has gone back to its top.
  await page.getByLabel("Start Date").fill(dateText(Date.now() - DAY));
  await page.getByRole("button", { name: "Run Reports" }).click();
  await table.getByText("#159").waitFor();
  await page.close();
});

test("the shell's reports agree with Today's Net, show what a role allows, and nothing once they are left", async () => {
  const page = await openNewTill(restaurant);
  // This figure is before tax, 20 + 20 - 10 = 30.00, while the net sales in the reports include
  // it.
  await page.getByTitle("Today's Net Profit").click();
  await page.getByPlaceholder("PIN").fill("2222");
  await page.keyboard.press("Enter");
  // money given back is no order on the board, and counts all the same
  await expect.poll(() => page.getByText("Subtotal (paid)").locator("b").innerText()).toBe("$30.00");
  await page.getByRole("button", { name: "Done" }).click();
  const reports = page.frameLocator("#reportsFrame");
  // Every visit needs the PIN again. Waiting for the net sales also matters to the counts read
  // afterwards, because a count does not wait for anything to load.
  const open = async (pin: string) => {
    await page.getByRole("button", { name: "Settings" }).click();
    await page.getByRole("button", { name: "Reports" }).click();
    await unlock(reports, pin);
    await expect.poll(() => figure(reports, "Net Sales")).toBe("$32.40");
  };
  await open("2222");
  // The boss's visit at the end finds each of these labels, which proves that Ben's zeros do not
  // come from a misspelt one.
  const withheld = ["Deleted", "Expenses", "No-Show Orders", "Created"];
  const seen = () => Promise.all(withheld.map((text) => reports.getByText(text, { exact: true }).count()));
  expect(await seen()).toEqual([0, 0, 0, 0]);
  await reports.getByRole("button", { name: "All", exact: true }).click();
  await reports.getByRole("button", { name: "#1", exact: true }).click();
  await reports.getByText("2x Soup").waitFor();

  await page.getByRole("button", { name: "Back", exact: true }).click();
  // Soup comes from the opened order and Net Sales from the figures: both have to be gone before
  // the next PIN is entered.
  await expect.poll(() => reports.getByText(/Soup|Net Sales/).count()).toBe(0);
  await open(restaurant.bossPin);
  expect(await seen()).not.toContain(0);
  // there are none, and no screen would note any
  expect(await reports.getByText("Unsent Orders").count()).toBe(0);
  await page.close();
});
