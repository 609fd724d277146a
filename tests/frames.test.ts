/*
 * Loads four pages of the cloud as iframes of one tab and checks that an order taken in one
 * reaches all four, both while the cloud answers and after a spell of silence. What runs in the
 * frames is built once for the file from `frames-page.ts`, and the test calls it there through the
 * global `device`. Both transports share one cloud and one browser, but each run adds a restaurant
 * of its own.
 */
import { rm } from "node:fs/promises";
import type { Browser } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningLocal } from "../local/server/start";
import { openBrowser } from "./browser";
import { addRestaurant, buildTestPages, startTestCloud } from "./local-cloud";

declare const device: typeof import("./frames-page");

const SCREENS = ["m2", "payment", "reports", "new-panel"];

let pagesDir: string;
let cloud: RunningLocal;
let browser: Browser;

beforeAll(async () => {
  pagesDir = await buildTestPages("frames-page.ts", SCREENS);
  cloud = await startTestCloud({ pagesDir });
  browser = await openBrowser();
});
afterAll(async () => {
  await browser.close();
  await cloud.close();
  await rm(pagesDir, { recursive: true });
});

// a browser opens six connections to a host, and each screen holds one or two of them
test.each(["", "?longPolling"])(
  "four framed screens work at once, with the cloud and after it was gone %s",
  async (transport) => {
    const restaurant = await addRestaurant(cloud.database);
    const orders = `branches/${restaurant.branch}/orders`;
    const tab = await browser.newPage();
    await tab.goto(cloud.address);
    await tab.setContent(SCREENS.map((name) => `<iframe src="/${name}.html${transport}"></iframe>`).join(""));
    // The first frame is the tab's own page. Without it, each index here is also the index of the
    // frame's name in SCREENS.
    const frames = tab.frames().slice(1);
    const inEach = <Answer>(work: (frame: (typeof frames)[number], name: string) => Promise<Answer>) =>
      Promise.all(frames.map((frame, index) => work(frame, SCREENS[index]!)));
    const takeOrders = (round: string) =>
      inEach((frame, name) =>
        frame.evaluate(
          ([branch, id]) => device.takeOrder(branch!, id!),
          [restaurant.branch, `${name} ${round}`],
        ),
      );
    const shown = () => inEach((frame) => frame.evaluate(() => device.shownOrders()));

    await inEach(async (frame) => {
      await frame.waitForFunction(() => "device" in window);
      await frame.evaluate((account) => device.signIn(account), restaurant);
    });
    await takeOrders("first");
    const first = SCREENS.map((name) => `${name} first`).sort();
    await expect.poll(shown).toEqual(SCREENS.map(() => first));

    cloud.switches.set({ connection: "silent" });
    // Not awaited yet: `takeOrder()` ends only once the cloud has the order, so waiting here, with
    // the connection silent, would never get to the line that restores it.
    const taken = takeOrders("second");
    await cloud.database.transaction((transaction) => transaction.set(`${orders}/elsewhere`, { total: 5 }));
    await tab.waitForTimeout(500);
    expect(await shown()).toEqual(SCREENS.map(() => first));
    cloud.switches.set({});
    await taken;
    // Nine orders in each frame: four of each round, and the one written straight to the database,
    // which no screen took.
    const all = [...first, ...SCREENS.map((name) => `${name} second`), "elsewhere"].sort();
    await expect.poll(shown).toEqual(SCREENS.map(() => all));
    await tab.close();
  },
);
