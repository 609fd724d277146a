/*
 * Checks when the device's copy of the database is emptied and what outlives that. Each test lets
 * one window write, raises the size recorded in IndexedDB, leaves that window open, hidden or
 * closed, and then asks a second window what it still finds. The recorded values are changed past
 * the kit, so a window must have made the copy first.
 */
import { doc, getDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { openOtherWindow, type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

/** This window has no copy itself. What the tests before have left looks like a window that still uses it. */
beforeAll(async () => {
  // The deletions are not awaited: IndexedDB queues a later opening of the same name behind them.
  for (const { name = "" } of await indexedDB.databases())
    if (/^firestore/.test(name)) indexedDB.deleteDatabase(name);
  own = await signInForTest();
});

const openWindow = (code: string) =>
  openOtherWindow(own.branch, `const order = kit.doc(database, branch, "orders/1"); ${code}`);

/**
 * The list from `querySelectorAll` does not change while frames are removed, so none is skipped.
 */
function closeWindows(): void {
  for (const frame of document.querySelectorAll("iframe")) frame.remove();
}

/** What the kit has counted itself when it keeps so much. */
const growCopy = (byteSize: number) =>
  changeCopy("remoteDocumentGlobal", (store) => store.put({ byteSize }, "remoteDocumentGlobalKey"));

/** As a browser leaves the windows that it lets work once a minute only. */
async function hideWindows(): Promise<void> {
  closeWindows();
  // Without its mark a removed window is judged by its last sign of life alone.
  for (const key of Object.keys(localStorage))
    if (/^firestore_zombie_/.test(key)) localStorage.removeItem(key);
  await changeCopy("clientMetadata", (store) => {
    store.openCursor().onsuccess = ({ target }) => {
      const { result: cursor } = target as IDBRequest<IDBCursorWithValue | null>;
      // 55 s ago is still within the 90 s of `SIGN_OF_LIFE`, so `isOpen` counts the window as
      // open.
      cursor?.update({ ...cursor.value, updateTimeMs: Date.now() - 55_000 });
      cursor?.continue();
    };
  });
}

/**
 * `change` must make its first request at once, as a transaction without requests ends by itself.
 * Further ones may follow from a request's callback, as the cursor's do.
 */
async function changeCopy(storeName: string, change: (store: IDBObjectStore) => void): Promise<void> {
  const name = (await indexedDB.databases())
    .map((each) => each.name!)
    .find((each) => /^firestore/.test(each))!;
  const opening = indexedDB.open(name);
  await new Promise((resolve) => opening.addEventListener("success", resolve));
  const transaction = opening.result.transaction(storeName, "readwrite");
  change(transaction.objectStore(storeName));
  // Only now is the change sure to be there for the next window.
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  opening.result.close();
}

/**
 * Above `COPY_SIZE`, which is 3,145,728 bytes; the 3,000,000 of the first case lies just below it.
 */
const WEEKS = 6_000_000;

test.each([
  ["of some days stays", 3_000_000, closeWindows, "kept"],
  ["of weeks stays while another window uses it", WEEKS, () => {}, "kept"],
  ["of weeks stays while a hidden window uses it", WEEKS, hideWindows, "kept"],
  ["of weeks is emptied before a window uses it", WEEKS, closeWindows, "gone"],
])("a copy %s", async (_, byteSize, leaveWindows, found) => {
  // Waits until the cloud has taken the order. An unsent one would outlive the emptying, and
  // "gone" could not come.
  const before = await openWindow(`await kit.setDoc(order, { total: 1 }); say("done");`);
  await expect.poll(() => before).toEqual(["done"]);
  await growCopy(byteSize);
  await leaveWindows();
  const next = await openWindow(`kit.getDocFromCache(order).then(() => say("kept"), () => say("gone"));`);
  await expect.poll(() => next).toEqual([found]);
  closeWindows();
  // the hidden one would stay for a minute
  await changeCopy("clientMetadata", (store) => store.clear());
});

test("from a copy that was emptied goes out what was unsent, and its queries have all orders again", async () => {
  const follow = `
    const told = ({ docs, metadata }) => metadata.fromCache || say(docs.map((order) => order.get("total")).join());
    kit.onSnapshot(kit.collection(database, branch, "orders"), { includeMetadataChanges: true }, told);`;
  // `updateDoc` is not awaited, since without the network its promise stays open. The read from
  // the cache after it waits its turn behind the change, so "done" comes once that is kept.
  const before = await openWindow(`
    await Promise.all(["1", "2"].map((id) => kit.setDoc(kit.doc(database, branch, "orders", id), { total: 1 })));
    ${follow}
    await kit.getDocs(kit.collection(database, branch, "orders"));
    await kit.disableNetwork(database);
    kit.updateDoc(order, { total: 2 });
    await kit.getDocFromCache(order);
    say("done");`);
  await expect.poll(() => before).toContain("done");
  await growCopy(WEEKS);
  closeWindows();
  const next = await openWindow(follow);
  // Order 1 has the unsent 2, order 2 its old 1: the query sorts by id.
  await expect.poll(() => next.at(-1)).toBe("2,1");
  const order = doc(own.cloud.database, `branches/${own.branch}/orders/1`);
  await expect.poll(async () => (await getDoc(order)).get("total")).toBe(2);
  closeWindows();
});
