/*
 * Stores the large view in the till's database, then works through Admin Mode by mouse and
 * keyboard and measures one step after another with `longest`. An observer inside the page gathers
 * the long tasks in `window.tasks`, which `longest` empties before a step and reads after it. The
 * steps follow on from each other: what is pasted is what was copied before, and each message is
 * closed with OK before the next step.
 */
import { BRANCH } from "../local/demo/restaurant";
import { openAdminMode, openDemoTill } from "./page";

/**
 * A view of 100 submenus and 2,000 cards on a slow till: while it is laid out, or one of its cards is moved, the next tap
 * waits for what the screen has begun. Given is the longest such piece of work, of which the browser tells from 50 ms on; a
 * frame leaves 16. A whole view is saved whole or not at all, and the cloud's client kit sends that in one piece of about
 * half a second.
 */

const SUBMENUS = 100;
const CARDS = 20;

const till = await openDemoTill();
const view = `branches/${BRANCH}/views/large`;
await till.local.database.transaction((transaction) => {
  // Five columns and four rows, enough for the 20 categories and for the 20 cards of a submenu.
  // Place 7 is column 2 of row 1: left 36, top 22, right 46, bottom 56.
  const place = (at: number) => {
    const [left, top] = [(at % 5) * 18, (Math.floor(at / 5) % 4) * 22];
    return { left, top, right: 82 - left, bottom: 78 - top };
  };
  // Only the first 20 submenus have a category that leads to them; the other 80 are just part of
  // the view.
  const categories = Array.from({ length: 20 }, (_, at) => {
    return { id: `cat_${at}`, name: `Category ${at}`, submenuId: `sub_${at}`, position: place(at) };
  });
  transaction.set(view, { name: "Large", systemType: "new_panel" });
  transaction.set(`${view}/menu/menustate`, { kioskMenuData: { categories }, kioskSubmenus: {} });
  for (let page = 0; page < SUBMENUS; page++) {
    const cards = Array.from({ length: CARDS }, (_, at) => ({
      id: `card_${page}_${at}`,
      title: `Dish ${at} of ${page}`,
      price: 9.5,
      behavior: "ADD_TO_CART",
      description: "With everything that belongs to it",
      position: place(at),
    }));
    const id = `sub_${page}`;
    // Each submenu is a document of its own. Names repeat after 50, so `sub_3` and `sub_53` are
    // both "Page 3"; the step that compares submenus of one name needs such pairs.
    transaction.set(`${view}/menu/sub__${id}`, { id, name: `Page ${page % 50}`, cards });
  }
});

const { page, devtools } = till;
await page.goto(`${till.local.address}/new-panel.html`);
await openAdminMode(page, "large");
await page.getByText("Category 7").waitFor();
// The view is on screen by now, so loading it was not slowed down.
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
await page.evaluate(() => {
  const tasks: number[] = [];
  new PerformanceObserver((list) => tasks.push(...list.getEntries().map(({ duration }) => duration))).observe(
    {
      type: "longtask",
    },
  );
  // Kept on `window` so that later `evaluate` calls can reach it; loading another page would lose
  // it.
  Object.assign(window, { tasks });
});

async function longest(what: string, work: () => Promise<unknown>): Promise<void> {
  // Lets the work of the step before come to its end, so that it is not counted here.
  await page.waitForTimeout(1_000);
  // Emptied in place, because the observer goes on adding to this same array.
  await page.evaluate(() => (window as unknown as { tasks: number[] }).tasks.splice(0));
  const begun = performance.now();
  await work();
  const took = performance.now() - begun;
  // Also catches work that starts after the step looks done, such as saving. `took` is already
  // fixed and leaves this wait out.
  await page.waitForTimeout(1_500);
  const tasks = await page.evaluate(() => (window as unknown as { tasks: number[] }).tasks);
  // With no long task the answer is 0, which means that every piece stayed under 50 ms.
  const most = Math.max(0, ...tasks);
  console.log(
    `card views, ${what}: at most ${most.toFixed(0)} ms at a time, done after ${took.toFixed(0)} ms`,
  );
}

await page.getByText("Category 3", { exact: true }).click();
const card = page.locator(".photo-card").nth(7);
await card.waitFor();
await longest("a card is moved", async () => {
  const { x, y, width, height } = (await card.boundingBox())!;
  // Takes hold of the card in the middle, 30 pixels above its lower edge, and lets it go 60 pixels
  // further right and 50 further down.
  await page.mouse.move(x + width / 2, y + height - 30);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + 60, y + height + 20, { steps: 4 });
  await page.mouse.up();
});
await longest("the page is laid out", async () => {
  await page.locator("#autoLayoutBtn").click();
  await page.getByText("Auto layout done").waitFor();
});
await page.getByRole("button", { name: "OK" }).click();
await longest("its submenus are listed", async () => {
  await page.locator("#submenuListToggleBtn").click();
  await page.locator(".submenu-quick-list-row").first().waitFor();
});
await longest("those of one name are compared", async () => {
  await page.locator("#submenuQuickListMergeBtn").click();
  await page.locator(".submenu-doubles").first().waitFor();
});
await page.keyboard.press("Escape");
await page.keyboard.press("Escape");
await page.locator("#mainMenuBtn").click();
await page.getByText("Category 7").waitFor();
// These are the cards of the main page, so each brings along the submenu that it leads to, with 20
// cards in it.
for (const box of await page.locator(".card-select-checkbox").all()) await box.click();
await page.locator("#copyCardsBtn").click();
await longest("20 submenus are copied", async () => {
  await page.locator("#copyCardsBtn").click();
  await page.getByText("card(s) copied").waitFor();
});
await page.getByRole("button", { name: "OK" }).click();
await longest("and pasted", async () => {
  await page.locator("#pasteCardsBtn").click();
  // Twice the usual patience of Playwright, which gives up after 30 seconds.
  await page.getByText("pasted (with").waitFor({ timeout: 60_000 });
});
await page.getByRole("button", { name: "OK" }).click();
await page.locator("#settingsIcon").click();
await page.getByText("Layout Tools").click();
await page.locator("#autoLayoutWholeViewBtn").click();
await page.getByPlaceholder("PIN").fill("1111");
await page.keyboard.press("Enter");
await page.getByText("Apply Auto Layout").waitFor();
// The PIN and the question come before this, so only the work that follows the last OK is
// measured.
await longest("the whole view is laid out", async () => {
  await page.getByRole("button", { name: "OK" }).click();
  await page.getByText("completed").waitFor({ timeout: 60_000 });
});
await till.close();
