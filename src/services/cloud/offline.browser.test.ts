/*
 * Checks how this window and others in frames share the device's copy of one order, with the
 * network, without it and with a silent cloud. The tests need their order: the last one reads the
 * total of 6 that the first has left in the copy.
 */
import { doc, getDoc, onSnapshot, setDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { startOfflineCloud } from "./offline";
import { openOtherWindow, type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest(startOfflineCloud);
});

const openWindow = (code: string) =>
  openOtherWindow(own.branch, `const order = kit.doc(database, branch, "orders/1"); ${code}`);

test("two windows share one copy: each sees the other's orders, and one without a network has them", async () => {
  const order = doc(own.cloud.database, `branches/${own.branch}/orders/1`);
  const totals: unknown[] = [];
  onSnapshot(order, (document) => totals.push(document.get("total")));
  await setDoc(order, { total: 5 });

  // The change is not awaited; both windows must come to show 6 through their own listeners.
  const other = await openWindow(`
    kit.onSnapshot(order, (document) => say(document.get("total")));
    await kit.getDoc(order);
    kit.updateDoc(order, { total: 6 });
  `);
  await expect.poll(() => [totals.at(-1), other.at(-1)]).toEqual([6, 6]);
  // Goes on only when the cloud has confirmed the change.
  await expect.poll(async () => (await getDoc(order)).metadata.hasPendingWrites).toBe(false);

  const cutOff = await openWindow(`
    await kit.disableNetwork(database);
    say((await kit.getDocFromCache(order)).get("total"));
  `);
  await expect.poll(() => cutOff).toEqual([6]);
});

test("a page that this machine serves asks for short answers", () => {
  const asked = performance.getEntriesByType("resource").map(({ name }) => new URL(name).searchParams);
  // If no such request had been made the set would be empty, and the comparison would fail too.
  const listening = asked.filter((search) => search.get("RID") === "rpc");
  expect(new Set(listening.map((search) => search.get("CI")))).toEqual(new Set(["1"]));
});

test("with a cloud that is silent, a new window has the device's copy within seconds", async () => {
  await own.setFaults({ connection: "silent" });
  const started = await openWindow(`say((await kit.getDocFromCache(order)).get("total"));`);
  // 15 s is less than the half minute that the kit would wait by itself.
  await expect.poll(() => started, { timeout: 15_000 }).toEqual([6]);
  await own.setFaults({});
});
