/*
 * Follows a dish from the owner's editor to a cashier on another device, with a kitchen page
 * signed in beside them. The owner builds the card with its submenu, the cashier sells it, and the
 * test reads the outcome from printed tickets, from the cloud's orders and from both screens.
 * Later steps change the price while the dish lies in a cart, then make the cloud refuse or delay
 * the writes. All of it is one long journey, in which each step needs the state left by those
 * before.
 */
import type { Page } from "playwright";
import { expect, test } from "vitest";
import { PASSWORD } from "../local/demo/accounts";
import { BRANCH, OWNER } from "../local/demo/restaurant";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { logIn, standInForPrinting } from "./browser";
import { card, enterAdminMode, openEditor, press } from "./editor";
import { startDemo } from "./journeys";

const demo = await startDemo();
const { cloud, browser, openCounter } = demo;

async function tap(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) await page.getByRole("main").getByText(name, { exact: true }).first().click();
}

/** Fills the form of a new card. */
async function begin(page: Page, title: string, price: string, behavior: string): Promise<void> {
  await page.locator("#addCardBtn").click();
  await page.getByLabel("Title", { exact: true }).fill(title);
  await page.getByLabel("Price", { exact: true }).fill(price);
  await page.getByLabel("Behavior:").selectOption({ label: behavior });
}

async function save(page: Page): Promise<void> {
  await page.locator("#saveCardPanelBtn").click();
  // Without this wait the next begin could type into the form that is just closing.
  await page.locator("#addCardPanel").waitFor({ state: "hidden" });
}

/**
 * Read from the cloud's database and not from a screen; the prefix keeps the demo's other orders
 * out.
 */
const orders = () =>
  cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .map(({ fields }) => fields as OrderDoc)
    .filter(({ items = [] }) => items.some(({ name }) => name?.startsWith("Fig")));

test("a new dish is sold on the other device at once, and costs what its guest was told", async () => {
  const counter = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  const tickets: string[] = [];
  // Latin-1 makes one character of each byte, so control bytes between the words of a ticket
  // cannot spoil the text that is searched later.
  await standInForPrinting(counter, ({ data = [] }) => {
    tickets.push(Buffer.from(data).toString("latin1"));
    return { success: true };
  });
  await openCounter("Front counter", counter);
  const kitchen = await (await browser.newContext()).newPage();
  await kitchen.goto(`${cloud.address}/kitchen-app.html`);
  await logIn(kitchen, { email: OWNER.email, password: PASSWORD });
  await kitchen.getByText("This page stands in").waitFor();
  const [owner, cashier] = [await openEditor(demo, "Office"), await openEditor(demo, "Pickup counter")];
  await enterAdminMode(owner);

  await tap(owner, "Desserts");
  // The price is typed with a comma on purpose: 7,50 has to count as 7.50 in the sums below.
  await begin(owner, "Fig Plate", "7,50", "Open Submenu");
  await owner.getByLabel("Target Submenu:").selectOption({ label: "+ Create new submenu" });
  // A screenshot is a real JPEG at hand, so the upload needs no image file beside the test.
  const photo = await owner.screenshot({ type: "jpeg" });
  const chooser = owner.waitForEvent("filechooser");
  await press(owner, "Choose image");
  await (await chooser).setFiles({ name: "figs.jpg", mimeType: "image/jpeg", buffer: photo });
  await owner.getByText("Image uploaded. Save card to keep this image URL.").waitFor();
  await save(owner);
  // Opens the new submenu, so that the cards made from here on belong to the dish and not to the
  // desserts.
  await tap(owner, "Fig Plate");
  await begin(owner, "Size", "", "Choice (Requirement)");
  await owner.getByLabel("Choice Key:").fill("size");
  await press(owner, "+ Add Option");
  for (const [at, [label, price]] of [
    ["Small", "0"],
    ["Large", "2"],
  ].entries()) {
    const row = owner.locator(".choice-option-row").nth(at);
    await row.getByPlaceholder("Option label").fill(label!);
    await row.getByPlaceholder("Price").fill(price!);
  }
  await owner.getByLabel("Required").check();
  await save(owner);
  for (const extra of ["Honey", "Walnuts"]) {
    await begin(owner, extra, "1", "Optional (Toggle Add-on)");
    await save(owner);
  }
  await begin(owner, "Ready", "", "Next (Open Submenu / Add to Cart)");
  await owner.getByLabel("Next Action:").selectOption({ label: "Add to Cart" });
  // The same key as that of the choice above, which ties this step to the size.
  await owner.getByLabel("Depends On").fill("size");
  await save(owner);
  // its name is white
  const ground = await card(owner, "Ready").evaluate((step) => getComputedStyle(step).backgroundColor);
  expect(ground).not.toBe("rgb(255, 255, 255)");

  // Puts one plate into the cart and leaves it there: 7.50, 2 for the large size and 1 each for
  // honey and walnuts are 11.50. The cart must be empty before, because innerText fails on a
  // locator that matches two lines.
  const sell = async () => {
    await press(cashier, "Main Menu");
    await tap(cashier, "Desserts", "Fig Plate", "Large", "Honey", "Walnuts", "Ready");
    await expect.poll(() => cashier.locator(".cart-item").innerText()).toMatch(/^\$?.*11\.50/s);
  };
  await tap(cashier, "Desserts");
  expect(await card(cashier, "Fig Plate").locator("img").getAttribute("src")).toContain("figs.jpg");
  await sell();
  await press(cashier, "Kitchen");
  // The ticket has the add-ons before the size, although the size was tapped first.
  await expect.poll(() => tickets.join()).toMatch(/Fig Plate.*Honey.*Walnuts.*Large/s);

  // its price goes up while it lies in a cart: that guest was told the old one
  await sell();
  // Back to the desserts with the plate still in the cart, so that the new price can be seen to
  // arrive before the order is sent.
  await tap(cashier, "Desserts");
  await press(owner, "↩ Back");
  await card(owner, "Fig Plate").getByRole("button", { name: "More" }).click();
  const price = owner.locator(".card-quick-edit .qe-price input");
  const status = owner.locator(".card-quick-edit [role=status]");
  await price.fill("9");
  // There is no save button for this field: typing is enough, and the status tells when the price
  // has been written.
  await status.getByText("saved", { exact: true }).waitFor();
  await card(cashier, "Fig Plate").getByText("$9.00").waitFor();
  await press(cashier, "Kitchen");
  // At the new price the second plate would cost 9 + 2 + 1 + 1 = 13, so two equal totals show that
  // the cart's price was kept.
  await expect.poll(() => orders().map(({ items }) => items?.[0]?.totalPrice)).toEqual([11.5, 11.5]);

  // refused, it is tried again; silent, it is not known until it has arrived
  const path = `branches/${BRANCH}/views/*/menu/*`;
  // The stars cover every card in every view of this branch, and only writes are refused, so both
  // devices can still read.
  cloud.switches.set({ documents: [{ path, refuse: "write" }] });
  await price.fill("10");
  await status.getByText("error: Missing or insufficient permissions.").waitFor();
  cloud.switches.set({});
  // Nothing is typed again after the refusal is lifted, so this can only come from a further
  // attempt of the editor itself.
  await status.getByText("saved", { exact: true }).waitFor();
  await press(cashier, "Main Menu");
  await tap(cashier, "Desserts");
  await card(cashier, "Fig Plate").getByText("$10.00").waitFor();
  // the form begins with what was just typed on the card
  cloud.switches.set({ documents: [{ path, late: "write", lateMs: 2_000 }] });
  // The write takes two seconds, and the form is opened at once, while the cloud still has the 10.
  await price.fill("11");
  await owner.locator(".open-card").getByTitle("Edit card").click();
  await expect.poll(() => owner.locator("#addPrice").inputValue()).toBe("11");
  await press(owner, "Cancel");
  cloud.switches.set({ documents: [{ path, late: "write", lateMs: 12_000 }] });
  await begin(owner, "Fig Cake", "5", "Add to Cart");
  // Not through save, which would wait for the panel to close and miss the message shown in
  // between.
  await owner.locator("#saveCardPanelBtn").click();
  await owner.getByText("Not known yet").waitFor();
  await owner.locator("#addCardPanel").waitFor({ state: "hidden" });
  // A card whose write was in doubt must be there once on both devices, and not a second time from
  // another attempt.
  for (const page of [owner, cashier]) await expect.poll(() => card(page, "Fig Cake").count()).toBe(1);
});
