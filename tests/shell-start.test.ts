import type { BrowserContext, Page, Route } from "playwright";
import { beforeEach, expect, test } from "vitest";
import { delay } from "../src/base/wait";
import { logIn } from "./browser";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

const { cloud, browser, openNewTill } = await startJourneys();
let device: BrowserContext;

beforeEach(async () => {
  device = await browser.newContext();
  return () => device.close();
});

test.each([
  ["index.html?view=lunch#top", "?shell=v2"],
  ["zuriz-ivere-v2.html", "?shell=v2"],
  ["zuriz-ivere.html?view=lunch&shell=V1#top", "?view=lunch&shell=v2#top"],
])("%s opens the shell in its one variant", async (entry, address) => {
  const page = await device.newPage();
  await page.goto(`${cloud.address}/${entry}`);
  await page.waitForURL(`${cloud.address}/zuriz-ivere.html${address}`);
  await page.getByRole("button", { name: "Login" }).waitFor();
  expect(await page.title()).toBe("Corvanta Desktop");
  // the entry itself is nothing to go back to
  expect(await page.evaluate(() => history.length)).toBe(2);
  expect(await page.evaluate(() => ({ ...localStorage }))).toMatchObject({
    displayMode: "panel_v2",
    "ps:localServiceEnabled": "1",
  });
});

test("a browser that is too old says so on every page", async () => {
  await device.addInitScript("delete window.structuredClone");
  const page = await device.newPage();
  for (const screen of ["zuriz-ivere", "register"]) {
    // its load never ends
    await page.goto(`${cloud.address}/${screen}.html`, { waitUntil: "commit" });
    await page.getByText("This browser is too old").waitFor();
  }
});

test("a page of which a file has got lost on the way loads itself anew", async () => {
  const page = await device.newPage();
  await page.clock.install();
  // its own program
  await page.route(/\/assets\/register-.*\.js/, (route) => route.abort(), { times: 1 });
  await page.goto(`${cloud.address}/register.html`);
  // a part that the program asks for once
  const settings = await loseAtFirst(page, "settings");
  const tickets = await loseAtFirst(page, "print-jobs");
  await logIn(page, await addRestaurant(cloud.database));
  // a web server in front of the system's may not find it at first, and the page would be gone
  const ways: string[] = [];
  await page.route("**/register.html", (route) => {
    ways.push(route.request().method());
    return ways.length > 1 ? route.continue() : route.fulfill({ status: 404 });
  });
  await expect.poll(() => settings.asked).toBe(2);
  // the kitchen's tickets cannot wait until nobody uses the page
  await expect.poll(() => tickets.asked).toBe(3);
  await page.clock.fastForward(21_000);
  await expect.poll(() => ways).toHaveLength(1);
  await page.clock.fastForward(21_000);
  await expect.poll(() => settings.asked).toBeGreaterThan(2);
  expect(ways).toEqual(["HEAD", "HEAD", "GET"]);
});

/** The browser first fetches a part ahead of time, then the program asks for it. */
async function loseAtFirst(page: Page | BrowserContext, part: string): Promise<{ asked: number }> {
  const lost = { asked: 0 };
  await page.route(new RegExp(`/assets/${part}-[\\w-]{8}\\.js`), (route) => {
    lost.asked += 1;
    return lost.asked > 2 ? route.continue() : route.abort();
  });
  return lost;
}

test("a page without one of its style sheets loads itself anew, once, and not under somebody's hands", async () => {
  const page = await device.newPage();
  await page.clock.install();
  const sheet = /\/assets\/new-panel-.*\.css/;
  let asked = 0;
  const lose = (route: Route) => {
    asked += 1;
    return route.abort();
  };
  const email = page.getByLabel("Email");
  const type = async () => {
    await email.fill("ana@");
    await email.press("End");
  };
  // one that is gone for good
  await page.route(sheet, lose);
  await page.goto(`${cloud.address}/new-panel.html`);
  await expect.poll(() => asked).toBe(2);
  await type();
  await page.clock.fastForward(4_000);
  expect(await email.inputValue()).toBe("ana@");
  expect(asked).toBe(2);
  await page.unroute(sheet);
  // it is there again, and gets lost once more while the server is away
  await page.reload();
  await page.route(sheet, lose, { times: 1 });
  const served: string[] = [];
  let isAway = true;
  await page.route("**/new-panel.html", (route) => {
    const way = route.request().method();
    if (isAway && way === "HEAD") return route.abort();
    served.push(way);
    return route.continue();
  });
  await page.reload();
  await type();
  isAway = false;
  await page.clock.fastForward(4_000);
  await expect.poll(() => served).toHaveLength(2);
  const leave = async () => {
    await page.clock.fastForward(21_000);
    return served.at(-1);
  };
  await expect.poll(leave).toBe("GET");
  // it has asked once more, as it does only once nobody uses it
  expect(served.slice(0, 3)).toEqual(["GET", "HEAD", "HEAD"]);
});

test("a till that has lost the part which prints asks for it again while an order is taken, and starts anew only later", async () => {
  const tickets = await loseAtFirst(device, "print-jobs");
  await device.clock.install();
  const page = await openNewTill(await addRestaurant(cloud.database), device);
  await page.getByRole("button", { name: "New Order" }).click();
  await expect.poll(() => tickets.asked).toBe(3);
  // from here on the time that a busy machine takes is no rest
  await device.clock.pauseAt((await page.evaluate(() => Date.now())) + 15_000);
  // whoever has just closed it goes on at the board
  await page.frameLocator("#m2Frame").getByRole("button", { name: "Back" }).last().click();
  await page.locator("#m2Frame").waitFor({ state: "hidden" });
  let starts = 0;
  page.on("request", (request) => {
    if (request.method() === "HEAD") starts += 1;
  });
  await device.clock.fastForward(15_000);
  await delay(200);
  expect(starts).toBe(0);
  await device.clock.fastForward(15_000);
  await expect.poll(() => starts).toBe(1);
});

test("at the counter the console says errors only", async () => {
  const page = await device.newPage();
  const said: string[] = [];
  page.on("console", (message) => said.push(message.text()));
  const speak = () => {
    console.log("a line");
    console.warn("a warning");
    console.error("an error");
  };
  await page.goto(`${cloud.address}/zuriz-ivere.html?shell=v2`);
  await page.evaluate(speak);
  expect(said).toEqual(["an error"]);
});

test("a sign-in does not wait for the attestation's outside script, which never comes", async () => {
  const restaurant = await addRestaurant(cloud.database);
  const page = await device.newPage();
  let asked = 0;
  await page.route(/^https:.*captcha/, () => {
    asked += 1;
  });
  await page.addInitScript(() => {
    // the page is read, and its own code has not begun
    document.addEventListener("readystatechange", setKey, { once: true });
    function setKey() {
      const settings = document.getElementById("settings")!;
      const all = JSON.parse(settings.textContent);
      settings.textContent = JSON.stringify({ ...all, attestationSiteKey: "key" });
    }
  });
  await page.goto(`${cloud.address}/zuriz-ivere.html`);
  await logIn(page, restaurant);
  await page.getByRole("button", { name: "Create Device" }).waitFor({ timeout: 25_000 });
  expect(asked).toBe(1);
});
