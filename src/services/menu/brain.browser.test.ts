/*
 * Runs Brain in a real browser against emulators. A second Firebase app plays another device, and
 * an iframe plays another window, since its writes to localStorage raise storage events here. The
 * signed-in account and the second database are made once for all tests, while the view and the
 * list of heard news start afresh for each. Tests write from elsewhere, wait until Brain shows the
 * result, then count the news, so that a change that is lost and one that is told twice both fail.
 */
import { initializeApp } from "firebase/app";
import {
  connectAuthEmulator,
  initializeAuth,
  inMemoryPersistence,
  signInWithEmailAndPassword,
} from "firebase/auth";
import {
  connectFirestoreEmulator,
  deleteDoc,
  doc,
  type Firestore,
  getDoc,
  initializeFirestore,
  serverTimestamp,
  setDoc,
} from "firebase/firestore";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { withLock } from "../../base/store";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { sharedKey } from "../identity/shared-key";
import { Brain } from "./brain";
import { legacyMenuPathFor, menuPathFor, quickMenuMetaPathFor, viewPathFor, writeFields } from "./documents";
import { type BrainEventDetail, brainEvents } from "./events";
import { hasNoMenu } from "./menus";
import { getCachedViewConfig } from "./place";
import { makeMenuBundle } from "./rules/menu-bundle";
import type { MenuState } from "./rules/menu-types";

let own: SignedInForTest;
let elsewhere: Firestore;
let heard: BrainEventDetail[] = [];
// Registered once for the whole run. The closure reads the variable anew at each event, so tests
// may put a new array into `heard` without listening again.
brainEvents.listen((news) => heard.push(news));

const menuAt = (price: number): MenuState => ({ kioskMenuData: { cards: [{ id: "burger", price }] } });
/**
 * Names no view, so it reads the one that `goTo` has set; undefined means that this view shows no
 * menu.
 */
const priceNow = () => Brain.getMenuState()?.kioskMenuData.cards?.[0]?.price;
/**
 * One entry for each piece of news, in order, so that a test checks both how many came and for
 * which view. The older menu of the branch is heard as "legacy".
 */
const menusHeard = () => heard.flatMap((news) => (news.event === "menu_updated" ? [news.viewId] : []));
const view = (viewId: string) => ({ branch: own.branch, viewId });
/**
 * Fields that are not named stay as they are, so a mark such as `changingUntilMs` has to be
 * overwritten to end it. The server's time makes each write differ, even with equal fields.
 */
const writeElsewhere = (path: string, fields: object) =>
  setDoc(doc(elsewhere, path), { ...fields, updatedAt: serverTimestamp() }, { merge: true });
const waitFor = (read: () => unknown) => expect.poll(read, { timeout: 15_000 });

/** Each test has a view of its own, so that none finds the menu of another. */
let viewId = "";
let views = 0;
/**
 * A window gets no storage event for its own writes, so a running sync learns of the new view only
 * when it looks again.
 */
const goTo = (next: string) => {
  viewId = next;
  localStorage.setItem(sharedKey("m2CurrentView"), next);
};

beforeAll(async () => {
  own = await signInForTest();
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
  elsewhere = await connectOtherDevice();
});
beforeEach(() => {
  heard = [];
  goTo(`view${++views}`);
});
// The sync stops while fake timers are still installed, as an interval that was made with them
// cannot be cleared by the real clearInterval. Faults go last, so that none reaches the next test.
afterEach(async () => {
  Brain.stopAutoSync();
  vi.useRealTimers();
  await own.setFaults({});
});

/**
 * An app with a name of its own has its own connection and sign-in beside the one under test.
 * Emulators have to be connected before the first request of each service.
 */
async function connectOtherDevice(): Promise<Firestore> {
  const { origin, port } = new URL(own.address);
  const app = initializeApp(own.cloud.app.options, "other device");
  const database = initializeFirestore(app, {});
  // Names under localhost lead to this machine too, but browsers limit connections by host, so the
  // two devices do not compete for the same few.
  connectFirestoreEmulator(database, "other.localhost", Number(port));
  // Kept in memory, this sign-in leaves nothing in the browser's storage that the app under test
  // shares.
  const auth = initializeAuth(app, { persistence: inMemoryPersistence });
  connectAuthEmulator(auth, origin, { disableWarnings: true });
  await signInWithEmailAndPassword(auth, own.email, own.password);
  return database;
}

test("a price that changes on another device arrives once, and so does one from here", async () => {
  const path = menuPathFor(view(viewId));
  await writeElsewhere(path, menuAt(9));
  Brain.startAutoSync();
  await waitFor(priceNow).toBe(9);
  await writeElsewhere(path, menuAt(10));
  await waitFor(priceNow).toBe(10);
  // Reads the price of 10 that has already come live, so the news stays at two: one for 9, one for
  // 10.
  expect(await Brain.refreshOnce()).toMatchObject({ ok: true, menu: "view" });
  expect(menusHeard()).toEqual([viewId, viewId]);

  Brain.saveMenuState({ menustate: menuAt(11) });
  expect(priceNow()).toBe(11);
  await writeFields(path, menuAt(11), false);
  // The server's time shows that the cloud's answer to the write has arrived. Only then does the
  // count mean something: the local save and its echo make one piece of news together, hence three
  // and not four.
  await waitFor(() => Brain.getMenuState()?.manifest.updatedAt).toBeGreaterThan(0);
  expect(menusHeard()).toEqual([viewId, viewId, viewId]);
});

test("a screen hears of a change that another screen of the device has stored before it", async () => {
  const path = menuPathFor(view(viewId));
  const frame = document.body.appendChild(document.createElement("iframe"));
  // Looks once while nothing is stored, so that the screen has already found no menu when the
  // first one comes.
  expect(priceNow()).toBe(undefined);
  for (const price of [9, 10]) {
    await writeElsewhere(path, menuAt(price));
    // Read back from the cloud for its real `updatedAt`: the stored bundle then equals what
    // `refreshOnce` reads, which therefore adds no news.
    const raw = (await getDoc(doc(elsewhere, path))).data()!;
    const bundle = makeMenuBundle(raw, { ...view(viewId), sourcePath: path }, 0);
    frame.contentWindow!.localStorage.setItem(`zel:menuBundle:v1:${path}`, JSON.stringify(bundle));
    await waitFor(priceNow).toBe(price);
    await Brain.refreshOnce();
  }
  frame.remove();
  expect(menusHeard()).toEqual([viewId, viewId]);
});

// Each row gives the stored copy, the price before the refresh and the news after it. A copy
// without a menu shows undefined, then 9 with one event. The second already shows 9 and stays
// silent, although JSON has turned its Timestamp into a plain object.
test.each([
  ["no menu at all gives way to the cloud's", () => ({ savedAt: 1 }), undefined, 1],
  [
    "the same menu, with its time in another form, is no news",
    (raw: object) => ({ raw, manifest: raw }),
    9,
    0,
  ],
])("of another program's copy: %s", async (_, copyOf, price, news) => {
  const path = menuPathFor(view(viewId));
  await writeElsewhere(path, menuAt(9));
  const raw = (await getDoc(doc(elsewhere, path))).data()!;
  localStorage.setItem(`zel:menuBundle:v1:${path}`, JSON.stringify(copyOf(raw)));
  expect(priceNow()).toBe(price);
  await Brain.refreshOnce();
  expect([priceNow(), menusHeard().length]).toEqual([9, news]);
});

test("a screen hears that a view has no menu yet, and that the branch has no older one", async () => {
  // False as long as nobody has asked the cloud: not knowing is not the same as having none.
  expect(hasNoMenu(view(viewId))).toBe(false);
  expect(await Brain.refreshOnce()).toMatchObject({ ok: true, menu: "none" });
  expect([menusHeard(), hasNoMenu(view(viewId))]).toEqual([["legacy"], true]);
});

test("a menu that cannot be read is not replaced by an old one, and comes when it can", async () => {
  const path = menuPathFor(view(viewId));
  await writeElsewhere(legacyMenuPathFor(own.branch), menuAt(5));
  await writeElsewhere(path, menuAt(9));
  await own.setFaults({ documents: [{ path, refuse: "read" }] });
  Brain.startAutoSync();
  await waitFor(menusHeard).toEqual(["legacy"]);
  await expect(Brain.refreshOnce()).rejects.toThrow();
  // The older menu is on the device and can be had by asking for it, but the view shows nothing
  // rather than a price of 5 that may be outdated.
  expect([priceNow(), Brain.getMenuState({ preferView: false })]).toMatchObject([undefined, {}]);
  // Nothing is written or called after this, so the sync has to try again by itself.
  await own.setFaults({});
  await waitFor(priceNow).toBe(9);

  // the device has the old one already, and hears when it may show it
  heard = [];
  goTo("without a menu");
  expect(await Brain.refreshOnce()).toMatchObject({ ok: true, menu: "legacy" });
  expect([menusHeard(), priceNow()]).toEqual([["legacy"], 5]);
  // The older menu belongs to the whole branch. Left there, it would show up in later tests whose
  // views have no menu.
  await deleteDoc(doc(elsewhere, legacyMenuPathFor(own.branch)));
});

test("a device sees its quick menu and layouts, and what changes in them", async () => {
  const place = view(viewId);
  const dish = (id: string) => `${menuPathFor(place)}/m2QuickItems/${id}`;
  const context = (id: string) => `${viewPathFor(place)}/layoutContexts/${id}`;
  await writeElsewhere(viewPathFor(place), {
    m2RequiredLevels: ["level1", "level2"],
    layout: { rects: { a: 1, b: 1 } },
  });
  await writeElsewhere(dish("soup"), { name: "Soup", cellNumber: 2 });
  await writeElsewhere(context("cat:made by hand"), { layout: { step: 2 } });
  Brain.startAutoSync();
  await waitFor(() => Brain.getM2QuickMenu()?.items).toMatchObject([{ id: "soup" }]);
  await waitFor(() => Brain.getViewLayout({ contextKey: "cat:made by hand" })?.layout).toEqual({ step: 2 });

  // Bread has the lower `cellNumber` and the earlier id, yet is expected after soup: the list
  // follows neither of them.
  await writeElsewhere(dish("bread"), { name: "Bread", cellNumber: 1 });
  const salt = { label: "Salt" };
  await writeElsewhere(`${menuPathFor(place)}/m2QuickCustomizations/cus_1`, { options: [null, salt] });
  await writeElsewhere(quickMenuMetaPathFor(place), { menuVersion: 2 });
  await waitFor(() => Brain.getM2QuickMenu()?.items.map(({ id }) => id)).toEqual(["soup", "bread"]);
  expect(Brain.getM2QuickMenu()?.customizations[0]?.options).toEqual([salt]);

  // Joined with what is there: `a` goes from 1 to 2 and `b` stays 1. With `merge: false` below,
  // `b` is gone.
  await Brain.saveViewLayout({ layout: { rects: { a: 2 } } });
  expect(Brain.getViewLayout()?.layout).toEqual({ rects: { a: 2, b: 1 } });
  await Brain.saveViewLayout({ layout: { rects: { a: 2 } }, merge: false });
  expect(Brain.getViewLayout()?.layout).toEqual({ rects: { a: 2 } });
  // A Firestore document id cannot contain a slash, so this key must not be used as an id
  // unchanged, yet has to be found again as it was given.
  await Brain.saveViewLayout({ layout: { step: 3 }, contextKey: "cat:a/b" });
  expect(Brain.getViewLayout({ contextKey: "cat:a/b" })?.layout).toEqual({ step: 3 });
  // Saving layouts leaves the view's other fields alone. "level1" is missing because `takeView`
  // drops it from the list.
  expect(getCachedViewConfig()).toMatchObject({ exists: true, m2RequiredLevels: ["level2"] });
});

test("nobody sells from half a menu, and one window reads it for all", async () => {
  const place = view(viewId);
  const meta = quickMenuMetaPathFor(place);
  const dish = (id: string) => `${menuPathFor(place)}/m2QuickItems/${id}`;
  const names = () => Brain.getM2QuickMenu()?.items.map(({ name }) => name);
  const quickNews = () => heard.filter(({ event }) => event === "m2_quick_updated").length;
  await writeElsewhere(dish("soup"), { name: "Soup" });
  await writeElsewhere(meta, { menuVersion: 1 });
  // the view's document names no type
  Brain.startAutoSync({ hasOnlyQuickViews: true });
  await waitFor(names).toEqual(["Soup"]);

  // A time that lies ahead says that somebody is still saving, so the device keeps the last whole
  // menu.
  await writeElsewhere(meta, { menuVersion: 2, changingUntilMs: Date.now() + 60_000 });
  await writeElsewhere(dish("soup"), { name: "New soup" });
  await Brain.refreshOnce();
  // That nothing happens cannot be polled for; this gives live news half a second to do harm.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(names()).toEqual(["Soup"]);
  await writeElsewhere(meta, { menuVersion: 3, changingUntilMs: null });
  await waitFor(names).toEqual(["New soup"]);
  // One for "Soup" and one for "New soup"; the unfinished version 2 made none.
  expect(quickNews()).toBe(2);

  // With the dishes refused, this window cannot read version 4 itself, so the new name can only
  // come from the other window's copy.
  await own.setFaults({ documents: [{ path: `${menuPathFor(place)}/m2QuickItems`, refuse: "read" }] });
  await writeElsewhere(meta, { menuVersion: 4 });
  const { menuVersion, updatedAt } = (await getDoc(doc(elsewhere, meta))).data()!;
  const version = `${menuVersion}/${updatedAt.toMillis()}`;
  // `items` holds no dishes but the endings of the keys where they are stored: "part" stands for
  // `${key}:part`. The version has to match the cloud's, made of its number and its time in
  // milliseconds.
  const copy = {
    ...Brain.getM2QuickMenu()!,
    version,
    savedAt: Date.now(),
    items: ["part"],
    customizations: [],
  };
  const frame = document.body.appendChild(document.createElement("iframe"));
  const key = `zel:brain:v1:${own.branch}:${viewId}:m2QuickMenu`;
  const part = [{ id: "soup", name: "Read by another window", level: "level1" }];
  // Holds the lock as a reading window would. The part is stored before the record that names it,
  // or whoever hears of the record could look for dishes that are not there yet.
  await withLock(key, () => {
    frame.contentWindow!.localStorage.setItem(`${key}:part`, JSON.stringify(part));
    frame.contentWindow!.localStorage.setItem(key, JSON.stringify(copy));
  });
  await waitFor(names).toEqual(["Read by another window"]);
  frame.remove();
  expect(quickNews()).toBe(3);
});

test("a screen without a menu is told of the first one that another window stores, also when it has just read it", async () => {
  const key = `zel:brain:v1:${own.branch}:${viewId}:m2QuickMenu`;
  const copy = { ...view(viewId), version: "1", items: [{ id: "soup" }], customizations: [], savedAt: 1 };
  expect(Brain.getM2QuickMenu()).toBeUndefined();
  const frame = document.body.appendChild(document.createElement("iframe"));
  frame.contentWindow!.localStorage.setItem(key, JSON.stringify(copy));
  // The storage event comes later than this line, so the menu is already known when it arrives,
  // and still has to be told.
  expect(Brain.getM2QuickMenu()).toBeDefined();
  await waitFor(() => heard).toMatchObject([{ event: "m2_quick_updated", viewId }]);
  frame.remove();
});

test("who has no menu sells from the part that is there while somebody saves the rest", async () => {
  const place = view(viewId);
  const dish = (id: string) => `${menuPathFor(place)}/m2QuickItems/${id}`;
  const names = () => Brain.getM2QuickMenu()?.items.map(({ id }) => id);
  await writeElsewhere(dish("soup"), { name: "Soup" });
  // Ten minutes ahead, as if a save were under way. A device that has a menu would wait, but this
  // one has nothing to sell from and takes the soup.
  await writeElsewhere(quickMenuMetaPathFor(place), {
    menuVersion: 1,
    changingUntilMs: Date.now() + 600_000,
  });
  Brain.startAutoSync({ hasOnlyQuickViews: true });
  await waitFor(names).toEqual(["soup"]);
  await writeElsewhere(dish("tea"), { name: "Tea" });
  await writeElsewhere(quickMenuMetaPathFor(place), { menuVersion: 2, changingUntilMs: 0 });
  await waitFor(names).toEqual(["soup", "tea"]);
});

test("the sync goes where the screen goes, but not for a choice that is taken back", async () => {
  // Only intervals are faked, so that the test decides when the sync looks; Firestore's own
  // timeouts go on in real time.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const [first, second] = [viewId, "the other view"];
  await writeElsewhere(menuPathFor(view(first)), menuAt(1));
  await writeElsewhere(menuPathFor(view(second)), menuAt(2));
  Brain.startAutoSync();
  await waitFor(priceNow).toBe(1);
  const look = () => vi.advanceTimersByTime(5_000);
  // Second, first, second: no choice is seen by two looks in a row, so the sync still follows the
  // first view and gets its price of 3. The next look finds the second view again, and only then
  // does the sync move.
  goTo(second);
  look();
  goTo(first);
  look();
  goTo(second);
  look();
  await writeElsewhere(menuPathFor(view(first)), menuAt(3));
  await waitFor(() => Brain.getMenuState({ viewId: first })?.kioskMenuData.cards?.[0]?.price).toBe(3);
  expect(priceNow()).toBeUndefined();
  look();
  await waitFor(priceNow).toBe(2);
  // once news come live, no first reading is still on its way
  await writeElsewhere(menuPathFor(view(second)), menuAt(5));
  await waitFor(priceNow).toBe(5);

  // With another account on the device, a look ends the following. The second view therefore keeps
  // 5 and never gets the 4, while the first gets it once the account is back.
  localStorage.setItem("restaurantUid", "somebody else");
  look();
  await writeElsewhere(menuPathFor(view(second)), menuAt(4));
  await writeElsewhere(menuPathFor(view(first)), menuAt(4));
  localStorage.setItem("restaurantUid", own.uid);
  goTo(first);
  look();
  await waitFor(priceNow).toBe(4);
  expect(Brain.getMenuState({ viewId: second })?.kioskMenuData.cards?.[0]?.price).toBe(5);
});

test("menus leave room for orders, and none leaves the screen for want of room", () => {
  const large = (price: number) => ({
    ...menuAt(price),
    kioskSubmenus: { a: { id: "a", name: "x".repeat(1_200_000) } },
  });
  const views = ["one", "two", "three", "four"];
  const priceOf = (each: string) => Brain.getMenuState({ viewId: each })?.kioskMenuData.cards?.[0]?.price;
  const stored = () => views.filter((each) => Object.keys(localStorage).some((key) => key.includes(each)));
  const now = vi.spyOn(Date, "now");
  // The index serves as price and as time of saving, so "one" is the oldest and "four" the newest.
  // Each menu takes 1.2 million characters, and only the newest two stay stored.
  for (const [price, each] of views.entries()) {
    now.mockReturnValue(price);
    Brain.saveMenuState({ viewId: each, menustate: large(price) });
  }
  expect(stored()).toEqual(["three", "four"]);
  // the counter's stays, whatever else is opened here
  goTo("one");
  now.mockReturnValue(0);
  // Saved at time 0, this is the oldest, but it is the view on the screen. So "two" has to go when
  // "three" is stored, not "one".
  Brain.saveMenuState({ viewId: "one", menustate: large(0) });
  now.mockReturnValue(9);
  for (const each of ["two", "three"])
    Brain.saveMenuState({ viewId: each, menustate: large(views.indexOf(each)) });
  expect(stored()).toEqual(["one", "three"]);
  now.mockRestore();
  // Throws if the menus have left too little room. Afterwards all four prices can still be read,
  // though just two menus were in storage: the others are held in memory.
  localStorage.setItem("orders", "x".repeat(2_500_000));
  expect(views.map(priceOf)).toEqual([0, 1, 2, 3]);
});
