import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import { chooseDevice, logIn, standInForPrinting, switchOn } from "./browser";
import { startDemo } from "./journeys";
import { PATIENCE } from "./patience";

const { cloud, browser, openCounter } = await startDemo();

/** A counter with these printers installed on its computer; `answer` is what they say to a job. */
async function openCounterWith(name: string, printers: string[], open = openCounter) {
  const context = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
  // The answer is read anew at each job, so a test can let the printer fail later by assigning
  // another one.
  const counter = { papers: [] as string[], answer: { success: true } as object };
  const print = ({ printerName = "" }) => {
    counter.papers.push(printerName);
    return counter.answer;
  };
  await standInForPrinting(context, print, printers);
  return { page: await open(name, context), counter };
}

async function openPrinterSetup(page: Page) {
  // Typing goes to whatever has the focus, so the PIN is entered only after its dialog is there.
  await page.getByRole("button", { name: "Settings" }).click();
  await page.locator("[data-ps-tile=printer]").click();
  await page.getByRole("dialog", { name: "PIN Required" }).waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
  return page.locator("#psReceiptPrinter");
}

test("each counter gets a printer of its own in three taps, and its receipts come out there", async () => {
  const front = await openCounterWith("Front counter", ["Save as PDF", "Counter Receipt", "Office"]);
  const setup = await openPrinterSetup(front.page);
  await setup.getByText("Save as PDF").click();
  await setup.getByText(/saves files and prints nothing/).waitFor();
  await setup.getByText("Another printer").click();
  const port = setup.getByLabel("Port");
  await port.clear();
  // Key by key, unlike fill, so that a field which is redrawn or loses the focus while somebody
  // types would show a wrong number.
  await port.pressSequentially("9101");
  expect(await port.inputValue()).toBe("9101");
  // The printer by network address is given up again, and an installed one is chosen instead.
  await setup.getByText("Office").click();
  await setup.getByRole("button", { name: "Test print" }).click();
  await setup.getByText("everything is set up").waitFor();
  await front.page.keyboard.press("Escape");
  expect(await front.page.getByText("Live Receipt Preview").isVisible()).toBe(false);
  // a route that is not saved yet goes only when that is wanted
  await front.page.getByRole("button", { name: "+ Add Printer" }).click();
  await front.page.keyboard.press("Escape");
  await front.page.getByText("You have unsaved changes.").waitFor();
  await front.page.getByRole("button", { name: "OK", exact: true }).click();

  const pickup = await openCounterWith("Pickup counter", ["Counter Receipt", "Bar"]);
  // Nobody has opened the setup at the pickup counter, so its receipts have to find a printer by
  // themselves.
  for (const { page, counter } of [front, pickup]) {
    await page.getByRole("option").first().click();
    // Two quick clicks must give one receipt, which the lists of papers below confirm.
    await page.getByRole("button", { name: "Print", exact: true }).dblclick();
    await page.getByText("Print job dispatched.").waitFor();
    counter.answer = { success: false, error: "The printer is out of paper." };
    await page.getByRole("button", { name: "Print", exact: true }).click();
    await page.getByText(/is out of paper. Put in a new roll, then try again./).waitFor();
  }
  // Failed jobs are noted too. The front counter has its test print, one receipt and one failure,
  // which makes three; the pickup counter has no test print and so has two.
  expect([front.counter.papers, pickup.counter.papers]).toEqual([
    ["Office", "Office", "Office"],
    ["Bar", "Bar"],
  ]);
});

test("the first receipt of a new counter comes out of the printer that stands there", async () => {
  // The third argument replaces the usual way to open a counter, because this one belongs to
  // another account. The name "B2" arrives as branch and picks the device.
  const { page, counter } = await openCounterWith("B2", ["Save as PDF", "Office"], async (branch, device) => {
    const page = await device!.newPage();
    await page.goto(`${cloud.address}/zuriz-ivere.html`);
    await logIn(page, { email: "two@corvanta.test", password: PASSWORD });
    await chooseDevice(page, `Front counter Zuriz Ivere • ${branch}`);
    return page;
  });
  await page.frameLocator("#m2Frame").getByText("Classic Burger").waitFor({ state: "attached" });
  await page.getByRole("option").first().click();
  // a busy counter misses the printers, which have to answer at once: it looks again when somebody prints a minute later
  const print = async () => {
    await page.getByRole("button", { name: "Print", exact: true }).click();
    await expect.poll(() => counter.papers, { timeout: 15_000 }).toContain("Office");
    return true;
  };
  // A try that finds no paper within 15 seconds counts as false and is repeated with a new click,
  // for up to twice the usual patience.
  await expect.poll(() => print().catch(() => false), { timeout: 2 * PATIENCE }).toBe(true);
});

test("another app shows the printer setup alone, and its device does not become a counter", async () => {
  // only a lasting profile gives a page of another origin a store of its own
  const profile = await mkdtemp(join(tmpdir(), "kitchen-"));
  const device = await switchOn(profile);
  // The browser is shut down before its profile is deleted, as it would still be using the folder.
  onTestFinished(async () => {
    await device.pullPlug();
    await rm(profile, { recursive: true, force: true });
  });
  // as from a host of the Internet, where the shell's address is shortened
  Object.assign(cloud.pageSettings, { hostedHosts: ["127.0.0.1"] });
  // The settings belong to the cloud that the whole file shares, so they are put back even if the
  // test fails.
  onTestFinished(() => void Object.assign(cloud.pageSettings, { hostedHosts: [] }));
  const page = await device.context.newPage();
  const account = { email: OWNER.email, password: PASSWORD };
  await page.goto(`${cloud.address}/kitchen-app.html`);
  await logIn(page, account);
  await page.getByRole("button", { name: "Printer setup" }).click();
  const frame = page.frameLocator("iframe[title='Printer setup']");
  // The frame asks for a login of its own, although the app around it is already logged in.
  await frame.getByLabel("Email").fill(account.email);
  await frame.getByLabel("Password", { exact: true }).fill(account.password);
  await frame.getByRole("button", { name: "Login" }).click();
  await chooseDevice(frame, "Front counter");
  await frame.getByRole("dialog", { name: "PIN Required" }).waitFor();
  // Until the PIN is entered, nothing of the printer setup is shown.
  expect(await frame.getByText("Receipt printer").count()).toBe(0);
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
  await frame.getByRole("heading", { name: "Receipt printer" }).waitFor();
  await page.keyboard.press("Escape");
  await frame.getByText("Live Receipt Preview").waitFor();
  // The setup stands alone in the frame, so it offers no button to close it or to go back to a
  // home screen.
  expect(await frame.locator("#settingsCloseBtn, #psSettingsBackHomeBtn").count()).toBe(0);
  const displayMode = await frame.locator("body").evaluate(() => localStorage.displayMode);
  expect(displayMode).toBeUndefined();
  // the counter's tickets come out where it stands
  const { held = [] } = await frame.locator("body").evaluate(() => navigator.locks.query());
  // A held lock of this name would mean that this device had taken over the counter's print jobs.
  expect(held.filter(({ name }) => name?.startsWith("print-jobs:"))).toEqual([]);
});
