/*
 * Checks in a real browser that the security screen opens what a PIN's role allows, and that it
 * tells the truth about changes which the cloud refuses, leaves unanswered or has meanwhile got
 * from elsewhere. Before each test a new restaurant is added and a new browser context logs in to
 * it. Windows opened later in that context share the login and are asked for a PIN alone. The
 * tests act through the page and then look into the cloud's database, or change it behind the page
 * as another window would.
 */
import type { BrowserContext, Page } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { SERVER_TIME, Timestamp } from "../local/database/types";
import { findByPin, findEmployee, saveEmployee } from "../local/functions/employees";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { logIn } from "./browser";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

const { cloud, browser } = await startJourneys();
let device: BrowserContext;
let restaurant: TestRestaurant;

beforeEach(async () => {
  restaurant = await addRestaurant(cloud.database);
  device = await browser.newContext();
  const page = await device.newPage();
  await page.goto(`${cloud.address}/security.html`);
  await logIn(page, restaurant);
  // The question for the PIN shows that the login went through. Were the page closed earlier, the
  // context might lack the login, and openScreen, which does not log in, would find no PIN field.
  await page.getByRole("dialog").waitFor();
  await page.close();
});

/** A window of the security screen, with the PIN that it asks for first. */
async function openScreen(pin: string, search = ""): Promise<Page> {
  const page = await device.newPage();
  await page.goto(`${cloud.address}/security.html${search}`);
  await enterPin(page, pin);
  return page;
}

async function enterPin(page: Page, pin: string): Promise<void> {
  // an employee's own field can stand behind the question
  await page.getByPlaceholder("PIN").last().fill(pin);
  await tap(page, "Confirm");
}

/**
 * `exact` is needed because one name can be part of another, as Save is of Save Employee, and a
 * click that matches two buttons fails.
 */
const tap = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * A part of the message is enough to match. OK also clears the dialog out of the way of the next
 * step.
 */
async function confirm(page: Page, message: string): Promise<void> {
  await page.getByRole("dialog").getByText(message).waitFor();
  await tap(page, "OK");
}

async function addRole(page: Page, name: string): Promise<void> {
  await tap(page, "Add Role");
  await page.getByRole("dialog").getByRole("textbox").fill(name);
  // Looked for inside the dialog, since the button that opened it has the same name.
  await page.getByRole("dialog").getByRole("button", { name: "Add Role" }).click();
  await confirm(page, "Role created.");
}

/** The cloud does what it was asked for, and the device does not hear of it. */
async function loseFirstAnswer(page: Page, address: RegExp): Promise<void> {
  await page.route(
    address,
    async (route) => {
      // only browsers find a host below localhost
      await route.fetch({ url: route.request().url().replace("security.localhost", "localhost") });
      // Aborting after the fetch makes a write that happened look like one that failed. The route
      // serves one request, so a second try gets its answer.
      await route.abort();
    },
    { times: 1 },
  );
}

test("a PIN opens what its role allows, and nothing else", async () => {
  const { branch, bossPin } = restaurant;
  const createdAt = Timestamp.fromMillis(Date.now());
  const guest = { customerName: "Amira", customerPhone: "555-0142", createdAt, paymentStatus: "paid" };
  await cloud.database.transaction((transaction) => {
    transaction.set(`branches/${branch}/orders/a`, { ...guest, orderNumber: "20260301-001", total: 1200 });
    // The second order names the first as its parent, so the customer has one order with two
    // tickets, and the money adds up: 1200 + 34.50 = $1,234.50.
    transaction.set(`branches/${branch}/orders/b`, {
      ...guest,
      parentOrderNumber: "20260301-001",
      total: 34.5,
    });
  });
  const boss = await openScreen(bossPin);
  await addRole(boss, "Boss");
  await addRole(boss, "Shift lead");
  // Ann's PIN opens the customer list further down, so the role ticked here has to be the one that
  // the employee form presets.
  await boss.getByLabel("Customer List").check();
  await tap(boss, "Save");
  await confirm(boss, "Saved.");
  await tap(boss, "Employees");
  await boss.getByLabel("Name").fill("Ann");
  // her role is the one that is preset
  await boss.getByLabel("PIN (set/replace)").fill("a1234");
  await tap(boss, "Save Employee");
  await boss.getByText(/^Saved: emp_/).waitFor();
  // what was typed is thrown away neither by a stray key nor by a reload
  await boss.getByLabel("Name").fill("Bob");
  await boss.keyboard.press("Escape");
  await boss.getByText("You have unsaved changes. Discard them?").waitFor();
  await tap(boss, "Cancel");
  // The listener has to stand before the reload starts. The reload is not awaited, because the
  // browser's question holds it up, and dismissing that question can make it fail, which is
  // expected here.
  const question = boss.waitForEvent("dialog");
  boss.reload().catch(() => undefined);
  await (await question).dismiss();
  expect(await boss.getByLabel("Name").inputValue()).toBe("Bob");
  // the window stays open behind the board, and somebody else finds it
  await boss.clock.install();
  await boss.evaluate(() => dispatchEvent(new Event("blur")));
  // More than half a minute after the window lost the focus, saving asks for the PIN first. Bob in
  // the list afterwards shows that the typed name outlived the question.
  await boss.clock.fastForward(31_000);
  await tap(boss, "Save Employee");
  await enterPin(boss, bossPin);
  await boss.getByRole("listitem").filter({ hasText: "Bob" }).waitFor();

  const ann = await openScreen("a1234", "?customers=1");
  const row = ann.getByRole("row", { name: "Amira" });
  await expect
    .poll(() => row.innerText())
    .toMatch(/1 Orders\s+2 Tickets\s+\$1,234.50 Paid\s+0 Cancel Orders/);
  await row.click();
  await ann.getByText("Showing 2 orders").waitFor();
  await tap(ann, "Back to Customers");
  await ann.keyboard.press("Escape");
  for (const area of ["Employees", "Logs"]) {
    await tap(ann, area);
    // Both areas ask anew, and Ann's PIN is turned down for each. Closing the answer must leave no
    // dialog over the page.
    await enterPin(ann, "a1234");
    await ann.getByText("Not allowed.").waitFor();
    await tap(ann, "Close");
    expect(await ann.getByRole("dialog").count()).toBe(0);
  }
  await tap(ann, "Logs");
  // The boss's PIN opens in Ann's window what hers did not, and the log has a row for her refused
  // attempt.
  await enterPin(ann, bossPin);
  const own = ann.getByRole("row", { name: "NO logs Ann" });
  await own.waitFor();
  // a day's cash at the registers leaves her in sight
  await cloud.database.transaction((transaction) => {
    for (let count = 0; count < 200; count++)
      transaction.set(`branches/${branch}/securityLogs/cash${count}`, { createdAt: SERVER_TIME });
  });
  // The 200 new entries are later than Ann's and fill the 200 rows shown at first, so hers is out
  // of the list until older ones are asked for.
  await tap(ann, "Refresh");
  await ann.getByText("Showing 200 logs").waitFor();
  expect(await own.count()).toBe(0);
  await tap(ann, "Show older");
  await own.waitFor();
});

test("a change that the cloud refuses or does not answer is never called saved", async () => {
  const { branch, bossPin } = restaurant;
  const page = await openScreen(bossPin);
  await loseFirstAnswer(page, /documents:commit$/);
  await addRole(page, "Cashier");
  // The text is that of a single role: the lost answer must not lead to a second Cashier.
  expect(await page.getByRole("list", { name: "Roles" }).innerText()).toBe("Cashier");
  await page.getByLabel("Refund").check();
  // Reads the cloud past the page, and anew at each call, so the checks do not rest on what the
  // screen claims.
  const stored = () => cloud.database.get(`branches/${branch}/roles/cashier`)?.fields.permissions;

  cloud.switches.set({ documents: [{ path: "branches/*/roles/*", refuse: "write" }] });
  await tap(page, "Save");
  // another window may have ended the permission that came with it
  await enterPin(page, bossPin);
  await confirm(page, "permission");
  cloud.switches.set({ connection: "silent" });
  await tap(page, "Save");
  await confirm(page, "Your change will be saved once the connection is back");
  // Still false: neither the refused save nor the one without an answer has changed the role.
  expect(stored()).toMatchObject({ refund: false });
  // Nobody taps Save again. The waiting change has to reach the cloud by itself once the
  // connection works.
  cloud.switches.set({});
  await page.getByText("The connection is back, your change is saved.").waitFor();
  expect(stored()).toMatchObject({ refund: true });

  cloud.switches.set({ calls: [{ name: "upsertEmployee", loseAnswer: true }] });
  await tap(page, "Employees");
  await page.getByLabel("Name").fill("Bob");
  await tap(page, "Save Employee");
  await confirm(page, "The cloud does not answer.");
  // The save is reported without another tap, and Bob must be in the list once, not once for each
  // try.
  await page.getByText(/^Saved: emp_/).waitFor();
  const bob = page.getByRole("listitem").filter({ hasText: "Bob" });
  expect(await bob.count()).toBe(1);

  // his role is deleted
  await tap(page, "Close");
  await tap(page, "Delete Role");
  await page.getByRole("dialog").getByRole("button", { name: "Delete Role" }).click();
  await page.getByText("No roles found.").waitFor();
  await tap(page, "Employees");
  // Bob still has the role that was just deleted, so saving him unchanged is refused until he gets
  // another.
  await bob.getByRole("button", { name: "Edit" }).click();
  await tap(page, "Save Employee");
  await confirm(page, "Role required");
});

test("an employee's new PIN or name brings back nothing that another window has taken away since", async () => {
  const { branch, bossPin } = restaurant;
  const roles = { lead: "Shift lead", cashier: "Cashier" };
  await cloud.database.transaction((transaction) => {
    for (const [id, name] of Object.entries(roles))
      transaction.set(`branches/${branch}/roles/${id}`, { name });
  });
  const ben = { id: "ben", name: "Ben", roleId: "lead", isActive: true };
  const lena = { id: "lena", name: "Lenna", roleId: "lead", isActive: true };
  for (const employee of [ben, lena]) await saveEmployee(cloud.database, branch, employee);
  const page = await openScreen(bossPin);
  await tap(page, "Employees");
  const edit = (name: string) =>
    page.getByRole("listitem").filter({ hasText: name }).getByRole("button", { name: "Edit" }).click();

  await edit("Ben");
  // The form was opened while Ben was a lead. A save that sent all of its fields, not just the new
  // PIN, would make him a lead again.
  await saveEmployee(cloud.database, branch, { ...ben, roleId: "cashier" });
  await page.getByLabel("PIN (set/replace)").fill("80912");
  await tap(page, "Save Employee");
  await page.getByText("Saved: ben").waitFor();
  await edit("Lenna");
  // Here the form was opened while Lena was active, and correcting her name must not make her
  // active again.
  await saveEmployee(cloud.database, branch, { ...lena, isActive: false });
  await page.getByLabel("Name").fill("Lena");
  await tap(page, "Save Employee");
  await page.getByText("Saved: lena").waitFor();
  // Finding Ben by 80912 proves that the new PIN was stored, and his role is the one from the
  // other window.
  expect(await findByPin(cloud.database, branch, "80912")).toMatchObject({ ...ben, roleId: "cashier" });
  expect(findEmployee(cloud.database, branch, "lena")).toMatchObject({
    ...lena,
    name: "Lena",
    isActive: false,
  });
});
