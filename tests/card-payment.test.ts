/*
 * Plays card payments through the counter's pages in a real browser, against a local cloud that
 * has a reader to be read and answered over HTTP. A test presses its way to the card button, polls
 * the reader until a charge stands there, then approves it, declines it or lets another till
 * change the order. What came of it is checked on the page, among the charges and in the order
 * documents. The tests share one cloud, so orders and charges pile up from test to test, and
 * faults stay on until the switches are set again.
 */
import type { FrameLocator, Page } from "playwright";
import { expect, test } from "vitest";
import type { CardCharge } from "../local/card-reader/charges";
import { BRANCH, EMPLOYEES } from "../local/demo/restaurant";
import { updateOrderItemsInline } from "../local/functions/orders/edit-order";
import { updateOrderPayment } from "../local/functions/orders/update-order-payment";
import type { Faults } from "../local/switches/switches";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { standInForTerminal } from "./card-terminal";
import { startDemo } from "./journeys";
import { deleteOrder } from "./local-cloud";

const { cloud, browser, openCounter, shareCounter } = await startDemo();
const takeCounter = shareCounter();

const charges = async () => (await (await fetch(`${cloud.address}/reader/charges`)).json()) as CardCharge[];
/**
 * Undefined while no charge waits at the reader. The tests poll for both states: defined once a
 * card is asked for, undefined once the request is withdrawn.
 */
const atReader = async () => (await charges()).find(({ isAtReader }) => isAtReader);
const orders = () => cloud.database.query({ collection: `branches/${BRANCH}/orders` });
/** A charge names its order by any of its ids. */
const orderOf = ({ reference }: CardCharge) =>
  orders()
    .filter(({ path, fields }) => path.endsWith(`/${reference}`) || fields.clientOrderId === reference)
    .map(({ fields }) => fields as OrderDoc);

// Without a third column the case runs at the shared counter; with one it gets a browser context
// of its own. The faults come on only after checkout, so they strike the payment and not the
// taking of the order.
test.each<[string, Faults, where?: "terminal" | "own window"]>([
  ["as the reader asks", {}],
  ["on the reader of an Android terminal", {}, "terminal"],
  ["while the answer to the start is lost", { calls: [{ name: "fastcardpay", loseAnswer: true }] }],
  ["while the start arrives twice", { calls: [{ name: "fastcardpay", isDoubled: true }] }],
  [
    "in a window of its own, where no function both charges and asks",
    { calls: [{ name: "createandprocesspi", refuse: "FUNCTION_NOT_FOUND" }] },
    "own window",
  ],
  ["while only the till tells of it", { calls: [{ name: "linkpitoorder", refuse: "BUSY" }] }],
  ["while only the order tells of it", { calls: [{ name: "getpistatus", loseAnswer: true }] }],
])(
  "a guest who pays by card %s is charged once, and it stands on the order with the tip",
  async (_, faults, where) => {
    // Earlier cases leave their charges behind, so the end is measured against this count and not
    // against one.
    const before = (await charges()).length;
    const known = orders();
    const device = where && (await browser.newContext({ viewport: { width: 1920, height: 1080 } }));
    // An init script runs before the scripts of a page, but only in pages that load after it was
    // added. It therefore has to come before the counter is opened.
    if (where === "terminal") await device?.addInitScript(standInForTerminal);
    const page = device ? await openCounter("Front counter", device) : await takeCounter();
    const order = page.frameLocator("#m2Frame");
    // The same steps serve the frame in the counter and the window of its own: that case puts its
    // new page in here further down.
    let payment: Page | FrameLocator = page.frameLocator("#paymentFrame");
    await page.getByRole("button", { name: "New Order" }).dblclick();
    await order.getByText("Cheeseburger").click();
    await order.getByRole("button", { name: "Checkout" }).dblclick();
    await payment.getByText("Balance due:").first().waitFor();
    if (device && where === "own window") {
      await expect.poll(() => orders().length).toBe(known.length + 1);
      // The new order is the one whose path was not there before checkout. The poll above makes
      // sure that it has reached the database, so the find has something to give.
      const { path } = orders().find((each) => known.every((one) => one.path !== each.path))!;
      payment = await device.newPage();
      await payment.goto(`${cloud.address}/payment.html?orderId=${path.split("/").at(-1)}`);
      await payment.getByText("Balance due:").first().waitFor();
    }

    cloud.switches.set(faults);
    await payment.getByRole("button", { name: /^Card/ }).click();
    // The charge reaches the reader some time after the press, and in the faulty cases perhaps by
    // a second way, hence a poll and not a single look.
    await expect.poll(atReader).toBeDefined();
    const charge = await atReader();
    const act = { id: charge!.id, act: "approve", tipCents: 200 };
    await fetch(`${cloud.address}/reader`, { method: "POST", body: JSON.stringify(act) });

    await payment.getByText("Payment successful").waitFor();
    // the terminal's own reader does not say how much the tip was: the cloud may have told of it already
    const tip = where === "terminal" ? "(TIP 2 )?" : "TIP 2 ";
    // The list breaks its lines between label and amount. Joined by spaces they fit one pattern: a
    // charge of 1250 cents with the tip of 200 is looked for as "CARD PAID 12.5 TIP 2 CARD".
    const result = (await payment.locator("#payDialogList").innerText()).replaceAll("\n", " ");
    expect(result).toMatch(new RegExp(`CARD PAID ${charge!.amountCents / 100} ${tip}CARD`));
    // The page may report success before the order is written. Comparing with a list of one also
    // demands that exactly one order answers to the charge's reference.
    await expect.poll(() => orderOf(charge!).map((one) => one.paymentStatus)).toEqual(["paid"]);
    // The list of payments has to match in length too, so a payment that was noted twice fails
    // here. The tip stands beside the amount and is not added to it.
    expect(orderOf(charge!)[0]).toMatchObject({
      payments: [{ amount: charge!.amountCents / 100, tipCents: 200 }],
      // by it Check finds the order at any till
      paymentProvider: "stripe",
    });
    // Where a start is doubled or its answer is lost, a second charge would show here even if the
    // page and the order look right.
    expect(await charges()).toHaveLength(before + 1);
    cloud.switches.set({});
    // The shared counter has to be led out of the finished payment, since the next case starts at
    // its "New Order" button.
    if (device) await device.close();
    else await payment.getByRole("button", { name: "Done" }).click();
  },
);

/**
 * Another till without a browser: the functions are called directly on the same database and
 * settings, and the open page learns of it through the cloud.
 */
const anotherTill = () => {
  const caller = { uid: "another-till", email: "", claims: {}, branches: [BRANCH] };
  return { database: cloud.database, settings: cloud.settings, now: Date.now, caller };
};

test("nobody is asked for a card any longer once another till has taken the money", async () => {
  const page = await openCounter();
  const payment = page.frameLocator("#paymentFrame");
  await page.getByRole("option").filter({ hasText: "Unpaid" }).first().click();
  await page.getByRole("button", { name: "Pay", exact: true }).click();
  // Expects an idle reader: if an earlier charge still stood there, the poll would end at once and
  // hand back the old one.
  const askForCard = async () => {
    await payment.getByRole("button", { name: /^Card/ }).click();
    await expect.poll(atReader).toBeDefined();
    return (await atReader())!;
  };
  const { id } = await askForCard();
  await fetch(`${cloud.address}/reader`, { method: "POST", body: JSON.stringify({ id, act: "decline" }) });
  await payment.getByRole("alertdialog").getByRole("button", { name: "Back" }).click();
  // no way to pay is chosen any more
  await payment.getByText("READY", { exact: true }).waitFor();
  const asked = await askForCard();

  // Takes the cents in full as cash on the order of the charge, in the unit the function wants:
  // 100 cents become an amount of 1. Each call needs a payment id of its own to count as a further
  // payment.
  const takeCash = (paymentId: string, cents: number) => {
    const amount = cents / 100;
    const paymentDetails = { paymentId, amountReceived: amount, applyAmount: amount, serviceFees: [] };
    const order = { orderId: asked.reference, branchCode: BRANCH };
    const taken = { ...order, paymentType: "cash", paymentStatus: "pending", paymentDetails };
    return updateOrderPayment(taken, anotherTill());
  };
  await takeCash("cash_1", 100);
  await payment.getByText("Another counter has changed what is due").waitFor();
  await takeCash("cash_2", 100);
  // it takes the place of what was said before
  await payment.getByText("is due now, not").waitFor();
  const rest = await askForCard();
  // Two payments of 100 cents were taken meanwhile: where 1500 was asked before, 1300 is asked
  // now.
  expect(rest.amountCents).toBe(asked.amountCents - 200);
  await takeCash("cash_3", rest.amountCents);

  await expect.poll(atReader).toBeUndefined();
  await payment.getByText("This order is already paid.").waitFor();
});

test("nobody is asked for a card for an order that another till has deleted", async () => {
  const page = await takeCounter();
  const payment = page.frameLocator("#paymentFrame");
  await page.getByRole("button", { name: "New Order" }).dblclick();
  const order = page.frameLocator("#m2Frame");
  await order.getByText("Cheeseburger").click();
  await order.getByRole("button", { name: "Checkout" }).dblclick();
  await payment.getByRole("button", { name: /^Card/ }).click();
  await expect.poll(atReader).toBeDefined();
  const { reference } = (await atReader())!;
  const find = () => orders().find(({ fields }) => fields.clientOrderId === reference);
  // The charge may be at the reader before the order is in the database, and the deletion below
  // needs the id from its path, not the reference.
  await expect.poll(find).toBeDefined();
  const orderId = find()!.path.split("/").at(-1)!;
  await deleteOrder(cloud, { branch: BRANCH, bossPin: EMPLOYEES[0]!.pin }, orderId);
  await payment.getByText(/^Order #\d+ was deleted\.$/).waitFor();
  await expect.poll(atReader).toBeUndefined();
  // The way back has to work for a deleted order as well, and it leaves the shared counter ready
  // for new orders.
  await payment.getByRole("button", { name: "Back" }).click();
  await page.getByRole("button", { name: "New Order" }).waitFor();
});

test("cash that was counted while a card is unclear does not pay for what another till adds meanwhile", async () => {
  const page = await openCounter();
  const payment = page.frameLocator("#paymentFrame");
  await page.getByRole("option").filter({ hasText: "Unpaid" }).first().click();
  await page.getByRole("button", { name: "Pay", exact: true }).click();
  await payment.getByRole("button", { name: /^Card/ }).click();
  await expect.poll(atReader).toBeDefined();
  const charge = (await atReader())!;
  // With both calls refused the page can neither withdraw the charge nor learn how it ended, which
  // is what makes the card unclear.
  const busy = ["cancelreaderaction", "getpistatus"].map((name) => ({ name, refuse: "BUSY" }));
  cloud.switches.set({ calls: busy });
  await payment.getByRole("dialog").getByRole("button", { name: "Back" }).click();
  await payment.getByRole("button", { name: "OK" }).click();
  const question = payment.getByText("The card may still be charged");
  await payment.getByRole("button", { name: /^Cash/ }).click();
  await question.waitFor();
  // it goes with whoever leaves it unanswered, and is asked anew
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Pay", exact: true }).click();
  await payment.getByText("Payment pending").waitFor();
  await payment.getByRole("button", { name: "OK" }).click();
  await payment.getByRole("button", { name: /^Cash/ }).click();
  await question.waitFor();

  const price = payment.locator(".mBtn.cash small");
  // The sum on the cash button before the other till adds the soup, and so the sum that was
  // counted.
  const counted = await price.innerText();
  const [{ items = [] } = {}] = orderOf(charge);
  const soup = { name: "Soup", quantity: 1, basePrice: 10, totalPrice: 10, path: [] };
  const edit = { orderId: charge.reference, branchCode: BRANCH, items: [...items, soup] };
  // The round trip through JSON leaves plain data, as a request would carry it: undefined fields
  // drop out and class instances lose their class.
  await updateOrderItemsInline(JSON.parse(JSON.stringify(edit)), anotherTill());
  // The question may be answered only once the page knows the higher price; otherwise the old sum
  // would prove nothing.
  await expect.poll(() => price.innerText()).not.toBe(counted);
  await payment.getByRole("button", { name: "Take cash" }).click();
  const result = payment.locator("#payDialogList").filter({ hasText: "BALANCE DUE" });
  // The list shows whole amounts without cents: "$12.00" is looked for as "12", while "$12.50"
  // stays "12.50".
  expect(await result.innerText()).toMatch(`CASH\n${counted.replace("$", "").replace(/\.00$/, "")}\n`);
  // whoever leaves it like this finds what is due, and no payment that is over
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Pay", exact: true }).click();
  await payment.getByText("Balance due:").first().waitFor();
  await result.waitFor({ state: "hidden" });
});
