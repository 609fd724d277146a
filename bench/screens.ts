/*
 * Plays lists of taps on a demo till, one screen after the other in the same browser page, and
 * prints how long each tap took. A tap is plain data: what to press or choose, and what has to be
 * there or gone afterwards. Within a round each tap starts from what the one before it left, and
 * the end of a list leads back to its beginning, so taps cannot be reordered or dropped singly.
 * The pressing and waiting happen inside the page; the loop outside only collects the times by
 * name.
 */
import type { Page } from "playwright";
import { openDemoTill, spreadOf } from "./page";

/**
 * The menu editor and the register on a slow till: from each tap until what it opens is drawn, in the next frame. The order
 * screen, which the register has in a frame, stands within 60 ms from its second opening on.
 */

interface Tap {
  /**
   * Also the key under which times are collected, so it must be unique within a screen; two taps
   * of one name would mix their times.
   */
  name: string;
  button: string;
  /** Part of what stands on it, where several are alike. */
  text?: string;
  /** In a list of choices. */
  option?: string;
  /** What is there by then, and what not. */
  shows?: string;
  /**
   * If both this and shows are given, both must hold. With neither, as for "yesterday", the first
   * frame after the tap ends the measurement.
   */
  hides?: string;
}

const SECTIONS = [
  ...["Modes", "Online Ordering", "Kiosk (Local)", "Holiday Hours", "Kitchen Prep Time"],
  ...["Order Font Settings", "Menu Backup"],
];
/**
 * The same button opens and folds a section. The second tap waits until no section is open at all,
 * so each has to be folded before the next one opens. Seven sections make 14 taps.
 */
const section = (text: string): Tap[] => [
  { name: `Settings, ${text}`, button: ".setting-fold", text, shows: ".setting.is-open" },
  { name: `${text} folds`, button: ".setting-fold", text, hides: ".setting.is-open" },
];
/**
 * Presses the first button in a dialog's head and waits until no dialog is left, so it suits only
 * a moment at which a single one is open.
 */
const closed = (name: string): Tap => ({
  name: `${name} closes`,
  button: ".ui-modal-head button",
  hides: ".ui-modal",
});
/**
 * It has no name, because it is used twice, in and out of Admin Mode, and each use needs its own.
 */
const burgers: Pick<Tap, "button" | "text" | "shows"> = {
  button: ".photo-card",
  text: "Burgers",
  shows: "#submenuBackBtn",
};
/**
 * Rows are counted from 1. For 4 it presses ".register-row:nth-child(4)" and waits until that same
 * row is selected.
 */
const order = (at: number): Tap => {
  const button = `.register-row:nth-child(${at})`;
  return { name: `order ${at}`, button, shows: `${button}.is-selected` };
};
const editorCloses = { button: "#editOrderModal header button", hides: "#editOrderModal.open" };

/** One after the other they lead through a screen, and back to its beginning. */
const SCREENS: Record<string, Tap[]> = {
  "new-panel": [
    { name: "a page of cards", ...burgers },
    { name: "a dish", button: ".photo-card", text: "Cheeseburger" },
    { name: "Main Menu", button: "#mainMenuBtn", hides: "#submenuBackBtn" },
    { name: "Settings", button: "#settingsIcon", shows: "#settingsModal" },
    ...SECTIONS.flatMap(section),
    closed("Settings"),
    { name: "Admin Mode", button: "#adminToggle", shows: "#addCardBtn" },
    { name: "another view", button: "#viewSelect", option: "brunch", shows: ".photo-card" },
    { name: "the first view", button: "#viewSelect", option: "kiosk", shows: ".photo-card" },
    { name: "a page in Admin Mode", ...burgers },
    { name: "a card's tools", button: ".card-more-button", shows: ".open-card" },
    { name: "its form", button: ".open-card .card-edit-button", shows: "#addTitle" },
    { name: "its form closes", button: "#cancelCardPanelBtn", hides: "#addTitle" },
    { name: "Add Card", button: "#addCardBtn", shows: "#addTitle" },
    { name: "Add Card closes", button: "#cancelCardPanelBtn", hides: "#addTitle" },
    { name: "all submenus", button: "#submenuListToggleBtn", shows: ".submenu-quick-list-row" },
    closed("their list"),
    { name: "Exit Admin", button: "#adminToggle", hides: "#addCardBtn" },
    { name: "back to the categories", button: "#mainMenuBtn", hides: "#submenuBackBtn" },
  ],
  register: [
    order(4),
    order(2),
    { name: "its menu", button: ".is-selected .register-more", shows: ".register-menu" },
    { name: "its menu closes", button: ".is-selected .register-more", hides: ".register-menu" },
    { name: "yesterday", button: "#filterDateRange", option: "yesterday" },
    { name: "today", button: "#filterDateRange", option: "today", shows: ".register-row" },
    { name: "Settings", button: "#registerSettingsBtn", shows: ".ui-modal" },
    closed("Settings"),
    { name: "an unpaid order", button: ".register-row.is-unpaid", shows: "#payOrderBtn" },
    { name: "Pay", button: "#payOrderBtn", shows: "#selectCashBtn" },
    { name: "Cash", button: "#selectCashBtn", hides: "#selectCashBtn" },
    closed("Pay"),
    { name: "Edit Order", button: "#editOrderBtn", shows: "#editOrderModal.open .cart-rows > *" },
    { name: "back from Edit Order", ...editorCloses },
    { name: "New Order", button: "#newOrderBtn", shows: "#newOrderWalkInBtn" },
    { name: "Walk In", button: "#newOrderWalkInBtn", shows: "#editOrderModal.open" },
    { name: "back from New Order", ...editorCloses },
  ],
};

/**
 * The loop below runs from 0 up to and including this number, which makes eight rounds: the first
 * is printed apart, the other seven as a spread.
 */
const ROUNDS = 7;
const till = await openDemoTill();
for (const [screen, taps] of Object.entries(SCREENS)) {
  await till.page.goto(`${till.local.address}/${screen}.html`);
  await till.page.locator(taps[0]!.button).first().waitFor();
  // by then it has loaded ahead what opens later
  await till.page.waitForTimeout(8_000);
  // Slowed down only after the page has loaded and settled, so that loading does not run into the
  // first taps.
  await till.devtools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const times = new Map(taps.map(({ name }) => [name, [] as number[]]));
  for (let round = 0; round <= ROUNDS; round++) {
    for (const tap of taps) {
      // Lets what the last tap set off come to rest; the pause is outside the measured time.
      await till.page.waitForTimeout(450);
      times.get(tap.name)!.push(await timeOf(till.page, tap));
    }
  }
  // The next screen loads at full speed again.
  await till.devtools.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  for (const [name, [first = 0, ...others]] of times) {
    console.log(`${screen}, ${name}: ${spreadOf(others)}, first ${Math.round(first)} ms`);
  }
}
await till.close();

/**
 * The inner function runs in the browser and sees nothing of this module, so all it needs comes in
 * through the tap.
 */
function timeOf(page: Page, tap: Tap): Promise<number> {
  return page.evaluate(async ({ name, button, text = "", option, shows, hides }) => {
    const buttons = [...document.querySelectorAll<HTMLElement>(button)];
    // The first element whose text contains the wanted words is taken. Without a text the search
    // is for "", which every text contains, so the first match of the selector wins.
    const tapped = buttons.find(({ textContent }) => textContent.includes(text));
    if (!tapped) throw new Error(`${name}: there is no ${button} ${text}`);
    const begin = performance.now();
    if (option === undefined) tapped.click();
    else {
      // Setting the value by script sends no event, so the change is announced by hand; it bubbles
      // to reach listeners further up as well.
      (tapped as HTMLSelectElement).value = option;
      tapped.dispatchEvent(new Event("change", { bubbles: true }));
    }
    const stands = () =>
      (!shows || document.querySelector(shows)) && !(hides && document.querySelector(hides));
    // the task after a frame begins when that frame is drawn
    do {
      // At least one frame is waited for, even if the tap took effect at once. The limit is
      // checked between frames and turns a missing result into an error instead of an endless
      // loop.
      if (performance.now() - begin > 10_000) throw new Error(`${name}: it did not come.`);
      await new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
    } while (!stands());
    return performance.now() - begin;
  }, tap);
}
