import { FirebaseError } from "firebase/app";
import { doc, type Firestore, getDoc, setDoc, updateDoc } from "firebase/firestore";
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openRecords } from "../../../base/records";
import { withLock } from "../../../base/store";
import { SECOND } from "../../../base/time";
import { changeInTime } from "../../cloud/branch";
import { type SignedInForTest, signInForTest } from "../../cloud/test-cloud";
import { sharedKey } from "../../identity/shared-key";
import { Brain } from "../brain";
import { BRAIN_PREFIX } from "../copies";
import { menuPathFor, quickMenuMetaPathFor, viewPathFor } from "../documents";
import { storeQuickCopy } from "../quick-copies";
import { refreshM2QuickMenuFromFirestore } from "../quick-menu";
import type { QuickItem } from "../rules/menu-types";
import { withQuickRecord } from "../rules/quick/quick-changes";
import { editLayout } from "./layouts";
import { editQuickMenu } from "./quick-records";
import { countUnsentEdits, createEditQueue, type Edit } from "./unsent";

let own: SignedInForTest;
let cloud: Firestore;
let viewId = "";
let views = 0;

beforeAll(async () => {
  own = await signInForTest();
  cloud = own.cloud.database;
  localStorage.setItem("restaurantUid", own.uid);
  localStorage.setItem("restaurantBranch", own.branch);
});
beforeEach(() => {
  viewId = `view${++views}`;
  localStorage.setItem(sharedKey("m2CurrentView"), viewId);
});
afterEach(async () => {
  Brain.stopAutoSync();
  await own.setFaults({});
});

const dish = (id: string) => doc(cloud, `${menuPathFor({ branch: own.branch, viewId })}/m2QuickItems/${id}`);
const stored = async (id: string) => (await getDoc(dish(id))).data();
const shown = (id: string) => Brain.getM2QuickMenu()?.items.find((item) => item.id === id);
const setDish = (id: string, fields: Partial<QuickItem>) =>
  editQuickMenu({}, (menu) =>
    withQuickRecord(menu, "items", id, (item) => ({ id, level: "level1", ...item, ...fields })),
  );
const waitFor = (read: () => unknown) => expect.poll(read);

test("the first dish makes the menu, and each change shows here at once and in the cloud with its version", async () => {
  expect(await setDish("tea", { price: 3 })).toBe("saved");
  const place = { branch: own.branch, viewId };
  const made = await Promise.all(
    [viewPathFor(place), menuPathFor(place)].map((path) => getDoc(doc(cloud, path))),
  );
  expect(made.map((document) => document.get("systemType"))).toEqual(["m2", "m2"]);
  const saving = setDish("tea", { price: 4 });
  await waitFor(() => shown("tea")?.price).toBe(4);
  expect(await saving).toBe("saved");
  expect(await stored("tea")).toMatchObject({ price: 4, level: "level1" });
  expect((await getDoc(doc(cloud, quickMenuMetaPathFor(place)))).get("menuVersion")).toBeGreaterThan(0);
});

test("without the cloud a change holds here, and comes later beside what others have changed meanwhile", async () => {
  await setDish("tea", { price: 3, title: "Tea" });
  await setDish("soup", { price: 6, title: "Soup" });
  await own.setFaults({ connection: "closed" });
  expect(await setDish("tea", { price: 5 })).toBe("later");
  expect(shown("tea")?.price).toBe(5);
  // what is asked for again is not there either
  expect(await setDish("tea", { price: 5 })).toBe("later");
  expect(await setDish("soup", { price: 7 })).toBe("later");
  await own.setFaults({});
  await updateDoc(dish("tea"), { title: "Green tea" });
  await updateDoc(dish("soup"), { price: 8 });
  dispatchEvent(new Event("online"));
  await waitFor(() => stored("tea")).toMatchObject({ price: 5, title: "Green tea" });
  // a price of today is not undone by an older one
  await waitFor(() => document.body.textContent).toContain(
    "Soup: Another till has changed it since, and that stays: Soup, $8.00.",
  );
  expect(await stored("soup")).toMatchObject({ price: 8 });
  await waitFor(() => shown("soup")?.price).toBe(8);
});

test("a newer price of another till is told also when the answer that said so got lost", async () => {
  await setDish("soup", { price: 6, title: "Broth" });
  await own.setFaults({ connection: "closed" });
  expect(await setDish("soup", { price: 7 })).toBe("later");
  await own.setFaults({});
  const edits = await (await openRecords("menuEdits")).read("");
  const { device, number } = [...edits.values()].at(-1) as Edit<unknown>;
  const version = doc(cloud, quickMenuMetaPathFor({ branch: own.branch, viewId }));
  await setDoc(version, { lastEdits: { [device]: number } }, { merge: true });
  await updateDoc(dish("soup"), { price: 8 });
  dispatchEvent(new Event("online"));
  await waitFor(() => document.body.textContent).toContain("and that stays: Broth, $8.00.");
});

test("what the cloud refuses is taken back, and says so, also where another window was just storing the menu with it", async () => {
  const place = { branch: own.branch, viewId };
  await setDish("tea", { price: 3 });
  await refreshM2QuickMenuFromFirestore(place);
  const menu = Brain.getM2QuickMenu()!;
  await own.setFaults({
    documents: [{ path: "branches/*/views/*/menu/menustate/m2QuickItems/*", refuse: "write" }],
  });
  const change = () => expect(setDish("tea", { price: 4 })).rejects.toThrow("may not change the menu");
  await change();
  await waitFor(() => shown("tea")?.price).toBe(3);
  let saving: Promise<void> | undefined;
  const key = `${BRAIN_PREFIX}${own.branch}:${viewId}:m2QuickMenu`;
  await withLock(key, async () => {
    saving = change();
    const edits = async () => [...(await (await openRecords("menuEdits")).read("quick/")).values()];
    await waitFor(async () => (await edits()).at(-1)).toHaveProperty("refused");
    const items = menu.items.map((item) => ({ ...item, price: 4 }));
    await storeQuickCopy(key, { ...menu, items, savedAt: Date.now() + SECOND });
  });
  await saving;
  expect(shown("tea")?.price).toBe(3);
});

test("one dish that the cloud refuses takes no others with it", async () => {
  const dishes = ["tea", "soup", "rice"].map((id) => ({ id, level: "level1" }) as const);
  const add = () =>
    editQuickMenu({}, (menu) => ({
      ...menu,
      items: [
        ...menu.items,
        ...dishes.map((one) => (one.id === "soup" ? { ...one, imageUrl: "x".repeat(1_100_000) } : one)),
      ],
    }));
  await expect(add()).rejects.toThrow("refused soup. All others are saved.");
  expect(await Promise.all(dishes.map(async ({ id }) => (await stored(id))?.level))).toEqual([
    "level1",
    undefined,
    "level1",
  ]);
});

test("what is changed before the kit knows who is signed in goes out all the same", async () => {
  await setDish("tea", { price: 3 });
  const { auth } = own.cloud;
  const known = vi.spyOn(auth, "currentUser", "get").mockReturnValue(null);
  expect(await setDish("tea", { price: 4 })).toBe("later");
  expect(await countUnsentEdits()).toBe(1);
  known.mockRestore();
  dispatchEvent(new Event("online"));
  await waitFor(() => stored("tea")).toMatchObject({ price: 4 });
});

test("what is changed in a window that is closed at once, another one sends", async () => {
  const sent: string[] = [];
  const place = { branch: own.branch, viewId };
  const queue = createEditQueue<string>("closed", {
    title: "",
    send: async ({ change }) => void sent.push(change),
    takeBack: async () => {},
  });
  await queue.add(place, ["here"], () => {});
  const other = await openRecords("menuEdits");
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const edit = { device: "till", number: 100, uid: own.uid, place, change: "in the other window" };
  await other.updateAll(["counter"], (current) => [
    ["counter", current.get("counter")],
    ["closed/000000000100", edit],
  ]);
  other.close();
  const sentLater = () => vi.advanceTimersByTime(5 * SECOND) && sent;
  await waitFor(sentLater).toEqual(["here", "in the other window"]);
});

test("who saves again hears 'later' for as long as one change waits, though others have arrived", async () => {
  const place = { branch: own.branch, viewId };
  let unanswered = ["tea", "soup"];
  const queue = createEditQueue<string>("some", {
    title: "",
    async send({ change }) {
      if (unanswered.includes(change)) throw new FirebaseError("unavailable", "");
    },
    takeBack: async () => {},
  });
  const ends = [await queue.add(place, unanswered, () => {})];
  for (unanswered of [["soup"], []]) ends.push(await queue.add(place, [], () => {}));
  expect(ends).toEqual(["later", "later", "saved"]);
});

test("a change waits for the page's next start once the database kit has given up", async () => {
  const said: string[] = [];
  const giveUp = () => {
    throw new Error("FIRESTORE (10.12.0) INTERNAL ASSERTION FAILED: AsyncQueue is already failed");
  };
  const queue = createEditQueue<string>("dead", {
    title: "",
    send: () =>
      changeInTime(async () => {}, giveUp).catch((error) => {
        said.push(error.message);
        throw error;
      }),
    takeBack: async () => {},
  });
  expect(await queue.add({ branch: own.branch, viewId }, ["price"], () => {})).toBe("later");
  expect(said[0]).toContain("Restart this device");
});

test("a change waits for the account that made it, also when another one has changed the menu here since", async () => {
  await setDish("tea", { price: 3 });
  await own.setFaults({ connection: "closed" });
  expect(await setDish("tea", { price: 5 })).toBe("later");
  await own.setFaults({});
  const { auth } = own.cloud;
  const next = Object.create(auth.currentUser, { uid: { value: "next" } });
  const signedIn = vi.spyOn(auth, "currentUser", "get").mockReturnValue(next);
  localStorage.setItem("restaurantUid", "next");
  expect(await setDish("soup", { price: 6 })).toBe("saved");
  expect(await stored("tea")).toMatchObject({ price: 3 });
  signedIn.mockRestore();
  localStorage.setItem("restaurantUid", own.uid);
  dispatchEvent(new Event("online"));
  await waitFor(() => stored("tea")).toMatchObject({ price: 5 });
});

test("the first change of a category's areas saves all of them, the next one only its own", async () => {
  const place = { branch: own.branch, viewId };
  const rects = { m2RectBlue: { colSpan: 7 }, m2RectGreen: { colSpan: 7 } };
  const context = doc(cloud, `${viewPathFor(place)}/layoutContexts/cat%3Aburgers`);
  const edit = (contextKey: string | undefined, changed: object) =>
    editLayout(place, {
      ...(contextKey && { contextKey, whole: { type: "m2_blue_page", rects: { ...rects, ...changed } } }),
      patch: { type: "m2_blue_page", rects: changed },
    });
  await edit("cat:burgers", { m2RectBlue: { colSpan: 5 } });
  expect((await getDoc(context)).get("layout.rects")).toEqual({ ...rects, m2RectBlue: { colSpan: 5 } });
  await setDoc(context, { layout: { rects: { m2RectBlue: { colSpan: 4 } } } }, { merge: true });
  await edit("cat:burgers", { m2RectGreen: { colSpan: 3 } });
  await edit(undefined, { m2RectYellow: { colSpan: 2 } });
  const all = { m2RectBlue: { colSpan: 4 }, m2RectGreen: { colSpan: 3 }, m2RectYellow: { colSpan: 2 } };
  expect((await getDoc(context)).get("layout.rects")).toEqual(all);
  expect(Brain.getViewLayout({ viewId })?.layout).toMatchObject({ rects: { m2RectYellow: { colSpan: 2 } } });
});
