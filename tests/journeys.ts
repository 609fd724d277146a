/**
 * What the journeys of one file share: a cloud of their own and a browser, both of which end with the file. Each
 * journey begins with a cloud that does everything right.
 *
 *   const { cloud, browser } = await startJourneys();             // addRestaurant() makes somebody to sign in
 *   const { cloud, browser, openCounter } = await startDemo();    // in the demo restaurant
 */
import type { Browser, BrowserContext, Page } from "playwright";
import { afterAll, beforeEach, inject } from "vitest";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import type { LocalOptions, RunningLocal } from "../local/server/start";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { chooseDevice, logIn, openBrowser } from "./browser";
import { startTestCloud } from "./local-cloud";

interface Journeys {
  cloud: RunningLocal;
  browser: Browser;
  /** Makes a new device of this restaurant, and answers once its board is there. */
  openNewTill(restaurant: TestRestaurant, device?: BrowserContext): Promise<Page>;
}

export async function startJourneys(
  options: Partial<LocalOptions> = {},
  filledWith?: string,
): Promise<Journeys> {
  const [cloud, browser] = await Promise.all([startTestCloud(options, filledWith), openBrowser()]);
  beforeEach(() => cloud.switches.set({}));
  afterAll(async () => {
    await browser.close();
    await cloud.close();
  });
  return {
    cloud,
    browser,
    async openNewTill(restaurant, device) {
      const page = await openShell({ cloud, browser }, restaurant, device);
      await page.getByRole("button", { name: "Create Device" }).click();
      await page.getByText("No orders found.").or(page.getByRole("option")).first().waitFor();
      return page;
    },
  };
}

interface DemoJourneys extends Journeys {
  /** Signs the counter of this name in, and answers once its board shows orders. */
  openCounter(name?: string, device?: BrowserContext): Promise<Page>;
}

export async function startDemo(): Promise<DemoJourneys> {
  const journeys = await startJourneys({}, inject("demo"));
  return {
    ...journeys,
    async openCounter(name = "Front counter", device) {
      const page = await openShell(journeys, { email: OWNER.email, password: PASSWORD }, device);
      await chooseDevice(page, name);
      await page.getByRole("option").first().waitFor();
      return page;
    },
  };
}

async function openShell(
  { cloud, browser }: Pick<Journeys, "cloud" | "browser">,
  account: { email: string; password: string },
  device?: BrowserContext,
): Promise<Page> {
  const page = await (device ?? (await browser.newContext({ viewport: FULL_SIZE }))).newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  await logIn(page, account);
  return page;
}

const FULL_SIZE = { width: 1920, height: 1080 };
