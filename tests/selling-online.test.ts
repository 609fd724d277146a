/*
 * Plays the restaurant's staff and its guests in separate browser pages against one demo cloud,
 * and checks what one side sees of the other's changes. A test saves something in Settings,
 * follows it on a page of the cloud or in the cloud's database, and writes to that database
 * directly where somebody else is meant to have changed something. `cloud.switches` makes calls
 * fail, come late or lose their answer; an entry without `times` stays in force until the switches
 * are set again. The demo is started once, so what one test saves is still there for the next.
 */
import type { Page } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import type { Fields } from "../local/database/types";
import { BRANCH } from "../local/demo/restaurant";
import { dateText } from "../src/base/time";
import { startDemo } from "./journeys";

const { cloud, browser, openCounter, share } = await startDemo();

/**
 * Reads the document anew on each call, so that it can be polled while the cloud is still working.
 * A missing document throws here.
 */
const settings = () => cloud.database.get(`branches/${BRANCH}/settings/config`)!.fields;

/**
 * The counter is opened only for what this leaves behind in the device. Its page is closed at
 * once, and the tests open pages of their own in the same device.
 */
const takeDevice = share(async (device) => {
  await (await openCounter("Front counter", device)).close();
  return device;
});

async function openSettings(...sections: string[]): Promise<Page> {
  const page = await (await takeDevice()).newPage();
  // Registered before the page goes anywhere, so it is closed even when a later step or the test
  // itself fails. The device stays open for the next test.
  onTestFinished(() => page.close());
  await page.goto(`${cloud.address}/new-panel.html`);
  await page.getByRole("button", { name: "Settings" }).click();
  // The name has to match only the beginning of the button's text, so a section may show more
  // behind its title. It goes into the pattern unescaped, so it must not contain characters with a
  // meaning there.
  for (const name of sections) await page.getByRole("button", { name: new RegExp(`^${name}`) }).click();
  return page;
}

async function uploadToUber(page: Page) {
  // The selector finds the button only while it is not busy, so a second upload waits here until
  // the page has finished with the first.
  await page.locator("#uploadUberMenuBtn:not([aria-busy])").click();
  // The keys go to whatever has the focus, so the dialog must be there before anything is typed.
  await page.getByRole("dialog", { name: "Upload Menu to Uber" }).waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
}

test("a guest orders from the sofa by the link, and hears of new hours and of a holiday", async () => {
  const page = await openSettings("Online Ordering", "Holiday Hours");
  const today = new Date().toLocaleDateString("en-US", { weekday: "long" });
  await page.locator("#onlineOrderSettingsSection").getByLabel(`${today} from`).fill("00:00");
  const until = page.locator("#onlineOrderSettingsSection").getByLabel(`${today} until`);
  await until.fill("");
  // Key by key this enters hours and minutes but neither AM nor PM, which leaves the field half
  // filled. `fill` could not do that, as it sets a whole time, and the field was emptied first so
  // that no earlier half of the day remains.
  await until.pressSequentially("0900");
  await page.locator("#saveOnlineOrderSettingsBtn").click();
  await page.getByText(`❌ Failed to save: ${today}: the time is not complete (AM or PM?).`).waitFor();
  // Together with 00:00 this keeps the restaurant open around the hour at which the test runs, and
  // it is the "Open until 11:59 PM" that the guest reads later.
  await until.fill("23:59");
  // no till would hear of what is paid there, so the link's guests are not sent to it
  await page.getByLabel("Stripe Checkout (Card):").fill("https://pay.example.com/harbor");
  await page.locator("#saveOnlineOrderSettingsBtn").click();
  await page.getByText("✅ Online ordering settings saved.").waitFor();
  await page.getByText("Only this machine can open this link.").waitFor();
  // which is open, whatever is set here
  await page.getByText('Guests with an older link or domain still order from "Counter".').waitFor();
  // nobody has named a domain, so there is nothing to warn of
  expect(await page.getByText("⚠ Domain").count()).toBe(0);
  const link = await page.locator("#onlineOrderLinkOutput").inputValue();

  // A page opened straight from the browser gets a context of its own, so the guest shares neither
  // storage nor sign-in with the staff's device.
  const guest = await browser.newPage();
  // staff have uploaded the photos in the restaurant's network, where no guest's browser may look for them
  await guest.route(
    "**/online-order/menu*",
    async (route) => {
      const menu = await (await route.fetch()).text();
      await route.fulfill({
        body: menu.replaceAll("/demo/pictures/", "http://192.168.1.5:8080/v0/b/demo/o/"),
      });
    },
    { times: 1 },
  );
  // The wait starts before the page is opened, because the photo may be asked for while it loads.
  // The request must go to the cloud's own address, although the menu named one in the
  // restaurant's network.
  const photo = guest.waitForRequest(/\/v0\/b\/demo/);
  await guest.goto(link);
  await guest.getByText("Open until 11:59 PM").waitFor();
  expect((await photo).url()).toContain(`${cloud.address}/`);
  await guest.getByRole("button", { name: "Brownie" }).click();
  await guest.getByRole("button", { name: "Add" }).click();
  await guest.getByRole("button", { name: "Bottled Water" }).click();
  await guest.getByRole("button", { name: "Add" }).click();
  await guest.getByRole("button", { name: "Cheeseburger" }).click();
  // Labels match by a part of their text unless `exact` is given, so a longer one that contains
  // this word would match too.
  await guest.getByLabel("Medium", { exact: true }).check();
  await guest.getByRole("button", { name: "Add" }).click();
  await guest.getByText("8% tax is added.").waitFor();
  await guest.getByLabel("Your name").fill("Sofia");
  // the last bottle is sold meanwhile, and one of the choices is gone
  const markOf = (label: string) => ({ id: label, label, active: true });
  const outOfStockByItem = { water: markOf("Bottled Water"), medium: markOf("Medium") };
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, { outOfStockByItem }),
  );
  // This first attempt makes no order. The page takes off what is gone and leaves the rest: the
  // burger stays without its Medium, so its Doneness has to be chosen again before the next
  // attempt.
  await guest.getByRole("button", { name: "Place order" }).click();
  await guest.getByText("taken off your order: Bottled Water, Medium (Cheeseburger).").waitFor();
  await guest.locator("aside").getByRole("button", { name: "House sauce Doneness: choose 1." }).click();
  await guest.getByLabel("Well done").check();
  await guest.getByRole("button", { name: "Change" }).click();
  // the order arrives, and a proxy's page comes back in place of the answer
  await guest.route(
    "**/online-order/order*",
    async (route) => {
      // The request really goes through to the cloud, so the order exists although the guest is
      // shown an error. Without this line the test would cover a lost request instead of a lost
      // answer.
      await route.fetch();
      await route.fulfill({ status: 502, contentType: "text/html", body: "<h1>Bad gateway</h1>" });
    },
    { times: 1 },
  );
  await guest.getByRole("button", { name: "Place order" }).click();
  await guest
    .getByText("No answer yet. Your order may have arrived: tap again, it is not made twice.")
    .waitFor();
  await guest.reload();
  // A locator is looked up anew at each use, so the same one serves again after the later reloads.
  // The time at the start, as in "7:05 PM: Order", tells this line from the plain confirmation
  // that begins with "Order".
  const last = guest.getByText(/^\d+:\d\d [AP]M: Order \S+ is at the restaurant/);
  await last.waitFor();
  await guest.getByRole("button", { name: "French Fries" }).click();
  await guest.getByRole("button", { name: "Add" }).click();
  await guest.getByLabel("Your name").fill("Sofia");
  // The first tap after the lost answer is still about the order already sent, so the fries are
  // left out of it and the page says so. The next tap sends them as an order of their own.
  await guest.getByRole("button", { name: "Place order" }).click();
  await guest
    .getByText(/^Order \S+ is at the restaurant.* as you first sent it\. What you have added/)
    .waitFor();
  await guest.getByRole("button", { name: "Place order" }).click();
  await guest.getByText(/^Order \S+ is at the restaurant[^:]*card\.$/).waitFor();
  const orders = cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  const dishes = orders.flatMap(({ fields }) => (fields.customerName === "Sofia" ? [fields.items] : []));
  const named = (...names: string[]) => names.map((name) => expect.objectContaining({ name }));
  // The count is what rules out a duplicate, since `arrayContaining` alone would let a third order
  // pass. Within an order the dishes must match in number and sequence, so the first one has no
  // Bottled Water left in it.
  expect(dishes).toHaveLength(2);
  expect(dishes).toEqual(expect.arrayContaining([named("Brownie", "Cheeseburger"), named("French Fries")]));

  await page.getByLabel("Holiday 1: date").fill(dateText(Date.now()));
  await page.locator("#uberSettingsSection").getByText("Closed", { exact: true }).click();
  await page.locator("#uberHolidayStoreIdInput").fill("harbor");
  // somebody else saves another date in the same moment
  const newYear = { "2031-01-01": { open_time_periods: [{ start_time: "10:00", end_time: "14:00" }] } };
  await cloud.database.transaction((transaction) =>
    transaction.merge(`branches/${BRANCH}/settings/config`, { kioskHolidayHours: newYear }),
  );
  await page.locator("#saveUberHolidayHoursBtn").click();
  await page.getByText("✅ Holiday hours saved for Online Order/Kiosk and synced to Uber").waitFor();
  // One date is today's from the form, the other is 2031-01-01, which was written after the form
  // had been opened. Had the form stored its own list as a whole, there would be one.
  expect(Object.keys(settings().kioskHolidayHours as object)).toHaveLength(2);
  await guest.reload();
  await guest.getByText("Closed for a holiday").waitFor();
  // a phone may open the page anew at any time, and his order is still there to read
  await last.waitFor();
  // Takes the number out of the text on the page: from "Order #12 is at the restaurant" it gets
  // "12". The name is compared as well below, because other orders in the branch are not his.
  const [, number] = /#(\S+)/.exec(await last.innerText())!;
  const isHis = ({ customerName, displayNumber }: Fields) =>
    customerName === "Sofia" && displayNumber === number;
  // `orders` was read before the holiday was set, which does no harm, as only the path is taken
  // from it.
  const { path } = orders.find(({ fields }) => isHis(fields))!;
  await cloud.database.transaction((transaction) => transaction.merge(path, { status: "cancelled" }));
  // he takes his phone out again
  await guest.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await guest.getByText(`The restaurant has cancelled order #${number}.`).waitFor();
  // a date that was entered by mistake goes again, also the last one, and when Uber hears of it only the second time
  const dates = page.locator(".uber-holiday-row");
  // The rows are counted once at the start, and each removal moves the next row up to the first
  // place. With two dates the loop runs for `left` 2 and 1.
  for (let left = await dates.count(); left > 0; left--) await dates.first().getByText("Remove").click();
  cloud.switches.set({ calls: [{ name: "uberUpdateHolidayHours", refuse: "internal", times: 1 }] });
  await page.locator("#saveUberHolidayHoursBtn").click();
  await page.getByText("❌ Failed to save Uber holiday hours").waitFor();
  // Our own hours are stored although Uber has refused, so the two differ at this point. The
  // second save finds no date left to remove and must still call Uber.
  expect(settings().kioskHolidayHours).toEqual({});
  await page.locator("#saveUberHolidayHoursBtn").click();
  await page.getByText("✅ Holiday hours saved for Online Order/Kiosk and synced to Uber").waitFor();

  // somebody orders after closing time, and his phone keeps the page until the next day
  const setHolidays = (onlineOrderHolidayHours: Fields) =>
    cloud.database.transaction((transaction) =>
      transaction.update(`branches/${BRANCH}/settings/config`, { onlineOrderHolidayHours }),
    );
  // From here on the test moves the guest's time by hand. The reload lets the page set up its
  // timers under this clock.
  await guest.clock.install();
  await guest.reload();
  await guest.getByRole("button", { name: "Brownie" }).click();
  await guest.getByRole("button", { name: "Add" }).click();
  // An entry without opening periods closes the whole day. The guest's page has not heard of it
  // yet, so he learns it from the answer to his order.
  await setHolidays({ [dateText(Date.now())]: {} });
  await guest.getByRole("button", { name: "Place order" }).click();
  await guest.getByText("Closed for a holiday. The restaurant takes no orders now.").waitFor();
  await guest.getByText("Closed for a holiday. You can read the menu").waitFor();
  // The wait for the menu is set up before the time jumps by 61 seconds, or the answer could come
  // too early to be noticed. It shows that a closed page keeps asking.
  await Promise.all([guest.waitForResponse(/online-order\/menu/), guest.clock.fastForward("01:01")]);
  await setHolidays({});
  // The clock jumps at once, but the menu's answer takes real time. So each look moves on another
  // 61 seconds and reads what the page says by then, until the change has arrived.
  const lookLater = async () => {
    await guest.clock.fastForward("01:01");
    return guest.locator("#state").innerText();
  };
  await expect.poll(lookLater).toBe("Open until 11:59 PM");
  expect(await guest.getByText("takes no orders now").count()).toBe(0);
  await guest.locator("aside").getByRole("button", { name: "Brownie" }).waitFor();

  // whoever has the old link is not let in by it any more
  await page.locator("#generateOnlineOrderLinkBtn").click();
  await page.getByRole("button", { name: "Rotate", exact: true }).click();
  // The field shows the old link until the new one is made. The guest's page must not be reloaded
  // before that, as the old link would still work.
  await expect.poll(() => page.locator("#onlineOrderLinkOutput").inputValue()).not.toBe(link);
  await guest.reload();
  await guest.getByText("This link does not work any more.").waitFor();
});

test("Settings say which menu guests have at Uber, whether it refuses, is silent or its answer gets lost", async () => {
  const page = await openSettings("Holiday Hours");
  const status = page.locator("#uberMenuStatus");
  await page.locator("#uberHolidayStoreIdInput").fill("pier");
  await page.locator("#uberMenuViewSelect").selectOption("delivery");
  // The page builds its message from these parts: the text from `uberBody`, then the status and
  // the request's id in brackets.
  const details = { uberBody: { message: "The store is under review." }, status: 409, requestId: "req_7" };
  cloud.switches.set({ calls: [{ name: "uberUploadMenu", refuse: "internal", details }] });
  await uploadToUber(page);
  const refused =
    "The store is under review. (HTTP 409 | request_id=req_7) Guests still have the earlier menu.";
  await status.getByText(refused).waitFor();
  expect(settings().uberMenuLastSyncMode).toBeUndefined();

  // The upload takes 15 seconds and is carried out, but its answer never reaches the page. "Full
  // reconcile done" must therefore come from what the cloud has recorded in the settings.
  cloud.switches.set({ calls: [{ name: "uberUploadMenu", lateMs: 15_000, loseAnswer: true }] });
  await uploadToUber(page);
  await status.getByText("Uber has not answered yet. Guests still have the earlier menu.").waitFor();
  await page.locator("#uberMenuViewSelect").selectOption("bar");
  await status.getByText("Full reconcile done").waitFor();
  await expect.poll(() => settings().uberMenuLastSyncMode).toBe("full_reconcile");
  // what was chosen meanwhile stays
  expect(settings()).toMatchObject({ uberMenuViewId: "bar", uberMenuLastViewId: "delivery" });
  // The same view as in the last upload that worked. With "bar" still chosen there would be
  // something to change, and "No changes detected." would not come.
  await page.locator("#uberMenuViewSelect").selectOption("delivery");

  cloud.switches.set({});
  await uploadToUber(page);
  await status.getByText("No changes detected.").waitFor();
  const guest = await browser.newPage();
  await guest.goto(`${cloud.address}/platforms?store=pier`);
  await guest.getByRole("button", { name: "Wings" }).waitFor();
});

test("OrderOut learns our dishes with a key that nobody can read afterwards", async () => {
  const page = await openSettings("Online Ordering");
  const key = "oo-secret-key-4711";
  await page.getByRole("button", { name: "Set up" }).click();
  await page.getByLabel("OrderOut API Key:").fill(key);
  await page.getByRole("button", { name: "Load Menus" }).click();
  await page.locator("#orderOutMenuIdSelect").selectOption("oo_all_day");
  expect(await page.getByLabel("OrderOut API Key:").inputValue()).toBe("");
  await expect.poll(() => settings().orderOutRestaurantId).toBe("oo_harbor");
  await page.getByRole("button", { name: "Update IDs" }).click();
  await page.getByRole("dialog", { name: "Update IDs" }).waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
  // The last step that needs the key is over once this list is shown, so the search below covers
  // what the whole sequence has left behind.
  await page.getByText(/^Unmatched Items \(\d+\)/).waitFor();
  const stored = cloud.database.query({ collection: `branches/${BRANCH}/settings` });
  // As one text the key is found at whatever depth it lies. `localStorage` is spread into a plain
  // object first, because the page can hand over only plain data.
  expect(JSON.stringify([stored, await page.evaluate(() => ({ ...localStorage }))])).not.toContain(key);
});

test("online ordering is not changed by halves: without a connection it stays, and what was typed can be saved later", async () => {
  const page = await openSettings("Online Ordering");
  await page.getByLabel("Stripe Checkout (Card):").fill("https://pay.example.com/harbor");
  await page.getByRole("button", { name: "Set up" }).click();
  await page.getByLabel("Restaurant address for delivery search:").fill("1 Pier Road");
  cloud.switches.set({ connection: "closed" });
  await page.locator("#saveOnlineOrderSettingsBtn").click();
  await page.getByText("❌ Failed to save: Nothing was saved").waitFor();
  cloud.switches.set({});
  // The address stands for the whole form: it must not be in the cloud after the failure, and the
  // next click saves it without its being typed again.
  expect(settings().deliveryRestaurantAddress).not.toBe("1 Pier Road");
  await page.locator("#saveOnlineOrderSettingsBtn").click();
  await expect.poll(() => settings().deliveryRestaurantAddress).toBe("1 Pier Road");
  // A document apart from the settings, which receives the payment link after the save; hence the
  // polling.
  const view = () => cloud.database.get(`branches/${BRANCH}/views/kiosk`)!.fields;
  await expect.poll(() => view().onlineOrderPaymentLink).toBe("https://pay.example.com/harbor");
});
