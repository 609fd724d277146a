/*
 * Drives a till's order board through splitting, merging, discounts, card checks, profit, receipts
 * and payouts, and compares what the page shows with what the local cloud has stored. Orders are
 * placed by calling the cloud's functions directly, as if by another device, and reach the page as
 * news. The page and the restaurant are set anew before each test, and the helpers read them when
 * they are called. Faults are switched on at the cloud just before the step that has to cope with
 * them. Totals include 8 percent tax: dishes for 10.00 make 10.80.
 */
import type { Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { addCharge, changeCharge } from "../local/card-reader/charges";
import type { Fields } from "../local/database/types";
import { callAt } from "../local/demo/clock";
import { updateOrderItemsInline } from "../local/functions/orders/edit-order";
import { placeOrder } from "../local/functions/orders/place-order";
import { updateOrderPayment } from "../local/functions/orders/update-order-payment";
import { DAY } from "../src/base/time";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import type { OrderDoc, PlaceOrderResponse } from "../src/services/orders/rules/order-document";
import { PRINT_SERVICE, standInForPrinting } from "./browser";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";
import { splitElsewhere } from "./shop/cloud/elsewhere";

const { cloud, openNewTill, shareTill } = await startJourneys();
const takeTill = shareTill();
let restaurant: TestRestaurant;
let page: Page;

beforeEach(async () => {
  ({ page, restaurant } = await takeTill());
});

/**
 * The setting in which a cloud function runs: the data, the branch and the time. An earlier time
 * makes an order of yesterday.
 */
const moment = (at = Date.now()) => ({ database: cloud.database, branch: restaurant.branch, at });
const dish = (name: string, quantity: number, price: number) => ({
  lineId: `line_${name}`,
  itemId: name,
  name,
  item: name,
  quantity,
  path: [],
  price,
});

function order(customerName: string, items: object[], at?: number): Promise<PlaceOrderResponse> {
  const metadata = { source: "register", customerName, customerPhone: "555 0100" };
  return callAt(moment(at), placeOrder, { items, metadata, paymentType: "pay_later" });
}

const documents = (collection: string) =>
  cloud.database.query({ collection: `branches/${restaurant.branch}/${collection}` });
/**
 * Hidden orders are left out and the rest is sorted, so a test can compare the whole list in
 * whatever order the database answers.
 */
const bills = () =>
  documents("orders")
    .map(({ fields }) => fields as OrderDoc)
    .filter(({ hiddenInRegister }) => !hiddenInRegister)
    .map(({ displayNumber, total }) => `${displayNumber} ${total}`)
    .sort();

const card = (text: string) => page.getByRole("option").filter({ hasText: text });
const action = (name: string) => page.locator(".order-footer").getByRole("button", { name, exact: true });
const dialog = () => page.getByRole("dialog");
const toast = (text: string) => page.getByRole("status").getByText(text);

/** What the cloud tells by itself is late from now on. */
async function holdNews(): Promise<() => void> {
  let [letPass, hold] = [() => {}, () => {}];
  const isOver = new Promise<void>((resolve) => {
    letPass = resolve;
  });
  const isHeld = new Promise<void>((resolve) => {
    hold = resolve;
  });
  await page.route(/Listen\/channel/, (route) => {
    // Requests of this channel wait for the release whatever their method, but only a GET, by
    // which the page asks for news, shows that the hold has begun. The catch is for a request that
    // can no longer be continued by then.
    if (route.request().method() === "GET") hold();
    return isOver.then(() => route.continue()).catch(() => {});
  });
  // an answer that is open already still brings news, and then the page asks anew
  await order("Last News", [dish("Tea", 1, 2)]);
  await isHeld;
  return letPass;
}

test("guests pay apart and together again, while another till adds a dessert and answers get lost", async () => {
  const { orderId, displayNumber } = await order("Ann", [dish("Soup", 3, 3.33), dish("Tea", 1, 2)]);
  const ticket = (letter: string) => dialog().getByRole("region", { name: `Ticket ${letter}`, exact: true });
  // Picks a line on ticket A and puts one piece of it on the other ticket: three soups are one
  // line but move one at a time.
  const give = async (line: string, letter: string) => {
    await ticket("A").getByRole("button", { name: line }).click();
    await ticket(letter).getByRole("button", { name: "Ticket" }).click();
  };
  await card("Ann").click();
  await action("Split").click();
  await give("Soup", "B");
  // elsewhere somebody adds a cake
  const [soup, tea] = cloud.database.get(`branches/${restaurant.branch}/orders/${orderId}`)!.fields
    .items as Fields[];
  const cake = {
    lineId: "line_Cake",
    itemId: "Cake",
    name: "Cake",
    quantity: 1,
    basePrice: 2,
    totalPrice: 2,
  };
  // Changes the order behind the open dialog. Its tickets were made from the lines without the
  // cake, so this split has to be refused.
  await callAt(moment(), updateOrderItemsInline, { orderId, items: [soup, tea, cake] });
  await dialog().getByRole("button", { name: "Split", exact: true }).click();
  await page.getByText("The order has changed. Please open Split again.").waitFor();
  await page.keyboard.press("Escape");

  await expect.poll(() => page.getByRole("complementary").innerText()).toContain("Cake");
  await action("Split").click();
  await give("Soup", "B");
  // Moves a second soup. A keeps one soup and the cake, 5.33, B has two soups, 6.66, and C will
  // have the tea, 2.00. With tax that is 5.76, 7.19 and 2.16, together the 15.11 of the undivided
  // order.
  await ticket("B").getByRole("button", { name: "Ticket" }).click();
  await dialog().getByRole("button", { name: "Add" }).click();
  await give("Tea", "C");
  await ticket("C").getByText("$2.16").waitFor();
  // The split is done but its answer is lost, and the button is tapped twice on top of that. There
  // must still be three bills and no more.
  cloud.switches.set({ calls: [{ name: "splitOrder", loseAnswer: true, times: 1 }] });
  await dialog().getByRole("button", { name: "Split", exact: true }).dblclick();
  await toast("Split complete.").waitFor();
  const [a, b, c] = ["A", "B", "C"].map((letter) => `${displayNumber}-${letter}`) as [string, string, string];
  expect(bills()).toEqual([`${a} 5.76`, `${b} 7.19`, `${c} 2.16`]);
  await card(`#${c}`).click();
  // whoever pays apart has ordered once
  await expect.poll(() => page.getByRole("complementary").innerText()).toMatch(/Orders:\s*1\s/);

  const letNewsPass = await holdNews();
  await action("Merge").click();
  for (const number of [a, c]) await dialog().getByText(`#${number}`, { exact: true }).click();
  await dialog().getByRole("button", { name: "Merge", exact: true }).click();
  await toast("Merge complete.").waitFor();
  // These are B, the joint bill of A and C, and the order that was placed while the news was being
  // held.
  expect(bills()).toHaveLength(3);
  // nobody can pay a bill that another one has taken the place of
  const replaced = card(`#${a}`).or(card(`#${c}`));
  // As the news is still held back, the page can know of this only from the answer to its own
  // call.
  await expect.poll(() => replaced.count()).toBe(0);
  letNewsPass();
  await expect.poll(() => page.getByRole("option").count()).toBe(3);
});

test("a discount is given on an order of yesterday, and taken back; one that is too large is refused", async () => {
  await order("Ben", [dish("Soup", 2, 5)], Date.now() - DAY);
  const chooseDay = async (day: string) => {
    await page.getByTitle("Select Date").click();
    for (const name of [day, "OK"])
      await page.locator("#datePickerModal").getByRole("button", { name }).click();
  };
  await chooseDay("Yesterday");
  await card("Ben").click();
  // whoever taps Pay next takes the new price
  const letNewsPass = await holdNews();
  cloud.switches.set({ calls: [{ name: "setOrderDiscount", lateMs: 1_000, times: 1 }] });
  await action("Discount").click();
  await dialog().waitFor();
  // 10 percent off 10.00 leaves 9.00, which is 9.72 with tax.
  await page.keyboard.type("10");
  await page.keyboard.press("Enter");
  // Both signs last only until the late answer comes, about a second, so they are awaited side by
  // side and not one after the other.
  await Promise.all([
    page.getByLabel("Payment").getByText("Applying discount…").waitFor(),
    action("Pay").and(page.locator("[aria-disabled=true]")).waitFor(),
  ]);
  await card("$9.72").waitFor();
  letNewsPass();
  await action("Discount").click();
  for (const key of ["2", "0", "0"]) await dialog().getByRole("button", { name: key, exact: true }).click();
  await dialog().getByRole("button", { name: "Confirm" }).click();
  await dialog().getByText("A discount is 100 percent at most.").waitFor();
  await dialog().getByRole("button", { name: "Cancel" }).click();
  // the cloud starts anew, and the web server in front of it answers with a page of its own
  const headers = { "access-control-allow-origin": "*" };
  // Browsers keep an answer from a page of another origin unless a header allows it. With the
  // header the page really sees the 502 and not just a failed request. Only the first call gets
  // this answer.
  const answer = { status: 502, headers, contentType: "text/html", body: "<h1>Bad Gateway</h1>" };
  await page.route("**/setOrderDiscount", (route) => route.fulfill(answer), { times: 1 });
  await page.getByRole("button", { name: "Remove discount" }).click();
  await card("$10.80").waitFor();
  // a guest stands there: with a silent cloud the order can soon be paid as it is
  cloud.switches.set({ connection: "silent" });
  await action("Discount").click();
  await dialog().getByRole("button", { name: "5", exact: true }).click();
  await dialog().getByRole("button", { name: "Confirm" }).click();
  await toast("Discount failed: the cloud does not answer.").waitFor({ timeout: 20_000 });
  await action("Pay").and(page.locator(":not([aria-disabled=true])")).waitFor();
  await chooseDay("Today");
});

test("a card that has paid without anybody here knowing is found, and pays once", async () => {
  const { orderId } = await order("Cleo", [dish("Soup", 2, 5)]);
  const { branch } = restaurant;
  // The reference is all that ties the second charge to Cleo's order, as its orderId is left empty
  // below.
  const charge = { branch, deviceId: "", reference: orderId, isAtReader: false, at: Date.now() };
  await cloud.database.transaction((transaction) => {
    // the till of the second one has died before it could say for which order that is
    for (const part of [
      { orderId, amountCents: 500 },
      { orderId: "", amountCents: 580 },
    ]) {
      const { id } = addCharge(transaction, { ...charge, ...part });
      changeCharge(transaction, id, { status: "succeeded" });
    }
  });
  await card("Cleo").click();
  await action("Check").click();
  await toast("Selected order: fixed to paid.").waitFor();
  await card("Cleo").getByText("Paid", { exact: true }).waitFor();
  // A second check must not count the same charges again: the sum paid stays 500 + 580 = 1080
  // cents, the whole price with tax.
  await action("Check").click();
  await toast("No unpaid Stripe orders found for today.").waitFor();
  expect(documents("orders")[0]!.fields).toMatchObject({ paidCents: 1080, paymentStatus: "paid" });
});

test("what was paid today for an order of yesterday counts in today's profit", async () => {
  const { orderId } = await order("Dan", [dish("Soup", 2, 5)], Date.now() - DAY);
  const paymentDetails = { paymentId: "dan", amountReceived: 10.8, applyAmount: 10.8 };
  await callAt(moment(), updateOrderPayment, { orderId, paymentType: "cash", paymentDetails });
  await page.getByRole("button", { name: "Profit" }).click();
  await page.getByPlaceholder("PIN").waitFor();
  await page.keyboard.type(restaurant.bossPin);
  await page.keyboard.press("Enter");
  await dialog().getByText("1 orders").waitFor();
  // Profit counts the dishes without tax, so 0.80 of the 10.80 that came in today is left out.
  expect(await dialog().innerText()).toContain("$10.00");
  await page.keyboard.press("Escape");
});

test("whose order is split at another till while he pays gets the receipt of what he has paid", async () => {
  const papers: string[] = [];
  const print = (job: object) => {
    papers.push(JSON.stringify(job));
    return { success: true };
  };
  await standInForPrinting(page.context(), print, ["Office"]);
  const { orderId } = await order("Eve", [dish("Soup", 1, 10), dish("Pie", 1, 15)]);
  await card("Eve").click();
  await action("Pay").click();
  const payment = page.frameLocator("#paymentFrame");
  // Holds the payment up for 1.5 seconds, which leaves time for the split elsewhere.
  cloud.switches.set({ calls: [{ name: "updateOrderPayment", lateMs: 1_500, times: 1 }] });
  await payment.getByRole("button", { name: /^Cash/ }).click();
  await payment.getByRole("dialog").getByText("CHANGE").waitFor();
  expect(await splitElsewhere(cloud.database, restaurant.branch, orderId)).toBe(true);
  // This is the pie's part, 15.00 with tax. The receipt still has to show 27.00, the whole order,
  // because that is what the guest has paid.
  await card("$16.20").getByText("Paid", { exact: true }).waitFor();
  await payment.getByRole("button", { name: "Receipt" }).click();
  await expect.poll(() => papers.join()).toContain("27.00");
  expect(papers.join()).not.toMatch(/REPLACED|Overpaid/i);
  await page.context().unroute(PRINT_SERVICE);
});

test("cash taken out while the cloud is silent is recorded once it answers, without a PIN on the device", async () => {
  // A restaurant and a till of its own, because this test deletes all of the orders and payouts.
  restaurant = await addRestaurant(cloud.database);
  page = await openNewTill(restaurant);
  await order("Ann", [dish("Soup", 1, 10)]);
  // The till has to have seen the order, or it could not miss it later.
  await card("Ann").waitFor();
  const payouts = () => documents("payouts").map(({ fields }) => fields);
  // The digits are cents: "1250" becomes a payout of 12.50.
  const payOut = async (digits: string) => {
    await page.getByRole("button", { name: "Settings" }).click();
    await dialog().getByText("Payout").click();
    await page.getByPlaceholder("PIN").waitFor();
    await page.keyboard.type(restaurant.bossPin);
    await page.keyboard.press("Enter");
    await page.getByText("Remove cash from drawer (logged)").waitFor();
    await page.keyboard.type(digits);
    await dialog().getByRole("button", { name: "Confirm payout" }).click();
  };
  await payOut("1250");
  await toast("Payout recorded.").waitFor();
  cloud.switches.set({ connection: "closed" });
  await payOut("2000");
  await page.getByText("A payout of $20.00 waits for the connection").waitFor();
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(`"${restaurant.bossPin}"`);
  // Setting the switches anew also ends the closed connection. The first answer gets lost, so the
  // page has to ask again, and the payout must still be recorded once: toMatchObject wants lists
  // of equal length and would notice a third entry.
  cloud.switches.set({ calls: [{ name: "createPayout", loseAnswer: true, times: 1 }] });
  await page.getByText("A payout of $20.00 waits").waitFor({ state: "detached" });
  const recorded = [
    { amount: 12.5, createdBy: "Boss" },
    { amount: 20, createdBy: "Boss" },
  ];
  expect(payouts()).toMatchObject(recorded);
  // as somebody puts an older copy of the cloud's data back
  await cloud.database.transaction((transaction) => {
    for (const { path } of ["orders", "payouts"].flatMap(documents)) transaction.delete(path);
  });
  await page.getByText("1 order of this counter is missing in the cloud").waitFor();
  // The payouts come back into the cloud from what the till has kept, again without doubles. For
  // the order, the notice is all that is asked here.
  await expect.poll(payouts).toMatchObject(recorded);
});
