/*
 * Plays menu edits, refreshes and publishing through against a signed-in test account, and
 * compares what the cloud has stored with what `Brain` holds on this device. The setup signs in
 * once and then gives each test a fresh view, with soups inside the menu document and drinks in a
 * document of their own as well. Other writers are played by direct writes beside `editMenu()`. A
 * wrapped `fetch` lets work slip in between the cloud's answer and its reader, and
 * `own.setFaults()` brings about refusals and silence.
 */
import { doc, getDoc, runTransaction, serverTimestamp, setDoc } from "firebase/firestore";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { sharedKey } from "../identity/shared-key";
import { Brain } from "./brain";
import { menuPathFor } from "./documents";
import { editMenu, isFirestoreDocSizeExceededError, moveSubmenusOut } from "./edit-menu";
import { brainEvents } from "./events";
import { refreshMenuFromFirestore } from "./menus";
import { publishCardMenu } from "./publish";
import type { Menu } from "./rules/cards/join";
import { withCard } from "./rules/cards/parts";

/** The ways of a change to the cloud and to this device's copies. What is written where, the rules' tests say. */

let own: SignedInForTest;
let views = 0;
let viewId = "";
let heard = 0;
brainEvents.listen(({ event }) => {
  if (event === "menu_updated") heard++;
});

/** Happens once, when the cloud has answered such a request and nobody has heard it yet. */
let meanwhile: { request: string; work: () => Promise<unknown> } | undefined;
const { fetch } = window;
window.fetch = async (address, options) => {
  const answer = await fetch(address, options);
  const { request, work } = meanwhile ?? {};
  if (request && String(address).endsWith(request)) {
    // Cleared before the work runs, since the work may make such a request itself and would
    // otherwise start over again. A test that finds it undefined afterwards also knows that the
    // awaited request did take place.
    meanwhile = undefined;
    await work?.();
  }
  return answer;
};

/**
 * `viewId` is read at each call, so one name leads to the document of whichever view the running
 * test has.
 */
const at = (name: string) =>
  doc(own.cloud.database, menuPathFor({ branch: own.branch, viewId }).replace(/menustate$/, name));
const stored = async (name: string) => (await getDoc(at(name))).data();
const cardsHere = (submenu: string) => Brain.getMenuState()?.kioskSubmenus[submenu]?.cards;
const pricesHere = () => [cardsHere("soups")?.[0]?.price, cardsHere("drinks")?.[0]?.price];

/** Of its first card. */
const withPrice = (submenu: string, price: number) => (menu: Menu) =>
  withCard(menu, submenu, menu.kioskSubmenus[submenu]!.cards![0]!.id, (card) => card && { ...card, price });

beforeAll(async () => {
  own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
});

beforeEach(async () => {
  viewId = `view${++views}`;
  localStorage.setItem(sharedKey("m2CurrentView"), viewId);
  await setDoc(at("menustate").parent.parent!, { systemType: "new_panel" });
  await setDoc(at("menustate"), {
    kioskMenuData: { categories: [{ id: "cat_soups" }] },
    kioskSubmenus: {
      soups: { id: "soups", cards: [{ id: "lentil", price: 5 }] },
      drinks: { id: "drinks", cards: [{ id: "tea", price: 1 }] },
    },
  });
  // Tea costs 1 inside the menu document and 3 here. The submenu's own document wins, so tests
  // start from [5, 3], and the 1 shows only when this document is gone.
  await setDoc(at("sub__drinks"), {
    id: "drinks",
    cards: [
      { id: "tea", price: 3 },
      { id: "coffee", price: 2 },
    ],
  });
  await Brain.refreshOnce();
  // Reset after the refresh, so that news from the setup does not count.
  heard = 0;
});

afterEach(async () => {
  Brain.stopAutoSync();
  await own.setFaults({});
});

test("a change is here at once, also in a submenu of its own, and everybody hears of it", async () => {
  expect(pricesHere()).toEqual([5, 3]);
  const coffee = cardsHere("drinks")![1];
  // Auto sync starts only further down, so the 6 has to come from what `editMenu()` itself keeps
  // after its transaction.
  expect(await editMenu({}, withPrice("soups", 6))).toEqual([]);
  expect([pricesHere(), heard]).toEqual([[6, 3], 1]);
  expect((await stored("menustate"))!.updatedAt).toBeDefined();

  Brain.startAutoSync();
  await setDoc(at("sub__drinks"), {
    id: "drinks",
    cards: [
      { id: "tea", price: 4 },
      { id: "coffee", price: 2 },
    ],
  });
  await expect.poll(pricesHere).toEqual([6, 4]);
  // what has not changed is not drawn anew
  expect(cardsHere("drinks")![1]).toBe(coffee);
  // as another device does: this one's own deletion would be here before the cloud has it
  await runTransaction(own.cloud.database, async (transaction) => void transaction.delete(at("sub__drinks")));
  await expect.poll(pricesHere).toEqual([6, 1]);
});

// In each row the price becomes 4 after the refresh has its answer but before it reads it. That
// answer still says 3 for tea or 5 for lentil, and must not replace the 4.
test.each([
  ["drinks", ":runQuery", [5, 4]],
  ["soups", ":batchGet", [4, 3]],
])("a change of %s is not taken back by what was read before it", async (submenu, request, prices) => {
  meanwhile = { request, work: () => editMenu({}, withPrice(submenu, 4)) };
  await refreshMenuFromFirestore({ branch: own.branch, viewId });
  expect([meanwhile, pricesHere()]).toEqual([undefined, prices]);
});

test("a late answer takes back nothing that somebody else has changed since", async () => {
  Brain.startAutoSync();
  const coffeeHere = () => cardsHere("drinks")?.[1]?.price;
  const work = async () => {
    const cards = [
      { id: "tea", price: 4 },
      { id: "coffee", price: 8 },
    ];
    await setDoc(at("sub__drinks"), { id: "drinks", cards });
    await expect.poll(coffeeHere).toBe(8);
  };
  // The commit leaves coffee at 2, but by the time its answer is heard this device already shows
  // somebody else's 8. Keeping the edit's result blindly would bring back the 2; `editMenu()`
  // therefore notes the device's copies before it reads and hands them to `keepMenuDocuments()`.
  meanwhile = { request: ":commit", work };
  expect(await editMenu({}, withPrice("drinks", 4))).toEqual([]);
  expect([meanwhile, pricesHere()[1], coffeeHere()]).toEqual([undefined, 4, 8]);
});

test.each([
  ["drinks", "sub__drinks", (drinks: object) => drinks],
  ["soups", "menustate", (soups: object) => ({ updatedAt: serverTimestamp(), kioskSubmenus: { soups } })],
])("news of %s hold when the look for newer ones fails", async (submenu, name, fieldsOf) => {
  const write = (price: number) =>
    setDoc(at(name), fieldsOf({ id: submenu, cards: [{ id: "first", price }] }), { merge: true });
  const priceHere = () => cardsHere(submenu)?.[0]?.price;
  Brain.startAutoSync();
  await write(7);
  await expect.poll(priceHere).toBe(7);
  await editMenu({}, withPrice(submenu, 8));
  // The rejection passes through the wrapped `fetch` like a lost connection, so the 9 has to stand
  // on the news alone.
  meanwhile = { request: ":batchGet", work: () => Promise.reject(new TypeError("Failed to fetch")) };
  await write(9);
  await expect.poll(priceHere).toBe(9);
  expect(meanwhile).toBeUndefined();
});

test("news of one change that a busy screen takes up after the next take nothing back", async () => {
  for (let dish = 0; dish < 10; dish++) await setDoc(at(`sub__${dish}`), { id: `${dish}`, cards: [] });
  Brain.startAutoSync();
  await setDoc(at("sub__9"), { id: "9", cards: [{ id: "last" }] });
  // Once this card shows, the sync is known to be running, before idle work is held back.
  await expect.poll(() => cardsHere("9")?.length).toBe(1);
  const waiting: IdleRequestCallback[] = [];
  const busy = vi.spyOn(window, "requestIdleCallback").mockImplementation((work) => waiting.push(work));
  const shown: string[] = [];
  const end = brainEvents.listen(() => {
    if (shown.at(-1) !== String(pricesHere())) shown.push(String(pricesHere()));
  });
  const change = (soup: number, tea: number) =>
    editMenu({}, (menu) => withPrice("drinks", tea)(withPrice("soups", soup)(menu)));
  await change(6, 4);
  await expect.poll(() => waiting.length).toBeGreaterThan(0);
  await change(7, 5);
  // The real function has to be back before the loop: the mock would push each callback onto the
  // very list being walked, and the loop would never end.
  busy.mockRestore();
  for (const work of waiting) requestIdleCallback(work);
  // A last change as a marker: when it shows, the sync has moved on past the held news. Had that
  // news put the older prices back, `shown` would have a further "6,4" after "7,5".
  await setDoc(at("sub__9"), { id: "9", cards: [] });
  await expect.poll(() => cardsHere("9")?.length).toBe(0);
  end();
  expect(shown).toEqual(["6,4", "7,5"]);
});

test("two changes at one time both hold, in their order", async () => {
  // Started together, they wait for one another at the lock of this menu. Soups go from 5 to 6 to
  // 7; in another order the 6 could be what remains.
  const changes = [withPrice("soups", 6), withPrice("drinks", 4), withPrice("soups", 7)];
  await Promise.all(changes.map((change) => editMenu({}, change)));
  expect(pricesHere()).toEqual([7, 4]);
  expect(await stored("sub__drinks")).toMatchObject({ cards: [{ price: 4 }, { price: 2 }] });
});

test("without the right to make a document the submenu stays inside; what is refused throughout changes nothing", async () => {
  const path = at("sub__*").path;
  await own.setFaults({ documents: [{ path, refuse: "write" }] });
  // The first try wants a document for soups and is refused, so `editMenu()` runs once more as
  // denied and the 6 lands inside the menu document.
  await editMenu({}, withPrice("soups", 6), { to: "own" });
  expect(await stored("menustate")).toMatchObject({ kioskSubmenus: { soups: { cards: [{ price: 6 }] } } });
  await expect(editMenu({}, withPrice("drinks", 4))).rejects.toMatchObject({ code: "permission-denied" });
  expect(await moveSubmenusOut({})).toBe(false);
  await own.setFaults({ documents: [{ path, refuse: "read" }] });
  // A refused read ends the edit at once, without that second try, because nothing was read to
  // build a change on.
  await expect(editMenu({}, withPrice("soups", 8))).rejects.toMatchObject({ code: "permission-denied" });
  expect(pricesHere()).toEqual([6, 3]);
});

test("a menu is published as a whole or not at all", async () => {
  const place = { branch: own.branch, viewId };
  await own.setFaults({ documents: [{ path: at("meta").path, refuse: "write" }] });
  // The refusal concerns only `meta`, yet the menu document must stay unmarked too.
  await expect(publishCardMenu(place)).rejects.toMatchObject({ code: "permission-denied" });
  expect(await stored("menustate")).not.toHaveProperty("schemaVersion");
  await own.setFaults({});
  await publishCardMenu(place);
  expect([await stored("menustate"), await stored("meta")]).toMatchObject([
    { schemaVersion: 1, kioskMenuData: { categories: [{ submenuId: "sub_soups" }] } },
    { schemaVersion: 1, publishedBy: own.uid },
  ]);
});

test("after a silence nothing is taken for saved, and the same once more is", async () => {
  const { path } = at("sub__drinks");
  // Twelve seconds outlast the ten that `editMenu()` allows for a change of few documents.
  await own.setFaults({ documents: [{ path, late: "write", lateMs: 12_000 }] });
  await expect(editMenu({}, withPrice("drinks", 4))).rejects.toThrow("does not answer");
  expect(pricesHere()).toEqual([5, 3]);
  await own.setFaults({});
  // The device still has tea at 3, so the repeated change is the same one, whether or not the
  // first has reached the cloud by now.
  expect(await editMenu({}, withPrice("drinks", 4))).toEqual([]);
  expect(pricesHere()).toEqual([5, 4]);
});

test("a menu document that is full has room again once its submenus have moved out", async () => {
  // One such name fits into a document of 1 MB, two do not: the second makes 1,200,000 characters.
  // After the move soups no longer take up room there, and stews fit.
  const note = "x".repeat(600_000);
  const addNote = (id: string) => (menu: Menu) => ({
    ...menu,
    kioskSubmenus: { ...menu.kioskSubmenus, [id]: { ...menu.kioskSubmenus.soups!, name: note } },
  });
  await editMenu({}, addNote("soups"));
  const full = await editMenu({}, addNote("stews")).catch((error) => error);
  expect(isFirestoreDocSizeExceededError(full)).toBe(true);
  await moveSubmenusOut({});
  expect(await stored("menustate")).not.toHaveProperty("kioskSubmenus");
  await editMenu({}, addNote("stews"));
  expect([pricesHere(), cardsHere("stews")?.length]).toEqual([[5, 3], 1]);
});
