import type { Browser, Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import { seedDemo } from "../local/demo/seed";
import type { RunningLocal } from "../local/server/start";
import { logIn, openBrowser } from "./browser";
import { startTestCloud } from "./local-cloud";

let cloud: RunningLocal;
let browser: Browser;

beforeAll(async () => {
  cloud = await startTestCloud({ fill: (database) => seedDemo({ database, now: Date.now() }) });
  browser = await openBrowser();
});
afterAll(async () => {
  await browser.close();
  await cloud.close();
});

/** A counter with these printers installed on its computer; `answer` is what they say to a job. */
async function openCounter(name: string, printers: string[]) {
  const context = await browser.newContext({ viewport: { width: 1920, height: 1080 } });
  const counter = { papers: [] as string[], answer: { success: true } as object };
  await context.route("http://127.0.0.1:17810/**", async (route) => {
    if (route.request().method() === "GET") return route.fulfill({ json: { printers } });
    counter.papers.push(route.request().postDataJSON().printerName);
    await route.fulfill({ json: counter.answer });
  });
  const page = await context.newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  await logIn(page, { email: OWNER.email, password: PASSWORD });
  await page.getByText(name).click();
  await page.getByRole("option").first().waitFor();
  return { page, counter };
}

async function openPrinterSetup(page: Page) {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.locator("[data-ps-tile=printer]").click();
  await page.getByRole("dialog", { name: "PIN Required" }).waitFor();
  await page.keyboard.type("1111");
  await page.keyboard.press("Enter");
  return page.locator("#psReceiptPrinter");
}

test("each counter gets a printer of its own in three taps, and its receipts come out there", async () => {
  const front = await openCounter("Front counter", ["Save as PDF", "Counter Receipt", "Bar"]);
  const setup = await openPrinterSetup(front.page);
  await setup.getByText("Save as PDF").click();
  await setup.getByText(/saves files and prints nothing/).waitFor();
  await setup.getByText("Bar").click();
  await setup.getByRole("button", { name: "Test print" }).click();
  await setup.getByText("everything is set up").waitFor();
  await front.page.keyboard.press("Escape");

  const pickup = await openCounter("Pickup counter", ["Counter Receipt"]);
  for (const { page, counter } of [front, pickup]) {
    await page.getByRole("option").first().click();
    await page.getByRole("button", { name: "Print", exact: true }).click();
    await page.getByText("Print job dispatched.").waitFor();
    counter.answer = { success: false, error: "The printer is out of paper." };
    await page.getByRole("button", { name: "Print", exact: true }).click();
    await page.getByText(/is out of paper. Put in a new roll, then try again./).waitFor();
  }
  expect([front.counter.papers, pickup.counter.papers]).toEqual([
    ["Bar", "Bar", "Bar"],
    ["Counter Receipt", "Counter Receipt"],
  ]);
});
