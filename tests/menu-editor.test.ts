/*
 * Plays a guest who keeps changing a Lunch Box on a page of its own, while the counter's shell
 * stays open in the same browser context. The choices go from the menu to the cart, from there to
 * a payment popup, and as an order through the cloud to the shell's board. One amount is followed
 * all the way, from cart to payment page, and the steps build on each other, so their order
 * matters.
 */
import type { Page } from "playwright";
import { expect, test } from "vitest";
import { BRANCH } from "../local/demo/restaurant";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { startDemo } from "./journeys";

const { cloud, browser, openCounter } = await startDemo();

/** Each where it stands: a card's name can be that of a page, too. */
async function tap(page: Page, ...names: string[]): Promise<void> {
  // One name after the other, since a tap can open the submenu in which the next name stands.
  for (const name of names) await page.getByRole("main").getByText(name, { exact: true }).first().tap();
}

test("a guest who keeps changing the dish pays what the cart said, and the board beside it has the order", async () => {
  // Playwright's tap() throws in a context without hasTouch.
  const device = await browser.newContext({ viewport: { width: 1920, height: 1080 }, hasTouch: true });
  const shell = await openCounter("Front counter", device);
  const counterMenu = shell.frameLocator("#m2Frame").locator("#menuContainer");
  await counterMenu.getByText("Cheeseburger").waitFor({ state: "attached" });
  // Kept for the last step, which expects the counter's menu unchanged after a reload.
  const sold = await counterMenu.textContent();
  const page = await device.newPage();
  await page.goto(`${cloud.address}/new-panel.html`);

  await tap(
    page,
    "Bowls and Plates",
    "Lunch Box",
    "Seared salmon",
    "Steak",
    "Chili Oil",
    "Very hot (+$1.00)",
  );
  await tap(page, "Sesame", "Choose Your Sides", "Coleslaw", "↩ Back");
  await tap(
    page,
    "Sesame",
    "Falafel",
    "Choose Your Sides",
    "Coleslaw",
    "Choose a Drink",
    "Lemonade",
    "Oat Cookie",
  );
  // Green beans are still missing here, so the cart has to refuse the dish and say why.
  await tap(page, "Add to Cart");
  await page.getByText("Please make all required selections first.").waitFor();
  await page.getByRole("button", { name: "OK", exact: true }).tap();
  // The second tap on Oat Cookie takes it off again: the cart's list below has the Lemonade but no
  // cookie.
  await tap(page, "Green beans", "Choose a Drink", "Oat Cookie", "Add to Cart");
  const line = page.locator(".cart-item");
  const said = [
    "Spring Onion",
    "Chili Oil Very hot",
    "Falafel",
    "Coleslaw",
    "Green beans",
    "Lemonade",
    "No sesame",
  ];
  await expect.poll(() => line.locator(".sub-line").allInnerTexts()).toEqual(said);
  await tap(page, "Drinks", "Cola", "Ice", "Large");
  // The Cola is a line of its own by now, so first() is needed to double the Lunch Box alone.
  await line.first().getByTitle("One more").tap();
  // Two boxes at 15.70 make 31.40, the Cola with its size adds 3.25, and 34.65 times 1.08 is shown
  // as $37.42.
  const total = `$${((2 * (13.95 + 1 + 0.75) + 2.25 + 1) * 1.08).toFixed(2)}`;
  await expect.poll(() => page.locator("#cartTotal").innerText()).toBe(total);

  const orders = () =>
    cloud.database
      .query({ collection: `branches/${BRANCH}/orders` })
      .map(({ fields }) => fields as OrderDoc)
      .filter(({ items = [] }) => items.some(({ name }) => name === "Lunch Box"));
  // the guest pays while the order finds its way to the cloud
  cloud.switches.set({ connection: "closed" });
  // Listened for before the tap, or a popup that opens quickly would be missed.
  const opened = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Checkout" }).tap();
  const payment = await opened;
  await payment.locator("#dueBox").getByText(total).waitFor();
  cloud.switches.set({});
  await expect.poll(() => orders().length).toBe(1);
  // Asked a second time because the order has now reached the cloud, which must not change what is
  // due.
  await payment.locator("#dueBox").getByText(total).waitFor();
  await payment.getByRole("button", { name: /^Cash/ }).click();
  await payment
    .getByRole("button", { name: /Done|Receipt/ })
    .first()
    .click();
  await page.getByText("Cart is empty").waitFor();

  await expect.poll(() => orders().map(({ paymentStatus }) => paymentStatus)).toEqual(["paid"]);
  // with the fee on cash
  const paid = `$${orders()[0]!.total!.toFixed(2)}`;
  await shell
    .getByRole("option")
    .filter({ hasText: paid })
    .getByText("Paid", { exact: true })
    .first()
    .waitFor();
  await shell.reload();
  await expect.poll(() => counterMenu.textContent()).toBe(sold);
});
