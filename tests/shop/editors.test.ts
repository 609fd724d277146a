/*
 * Runs random menu edits against a cloud in the same process and judges the final menu by a book
 * of what each edit saw and wanted. `edit` sets up the cloud, devices and windows, lets edits and
 * troubles overlap on a simulated clock, then ends the troubles and waits before comparing.
 * `check` holds the cloud's menu against the book, allowing for edits whose outcome or order
 * nobody can know. Faults gather in the story, which the test expects to have none.
 */
import { expect, test } from "vitest";
import { createRandom } from "../../local/demo/random";
import { MINUTE, SECOND } from "../../src/base/time";
import { byName, joinMenu, type Menu } from "../../src/services/menu/rules/cards/join";
import { MENU_STEPS } from "../../src/services/menu/rules/cards/test-steps";
import { stableSig } from "../../src/services/menu/rules/signature";
import { Device, type EditorPage } from "./browser/device";
import { turnedGlobals } from "./browser/globals";
import { createClock } from "./clock";
import type * as Cloud from "./cloud/cloud";
import { setting } from "./cloud/writes";
import { buildProgram } from "./program";
import type * as Editor from "./screens/editor";
import { seeds } from "./seeds";
import { beginStory, type Story } from "./story";

/**
 * People change one menu in three windows, on two devices, while the network fails, answers get lost, the cloud refuses and
 * windows are closed in the middle. What they do is in `test-steps.ts` beside the rules.
 */

/** What somebody wanted of the menu, and what came of it as far as he was told. */
interface BookedEdit {
  /**
   * Together with `end` this is the span in which the edit may have reached the cloud. Two edits
   * have a known order only when their spans do not overlap.
   */
  begin: number;
  /** Infinity when nobody was told: it may arrive at any time. */
  end: number;
  /**
   * "nothing" is certain to have changed nothing and is left out of the check; "unknown" may have
   * been stored or not, so it can explain a result but never demand one.
   */
  outcome: "saved" | "nothing" | "unknown";
  /**
   * Prices by card before and after the change. A card only in `wanted` was added, one only in
   * `shown` was deleted, and one whose prices differ was changed.
   */
  shown: Map<string, number>;
  wanted: Map<string, number>;
}

const START = new Date(2026, 2, 3, 9).getTime();
const VIEW_PATH = "branches/MAIN/views/kiosk";

/** The price of each card by its place, "soups/lentil". */
const pricesOf = (menu: Menu) =>
  new Map([
    ...(menu.kioskMenuData.categories ?? []).map(({ id }): [string, number] => [`main/${id}`, 0]),
    ...Object.entries(menu.kioskSubmenus).flatMap(([page, { cards = [] }]) =>
      cards.map(({ id, price }): [string, number] => [`${page}/${id}`, price ?? 0]),
    ),
  ]);

/**
 * Holds the promise, not the result, so all seeds share one build. Each run still calls the
 * programs anew and gets modules with a state of their own.
 */
let programs: ReturnType<typeof build> | undefined;
const build = () =>
  Promise.all([
    buildProgram<typeof Cloud>("cloud/cloud.ts"),
    buildProgram<typeof Editor>("screens/editor.ts"),
  ]);

async function edit(seed: number): Promise<Story> {
  programs ??= build();
  const [cloudProgram, editor] = await programs;
  const clock = createClock(START);
  const story = beginStory(clock.now);
  const random = createRandom(seed);
  // Gives the cloud, each device and each step a generator of its own, so the number of draws one
  // of them makes does not shift the choices made here.
  const another = () => createRandom(random.whole(0, 1e9));
  const cloud = await cloudProgram(turnedGlobals(clock.now, another())).openCloud(new Map(), clock.now);
  const cards = (page: string) => ["a", "b"].map((id) => ({ id: `${page}_${id}`, price: 5 }));
  const soups = { id: "soups", cards: cards("soups") };
  // The keys are endings of the view's path, the empty one being the view itself. The soups lie
  // inside the state document and the drinks in a document of their own, so both ways of storing a
  // submenu are joined.
  const documents = {
    "": { systemType: "new_panel" },
    "/menu/menustate": {
      kioskMenuData: { categories: [{ id: "cat_soups", submenuId: "soups" }] },
      kioskSubmenus: { soups },
    },
    "/menu/sub__drinks": { id: "drinks", cards: cards("drinks") },
  };
  await cloud.commit(Object.entries(documents).map(([path, data]) => setting(VIEW_PATH + path, data)));
  const menuInCloud = () =>
    joinMenu(
      byName(
        cloud.find({ collection: `${VIEW_PATH}/menu` }).map(({ path, fields }) => {
          return { id: path.slice(path.lastIndexOf("/") + 1), fields };
        }),
      ),
    );

  const devices = ["till 1", "till 2"].map(
    (name) =>
      new Device({ name, clockError: 0, clock, random: another(), cloud, programs: { editor }, story }),
  );
  // browsers send a transaction once, and one that came again after a deletion would find nothing against it
  for (const { line } of devices) line.mayRepeat = false;
  // The first device has two windows, so edits meet within one device as well as between two.
  const pages: EditorPage[] = [devices[0]!, devices[0]!, devices[1]!].map((device) => device.openEditor());
  const prices = pricesOf(menuInCloud());
  // The starting menu counts as a saved edit that ended before all others. Without it no edit
  // would have added the first cards, and `check` would report each of them as brought back.
  const book: BookedEdit[] = [{ begin: 0, end: 1, outcome: "saved", shown: new Map(), wanted: prices }];
  await clock.turn(MINUTE);

  let ids = 0;
  const change = (page: EditorPage) => {
    const what = random.pick(Object.keys(MENU_STEPS));
    // The counter runs through the whole run, so no two cards made by different edits get the same
    // id.
    const step = MENU_STEPS[what]!(another(), (kind) => `${kind}_${++ids}`);
    const booked: BookedEdit = {
      begin: clock.now(),
      end: Number.POSITIVE_INFINITY,
      outcome: "unknown",
      shown: new Map(),
      wanted: new Map(),
    };
    book.push(booked);
    const note = (outcome: BookedEdit["outcome"], more = "") => {
      // An unknown outcome leaves `end` at infinity, so no later edit counts as certainly after
      // this one.
      if (outcome !== "unknown") booked.end = clock.now();
      booked.outcome = outcome;
      story.tell(page.device.name, `${what}: ${outcome} ${more}`);
    };
    // Each call overwrites both maps, so if the change is worked out again on a newer menu, the
    // last attempt counts. If it is never called, both stay empty and the edit explains nothing.
    const save = (menu: Menu) => {
      const wanted = step.change(menu) ?? menu;
      booked.shown = pricesOf(menu);
      booked.wanted = pricesOf(wanted);
      return wanted;
    };
    // Not awaited, so further edits and troubles can come before the answer. Names of things left
    // undone, or a refusal for lack of permission, mean nothing was stored; after any other error
    // it may have been.
    page.editor.editMenu({ viewId: "kiosk" }, save, { to: step.to }).then(
      (left) => note(left.length > 0 ? "nothing" : "saved", left.join()),
      (error) => note(error.code === "permission-denied" ? "nothing" : "unknown", error.message),
    );
  };

  for (let count = 0; count < 40; count++) {
    const page = random.pick(pages);
    const { line, name } = page.device;
    // 0 to 3 bring trouble and every higher number an edit, so most rounds change the menu.
    const trouble = random.whole(0, 14);
    if (trouble === 0) page.device.setOnline(random.chance(0.5));
    else if (trouble === 1) line.trouble = random.pick([0, 0.3, 0.8]);
    else if (trouble === 2) line.lockedPaths = random.chance(0.5) ? /menu\/sub__/ : undefined;
    else if (trouble === 3) {
      story.tell(name, "a window is closed in the middle");
      page.device.closeWindows(page);
      // The new window takes the place of the closed one, so there are three throughout. An edit
      // that gets no answer because of the closing stays "unknown" in the book.
      pages[pages.indexOf(page)] = page.device.openEditor();
    } else change(page);
    await clock.turn(random.pick([0, 200, 5 * SECOND, 30 * SECOND]));
  }
  // All troubles end before the long wait; otherwise a window could still be offline and differ
  // from the cloud for that reason alone.
  for (const device of devices) {
    device.line.trouble = 0;
    device.line.lockedPaths = undefined;
    device.setOnline(true);
  }
  await clock.turn(20 * MINUTE);

  const menu = menuInCloud();
  check(story, book, menu);
  for (const { device, editor: window } of pages) {
    const here = window.menuHere();
    // by what devices go: the time at which a card was made comes back in another form
    const isEqual =
      stableSig(here?.kioskMenuData) === stableSig(menu.kioskMenuData) &&
      stableSig(here?.kioskSubmenus) === stableSig(menu.kioskSubmenus);
    if (!isEqual)
      story.fault(device.name, `shows ${JSON.stringify(here)}, the cloud has ${JSON.stringify(menu)}`);
  }
  return story;
}

/** No card is lost, doubled or brought back, and no price undone. */
function check(story: Story, book: readonly BookedEdit[], menu: Menu): void {
  const now = pricesOf(menu);
  const count =
    (menu.kioskMenuData.categories?.length ?? 0) +
    Object.values(menu.kioskSubmenus).reduce((sum, { cards = [] }) => sum + cards.length, 0);
  // The map keeps one entry per page and id, while the count takes every card: a soup listed twice
  // on its page adds 2 to the count but 1 to the size.
  if (count !== now.size) story.fault("cloud", "has a card twice");
  const edits = book.filter(({ outcome }) => outcome !== "nothing");
  // Edits that overlap are after each other in neither direction, so either result is accepted for
  // them.
  const isAfter = (one: BookedEdit, other: BookedEdit) => one.begin >= other.end;
  for (const card of new Set([...now.keys(), ...edits.flatMap(({ wanted }) => [...wanted.keys()])])) {
    const adds = edits.filter(({ shown, wanted }) => wanted.has(card) && !shown.has(card));
    const deletes = edits.filter(({ shown, wanted }) => shown.has(card) && !wanted.has(card));
    const isSure = (edit: BookedEdit) => edit.outcome === "saved";
    const price = now.get(card);
    if (price === undefined) {
      // Only a saved add makes a missing card a loss, and a single delete, even one of unknown
      // outcome, is enough to explain it.
      if (adds.some(isSure) && deletes.length === 0) story.fault("cloud", `has lost ${card}`);
      continue;
    }
    // A card may be there if at least one add has no saved delete that began after it ended. An
    // add that ended at 10 is undone by a saved delete begun at 12, but not by one begun at 8.
    if (!adds.some((add) => !deletes.some((end) => isSure(end) && isAfter(end, add)))) {
      story.fault("cloud", `has ${card} again`);
    }
    const changes = edits.filter(
      ({ shown, wanted }) => wanted.has(card) && shown.get(card) !== wanted.get(card),
    );
    const isLast = (edit: BookedEdit) => !changes.some((other) => isSure(other) && isAfter(other, edit));
    // The price must come from a change that no saved one followed. Say 5 is the starting price, 7
    // was saved from 100 to 200 and 9 was begun at 300 and saved: only 9 will do. An unknown
    // change to 8 begun at 150 would be accepted too, as it may have arrived last.
    if (!changes.some((edit) => edit.wanted.get(card) === price && isLast(edit))) {
      story.fault("cloud", `has the price ${price} of ${card} again`);
    }
  }
}

test.each(seeds(20))("three windows make one menu, seed %i", async (seed) => {
  const { faults, lines } = await edit(seed);
  // The story's lines serve as the message, so a failing seed prints what happened in its run.
  expect(faults, `${lines.join("\n")}\n`).toEqual([]);
});
