/*
 * Follows a menu from the till where it is edited to the till where it is sold, with a kitchen
 * page that sends the tickets on. Each till runs in a browser context of its own, so a change can
 * reach the other one only through the cloud. The single test builds on itself: the category from
 * its first step is the place of a later item, and the imported items are the base of later
 * counts. Saves are also tried while the cloud refuses or stays silent, and at the end a second
 * view is filled while the counter keeps its own menu.
 */
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import { logIn, standInForPrinting } from "./browser";
import { startDemo } from "./journeys";
import { card, enterAdminMode, press, startOrder, type Till, tap } from "./till";

const { cloud, browser, openCounter } = await startDemo();

/** The printers that got a ticket. */
const papers: string[] = [];

async function openTill(): Promise<Till> {
  const device = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
  await standInForPrinting(device, ({ printerName, ipAddress = "" }) => {
    papers.push(printerName || ipAddress);
    return { success: true };
  });
  const page = await openCounter("Front counter", device);
  return startOrder(page);
}

const says = ({ screen }: Till, text: string) => screen.getByText(text).first().waitFor();

/** Whoever types a name and a price has said enough. */
async function add(till: Till, title: string, price = "", place = ""): Promise<void> {
  // Fills the form but does not send it, so that a test can add to it first or choose how to save.
  // Without a place the item goes where the form puts it by itself.
  await press(till, "Add Item");
  if (place) await till.screen.getByRole("button", { name: place }).click();
  await till.screen.getByLabel("Title").fill(title);
  await till.screen.getByLabel("Price").fill(price);
}

/**
 * Sends the form without waiting for an outcome, for saves that are meant to fail or to be kept
 * back.
 */
const save = (till: Till) => till.page.keyboard.press("Enter");

/**
 * For saves that must succeed: the dialog goes away only then, and the next step would else type
 * into the old form.
 */
async function saved(till: Till): Promise<void> {
  await save(till);
  await till.screen.getByRole("dialog").waitFor({ state: "detached" });
}

/**
 * Counts in the cloud's database and not on a screen, so an item that is merely kept on the device
 * does not count.
 */
const countItems = (view = "main") =>
  cloud.database.query({ collection: `branches/ZEL_MAIN/views/${view}/menu/menustate/m2QuickItems` }).length;

async function bringIn(till: Till): Promise<void> {
  // The wait starts before the press: the event would be missed if it fired before somebody
  // listened.
  const chooser = till.page.waitForEvent("filechooser");
  await press(till, "Import QuickItems");
  await (await chooser).setFiles(
    fileURLToPath(new URL("../local/demo/menu/lunch-menu.json", import.meta.url)),
  );
  await press(till, "Continue");
  await press(till, "Replace");
  const said = till.screen.locator(".ui-toast").filter({ hasText: "✅ Imported 13 quick items." });
  // Closed so that a second import is not taken for done because of the message from the first.
  await said.getByRole("button", { name: "Close" }).click();
}

test("tomorrow's lunch is put up at one till and sold at the other, and each save says how it ended", async () => {
  const [owner, other] = [await openTill(), await openTill()];
  // it orders the tickets of each station
  const kitchen = await (await browser.newContext()).newPage();
  await kitchen.goto(`${cloud.address}/kitchen-app.html`);
  await logIn(kitchen, { email: OWNER.email, password: PASSWORD });
  await kitchen.getByText("This page stands in").waitFor();
  await enterAdminMode(owner);

  await add(owner, "Lunch", "", "New category");
  await saved(owner);
  await add(owner, "Salmon");
  await owner.screen.getByRole("checkbox", { name: "Bar" }).check();
  await saved(owner);
  await tap(owner, "Salmon");
  // A comma is typed as the decimal sign. With the option for 0,5 the cart has to come to 14.50 +
  // 0.50 = 15.00.
  await add(owner, "Large", "14,50");
  await saved(owner);
  await press(owner, "Customization");
  await owner.screen.getByLabel("Option label").first().fill("Wasabi");
  await owner.screen.getByLabel("Price").first().fill("0,5");
  await saved(owner);

  // whoever is served before all of it has arrived is served from the menu as it was
  const serve = async () => {
    for (const name of ["Lunch", "Salmon", "Large"]) await tap(other, name);
    const isWhole = (await card(other, "Wasabi").count()) > 0;
    // Empties the cart again, so that a try with half a menu does not leave a second salmon for
    // the next one.
    if (!isWhole) await press(other, "Clear");
    return isWhole;
  };
  await expect.poll(serve, { interval: 1_000 }).toBe(true);
  await tap(other, "Wasabi");
  await expect
    .poll(() => other.screen.locator(".cart-item").innerText())
    .toMatch(/\$15\.00.*Salmon.*Large.*Wasabi/s);
  await press(other, "Kitchen");
  await expect.poll(() => papers).toContain("Bar");
  await other.page.getByRole("button", { name: "New Order" }).click();

  await bringIn(owner);
  const items = countItems();
  await bringIn(owner);
  // The second import replaces the first; if it added to it, the count would have grown by 13.
  expect(countItems()).toBe(items);

  // refused: nothing that was typed is lost
  cloud.switches.set({ documents: [{ path: "branches/*/views/*/menu/*/*/*", refuse: "write" }] });
  await add(owner, "Soup of the Day", "6,50", "In Lunch");
  await save(owner);
  await says(owner, "❌ Cloud save denied.");
  expect(await owner.screen.getByLabel("Title").inputValue()).toBe("Soup of the Day");
  // silent: it is kept, and arrives by itself
  cloud.switches.set({ connection: "silent" });
  // The form is still open with what was typed, so Enter sends the same item once more.
  await save(owner);
  await says(owner, "The change is kept on this device.");
  await says(owner, "will be saved once the connection is back");
  await card(owner, "Soup of the Day").waitFor();
  cloud.switches.set({});
  await press(other, "Lunch");
  await card(other, "Soup of the Day").waitFor();
  // One more and not two: the refused try left nothing behind, and the kept one arrived once.
  expect(countItems()).toBe(items + 1);

  // the counter sells on from its menu while somebody fills another
  await press(owner, "Add View");
  await owner.screen.locator("#newViewName").fill("Late");
  await save(owner);
  const form = owner.screen.getByRole("dialog");
  // a busy cloud may be too slow to answer, and the form says what to do then
  const isAdded = async () => {
    if (await form.getByText('Press "Add View" again').isVisible()) await save(owner);
    return (await form.count()) === 0;
  };
  await expect.poll(isAdded).toBe(true);
  await add(owner, "Snacks");
  await saved(owner);
  // The new view holds nothing but the category just added, so nothing was copied from the main
  // one.
  expect(countItems("late")).toBe(1);
  await press(owner, "Exit Admin");
  await press(owner, "Not yet");
  // The counter is back on the menu it sells from, although the view "Late" was the last one
  // edited.
  await card(owner, "Lunch").waitFor();
  // also when it is opened once more
  await enterAdminMode(owner);
  await owner.screen.getByLabel("View").selectOption("Late");
  await card(owner, "Snacks").waitFor();
  await press(owner, "Exit Admin");
  await says(owner, "Settings, Device");
  await press(owner, "Not yet");
  await card(owner, "Lunch").waitFor();
});
