/*
 * Follows dishes that run out from the kitchen's stock dialog to the menu and cart of another
 * till, against the demo restaurant. The steps build on each other: marks are set, cleared
 * together, prep names are changed, and at last a save fails. Switches of the cloud make writes
 * late or refused where the timing or the failure matters.
 */
import { expect, test } from "vitest";
import { BRANCH } from "../local/demo/restaurant";
import { press } from "./editor";
import { startDemo } from "./journeys";

const { cloud, openCounter } = await startDemo();

const soldOut = () => {
  const { outOfStockByItem } = cloud.database.get(`branches/${BRANCH}/settings/config`)!.fields;
  // An entry can stay in the settings with active set to false, so only the names of active ones
  // count as sold out.
  return Object.entries(outOfStockByItem as object).flatMap(([name, { active }]) => (active ? name : []));
};

test("what the kitchen calls out is refused on every till, and can be had again in one go", async () => {
  const [kitchen, counter] = [await openCounter("Front counter"), await openCounter("Pickup counter")];
  const menu = counter.frameLocator("#m2Frame").getByRole("main");
  await counter.getByRole("button", { name: "New Order" }).click();
  await menu.getByText("Cheeseburger", { exact: true }).waitFor();
  // Goes into the cart before the kitchen calls it out, for the check on a cart that already holds
  // it.
  await menu.getByText("Double Smash", { exact: true }).click();

  await kitchen.getByRole("button", { name: "Settings" }).click();
  await kitchen.getByRole("button", { name: "Out of Stock" }).click();
  await kitchen.getByRole("dialog", { name: "PIN Required" }).waitFor();
  await kitchen.keyboard.type("1111");
  await kitchen.keyboard.press("Enter");
  const stock = kitchen.getByRole("dialog", { name: "Out Of Stock" });
  const row = (name: string) => stock.getByRole("listitem").filter({ hasText: name }).first();
  await stock.getByText(/^Loaded \d+ category/).waitFor();
  await stock.getByRole("searchbox").fill("burgers");
  await row("Cheeseburger").getByText("Out of stock", { exact: true }).click();
  // the next call comes while the first is being saved
  await stock.evaluate((page) => {
    // Save and the next tick are clicked in one go inside the page, so the answer to the save
    // cannot come between them.
    const tickOf = (name: string) =>
      [...page.querySelectorAll("li")]
        .find((row) => row.textContent?.includes(name))!
        .querySelector("input")!;
    page.querySelector<HTMLElement>("footer button:last-child")!.click();
    tickOf("Double Smash").click();
  });
  await row("Cheeseburger")
    .getByText(/^Out until/)
    .waitFor();
  await stock.getByText(/^Loaded \d+ category/).waitFor();
  // The list was loaded again after the save, and the tick set in the meantime must have survived
  // that.
  expect(await row("Double Smash").getByRole("checkbox").isChecked()).toBe(true);
  await press(kitchen, "Save");
  // it is in somebody's cart already
  await counter.frameLocator("#m2Frame").getByText("Out of stock: Double Smash").waitFor();
  await menu.getByText("Out of stock").first().waitFor();
  // The cart must refuse a further one, so the quantity stays at 1.
  await counter.frameLocator("#m2Frame").getByTitle("One more").click();
  expect(await counter.frameLocator("#m2Frame").locator(".qty-text").innerText()).toBe("1");
  // force skips Playwright's own checks on whether the card can be clicked, since the point is
  // what a tap on a sold-out dish does.
  await menu.getByText("Cheeseburger", { exact: true }).click({ force: true });
  await counter.frameLocator("#m2Frame").getByText("Out of stock: Cheeseburger").waitFor();

  // where nothing can be had any more, no order goes on after a reload
  await menu.getByText("Drinks", { exact: true }).click();
  await menu.getByText("Cola", { exact: true }).waitFor();
  await stock.getByRole("searchbox").fill("drinks");
  await row("Drinks").getByText("Out of stock", { exact: true }).click();
  await press(kitchen, "Save");
  await menu.locator(".card-out-of-stock", { hasText: "Drinks" }).waitFor();
  // The counter had Drinks open, which is now sold out as a whole. After the reload it has to show
  // the burgers instead.
  await counter.reload();
  await menu.getByText("Cheeseburger", { exact: true }).waitFor();

  // the demo's own marks were set elsewhere, and stay
  expect(soldOut()).toEqual(expect.arrayContaining(["cheeseburger", "itm_half_chicken"]));
  await stock.getByRole("searchbox").fill("");
  await stock.getByRole("button", { name: "Clear All" }).click();
  await press(kitchen, "Save");
  // Empty means that the demo's own marks are gone as well, not only those of this test.
  await expect.poll(soldOut).toEqual([]);
  await stock.getByText(/^Loaded \d+ category/).waitFor();

  // names are corrected one after the other, and nobody waits between them
  await stock.getByText("Prep", { exact: true }).click();
  await stock.getByText(/^Loaded \d+ prep/).waitFor();
  // Writes to the menu take 5 seconds, so the second rename is entered while the first is still
  // being saved and has to queue.
  cloud.switches.set({ documents: [{ path: "branches/*/views/*/menu/*", lateMs: 5_000, late: "write" }] });
  const [first = "", second = ""] = await stock.locator("li b").allInnerTexts();
  for (const name of [first, second]) {
    await row(name).getByRole("button", { name: "Edit" }).click();
    await kitchen.getByRole("textbox").last().fill(`${name} new`);
    await kitchen.keyboard.press("Enter");
    await kitchen.getByRole("dialog", { name: "Rename" }).getByRole("button", { name: "OK" }).click();
  }
  // The delay is lifted only after the queue has shown itself; then both names must arrive, the
  // second not at the cost of the first.
  await stock.getByText(`Queued "${second}" → "${second} new".`).waitFor();
  cloud.switches.set({});
  await stock.getByText(`Renamed to "${second} new".`).waitFor();
  await row(`${first} new`).waitFor();

  // closed at once: whoever called it out hears all the same that it failed
  cloud.switches.set({ documents: [{ path: "branches/*/settings/config", refuse: "write" }] });
  await stock.getByRole("searchbox").fill("burgers");
  await row("Cheeseburger").getByText("Out of stock", { exact: true }).click();
  // Save and Close in one go: the dialog is already closing when the refusal arrives, so the
  // message has to appear on the kitchen's page outside it.
  await stock.evaluate((page) => {
    page.querySelector<HTMLElement>("footer button:last-child")!.click();
    page.querySelector<HTMLElement>("[aria-label=Close]")!.click();
  });
  await kitchen.getByText("Out of Stock: Failed to save").waitFor();
});
