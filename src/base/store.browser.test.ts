/*
 * Runs both device stores against the browser's own localStorage, locks and IndexedDB. A second
 * window is played by an iframe, by a lock that is never given back, or by a second `openRecords`
 * of the same name. In the record test the later sums build on what the earlier steps left, so
 * their order matters.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openRecords } from "./records";
import { keysWith, onStoreChange, readJson, updateJson, withLock, writeText } from "./store";

const numbers = (value: unknown) => (Array.isArray(value) ? (value as number[]) : undefined);

beforeEach(() => localStorage.clear());

test("broken JSON and a full store are answers, not crashes", () => {
  localStorage.setItem("list", "[1,");
  expect(readJson("list", numbers)).toBeUndefined();
  // The refused write leaves no key behind, so "list" alone is found afterwards.
  expect(writeText("big", "x".repeat(6_000_000))).toBe("full");
  expect(keysWith("")).toEqual(["list"]);
});

test("two windows of a device lose none of each other's changes", async () => {
  const frame = document.body.appendChild(document.createElement("iframe"));
  const heard: (string | undefined)[] = [];
  // Storage events reach only other documents, so what is foreign here came from the frame.
  onStoreChange("list", (change) => change.foreign && heard.push(change.value));
  const other = frame.contentWindow as unknown as { eval(code: string): Promise<unknown> } & Window;
  // `updateJson` locks under the key itself, so the frame's request for "list" waits in the same
  // queue.
  const writes = [1, 2, 3, 4].map((number) => updateJson("list", numbers, (now = []) => [...now, number]));
  // the frame does the same with its own storage and lock objects
  await other.eval(`Promise.all([5, 6, 7].map((number) => navigator.locks.request("list", async () => {
    const now = JSON.parse(localStorage.getItem("list") ?? "[]");
    await new Promise((resolve) => setTimeout(resolve, 5));
    localStorage.setItem("list", JSON.stringify([...now, number]));
  })))`);
  await Promise.all(writes);
  expect(readJson("list", numbers)?.sort()).toEqual([1, 2, 3, 4, 5, 6, 7]);
  await expect.poll(() => heard.length).toBeGreaterThan(0);
  frame.remove();
});

test("a window that hangs in its work holds up the others for a minute", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const hanging = navigator.locks.request("list", () => new Promise(() => {})).catch(({ name }) => name);
  const others = [withLock("list", () => 1), withLock("list", () => 2)];
  // One second short of LOCK_LIMIT both still wait; at 60 seconds they steal the lock, which ends
  // the hanging request with AbortError.
  await vi.advanceTimersByTimeAsync(59_000);
  expect((await navigator.locks.query()).pending).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(1_000);
  vi.useRealTimers();
  expect([await Promise.all(others), await hanging]).toEqual([[1, 2], "AbortError"]);
});

test("a record is changed whole or not at all, and other windows hear of it", async () => {
  const [one, other] = [await openRecords("test"), await openRecords("test")];
  const heard: string[][] = [];
  other.changes.listen((keys) => heard.push(keys));
  const add = (amount: number) => (now: unknown) => (typeof now === "number" ? now : 0) + amount;
  await Promise.all([one.update("day:1", add(1)), other.update("day:1", add(2)), one.update("dax", add(9))]);
  // The throw aborts the transaction, so the sum stays 1 + 2 = 3.
  const refused = one.update("day:1", () => {
    throw new Error("not a payment");
  });
  await expect(refused).rejects.toThrow("not a payment");
  expect([...(await one.read("day:"))]).toEqual([["day:1", 3]]);
  await expect.poll(() => heard).toContainEqual(["dax"]);
  // as when the browser gives the connection up
  await new Promise((resolve) => {
    // Deleting succeeds once both connections have closed on `versionchange`; the next update
    // opens an empty store, so 0 + 4 gives 4.
    indexedDB.deleteDatabase("test").onsuccess = resolve;
  });
  await one.update("day:1", add(4));
  expect([...(await other.read("day:"))]).toEqual([["day:1", 4]]);
  one.close();
  other.close();
});
