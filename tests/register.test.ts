import type { Page } from "playwright";
import { expect, test } from "vitest";
import { SERVER_TIME, Timestamp } from "../local/database/types";
import { PASSWORD } from "../local/demo/accounts";
import { BRANCH, OWNER } from "../local/demo/restaurant";
import { DAY } from "../src/base/time";
import { moneyOfAll } from "../src/services/orders/rules/money/money";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { logIn, standInForPrinting } from "./browser";
import { startDemo } from "./journeys";
import { deleteOrder } from "./local-cloud";

const { cloud, browser, openCounter } = await startDemo();
const owner = { email: OWNER.email, password: PASSWORD };

const orders = () => cloud.database.query({ collection: `branches/${BRANCH}/orders` });
const row = (register: Page, guest: string) => register.locator(".register-row").filter({ hasText: guest });

/** For a guest who gives a name. */
async function begin(register: Page, guest: string, ...cards: string[]): Promise<void> {
  await register.getByRole("button", { name: "New Order" }).click();
  await register.getByRole("button", { name: "Pick Up" }).click();
  await register.getByLabel("Customer Name").fill(guest);
  await register.getByRole("button", { name: "Continue" }).click();
  const menu = register.frameLocator("#kioskEditFrame").getByRole("main");
  for (const card of cards) await menu.getByText(card, { exact: true }).click();
}

/** Answers what came into the drawer. */
async function takeCash(register: Page): Promise<number> {
  await register.getByRole("button", { name: "💵 Cash" }).click();
  await confirmCash(register);
  const total = await register.locator("#successModalContent dd").first().innerText();
  await register.getByRole("button", { name: "Done" }).click();
  return Math.round(Number(total.slice(1)) * 100);
}

/** `meanwhile` happens before the PIN is entered. */
async function confirmCash(register: Page, meanwhile = async () => {}): Promise<void> {
  await register.getByRole("button", { name: "Confirm Cash Payment" }).click();
  await register.getByPlaceholder("PIN").waitFor();
  await meanwhile();
  await register.getByPlaceholder("PIN").fill(OWNER_PIN);
  await register.keyboard.press("Enter");
}
const OWNER_PIN = "1111";

test("a register beside the shell: what both sell, change, pay and cancel, also without the network, is one truth", async () => {
  let paper = "";
  const counter = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
  await standInForPrinting(counter, ({ ipAddress, data = [] }) => {
    // this printer has every dish, the others what their station cooks
    if (ipAddress === "192.0.2.50") paper += String.fromCharCode(...data);
    return { success: true };
  });
  const shell = await openCounter("Front counter", counter);
  const kitchen = await (await browser.newContext()).newPage();
  await kitchen.goto(`${cloud.address}/kitchen-app.html`);
  await logIn(kitchen, owner);
  await kitchen.getByText("This page stands in").waitFor();
  const register = await (await browser.newContext({ viewport: { width: 1280, height: 800 } })).newPage();
  await register.goto(`${cloud.address}/register.html`);
  await logIn(register, owner);
  await register.locator(".register-row").first().waitFor();
  const card = (guest: string) => shell.getByRole("option").filter({ hasText: guest });
  const devices = () => cloud.database.query({ collection: `branches/${BRANCH}/devices` });
  const appsAtWork = () => devices().map(({ fields }) => fields.runtimeAppId);
  // until the counter has told of itself the kitchen takes it for off, and sends its tickets to the register
  await expect.poll(appsAtWork).toContain("corvanta-desktop");

  await begin(register, "Rosa", "Sides", "Onion Rings", "Drinks", "Bottled Water", "Cola");
  // nobody has said of which size
  await register.getByRole("button", { name: "Send to Kitchen" }).dblclick();
  await register
    .getByText('Cola is not in the cart. Choose how it comes, or tap "Send to Kitchen" again')
    .waitFor();
  await register.frameLocator("#kioskEditFrame").getByRole("main").getByText("Cola", { exact: true }).click();
  await register.getByRole("button", { name: "Send to Kitchen" }).dblclick();
  await card("Rosa").click();
  // what the kitchen has is changed only by somebody who may void it
  await register.getByRole("button", { name: "Edit Order" }).click();
  await register.locator("#editOrderCartContainer").getByText("Onion Rings").click();
  await register.getByPlaceholder("PIN").waitFor();
  await register.getByRole("button", { name: "Cancel", exact: true }).click();
  // why the last one goes is said before the PIN
  await register.getByRole("button", { name: "One less" }).first().click();
  await register.getByRole("button", { name: "Void", exact: true }).click();
  await register.getByPlaceholder("PIN").waitFor();
  await register.getByRole("button", { name: "Cancel", exact: true }).click();
  await register.getByRole("button", { name: "Back" }).click();
  await shell.getByRole("button", { name: "Edit", exact: true }).click();
  const screen = shell.frameLocator("#m2Frame");
  for (const name of ["Sides", "French Fries"])
    await screen.getByRole("main").getByText(name, { exact: true }).click();
  // the register takes the money for what it knows, and the shell adds to that
  await register.getByRole("button", { name: "Pay", exact: true }).click();
  let drawer = await takeCash(register);
  await screen.getByRole("button", { name: "Kitchen" }).click();
  await expect.poll(() => row(register, "Rosa").textContent()).toContain("Due $4.27");
  await card("Rosa").filter({ hasText: "$4.27 due" }).waitFor();

  // what was counted does not pay for a dish that comes while the PIN is entered
  await shell.getByRole("button", { name: "Edit", exact: true }).click();
  for (const name of ["Desserts", "Brownie"])
    await screen.getByRole("main").getByText(name, { exact: true }).click();
  await register.getByRole("button", { name: "Pay", exact: true }).click();
  await register.getByRole("button", { name: "💵 Cash" }).click();
  await register.getByLabel("Amount received:").pressSequentially("4.27");
  await confirmCash(register, async () => {
    await screen.getByRole("button", { name: "Kitchen" }).click();
    await register.locator(".payment-total").getByText("$8.53").waitFor();
  });
  await register.getByText("Amount received ($4.27) is less than total ($8.53).").waitFor();
  await register.getByRole("button", { name: "Cancel", exact: true }).click();

  // an order that goes while it is open is no new one, and has its dishes also when the menu comes after that
  await begin(register, "Omar", "Desserts", "Brownie");
  await register.getByRole("button", { name: "Send to Kitchen" }).click();
  const ofOmar = () => orders().find(({ fields }) => fields.customerName === "Omar");
  // the number that the cloud gave it
  const details = register.locator("#orderDetails").filter({ hasText: "Omar" });
  await details.getByRole("heading", { name: /#\d{8}-/ }).waitFor();
  // as in the editor, the kitchen's work is taken back only by somebody who may void it
  await details.getByRole("button", { name: "Cancel item" }).click();
  await register.getByPlaceholder("PIN").waitFor();
  await register.getByRole("button", { name: "Cancel", exact: true }).click();
  let letMenuCome = () => {};
  const isGone = new Promise<void>((resolve) => {
    letMenuCome = resolve;
  });
  await register.route("**/m2.html*", (route) => isGone.then(() => route.continue()));
  await register.reload();
  await row(register, "Omar").click();
  await register.getByRole("button", { name: "Edit Order" }).click();
  await deleteOrder(cloud, { branch: BRANCH, bossPin: OWNER_PIN }, ofOmar()!.path.split("/").at(-1)!);
  await register.getByRole("heading", { name: "Order removed" }).waitFor();
  letMenuCome();
  await register.getByText("This order was removed meanwhile").waitFor();
  await register.locator("#editOrderCartContainer").getByText("Brownie").waitFor();
  expect(await register.getByRole("button", { name: "Checkout" }).count()).toBe(0);
  await register.getByRole("button", { name: "Back" }).click();
  await row(register, "Rosa").click();

  cloud.switches.set({ connection: "closed" });
  await register.getByRole("button", { name: "Pay", exact: true }).click();
  drawer += await takeCash(register);
  await begin(register, "Yusuf", "Desserts", "Chocolate Sundae");
  // the page closes while the order is being made, and the order screen does not come back with it
  await register.route("**/m2.html*", (route) => route.abort());
  await register.reload();
  await register.getByRole("button", { name: "Back" }).click();
  await register.getByRole("button", { name: "Continue Order" }).click();
  await register.locator("#editOrderCartContainer").getByText("Chocolate Sundae").waitFor();
  await register.unroute("**/m2.html*");
  await register.getByRole("button", { name: "Checkout" }).click();
  drawer += await takeCash(register);
  await register.reload();
  await expect.poll(() => row(register, "Yusuf").textContent()).toContain("Due $0.00");
  await begin(register, "Tess", "Desserts", "Strawberry Sundae");
  // what is typed in the menu belongs to the order before anybody can send it
  const menu = register.frameLocator("#kioskEditFrame");
  await menu.getByRole("button", { name: "Qty" }).click();
  await register.locator("#editOrderCartContainer[inert]").waitFor();
  await menu.getByRole("button", { name: "Cancel" }).click();
  await register.getByRole("button", { name: "Send to Kitchen" }).click();
  cloud.switches.set({});

  await card("Tess").waitFor();
  await row(register, "Tess").getByRole("button", { name: "⋮" }).click();
  await register.getByRole("button", { name: "Cancel (No-Show)" }).click();
  await register.getByRole("button", { name: "Cancel order" }).click();
  // no other guest's order takes its place under the finger
  await register.getByText("Select an order to view its details").waitFor();
  for (const gone of [card("Tess"), row(register, "Tess")]) {
    await gone.waitFor({ state: "detached" });
  }
  for (const guest of ["Rosa", "Yusuf"]) {
    await expect.poll(() => card(guest).innerText()).toContain("Paid");
    expect(await row(register, guest).textContent()).toContain("Due $0.00");
  }
  const sold = orders()
    .map(({ fields }) => fields as OrderDoc)
    .filter(({ customerName = "" }) => ["Rosa", "Yusuf", "Tess"].includes(customerName));
  expect(sold).toHaveLength(3);
  // the list's filter for those who pay later finds it
  expect(sold.find(({ customerName }) => customerName === "Tess")?.paymentType).toBe("pay_later");
  expect(moneyOfAll(sold)).toMatchObject({ cash: drawer, over: 0 });
  const dishes = ["Onion Rings", "Bottled Water", "French Fries", "Chocolate Sundae"];
  await expect.poll(() => dishes.map((dish) => paper.split(dish).length - 1)).toEqual([1, 1, 1, 1]);
  // what is paid is not cancelled here, and by the board only until the kitchen begins with it
  const { path } = orders().find(({ fields }) => fields.customerName === "Yusuf")!;
  for (const [change, answer] of [
    [{}, "so it cannot be cancelled"],
    [{ scheduledFor: Date.now() + DAY }, "the board can still void it, or take dishes off."],
    [{ hadBegun: true }, "was moved to a later time: the board can still void it."],
  ] as const) {
    await cloud.database.transaction((transaction) =>
      transaction.merge(path, { ...change, updatedAt: SERVER_TIME }),
    );
    await row(register, "Yusuf").getByRole("button", { name: "⋮" }).click();
    await register.getByTitle(answer).click();
    await register.getByRole("status").getByText(answer).waitFor();
  }
  // once it is closed no ticket is sent to it: it has to tell of itself while it is open
  await expect.poll(appsAtWork).toContain("corvanta-register");

  // the kitchen's printers are set up on the board: who looks for them here would search in vain
  const help = "Tick it in Settings, Printer Setup.";
  const ticket = { orderId: "soup", kv2PrinterId: "fryer", status: "error", result: { help } };
  const requestedAt = Timestamp.fromMillis(Date.now() - 120_000);
  await cloud.database.transaction((transaction) =>
    transaction.set(`branches/${BRANCH}/printJobs/soup`, { ...ticket, requestedAt }),
  );
  await register.getByText("Tick it on the board, in Settings, Printer Setup.").waitFor();
});
