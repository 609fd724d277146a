/*
 * Drives the photo menu in three roles: a guest who orders and pays, a hurried hand on a slow
 * till, and an owner who arranges cards. The tests share one demo cloud, so orders and layouts of
 * an earlier test are still there in a later one, and comparisons start from a snapshot taken in
 * the test itself. Pages are checked for what they show, and the database for what was really
 * stored.
 */
import type { Page } from "playwright";
import { expect, test } from "vitest";
import { BRANCH } from "../local/demo/restaurant";
import { card, enterAdminMode, openEditor, press } from "./editor";
import { hangAt, hurriedHand, middleOf } from "./hurried-hand";
import { startDemo } from "./journeys";

const demo = await startDemo();
const { cloud } = demo;

/**
 * Reads the inline style, so two results are equal only if position and size are both the same,
 * also between two pages.
 */
const edgesOf = (page: Page, name: string) =>
  card(page, name).evaluate(({ style }) => [style.left, style.top, style.right, style.bottom].join(" "));

/** In percent of the menu. */
async function drag(page: Page, name: string, by: { x: number; y: number }, isCorner = false): Promise<void> {
  // Distances are a share of the menu's box and not pixels: x: -9.2 on a menu 1000 pixels wide
  // moves the pointer 92 pixels to the left. A corner is gripped 12 pixels inside the lower right
  // edge, which resizes the card instead of moving it.
  const area = (await page.getByRole("main").boundingBox())!;
  const { x, y, width, height } = (await card(page, name).boundingBox())!;
  const from = isCorner ? { x: x + width - 12, y: y + height - 12 } : { x: x + 40, y: y + height / 2 };
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  const to = { x: from.x + (by.x / 100) * area.width, y: from.y + (by.y / 100) * area.height };
  // The steps give the page pointer moves on the way, not just one jump to the end.
  await page.mouse.move(to.x, to.y, { steps: 3 });
  await page.mouse.up();
}

/**
 * The time of saving is set to 0, so that two snapshots differ only if the content of a document
 * does.
 */
const menuOf = (view: string) =>
  cloud.database
    .query({ collection: `branches/${BRANCH}/views/${view}/menu` })
    .map(({ path, fields }) => [path.split("/").at(-1), { ...fields, updatedAt: 0 }]);

const menuSetFor = (device: string) =>
  cloud.database
    .query({ collection: `branches/${BRANCH}/devices` })
    .find(({ fields }) => fields.name === device)?.fields.viewId;

/** Guests stand there since somebody has chosen "Customer Menu". */
async function openForGuests(): Promise<Page> {
  const page = await openEditor(demo, "Office");
  // The flag is set once the editor is open and without a reload; the guest test is asked for a
  // PIN right afterwards.
  await page.evaluate(() => localStorage.setItem("ps:menuForGuests", "1"));
  return page;
}

test("a guest at the photo menu hears at which number he pays in cash, and gets nothing that has just sold out", async () => {
  const guest = await openForGuests();
  await press(guest, "Settings");
  await guest.getByPlaceholder("PIN").waitFor();
  await press(guest, "Cancel");
  await card(guest, "Drinks").click();
  await card(guest, "Bottled Water").click();
  cloud.switches.set({ connection: "closed" });
  await press(guest, "Kitchen");
  await guest.getByText("This screen cannot reach the kitchen now. Please order at the counter.").waitFor();
  await press(guest, "OK");
  // The water is still in the cart after the failed try, so the next tap on Kitchen orders it
  // without choosing it again.
  cloud.switches.set({});
  await press(guest, "Kitchen");
  // A locator looks anew at each use, so this one also serves after the reload and after the
  // payment page is closed.
  const number = guest.getByText(/To pay \$2\.22 in cash, say #\S+ at the counter\./);
  await number.waitFor();
  // a child may have tapped it
  const displayNumber = /#(\S+)/.exec(await number.innerText())?.[1];
  const order = cloud.database
    .query({ collection: `branches/${BRANCH}/orders` })
    .findLast(({ fields }) => fields.displayNumber === displayNumber && fields.source === "new_panel");
  // The order is stored at once, but the kitchen does not see it while the cash is awaited.
  expect(order?.fields).toMatchObject({ isVisibleToKitchen: false, orderStatus: "AWAITING_CASH" });
  // the power went before the guest had read it
  await guest.reload();
  await number.waitFor();
  // This water goes into a new cart while the number of the first order is still on the screen.
  await card(guest, "Drinks").click();
  await card(guest, "Bottled Water").click();
  // the last one was sold at the counter
  const water = { id: "Bottled Water", label: "Bottled Water" };
  const setSoldOut = (active: boolean) =>
    cloud.database.transaction((transaction) => {
      const marks = { outOfStockByItem: { water: { ...water, active } } };
      transaction.merge(`branches/${BRANCH}/settings/config`, marks);
    });
  // The mark comes after the water is in the cart, so it is the checkout that has to notice it.
  await setSoldOut(true);
  await card(guest, "Drinks").click();
  await guest.getByText("Out of stock").waitFor();
  await press(guest, "Checkout");
  await guest.getByText("Just sold out: Bottled Water.").waitFor();
  await press(guest, "OK");
  await setSoldOut(false);
  await guest.getByText("Out of stock").waitFor({ state: "detached" });
  // The wait for the popup begins before the tap, or a window that opens quickly would be missed.
  const opened = guest.waitForEvent("popup");
  await press(guest, "Checkout");
  const payment = await opened;
  // it was the guest's before
  expect(await number.count()).toBe(0);
  await payment.getByText(/To pay \$2\.22 in cash, say #\S+ at the counter\./).waitFor();
  // another guest had the last one while he looked for his card
  await setSoldOut(true);
  await card(guest, "Drinks").click();
  // Once the menu shows the mark, it has surely been published, and the reload of the payment page
  // can be judged by it.
  await guest.getByText("Out of stock").waitFor();
  await payment.reload();
  await payment
    .getByText("Sold out since it was ordered: Bottled Water. Please ask at the counter.")
    .waitFor();
  await setSoldOut(false);
  await payment.getByRole("button", { name: /^Cash/ }).click();
  // A guest cannot declare his own cash as received: the button leads to a PIN.
  await payment.getByPlaceholder("PIN").waitFor();
  await payment.close();
  // he pays at the counter after all
  await number.waitFor();
  // whoever opens the payment screen by hand gets no further than the menu
  await guest.goto(`${cloud.address}/payment.html`);
  // while the restaurant's computer is off, the browser would show its own error page there
  await guest.route("**/payment.html", (route) => route.fulfill({ status: 502 }));
  await press(guest, "Back");
  await guest.getByText("There is no connection, so this page stays.").waitFor();
  await guest.unroute("**/payment.html");
  await press(guest, "Back");
  await card(guest, "Drinks").waitFor();
  // the boss looks at the reports there, and the menu comes back
  await press(guest, "Settings");
  await guest.getByPlaceholder("PIN").fill("1111");
  await guest.keyboard.press("Enter");
  await press(guest, "Open Reports");
  await press(guest, "Cancel");
  await press(guest, "Back");
  await card(guest, "Drinks").waitFor();
  // or he is called away from them
  await guest.clock.install();
  await guest.goto(`${cloud.address}/reports.html`);
  await guest.getByPlaceholder("PIN").waitFor();
  await guest.clock.runFor("02:01");
  await card(guest, "Drinks").waitFor();
  // where nobody has begun, nobody is asked for
  await guest.clock.runFor("02:01");
  expect(await guest.getByText("Are you still there?").count()).toBe(0);
});

test("on a slow till the next guest's water is not on the order that was just sent", async () => {
  const page = await openEditor(demo, "Front counter");
  const touch = await hurriedHand(page);
  const kitchen = page.getByRole("button", { name: "Kitchen", exact: true });
  const orders = () => cloud.database.query({ collection: `branches/${BRANCH}/orders` });
  // Orders left by the test before are remembered by path, so that only new ones are counted
  // below.
  const known = new Set(orders().map(({ path }) => path));
  await card(page, "Drinks").click();
  await card(page, "Bottled Water").click();
  // Choosing the water leaves the category, so Drinks is opened again to have the water card on
  // the screen for the second touch.
  await card(page, "Drinks").click();
  // Both points are measured before the hang is set up, because the touches go to bare coordinates
  // while the page is busy.
  const [send, water] = [await middleOf(kitchen), await middleOf(card(page, "Bottled Water"))];
  await hangAt(kitchen, "click");
  await touch(send, water);
  const items = () => orders().flatMap(({ path, fields }) => (known.has(path) ? [] : [fields.items]));
  // Had the second touch reached the old cart, there would be a quantity of 2, another line or
  // another order.
  await expect.poll(items).toEqual([[expect.objectContaining({ name: "Bottled Water", quantity: 1 })]]);
});

test("cards stand where the owner has put them, and a Sunday menu made of the daily one leaves that alone", async () => {
  const [owner, other] = await Promise.all([openForGuests(), openEditor(demo, "Front counter")]);
  await enterAdminMode(owner, "1111");
  // only guests are asked for a PIN, and what a counter sells stays what it is
  const sold = menuSetFor("Front counter");
  await press(other, "Admin Mode");
  const choose = async (view: string, category: string) => {
    await other.getByLabel("View", { exact: true }).selectOption(view);
    await card(other, category).waitFor();
  };
  // The second editor looks at another view while the first card is moved, so it has to fetch the
  // new place when it comes back.
  await choose("brunch", "Pancakes");

  const [before, stored] = [await edgesOf(owner, "Drinks"), menuOf("kiosk")];
  await drag(owner, "Drinks", { x: -9.2, y: -5 });
  const moved = await edgesOf(owner, "Drinks");
  expect(moved).not.toBe(before);
  await expect.poll(() => menuOf("kiosk")).not.toEqual(stored);
  // who comes to a menu to arrange it sees it as it is by now
  await choose("kiosk", "Drinks");
  await expect.poll(() => edgesOf(other, "Drinks")).toBe(moved);
  await press(other, "Exit Admin");
  // This time the other page already shows the same view and has left admin mode, so the change
  // must arrive there without any tap.
  await drag(owner, "Drinks", { x: -6, y: -8 }, true);
  const after = await edgesOf(owner, "Drinks");
  expect(after).not.toBe(moved);
  await expect.poll(() => edgesOf(other, "Drinks")).toBe(after);

  cloud.switches.set({ documents: [{ path: "branches/*/views/*/menu/*", refuse: "write" }] });
  await drag(owner, "Drinks", { x: -20, y: 0 });
  await owner.getByText("❌ Not saved").waitFor();
  // A refused write takes the card back to its last saved edges.
  await expect.poll(() => edgesOf(owner, "Drinks")).toBe(after);
  cloud.switches.set({});

  const daily = menuOf("kiosk");
  const clone = async (name: string) => {
    await press(owner, "Settings");
    await press(owner, "Clone View");
    await owner.locator("#newViewName").fill(name);
    await owner.keyboard.press("Enter");
  };
  await clone("Sunday");
  await owner.getByText('✅ View "Sunday" cloned').waitFor();
  await press(owner, "OK");
  await card(owner, "Drinks").waitFor();
  // also when nobody has heard of the first try, and the second finds all in place
  const cloned = menuOf("sunday");
  // The write is held back for 11 seconds but not refused: the page has to say that the outcome is
  // unknown, and the database still changes afterwards.
  cloud.switches.set({
    documents: [{ path: "branches/*/views/sunday/menu/*", late: "write", lateMs: 11_000 }],
  });
  await press(owner, "Auto Layout");
  await owner.getByText("it is not known yet").waitFor();
  await press(owner, "OK");
  await expect.poll(() => menuOf("sunday")).not.toEqual(cloned);
  cloud.switches.set({});
  // The same layout is run twice. After Undo the Drinks card is back at the edges taken over from
  // the daily menu, and after OK it stays where the layout put it.
  for (const [answer, isBack] of [
    ["Undo", true],
    ["OK", false],
  ] as const) {
    await press(owner, "Auto Layout");
    await owner.getByText("✅ Auto layout done for 8 card(s).").waitFor();
    expect(await edgesOf(owner, "Drinks")).not.toBe(after);
    await press(owner, answer);
    await expect.poll(async () => (await edgesOf(owner, "Drinks")) === after).toBe(isBack);
  }

  // The name differs from the existing view "kiosk" only in its capital letter, so this clone
  // would replace the menu that guests order from. It is cancelled, and the three checks below
  // show that nothing moved.
  await clone("Kiosk");
  await owner.getByText("Guests order from it now: kiosks, online ordering, delivery platforms.").waitFor();
  await owner.getByRole("button", { name: "Cancel" }).last().click();
  expect(menuOf("kiosk")).toEqual(daily);
  expect(await edgesOf(other, "Drinks")).toBe(after);
  expect(menuSetFor("Front counter")).toBe(sold);
});
