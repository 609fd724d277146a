/*
 * Takes orders at the tills in a browser and checks them against the documents in the cloud's
 * database. The tests work on one demo cloud, so guests have names of their own, by which their
 * orders are found. What the cashier does goes through the screen, while some of what other
 * devices do is a direct call to the functions behind it. Switches of the cloud delay a call or
 * silence the connection, to bring about an order of events that would otherwise be chance.
 */
import { expect, test } from "vitest";
import { callAt } from "../local/demo/clock";
import { BRANCH } from "../local/demo/restaurant";
import { placeOrder } from "../local/functions/orders/place-order";
import { updateOrderPayment } from "../local/functions/orders/update-order-payment";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { hangAt, hurriedHand, middleOf } from "./hurried-hand";
import { startDemo } from "./journeys";
import { press, type Till, tillOf } from "./till";

const { cloud, openCounter, shareCounter } = await startDemo();

const takeCounter = shareCounter();
const takeTill = async () => tillOf(await takeCounter());

async function tap({ screen }: Till, ...names: string[]): Promise<void> {
  for (const name of names) await screen.getByRole("main").getByText(name, { exact: true }).click();
}

const row = ({ screen }: Till, dish: string) => screen.locator(".cart-item").filter({ hasText: dish });

/** A tap that follows the last one too soon would ask for the details. */
async function edit({ page }: Till, guest: string): Promise<void> {
  const card = page.getByRole("option").filter({ hasText: guest });
  const select = async () => {
    await card.click();
    return page.getByRole("complementary").first().innerText();
  };
  // Each round taps the card again until the panel at the side shows the guest, and the 600 ms
  // between rounds keep two taps from counting as one quick pair.
  await expect.poll(select, { interval: 600 }).toContain(guest);
  await page.getByRole("button", { name: "Edit", exact: true }).click();
}

function ordersOf(guest: string): OrderDoc[] {
  return cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .map(({ fields }) => fields as OrderDoc)
    .filter(({ customerName }) => customerName === guest);
}

const dishesOf = ({ items = [] }: OrderDoc) =>
  items.map(({ quantity, name, voided }) => `${quantity} ${name}${voided ? " (voided)" : ""}`);

/** Somebody orders a soup and a salad on another device. */
async function order(customerName: string) {
  const at = { database: cloud.database, branch: BRANCH, at: Date.now() };
  const dish = (name: string, price: number) => ({
    itemId: name,
    name,
    item: name,
    quantity: 2,
    path: [],
    optionalItems: [],
    parts: [],
    modifiers: [],
    choices: {},
    price,
  });
  const items = [dish("Soup", 5), dish("Salad", 8)];
  // 2 times 5 and 2 times 8 make 26, and 8% tax on it is 2.08. The tests below count on the sum of
  // 28.08.
  const metadata = {
    customerName,
    localTotals: { subtotal: 26, tax: 2.08, total: 28.08 },
    localTotalsPreferred: true,
  };
  const placed = await callAt(at, placeOrder, { items, metadata, paymentType: "pay_later" });
  // The default id is the same for each call, so a second payment on an order brings its own, as
  // cash_2 does.
  const pay = (applyAmount: number, paymentId = "cash_1") =>
    callAt(at, updateOrderPayment, {
      orderId: placed.orderId,
      paymentStatus: "paid",
      paymentType: "cash",
      paymentDetails: { amountReceived: applyAmount, applyAmount, paymentId, serviceFees: [] },
    });
  return { pay };
}

test("two burgers, one without onion, are one order at the price on the screen, however hurried the last tap", async () => {
  const till = await takeTill();
  await till.page.getByRole("button", { name: "New Order" }).click();
  // the guest before has changed their mind
  for (const dish of ["Cheeseburger", "Bacon Burger"]) await tap(till, dish);
  await press(till, "Clear");
  await press(till, "Clear Cart");
  await press(till, "Discount");
  await till.screen.getByLabel("Percentage", { exact: true }).fill("10");
  await press(till, "Confirm");
  // the till is loaded anew before the first dish
  await till.screen.getByText("10%").waitFor();
  await till.page.reload();
  // The option goes to the burger tapped last, so only the second one comes without onion. The tap
  // on Sourdough leaves the sandwich without bread, which is what Kitchen then complains of.
  await tap(till, "Bacon Burger", "Bacon Burger", "Onion", "Sandwiches", "BLT", "Sourdough");
  await press(till, "Kitchen");
  await till.screen.getByText("Please select at least 1 option(s) for: Bread").first().waitFor();
  await tap(till, "Rye");
  // said before the size is: it is for the tea, not for the sandwich
  await tap(till, "Drinks", "Iced Tea");
  await press(till, "Note");
  await till.screen.getByLabel("Note", { exact: true }).fill("no lemon");
  await press(till, "Save");
  await tap(till, "Large");
  await press(till, "Customer");
  await till.screen.getByLabel("Name").fill("Nadia Two");
  await press(till, "Save");
  await till.screen.getByText("Pickup requires phone number.").waitFor();
  await till.screen.getByLabel("Phone").fill("(207) 555-0199");
  await press(till, "Save");
  // Read before the lemonade is tapped, which must not change the sum: without a choice it never
  // gets into the cart.
  const total = await till.screen.locator("#cartTotal").innerText();
  await tap(till, "Drinks", "Lemonade");
  // The double click counts as one tap: it brings the warning and does not send the order past it.
  // Only the next one, after the shield has gone, sends.
  await till.screen.getByRole("button", { name: "Kitchen" }).dblclick();
  await till.screen
    .getByText('Lemonade is not in the cart. Choose how it comes, or tap "Kitchen" again')
    .waitFor();
  await till.screen.locator(".ui-modal-shield").waitFor({ state: "detached" });
  await till.screen.getByRole("button", { name: "Kitchen" }).dblclick();

  await till.page.getByRole("option").filter({ hasText: "Nadia Two" }).getByText(total).waitFor();
  await expect.poll(() => ordersOf("Nadia Two").length).toBe(1);
  const [taken] = ordersOf("Nadia Two");
  expect(`$${taken!.total?.toFixed(2)}`).toBe(total);
  expect(taken).toMatchObject({ discountType: "percent", discountValue: 10, orderType: "pickup" });
  // The first choice found in each line, or undefined where there is none; the four entries also
  // show that no lemonade was sent.
  const chosen = taken!.items?.map(
    ({ path = [] }) => /No onion|Rye|no lemon/.exec(JSON.stringify(path))?.[0],
  );
  expect(chosen).toEqual([undefined, "No onion", "Rye", "no lemon"]);
});

test("while a till hangs at a tap, the next guest's dishes join no other order, none is lost, and the number told is the cloud's", async () => {
  const till = await takeTill();
  const { page, screen } = till;
  const touch = await hurriedHand(page);
  const begin = page.getByRole("button", { name: "New Order" });
  const dish = (name: string) => screen.getByRole("main").getByText(name, { exact: true });

  await begin.click();
  await tap(till, "Burgers", "Classic Burger");
  const kitchen = screen.getByRole("button", { name: "Kitchen", exact: true });
  // Measured while all three are on the screen, because the quick taps go to places and not to
  // elements, which may be gone by then.
  const [send, cheese, bacon] = [
    await middleOf(kitchen),
    await middleOf(dish("Cheeseburger")),
    await middleOf(dish("Bacon Burger")),
  ];
  // Only one placeOrder is held for 1.5 seconds, so that the other till's order can overtake it.
  cloud.switches.set({ calls: [{ name: "placeOrder", lateMs: 1_500, times: 1 }] });
  await hangAt(kitchen, "click");
  await touch(send, cheese, bacon);
  // A trial click presses nothing; it waits until the button could be clicked.
  await begin.click({ trial: true });
  // another till is faster, and its guest gets the number that this one has guessed
  await order("Theo There");
  const told = await page.getByText("✅ Kitchen #").innerText();
  // The space after the number matters in this search: "#1 " is not found in a message about #12,
  // while "#1" would be.
  const newest = cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .map(({ fields }) => fields as OrderDoc)
    .find(({ displayNumber }) => told.includes(`#${displayNumber} `));
  // The taps on the other two burgers came after Kitchen, so they are not in the order that was
  // sent.
  expect(newest && dishesOf(newest)).toEqual(["1 Classic Burger"]);

  await hangAt(begin, "pointerdown");
  await touch(await middleOf(begin), cheese, bacon);
  const inCart = screen.locator(".cart-item .first-line");
  // Here they came after New Order, so both go into the new cart, once each.
  await expect.poll(() => inCart.allInnerTexts()).toEqual(["Cheeseburger", "Bacon Burger"]);
  await press(till, "Clear");
  await press(till, "Clear Cart");
  await page.keyboard.press("Escape");
});

test("two windows of one till take an order each, and have it again after a reload", async () => {
  const one = await takeTill();
  // A page of the same browser context shares the stored data with the first one, so the carts can
  // only stay apart if each window keeps its own.
  const other = tillOf(await one.page.context().newPage());
  await other.page.goto(one.page.url());
  for (const [till, dish] of [
    [one, "Cheeseburger"],
    [other, "Bacon Burger"],
  ] as const) {
    await till.page.getByRole("button", { name: "New Order" }).click();
    await tap(till, dish);
  }
  const dishes = (till: Till) => till.screen.locator(".cart-item .first-line").allInnerTexts();
  // Both windows have a dish before either is loaded anew, so a cart kept once for the whole till
  // would show the same dish in both.
  for (const till of [other, one]) {
    await till.page.reload();
    await till.screen.locator(".cart-item").first().waitFor();
  }
  expect([await dishes(one), await dishes(other)]).toEqual([["Cheeseburger"], ["Bacon Burger"]]);
  for (const till of [other, one]) {
    await press(till, "Clear");
    await till.page.keyboard.press("Escape");
  }
  await other.page.close();
});

test("two tills have one order open: what either has changed stays, and what was paid stays paid", async () => {
  const { pay } = await order("Ole Both");
  const [one, other] = [await takeTill(), tillOf(await openCounter())];
  await edit(one, "Ole Both");
  await tap(one, "Sides", "Onion Rings");
  await row(one, "Soup").getByTitle("One more").click();

  // Opens the order anew for each change and waits until the cloud has it, so that the next one
  // builds on the saved state.
  const change = async (work: () => Promise<void>, isSaved: (doc: OrderDoc) => boolean) => {
    await edit(other, "Ole Both");
    await work();
    await press(other, "Kitchen");
    await expect.poll(() => ordersOf("Ole Both").every(isSaved)).toBe(true);
  };
  await change(
    () => row(other, "Soup").getByTitle("One less").click(),
    (doc) => dishesOf(doc).includes("1 Soup (voided)"),
  );
  await change(
    async () => {
      await press(other, "Note");
      await other.screen.getByLabel("Note", { exact: true }).fill("no nuts");
      await press(other, "Save");
    },
    ({ items = [] }) => items.some(({ note }) => note === "no nuts"),
  );
  await change(
    () => tap(other, "Sides", "Coleslaw"),
    (doc) => dishesOf(doc).includes("1 Coleslaw"),
  );
  await change(
    async () => {
      await press(other, "Discount");
      await other.screen.getByLabel("Percentage", { exact: true }).fill("10");
      await press(other, "Confirm");
    },
    ({ discountValue }) => discountValue === 10,
  );

  // The first till still holds the order as it was before those four changes. Its onion rings are
  // added, but its third soup rests on a count of 2 that is no longer true, so it is left out and
  // the cashier is told.
  await press(one, "Kitchen");
  const dishes = ["1 Coleslaw", "1 Onion Rings", "1 Soup", "1 Soup (voided)", "2 Salad"];
  await expect.poll(() => ordersOf("Ole Both").map((doc) => dishesOf(doc).sort())).toEqual([dishes]);
  await one.page.getByText("Soup was changed meanwhile: it is 1 now. Not saved: 1 more.").waitFor();
  const [both] = ordersOf("Ole Both");
  expect(both).toMatchObject({ discountType: "percent", discountValue: 10 });
  // not on the soup that was voided last
  expect(both!.items!.flatMap(({ name, note }) => (note ? `${name}: ${note}` : []))).toEqual([
    "Salad: no nuts",
  ]);

  await one.page.getByRole("button", { name: "Open order" }).click();
  await row(one, "Coleslaw").waitFor();
  await pay(both!.total!);
  await tap(one, "Sides", "French Fries");
  await press(one, "Kitchen");
  await expect.poll(() => ordersOf("Ole Both").flatMap(dishesOf)).toContain("1 French Fries");
  const [paid] = ordersOf("Ole Both");
  expect(paid).toMatchObject({ amountPaid: both!.total, discountValue: 10 });
  // Only the fries are owed, with their discount and tax; two digits are compared because the sums
  // are floating-point numbers.
  expect(paid!.remainingDue).toBeCloseTo(paid!.total! - both!.total!, 2);
});

test("a change that is discarded takes its discount back, which others have seen already", async () => {
  await order("Dora Back");
  const till = await takeTill();
  await edit(till, "Dora Back");
  // nobody hears of this one before it is saved
  await till.screen.getByRole("button", { name: "Tax Exempt", exact: true }).dblclick();
  await press(till, "Discount");
  await till.screen.getByLabel("Percentage", { exact: true }).fill("50");
  await press(till, "Confirm");
  // Half of 26 is 13, and with 8% tax 14.04, so the tax still counts.
  await expect.poll(() => ordersOf("Dora Back")[0]?.total).toBe(14.04);
  // what is still on its way by then comes too late
  cloud.switches.set({ calls: [{ name: "setOrderDiscount", lateMs: 2_000, times: 1 }] });
  await till.screen.locator("#discountBtn").click();
  await till.screen.getByLabel("Percentage", { exact: true }).fill("75");
  await press(till, "Confirm");
  await press(till, "Cancel");
  await press(till, "Discard Changes");
  const heard = () => (ordersOf("Dora Back")[0] as { savedEdits?: string[] }).savedEdits?.length;
  // Waiting for the third edit makes sure that the late one has arrived too, before the total is
  // read. If it won, 26 less 75% plus tax would give 7.02.
  await expect.poll(heard).toBe(3);
  expect(ordersOf("Dora Back")[0]?.total).toBe(28.08);
  await till.page.getByRole("option").filter({ hasText: "Dora Back" }).getByText("$28.08").waitFor();
});

test("a paid order keeps its lines and its money, and owes what is added, also while the cloud is silent", async () => {
  const { pay } = await order("Pia Paid");
  await pay(28.08);
  const till = await takeTill();
  const card = till.page.getByRole("option").filter({ hasText: "Pia Paid" });
  await card.getByText("Paid", { exact: true }).waitFor();
  await edit(till, "Pia Paid");
  await row(till, "Soup").getByTitle("Remove item").click();
  await till.screen.getByText("Original paid items are locked. Add a new line for extra quantity.").waitFor();
  await till.screen.locator("#customerBtn").click();
  await till.screen.getByLabel("Phone").fill("555 0100");
  await press(till, "Save");
  await press(till, "Kitchen");
  await expect.poll(() => ordersOf("Pia Paid")[0]?.customerPhone).toBe("555 0100");
  await edit(till, "Pia Paid");
  await tap(till, "Sides", "Onion Rings");
  // Only the screen inside the shell is loaded anew, and the line that was not sent yet has to
  // come back with it.
  await till.page.frame({ url: /m2\.html/ })!.evaluate(() => location.reload());
  await row(till, "Onion Rings").waitFor();
  cloud.switches.set({ connection: "silent" });
  await press(till, "Kitchen");
  // Onion rings at 4.75 with 8% tax are 5.13, which the card shows although the cloud has not
  // answered.
  await card.getByText("$5.13 due").waitFor();
  cloud.switches.set({});
  await expect
    .poll(() => ordersOf("Pia Paid").map(dishesOf))
    .toEqual([["2 Soup", "2 Salad", "1 Onion Rings"]]);
  expect(ordersOf("Pia Paid")[0]).toMatchObject({ amountPaid: 28.08, remainingDue: 5.13 });

  await edit(till, "Pia Paid");
  // This line came after the payment, so it can still be removed; the document keeps it as voided.
  await row(till, "Onion Rings").getByTitle("Remove item").click();
  await press(till, "Checkout");
  await expect
    .poll(() => ordersOf("Pia Paid").map(dishesOf))
    .toEqual([["2 Soup", "2 Salad", "1 Onion Rings (voided)"]]);
  expect(ordersOf("Pia Paid")[0]).toMatchObject({ remainingDue: 0, paymentStatus: "paid" });
  // another till takes money, too
  await pay(5, "cash_2");
  const payment = till.page.frameLocator("#paymentFrame");
  await payment.getByText("Overpaid $5.00. Note cash that you give back as a Payout").waitFor();
  await payment.getByRole("button", { name: "Back" }).click();
});

test("without the shell the screen changes the order that its address names, the branch's tax, and a table's menu", async () => {
  const page = await (await takeCounter()).context().newPage();
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await page.goto(`${cloud.address}/m2.html`);
  for (const name of ["Sides", "Onion Rings"])
    await page.getByRole("main").getByText(name, { exact: true }).click();
  await press("Settings");
  await page.getByLabel("Tax Rate").fill("10");
  await press("Save Tax Rate");
  // 4.75 with 10% tax is 5.225, shown as 5.23.
  await page.locator("#cartTotal").getByText("$5.23").waitFor();

  await order("Alma Alone");
  const asked = cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .find(({ fields }) => fields.customerName === "Alma Alone");
  const orderId = asked!.path.split("/").at(-1);
  const openAsked = () => page.goto(`${cloud.address}/m2.html?edit=1&orderId=${orderId}`);
  await openAsked();
  // A cart that is not empty leads to a question: going on keeps the onion rings at 5.23, and only
  // the other answer opens the order.
  await press("Continue Order");
  await page.locator("#cartTotal").getByText("$5.23").waitFor();
  await openAsked();
  await press("Open and Clear Cart");
  await page.getByRole("listitem").filter({ hasText: "Salad" }).getByTitle("Remove item").click();
  // Waited for before the tap, since the window could open before a later wait begins.
  const opened = page.waitForEvent("popup");
  await press("Checkout");
  const payment = await opened;
  // The soup shows that the page has its lines; without this wait the count of salads would be 0
  // on an empty page as well.
  await payment.getByText("Soup").waitFor();
  expect(await payment.getByText("Salad").count()).toBe(0);
  await expect.poll(() => ordersOf("Alma Alone").map(dishesOf)).toEqual([["2 Soup", "2 Salad (voided)"]]);

  await page.goto(`${cloud.address}/m2.html?ui=table`);
  await page.getByRole("main").getByText("Drinks").waitFor();
  expect(await page.getByRole("main").getByText("Kids").count()).toBe(0);
  await press("Settings");
  await page.getByLabel("View", { exact: true }).selectOption("Bar");
  await press("Apply");
  // The keys go to whatever has the focus, so the question has to be open before the digits are
  // typed.
  await page.getByText("Change View").waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
  await page.getByRole("main").getByText("Brownie").waitFor();
  await Promise.all([page.close(), payment.close()]);
  // The rate of 10 was saved for the whole branch, and the other sums in these tests count on 8.
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, { taxRate: 8 }),
  );
});
