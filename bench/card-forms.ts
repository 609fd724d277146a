/*
 * Writes a view with one page of 40 cards straight into the demo till's database, opens it in
 * Admin Mode and takes all times inside the browser, in a single `evaluate`. There the frames are
 * collected and run by hand, so that a tap, the drawing it asks for and the layout make up one
 * figure. The steps build on each other: the page has to be open before a card, the card before
 * its field, and the form is reached from the open card.
 */
import { BRANCH } from "../local/demo/restaurant";
import { openAdminMode, openDemoTill } from "./page";

/**
 * Admin Mode on a page of 40 cards, on a slow till: opening the page, opening a card with its fields, and each letter that is
 * typed there or in the form beside the page leave 16 ms of work to a frame.
 */

const till = await openDemoTill();
const view = `branches/${BRANCH}/views/forty`;
await till.local.database.transaction((transaction) => {
  const cards = Array.from({ length: 40 }, (_, at) => {
    // Eight columns and five rows. Card 9 is in column 1 of row 1: left 14, top 19, right 74,
    // bottom 64. Left and right always add up to 88, top and bottom to 83, so all cards are of one
    // size.
    const [left, top] = [2 + (at % 8) * 12, 2 + Math.floor(at / 8) * 17];
    const position = { left, top, right: 88 - left, bottom: 83 - top };
    return { id: `card_${at}`, title: `Dish ${at}`, price: 9.5, behavior: "ADD_TO_CART", position };
  });
  const position = { left: 2, top: 2, right: 60, bottom: 60 };
  const categories = [{ id: "cat_all", name: "All dishes", submenuId: "all", position }];
  transaction.set(view, { name: "Forty", systemType: "new_panel" });
  transaction.set(`${view}/menu/menustate`, {
    kioskMenuData: { categories },
    kioskSubmenus: { all: { id: "all", name: "All", cards } },
  });
});

const { page, devtools } = till;
await page.goto(`${till.local.address}/new-panel.html`);
await openAdminMode(page, "forty");
await page.getByText("All dishes").waitFor();
await page.locator("#addCardBtn").click();
await page.locator("#cancelCardPanelBtn").click();
// Slowed down only now, so that loading and signing in run at full speed.
await devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const figures = await page.evaluate(async () => {
  // a frame's work counts as part of what asks for it
  const frames: FrameRequestCallback[] = [];
  // From here on the browser runs no frame that the page asks for; each waits in `frames` until
  // `time` runs it.
  window.requestAnimationFrame = (frame) => frames.push(frame);
  const time = (work: () => void) => {
    const begun = performance.now();
    work();
    // `splice` empties the list first, so a frame that is asked for by a frame waits for the next
    // call of `time`.
    for (const frame of frames.splice(0)) frame(performance.now());
    document.body.getBoundingClientRect();
    return performance.now() - begun;
  };
  const find = (selector: string) => document.querySelector<HTMLInputElement>(selector)!;
  const middle = (times: number[]) => times.sort((one, other) => one - other)[times.length >> 1]!;
  const measure = (work: () => void, before = () => {}) =>
    middle(
      Array.from({ length: 21 }, () => {
        // The preparation goes through `time` too: its frames and layout are then done and do not
        // count as part of the work.
        time(before);
        return time(work);
      }),
    );
  const type = (selector: string) => () => {
    const field = find(selector);
    // A value that a script sets raises no event, so the input event is sent by hand.
    field.value += "a";
    field.dispatchEvent(new Event("input", { bubbles: true }));
  };
  const tap = (selector: string) => () => find(selector).click();
  const openPage = tap('[data-card-id="cat_all"]');
  // the first ones run before the browser has compiled them
  measure(openPage, tap("#mainMenuBtn"));
  const pageTime = measure(openPage, tap("#mainMenuBtn"));
  // Closes the card of the run before; the first run finds none open. The last run leaves its card
  // open, which the field below needs.
  const cardTime = measure(tap('[data-card-id="card_7"] .card-more-button'), () => {
    document.querySelector<HTMLElement>(".open-card header button")?.click();
  });
  const fieldTime = measure(type(".card-quick-edit input"));
  tap(".open-card .card-edit-button")();
  while (!find("#addTitle")) {
    await new Promise((resolve) => setTimeout(resolve, 20));
    // Runs the frames that have gathered, since the form may need them to appear and nothing else
    // would run them.
    time(() => {});
  }
  return {
    "a tap that opens the page": pageTime,
    "a tap that opens a card": cardTime,
    "a letter on the card": fieldTime,
    "a letter in the form": measure(type("#addTitle")),
  };
});
for (const [what, ms] of Object.entries(figures)) console.log(`card forms, ${what}: ${ms.toFixed(1)} ms`);
await till.close();
