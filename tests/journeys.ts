/**
 * What the journeys of one file share: a cloud of their own and a browser, both of which end with the file. Each
 * journey begins with a cloud that does everything right, and what it opens without a device ends with it: a till that
 * stays on goes on working, and slows down those after it. Of one that failed nothing is left: neither devices nor changes
 * in the cloud, so that a second try begins as the first did.
 *
 *   const { cloud, browser } = await startJourneys();             // addRestaurant() makes somebody to sign in
 *   const { cloud, browser, openCounter } = await startDemo();    // in the demo restaurant
 *   const takeCounter = shareCounter();                           // one till for all journeys of the file
 */
import type { Browser, BrowserContext, Frame, Page } from "playwright";
import { afterAll, afterEach, beforeEach, inject } from "vitest";
import type { StoredDocument } from "../local/database/types";
import { PASSWORD } from "../local/demo/accounts";
import { OWNER } from "../local/demo/restaurant";
import type { LocalOptions, RunningLocal } from "../local/server/start";
import type { TestRestaurant } from "../src/services/cloud/test-restaurant";
import { chooseDevice, logIn, openBrowser } from "./browser";
import { addRestaurant, deleteOrder, startTestCloud } from "./local-cloud";
import { growOld } from "./old-device";

declare module "vitest" {
  interface TaskMeta {
    /** What stood on all pages when a try of the journey failed. */
    shown?: string[];
  }
}

interface Journeys {
  cloud: RunningLocal;
  browser: Browser;
  /** Of the journey that is going on. */
  devices: BrowserContext[];
  /** Makes a new device of this restaurant, and answers once its board is there. */
  openNewTill(restaurant: TestRestaurant, device?: BrowserContext): Promise<Page>;
  /**
   * What the journeys of a file take one after another, as opening a till is more work than most of them are. Each leaves it
   * with the board of today, all filters off and nothing open. After one that failed there is a new one.
   */
  share<Shared>(open: (device: BrowserContext) => Promise<Shared>): () => Promise<Shared>;
  /** See `share()`. Its restaurant has no orders when a journey takes it. */
  shareTill(): () => Promise<{ page: Page; restaurant: TestRestaurant }>;
}

export async function startJourneys(
  options: Partial<LocalOptions> = {},
  filledWith?: string,
): Promise<Journeys> {
  const [cloud, browser] = await Promise.all([startTestCloud(options, filledWith), openBrowser()]);
  const devices: BrowserContext[] = [];
  /** What the journey that is going on has changed, as it was before. */
  const changed = new Map<string, StoredDocument | undefined>();
  cloud.database.onCommit((changes) => {
    for (const { path, before } of changes) if (!changed.has(path)) changed.set(path, before);
  });
  beforeEach(() => {
    changed.clear();
    cloud.switches.set({});
  });
  afterEach(async ({ task }) => {
    const opened = devices.splice(0);
    const hasFailed = task.result?.state === "fail";
    if (hasFailed) task.meta.shown = [...(task.meta.shown ?? []), await textsOf(browser)];
    await Promise.all((hasFailed ? browser.contexts() : opened).map((device) => device.close()));
    if (!hasFailed) return;
    await cloud.database.transaction((transaction) => {
      for (const [path, before] of changed)
        if (before) transaction.set(path, before.fields);
        else transaction.delete(path);
    });
  });
  afterAll(async () => {
    await browser.close();
    await cloud.close();
  });
  const openNewTill = async (restaurant: TestRestaurant, device?: BrowserContext) => {
    const page = await openShell({ cloud, browser, devices }, restaurant, device);
    await page.getByRole("button", { name: "Create Device" }).click();
    await page.getByText("No orders found.").or(page.getByRole("option")).first().waitFor();
    return page;
  };
  const share = <Shared>(open: (device: BrowserContext) => Promise<Shared>) => {
    let opened: Promise<Shared> | undefined;
    afterEach(({ task }) => {
      if (task.result?.state === "fail") opened = undefined;
    });
    return () => {
      opened ??= browser.newContext({ viewport: FULL_SIZE }).then(open);
      return opened;
    };
  };
  const shareTill = () => {
    const take = share(async (device) => {
      const restaurant = await addRestaurant(cloud.database);
      return { restaurant, page: await openNewTill(restaurant, device) };
    });
    return async () => {
      const till = await take();
      const orders = `branches/${till.restaurant.branch}/orders`;
      for (const { path } of cloud.database.query({ collection: orders }))
        await deleteOrder(cloud, till.restaurant, path.slice(orders.length + 1));
      await till.page.getByText("No orders found.").waitFor();
      return till;
    };
  };
  return { cloud, browser, devices, openNewTill, share, shareTill };
}

interface DemoJourneys extends Journeys {
  /** Signs the counter of this name in, and answers once its board shows orders. */
  openCounter(name?: string, device?: BrowserContext): Promise<Page>;
  /** See `share()`. An old one has worked for a year. */
  shareCounter(name?: string, options?: { isOld?: boolean }): () => Promise<Page>;
}

export async function startDemo(): Promise<DemoJourneys> {
  const journeys = await startJourneys({}, inject("demo"));
  const openCounter = async (name = "Front counter", device?: BrowserContext) => {
    const page = await openShell(journeys, { email: OWNER.email, password: PASSWORD }, device);
    await chooseDevice(page, name);
    await page.getByRole("option").first().waitFor();
    return page;
  };
  const shareCounter: DemoJourneys["shareCounter"] = (name, { isOld = false } = {}) =>
    journeys.share(async (device) => {
      const page = await openCounter(name, device);
      if (isOld) await growOld(page);
      return page;
    });
  return { ...journeys, openCounter, shareCounter };
}

async function openShell(
  { cloud, browser, devices }: Pick<Journeys, "cloud" | "browser" | "devices">,
  account: { email: string; password: string },
  givenDevice?: BrowserContext,
): Promise<Page> {
  const device = givenDevice ?? (await browser.newContext({ viewport: FULL_SIZE }));
  if (!givenDevice) devices.push(device);
  const page = await device.newPage();
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  await logIn(page, account);
  return page;
}

/** Of all pages that are open, and of what they frame. Dialogs and messages stand at the end. */
async function textsOf(browser: Browser): Promise<string> {
  const frames = browser.contexts().flatMap((device) => device.pages().flatMap((page) => page.frames()));
  const read = async (frame: Frame) => {
    const text = await frame
      .locator("body")
      .innerText({ timeout: 5_000 })
      .catch(() => "(no answer)");
    return `--- ${frame.url()}\n${text.replace(/\s*\n\s*/g, " | ").slice(-2_000)}`;
  };
  return (await Promise.all(frames.map(read))).join("\n");
}

const FULL_SIZE = { width: 1920, height: 1080 };
