/*
 * Takes orders through payment to the cloud and compares what the screens say with what the
 * database holds. The first test pays an order of yesterday on the payment page alone, on a device
 * of its own. The others use the old counter behind takeCounter: one looks at what a past year has
 * left in it, the other sells and takes cash with the cloud answering or silent. Faults are set
 * through the cloud's switches and stay until they are set anew, so tests clear them before they
 * look for the final state.
 */
import { expect, test } from "vitest";
import { callAt } from "../local/demo/clock";
import { BRANCH } from "../local/demo/restaurant";
import { updateOrderPayment } from "../local/functions/orders/update-order-payment";
import type { Faults } from "../local/switches/switches";
import { DAY, dayKey, HOUR, startOfDay } from "../src/base/time";
import { moneyOf } from "../src/services/orders/rules/money/money";
import type { CloudOrderId, OrderDoc } from "../src/services/orders/rules/order-document";
import { startDemo } from "./journeys";
import { LEFT } from "./old-device";

const { cloud, browser, openCounter, shareCounter } = await startDemo();
const takeCounter = shareCounter("Front counter", { isOld: true });

/**
 * Goes to the database directly, so a page that only believes an order was sent cannot satisfy a
 * test.
 */
const ordersOfCloud = () =>
  cloud.database.query({ collection: `branches/${BRANCH}/orders` }).map(({ fields }) => fields as OrderDoc);

test("yesterday's forgotten order is paid without the shell, but for what another till has taken for it", async () => {
  // One millisecond before the start of today is yesterday, whatever the length of that day.
  const order = cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .map(({ path, fields }) => ({ ...(fields as OrderDoc), orderId: path.split("/").at(-1) as CloudOrderId }))
    .find((each) => moneyOf(each).due > 500 && each.orderDayKey === dayKey(startOfDay(Date.now()) - 1))!;
  // as other programs write what there is none of
  const path = `branches/${BRANCH}/orders/${order.orderId}`;
  await cloud.database.transaction((transaction) => transaction.update(path, { mergedFrom: null }));
  // somebody's phone: everything has its place there, too
  const device = await browser.newContext({ viewport: { width: 844, height: 390 } });
  const page = await openCounter("Front counter", device);
  // Installed before the payment page is opened, because the test later moves this clock forward
  // by hand.
  await page.clock.install();
  // for which the page would start anew, were nobody at work there
  await page.route(/\/assets\/dead-tasks-.*\.js/, (route) => route.abort());
  await page.goto(`${cloud.address}/payment.html?orderNumber=${order.orderNumber}`);
  const due = page.locator("#dueBox");
  await due.waitFor();
  // Without a branch in it this address works, and the same one with a foreign branch added must
  // be turned away.
  const address = page.url();
  await page.goto(`${address}&branchCode=ELSEWHERE`);
  await page.getByText("Branch mismatch for this account.").waitFor();
  await page.goto(address);
  const before = await due.innerText();
  // a hurried second tap would type an amount in place of a guest's share
  const tender = page.locator("#tenderValue");
  const whole = await tender.innerText();
  // The second click of each pair lands on whatever has taken the button's place, and must leave
  // the amount as it was.
  await page.getByRole("button", { name: "Split" }).dblclick();
  await page.getByRole("button", { name: "Keypad" }).dblclick();
  expect(await tender.innerText()).toBe(whole);
  // Stands for the other till: the payment is written by the cloud's own function, past this page,
  // which has to notice it without a reload.
  await callAt({ database: cloud.database, branch: BRANCH, at: Date.now() }, updateOrderPayment, {
    orderId: order.orderId,
    paymentStatus: "pending",
    paymentType: "cash",
    paymentDetails: { amountReceived: 5, applyAmount: 5, paymentId: "cash_elsewhere" },
  });
  await expect.poll(() => due.innerText()).not.toBe(before);
  // a device that is no till: nothing reads "successful" that the cloud refuses
  await page.evaluate(() => localStorage.removeItem("ps:localServiceEnabled"));
  // Refused once only, so the same button works again for the split payments below.
  cloud.switches.set({ calls: [{ name: "updateOrderPayment", refuse: "The day is closed.", times: 1 }] });
  await page.getByRole("button", { name: /^Cash/ }).click();
  await page.getByText("Payment failed: The day is closed.").waitFor();
  await page.getByRole("alertdialog").getByRole("button", { name: "Back" }).click();
  // of two guests the first holds out a large note, and pays his half
  await page.getByRole("button", { name: "Split" }).click();
  await page.getByRole("button", { name: /^2/ }).click();
  await page.getByRole("button", { name: "$100", exact: true }).click();
  // Set up before the clock moves, since the request may be answered before the next line runs.
  const asked = page.waitForResponse((response) => response.request().method() === "HEAD");
  // Brings the page to its next HEAD request without a real wait of 21 seconds, between the note
  // and the payment.
  await page.clock.fastForward(21_000);
  await asked;
  await page.getByRole("button", { name: /^Cash/ }).click();
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByRole("button", { name: /^Cash/ }).click();
  await page.getByRole("button", { name: "Done" }).click();
  await page.waitForURL(/zuriz-ivere/);
  const stored = () => cloud.database.get(path)?.fields as OrderDoc;
  await expect.poll(() => stored().paymentStatus).toBe("paid");
  // Three payments are the 5 taken elsewhere and the two halves. The refused attempt has left
  // none, and of the $100 note no more than the share counts, or the sum would exceed the total.
  expect([stored().amountPaid, stored().payments?.length]).toEqual([stored().total, 3]);
  await device.close();
});

test("what an old till could not send last week arrives, and what nobody needs any more leaves it", async () => {
  const page = await takeCounter();
  const late = () => ordersOfCloud().find(({ clientOrderId }) => clientOrderId === LEFT.clientOrderId);
  // The order was taken six days ago and must be filed under that day, not the day it arrived.
  // Noon is the mark because a change of the clocks by an hour cannot push it into a neighbouring
  // day.
  await expect.poll(() => late()?.orderDayKey).toBe(dayKey(startOfDay(Date.now()) - 6 * DAY + 12 * HOUR));
  const config = () => cloud.database.get(`branches/${BRANCH}/settings/config`)?.fields.kioskTipPercents;
  await expect.poll(config).toEqual(LEFT.tipPercents);
  // growOld leaves about 1,850 entries in this storage, so fewer than 300 means that the old ones
  // were cleared away.
  expect(await page.evaluate(() => Object.keys(localStorage).length)).toBeLessThan(300);
});

// The last column is the button that ends the payment: with the cloud silent the till offers Done
// in place of Receipt.
test.each<[string, Faults, "Done" | "Receipt"]>([
  ["with the cloud", {}, "Receipt"],
  ["while the cloud is silent", { connection: "silent" }, "Done"],
])("an order is taken, paid in cash and on the board %s, and in the cloud once", async (_, faults, end) => {
  cloud.switches.set({});
  const device = (await takeCounter()).context();
  let page = device.pages()[0]!;
  // Looks up the page at the time of the call. After page is replaced, a locator made earlier
  // still belongs to the closed one, which is why order is assigned again below.
  const frame = (id: string) => page.frameLocator(`#${id}`);
  let order = frame("m2Frame");
  await order.getByText("Cheeseburger").waitFor({ state: "attached" });
  // Taken while the cloud still answers as usual, to tell the order of this run from those of the
  // demo and of the run before.
  const before = new Set(ordersOfCloud().map(({ clientOrderId }) => clientOrderId));
  cloud.switches.set(faults);

  // The double clicks in this test stand for a hurried hand: they must open one order and take one
  // payment.
  await page.getByRole("button", { name: "New Order" }).dblclick();
  await order.getByText("Cheeseburger").click();
  await order.locator(".cart-item").waitFor();
  const total = () => order.locator("#cartTotal").innerText();
  const price = await total();
  // the order that is half done is there again, and also once the till was switched off
  await page.reload();
  await expect.poll(total).toBe(price);
  await page.close();
  page = await device.newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  order = frame("m2Frame");
  await expect.poll(total).toBe(price);

  const payment = frame("paymentFrame");
  await order.getByRole("button", { name: "Checkout" }).dblclick();
  await payment.getByText("Balance due:").first().waitFor();
  // with the fee on cash, which nobody owes before cash is counted
  const due = await payment.locator("[data-method=cash] small").innerText();
  const shown = payment.locator("#dueBox b");
  expect(await shown.innerText()).not.toBe(due);
  // what is typed takes the place of a tapped note
  for (const name of ["$50", "2", "0", "00"])
    await payment.getByRole("button", { name, exact: true }).click();
  // Digits fill up from the cents: 2, 0 and 00 make 2000, that is $20.00, and nothing of the $50
  // remains.
  await expect.poll(() => payment.locator("#tenderValue").innerText()).toBe("$20.00");
  expect(await shown.innerText()).toBe(due);
  await payment.getByRole("button", { name: /^Cash/ }).dblclick();
  await payment.getByRole("dialog").getByText("CHANGE").waitFor();
  await payment.getByRole("button", { name: end }).click();
  // no printer here: who has left the payment still hears of it
  await page.getByText("Zel Printer Service").waitFor();

  const card = page.getByRole("option", { selected: true });
  await card.getByText("Paid", { exact: true }).waitFor();
  cloud.switches.set({});
  // One entry in the list below shows that the order was not sent twice. Its amountPaid is the sum
  // due for cash and not the 20 handed over, as the rest was change.
  const added = () => ordersOfCloud().filter(({ clientOrderId }) => !before.has(clientOrderId));
  await expect
    .poll(() => added().map(({ paymentStatus, amountPaid }) => [paymentStatus, amountPaid]))
    .toEqual([["paid", Number(due.replace("$", ""))]]);
});
