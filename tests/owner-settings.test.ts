/*
 * Follows two owner actions, a sold-out mark and a new tax rate, from the photo menu to another
 * counter, to the owner's open cart and into the stored order. The owner's page shares a browser
 * context with the pickup counter, while the front counter is a separate device that learns of the
 * mark through the cloud. The cart is filled before either change, so its total shows whether the
 * new rate reaches an order already begun.
 */
import { expect, test } from "vitest";
import { BRANCH } from "../local/demo/restaurant";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { startDemo } from "./journeys";

const { cloud, openCounter } = await startDemo();

test("what the owner changes at the photo menu holds at the counter, and in the cart that is open", async () => {
  const counter = await openCounter("Front counter");
  const menu = counter.frameLocator("#m2Frame").getByRole("main");
  const owner = await (await openCounter("Pickup counter")).context().newPage();
  await owner.goto(`${cloud.address}/new-panel.html`);
  const cards = owner.getByRole("main");
  for (const name of ["Drinks", "Cola", "Ice", "Large"]) {
    await cards.getByText(name, { exact: true }).first().click();
  }
  await owner.getByRole("button", { name: "Main Menu" }).click();
  await cards.getByText("Burgers", { exact: true }).click();
  await expect.poll(() => owner.locator("#cartTotal").innerText()).toBe("$3.51");

  await owner.getByRole("button", { name: "Admin Mode" }).click();
  const cheeseburger = cards.locator(".photo-card", { hasText: "Cheeseburger" });
  await cheeseburger.getByRole("button", { name: "Out of Stock" }).click();
  await owner.getByRole("button", { name: "1 hour" }).click();
  await cheeseburger.getByRole("button", { name: "Out of Stock ON" }).waitFor();
  await counter.getByRole("button", { name: "New Order" }).click();
  await menu.locator(".card-out-of-stock", { hasText: "Cheeseburger" }).waitFor();

  await owner.locator("#settingsIcon").click();
  await owner.locator("#taxRateInput").fill("10");
  await owner.getByRole("button", { name: "Save Tax Rate" }).click();
  await owner.getByText("The tax rate is 10% now.").waitFor();
  await owner.keyboard.press("Escape");
  await owner.getByRole("button", { name: "Exit Admin" }).click();
  // The new rate applies to the open cart: 3.25 plus 10% is 3.575, shown as $3.58. Before, $3.51
  // was 3.25 plus 0.26.
  await expect.poll(() => owner.locator("#cartTotal").innerText()).toBe("$3.58");
  await owner.getByRole("button", { name: "Kitchen" }).click();
  const ordered = () =>
    cloud.database
      .query({ collection: `branches/${BRANCH}/orders` })
      .map(({ fields }) => fields as OrderDoc)
      .filter(({ total }) => total === 3.58)
      .map(({ tax }) => tax);
  // Comparing the whole list also shows that one order, not two, came of the tap.
  await expect.poll(ordered).toEqual([0.33]);
});
