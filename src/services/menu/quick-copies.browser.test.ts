/*
 * Stores quick menus in the browser's localStorage and checks that they come back whole from their
 * parts. Storing leaves the copy held in memory alone; a renewal takes the stored one over if its
 * savedAt is higher. Held copies outlast a test, so each test has its own key.
 */
import { expect, test } from "vitest";
import {
  type BrainQuickMenu,
  holdQuickCopy,
  readQuickCopy,
  renewQuickCopy,
  storeQuickCopy,
} from "./quick-copies";

const key = "zel:brain:v1:MAIN:counter:m2QuickMenu";
/**
 * The colon after the key leaves out the copy's own entry, which names the parts.
 */
const partsNow = () => Object.keys(localStorage).filter((other) => other.startsWith(`${key}:`));

const menu: BrainQuickMenu = {
  branch: "MAIN",
  viewId: "counter",
  systemType: "m2",
  version: "1",
  items: [{ id: "soup", level: "category" }],
  customizations: [],
  savedAt: 10,
};

test("another price, or one dish less, stores a small part of a large menu, and every screen reads the whole", async () => {
  const before: BrainQuickMenu = {
    ...menu,
    savedAt: 1,
    items: Array.from({ length: 200 }, (_, index) => ({ id: `dish ${index}`, level: "level1", price: 9 })),
    customizations: [{ id: "cus_sauce", level: "level2" }],
  };
  await storeQuickCopy(key, before);
  expect(readQuickCopy(key)).toEqual(before);
  const parts = partsNow();

  const items = before.items.map((item) => (item.id === "dish 150" ? { ...item, price: 10 } : item));
  const after = { ...before, items, version: "2", savedAt: 2 };
  await storeQuickCopy(key, after);
  // The first renewal finds savedAt 2 over the held 1 and joins the parts; the second finds 2
  // against 2 and changes nothing.
  expect([await renewQuickCopy(key), await renewQuickCopy(key)]).toEqual([true, false]);
  expect(readQuickCopy(key)).toEqual(after);
  expect(partsNow()).toHaveLength(parts.length);
  expect(partsNow().filter((part) => !parts.includes(part))).toHaveLength(1);
  const between = partsNow();
  await storeQuickCopy(key, { ...after, items: items.slice(1), savedAt: 3 });
  // Hashes of ids decide where parts begin, not positions, so without "dish 0" the later parts
  // keep their text and their keys.
  expect(partsNow().filter((part) => !between.includes(part))).toHaveLength(1);
});

test("what an older program has stored is a menu, too, until there is a newer one", async () => {
  const key = "zel:brain:v1:MAIN:older:m2QuickMenu";
  localStorage.setItem(key, JSON.stringify(menu));
  expect(readQuickCopy(key)).toEqual(menu);
  const newer = { ...menu, items: [], version: "2", savedAt: 11 };
  await storeQuickCopy(key, newer);
  expect([await renewQuickCopy(key), readQuickCopy(key)]).toEqual([true, newer]);
});

test("a copy that another screen was long in storing takes back no later change of this one", async () => {
  const key = "zel:brain:v1:MAIN:late:m2QuickMenu";
  await storeQuickCopy(key, menu);
  // Not awaited: it has seen savedAt 10 and pauses before reading the part. When it looks again,
  // this screen holds 11.
  const reading = renewQuickCopy(key);
  const changed = {
    ...menu,
    items: [...menu.items, { id: "salad", level: "category" as const }],
    savedAt: 11,
  };
  holdQuickCopy(key, changed);
  expect(await reading).toBe(false);
  expect(readQuickCopy(key)).toEqual(changed);
});
