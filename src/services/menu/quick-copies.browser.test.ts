import { expect, test } from "vitest";
import { type BrainQuickMenu, readQuickCopy, renewQuickCopy, storeQuickCopy } from "./quick-copies";

const key = "zel:brain:v1:MAIN:counter:m2QuickMenu";
const partsNow = () => Object.keys(localStorage).filter((other) => other.startsWith(`${key}:`));

test("another price, or one dish less, stores a small part of a large menu, and every screen reads the whole", async () => {
  const before: BrainQuickMenu = {
    branch: "MAIN",
    viewId: "counter",
    systemType: "m2",
    version: "1",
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
  expect([await renewQuickCopy(key), await renewQuickCopy(key)]).toEqual([true, false]);
  expect(readQuickCopy(key)).toEqual(after);
  expect(partsNow()).toHaveLength(parts.length);
  expect(partsNow().filter((part) => !parts.includes(part))).toHaveLength(1);
  const between = partsNow();
  await storeQuickCopy(key, { ...after, items: items.slice(1), savedAt: 3 });
  expect(partsNow().filter((part) => !between.includes(part))).toHaveLength(1);
});
