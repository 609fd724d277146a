/*
 * Changes settings at a counter as its staff would and checks where each change ends up: on that
 * counter alone, on the branch, or nowhere if it is refused. The page is read through what it
 * shows and its `localStorage`, the cloud through its database, and direct writes to the database
 * play another counter or the owner. Two counters are shared between tests, so a test that uses
 * one leaves it at the board with Settings closed. The branch's settings carry over as well, and a
 * fee set in one test is still there in a later one.
 */
import type { Page } from "playwright";
import { expect, test } from "vitest";
import type { Fields } from "../local/database/types";
import { BRANCH, COUNTER, deviceIdIn } from "../local/demo/restaurant";
import { createOrderCheck } from "../local/functions/order-check";
import { dayKey } from "../src/base/time";
import { startDemo } from "./journeys";

const { cloud, openCounter, shareCounter } = await startDemo();
const takeFrontCounter = shareCounter("Front counter");
const takePickupCounter = shareCounter("Pickup counter");

/**
 * `key` stands in the selector without quotes, so it has to be a plain word. Settings opens from
 * the board, so nothing may cover its button.
 */
async function openTile(page: Page, key: string) {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.locator(`[data-ps-tile=${key}]`).click();
}

async function enterPin(page: Page) {
  await page.getByRole("dialog", { name: "PIN Required" }).waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
}

/**
 * `exact` matters for short names: "Pay" or "OK" would otherwise also match longer names that
 * contain them.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * The front counter's own document. What is set for one counter is read here, what holds for the
 * restaurant in `ofBranch`.
 */
const DEVICE = `branches/${BRANCH}/devices/${deviceIdIn(BRANCH, COUNTER)}`;
const ofDevice = () => cloud.database.get(DEVICE)!.fields;
const ofBranch = () => cloud.database.get(`branches/${BRANCH}/settings/config`)!.fields;
/**
 * The size in pixels as the browser has worked it out, without its unit: "17.6px" gives 17.6. It
 * is taken from the first order on the board, so there must be at least one.
 */
const typeSize = (page: Page) =>
  page
    .getByRole("option")
    .first()
    .evaluate((card) => Number.parseFloat(getComputedStyle(card).fontSize));

test("larger type and another menu stay with their counter, through a start without the cloud", async () => {
  const [counter, pickup] = [await takeFrontCounter(), await takePickupCounter()];
  const before = await typeSize(counter);
  await openTile(counter, "device");
  await counter.getByRole("radio", { name: "Bar" }).click();
  await press(counter, "Apply");
  await enterPin(counter);
  await counter.getByText("Saved: Bar").waitFor();
  expect(ofDevice().viewId).toBe("bar");
  await counter.keyboard.press("Escape");
  // what the owner sets for it from elsewhere is newer than that choice
  for (const viewId of ["delivery", "main", "bar"]) {
    await cloud.database.transaction((transaction) => transaction.update(DEVICE, { viewId }));
    // The page looks at its document again on this event, so the test need not wait for it to ask
    // by itself.
    await counter.evaluate(() => dispatchEvent(new Event("online")));
    // The frame is looked up on each try, because it may be missing or replaced while the menu
    // changes. The "&" at the end makes sure that the whole id is compared.
    await expect.poll(() => counter.frame({ url: /m2\.html/ })?.url()).toContain(`viewId=${viewId}&`);
  }
  // what the cloud has set for the new device comes a moment later, and its type has the size that fits five columns
  await expect.poll(() => pickup.evaluate(() => localStorage["ps:ordersCols"])).toBe("5");
  // Kept for the end, where the other counter's type must still have this size.
  const elsewhere = await typeSize(pickup);

  cloud.switches.set({ connection: "closed" });
  await openTile(counter, "display");
  // Two steps of 5 make a scale of 1.1, so type of 20 pixels becomes 22. The comparison allows for
  // a rounding difference below 0.05.
  await counter.getByTitle("Orders Font +5").click();
  await counter.getByTitle("Orders Font +5").click();
  await counter.keyboard.press("Escape");
  expect(await typeSize(counter)).toBeCloseTo(before * 1.1, 1);
  // With the connection still closed the size can come only from what the counter has stored
  // itself.
  await counter.reload();
  await counter.getByRole("option").first().waitFor();
  expect(await typeSize(counter)).toBeCloseTo(before * 1.1, 1);

  // what was set elsewhere before is older than the choice of the person at the counter
  await cloud.database.transaction((transaction) =>
    transaction.set(DEVICE, {
      ...ofDevice(),
      psOrdersFontScale: 0.7,
      psOrdersRows: 4,
      psPanelPrintViaKitchenEnabled: true,
      psPanelPrintViaKitchenDeviceId: "grill",
    }),
  );
  cloud.switches.set({});
  // The two sides are joined field by field. The scale was changed here while the cloud was away,
  // so 1.1 replaces the 0.7 up there; the rows were not touched here, so the cloud's 4 comes down.
  await expect.poll(() => ofDevice().psOrdersFontScale).toBe(1.1);
  await expect.poll(() => counter.evaluate(() => localStorage["ps:ordersRows"])).toBe("4");
  const viaKitchen = await counter.evaluate(
    (branch) => localStorage[`ps:panelPrintViaKitchen:v1:${branch}`],
    BRANCH,
  );
  // Two separate fields of the device's document arrive at the counter as one stored object.
  expect(JSON.parse(viaKitchen)).toEqual({ enabled: true, deviceId: "grill" });
  await press(counter, "New Order");
  await counter.frameLocator("#m2Frame").getByRole("main").getByText("Brownie").first().waitFor();
  expect(await typeSize(pickup)).toBe(elsewhere);
  await counter.keyboard.press("Escape");
});

test("a fee holds on all tills once the branch has it, and a refused one on none", async () => {
  const config = `branches/${BRANCH}/settings/config`;
  // Set before the counter opens, so the page starts without having seen the branch's fees.
  cloud.switches.set({ documents: [{ path: config, refuse: "read" }] });
  const page = await openCounter("Front counter");
  // Signs in an employee who is not the boss. That is why the page later points to the boss's PIN
  // and does not show the reader's ID.
  await page.evaluate((branch) => {
    const employee = { id: "kim", name: "Kim", roleId: "shift_lead" };
    localStorage[`zel:employeeSession:v1:${branch}`] = JSON.stringify(employee);
  }, BRANCH);
  await openTile(page, "payment");
  const fee = page.getByRole("group", { name: "Fee 2" });
  // before they are known they would be changed from a guess
  await page.getByText("Loading…", { exact: true }).waitFor();
  // `count` does not wait, so it says something only because "Loading…" has been seen first.
  expect(await fee.count()).toBe(0);
  cloud.switches.set({});
  await fee.waitFor();
  await page.getByText("Open Reports with the boss's PIN").waitFor();
  expect(await page.getByLabel("Stripe Reader ID").count()).toBe(0);
  // taken for 0 it would end a fee
  await fee.getByLabel("Value").fill("three");
  // The value is taken over when the field loses the focus, which is what Tab does. This one is
  // turned down before a PIN is asked for.
  await fee.getByLabel("Value").press("Tab");
  await page.getByText('"three" is no amount').waitFor();
  // Reading works and only writing is refused, so the page knows the fees, asks for the PIN and
  // fails at the last step. The field then returns to the 0 that the branch still has.
  cloud.switches.set({ documents: [{ path: config, refuse: "write" }] });
  await fee.getByLabel("Value").fill("3");
  await fee.getByLabel("Value").press("Tab");
  await enterPin(page);
  await page.getByText("The fee stays as it was.").waitFor();
  await expect.poll(() => fee.getByLabel("Value").inputValue()).toBe("0");

  cloud.switches.set({});
  await fee.getByLabel("Value").fill("3");
  await fee.getByLabel("Value").press("Tab");
  await enterPin(page);
  await fee.getByText("Enabled").click();
  await enterPin(page);
  await page.getByText("• Cleaning Fee: 3.00% on card (front)").waitFor();
  // The list must have exactly three entries. The empty object accepts whatever the third one
  // holds.
  expect(ofBranch().serviceFees).toMatchObject([{ name: "Online fee" }, { enabled: true, value: 3 }, {}]);
});

test("sizes on the guests' screen are changed from what another counter has made of them meanwhile", async () => {
  const page = await takeFrontCounter();
  await openTile(page, "customer");
  await enterPin(page);
  const size = page.locator("[name=settingsCustomerPhoneSizeInput]");
  await size.waitFor();
  await cloud.database.transaction((transaction) =>
    transaction.update(`branches/${BRANCH}/settings/config`, { customerViewPhoneFontSize: 40 }),
  );
  // The open form has to follow the other counter first. The next tap then gives 41, which is 40
  // and 1; counted from the size shown earlier it would undo the other change.
  await expect.poll(() => size.inputValue()).toBe("40");
  await page.getByTitle("Phone +1").click();
  await expect.poll(() => ofBranch().customerViewPhoneFontSize).toBe(41);
  await page.keyboard.press("Escape");
});

test("a guest who has been told the total pays that, whatever fee is set meanwhile", async () => {
  const setFee = (value: number) =>
    cloud.database.transaction((transaction) => {
      // The second fee may still be on from an earlier test, so it is turned off, and the third
      // alone changes what cash costs. The list is written back whole.
      const [first, second, ofCash] = ofBranch().serviceFees as Fields[];
      const serviceFees = [first!, { ...second, enabled: false }, { ...ofCash, enabled: true, value }];
      transaction.update(`branches/${BRANCH}/settings/config`, { serviceFees });
    });
  await setFee(1);
  const page = await takePickupCounter();
  const fees = () => page.evaluate((branch) => localStorage[`ps:serviceFeesConfig:${branch}`], BRANCH);
  // The till must know the first fee before the payment opens, or the total might be told without
  // it.
  await expect.poll(fees).toContain('"value":1');
  await page.getByRole("option").filter({ hasText: "Unpaid" }).first().click();
  await press(page, "Pay");
  const payment = page.frameLocator("#paymentFrame");
  // a fee belongs to a way to pay, so each names what it costs
  const total = () => payment.locator("[data-method=cash]").innerText();
  await expect.poll(total).toContain("$");
  const told = await total();
  await setFee(50);
  // Only once the till has heard of the 50 does an unchanged total prove anything. The new fee
  // counts when the payment is opened again.
  await expect.poll(fees).toContain('"value":50');
  expect(await total()).toBe(told);
  await payment.getByRole("button", { name: "Back" }).click();
  await press(page, "Pay");
  await expect.poll(total).not.toBe(told);
  await payment.getByRole("button", { name: "Back" }).click();
});

test("an order that no longer adds up is named in Settings until it is put right", async () => {
  const page = await takeFrontCounter();
  const check = createOrderCheck(cloud.database, Date.now);
  // Two runs over the same orders must not count them twice: the badge below still says 2.
  for (let run = 0; run < 2; run++) await check();
  await press(page, "Settings");
  const tile = page.locator("[data-ps-tile=health]");
  await tile.getByText("!", { exact: true }).waitFor();
  await tile.click();
  // Returns the polling assertion rather than the text, so the caller adds `toBe` and waits on
  // that.
  const text = (id: string) => expect.poll(() => page.locator(`#${id}`).innerText());
  await text("psHealthBadgeText").toBe("2 new orders need review");
  const list = page.locator("#psHealthList");
  const rows = await list.getByRole("listitem").allInnerTexts();
  const wrong = rows.filter((row) => row.startsWith("NEW")).map((row) => row.split(/\s+/).join(" "));
  // Sorted as text, "#12" comes before "#5", whatever the order on the page. Whether the first was
  // paid by card or in cash varies, and the field to correct is chosen from that.
  expect(wrong.sort()).toEqual([expect.stringMatching(/^NEW #12 Paid, C(ard|ash)$/), "NEW #5 Total"]);
  const way = wrong[0]!.endsWith("Card") ? "cardPaid" : "cashPaid";

  // what could not be read is no good news
  const reports = `branches/${BRANCH}/reconciliationReports`;
  cloud.switches.set({ documents: [{ path: `${reports}/*/orders`, refuse: "read" }] });
  await page.locator("#psHealthRefreshBtn").click();
  await text("psHealthBadgeText").toBe("Check failed");
  // A failed refresh leaves the earlier rows in place, so the trouble already known does not
  // vanish from the list.
  expect(await list.getByRole("listitem").allInnerTexts()).toEqual(rows);
  cloud.switches.set({});

  // Finds the order through its report of today and adds the given differences to what it holds.
  // The named fields must exist there, as a missing one would become NaN.
  const putRight = (number: string, fields: Record<string, number>) => {
    const row = cloud.database.query({ collection: `${reports}/${dayKey(Date.now())}/orders` });
    const { orderId } = row.find((report) => report.fields.orderNumber === number)!.fields;
    const path = `branches/${BRANCH}/orders/${orderId}`;
    const order = cloud.database.get(path)!.fields;
    const right = Object.entries(fields).map(([name, more]) => [name, Number(order[name]) + more]);
    return cloud.database.transaction((transaction) => transaction.update(path, Object.fromEntries(right)));
  };
  // Dollars and cents have to move together: 10 less in `total` is 1,000 less in `totalCents`.
  await putRight("5", { total: -10, totalCents: -1_000 });
  await putRight("12", { amountPaid: 5, [way]: 5, paidCents: 500 });
  // The page only shows reports, so the check has to run again before a refresh can turn out well.
  await check();
  await page.locator("#psHealthRefreshBtn").click();
  await text("psHealthBadgeText").toBe("All good ✅");
  await press(page, "← Back");
  expect(await tile.innerText()).not.toContain("!");
  await page.keyboard.press("Escape");
});

test("a factory reset forgets the settings and none of the work", async () => {
  const page = await openCounter("Front counter");
  const work = {
    "zel:outbox:panel:payments:1": "{}",
    "zel:cart:v1:m2:ZEL_MAIN": "{}",
    "ps:cardAttempt:v1:1": "{}",
    "ps:v2:cloudResolve:v1:loc_1": '{"orderId":"K1"}',
  };
  // Both values differ from what the reset is to leave: the provider has a preset to return to,
  // the colour has none and must be gone.
  await page.evaluate((entries) => {
    Object.assign(localStorage, entries, { "ps:itemBoxBg": "#ff0000", "ps:paymentProvider": "cardpoint" });
  }, work);
  await openTile(page, "factory");
  await enterPin(page);
  await page.getByText("It will NOT log you out").waitFor();
  // it says so only until the page starts anew
  const isSaid = page.getByText(/preset "default" loaded/).waitFor();
  // The waits for the message and for the load begin before the tap, since the new start ends the
  // one and brings the other.
  await Promise.all([isSaid, page.waitForEvent("load"), press(page, "OK")]);
  await page.getByRole("option").first().waitFor();
  const stored = await page.evaluate(() => ({ ...localStorage }));
  expect(stored).toMatchObject({ "ps:ordersCols": "5", "ps:paymentProvider": "stripe" });
  expect(stored["ps:itemBoxBg"]).toBeUndefined();
  // Payments not yet sent, a cart and a card attempt are work, and their keys must survive. Other
  // keys may be there too.
  expect(Object.keys(stored)).toEqual(expect.arrayContaining(Object.keys(work)));
  // The preset also reaches the cloud's document for this device, so the two agree after the
  // reset.
  await expect.poll(() => ofDevice().psOrdersCols).toBe(5);
});

test("a download that stalls can be given up, and the next one is installed by a tap on its tile", async () => {
  cloud.switches.set({ desktopUpdate: "stalled" });
  const page = await takeFrontCounter();
  // the updater comes with the page
  await page.reload();
  await openTile(page, "update");
  await press(page, "Update Now");
  await page.getByText(/Stalled — no data received in 90s/).waitFor();
  await press(page, "Reset Update");
  await page.getByText("Cleared 1 pending update file(s).").waitFor();

  // The reload makes the page start with an updater that works, after the stalled download has
  // been cleared away.
  cloud.switches.set({ desktopUpdate: "works" });
  await page.reload();
  await openTile(page, "update");
  await press(page, "Update Now");
  await page.getByText("v9.1.0 ready (corvanta-9.1.0.exe).").waitFor();
  await press(page, "← Back");
  // The tile itself carries the offer now, so the update is installed from the overview without
  // opening the section again.
  await page.getByText("v9.1.0 ready · Tap to Restart & Install").click();
  await page.getByText("Restart Corvanta Desktop now to install v9.1.0?").waitFor();
  await press(page, "OK");
  await page.waitForEvent("load");
});
