/*
 * Takes a device's menu copies out as a backup and brings them back, against the browser's own
 * store. The tests run in one page, so what a screen has at hand outlasts localStorage.clear() and
 * reaches the later tests.
 */
import { expect, test } from "vitest";
import { openRecords } from "../../base/records";
import { exportLocalCache, importLocalCache } from "./copies-file";
import { guardFirstMenu } from "./first-copies";
import { getViewLayout } from "./layouts";
import { getMenuState } from "./menus";
import { getM2QuickMenu, keepQuickMenu } from "./quick-menu";

const menu = "zel:menuBundle:v1:branches/MAIN/views/card/menu/menustate";
const quick = "zel:brain:v1:MAIN:main:m2QuickMenu";
/**
 * The colon of "cat:tea" is written as %3A because the import splits keys at colons; a bare one
 * would make the key match no layout.
 */
const layout = "zel:brain:v1:MAIN:main:layoutCtx:cat%3Atea";
const main = { branch: "MAIN", viewId: "main" };
const card = { branch: "MAIN", viewId: "card" };
const file = (keys: Record<string, unknown>) => ({ schema: "zel_brain_backup_v1", keys });
const cards = (title: string) => ({
  manifest: {},
  raw: { kioskMenuData: { cards: [{ id: "tea", title }] } },
});
const titleNow = () => getMenuState(card)?.kioskMenuData.cards?.[0]?.title;

test("what a device has comes back as it was, and nothing else does", async () => {
  localStorage.clear();
  Object.assign(localStorage, { restaurantUid: "owner", restaurantBranch: "MAIN" });
  await keepQuickMenu(main, { items: [{ id: "soup", level: "level1", price: 6 }], customizations: [] });
  const others = { "zel:outbox:panel:payments:v1:1": "{}", "zel:employeeSession:v1:MAIN": "{}" };
  // The prefix for a branch ends in a colon, so MAIN does not take in the keys of MAIN2.
  Object.assign(localStorage, others, {
    [menu]: JSON.stringify(cards("Tea")),
    [layout]: JSON.stringify({ ...main, contextKey: "cat:tea", exists: true, layout: { rects: { a: 1 } } }),
    "zel:brain:v1:MAIN2:main:layout": "{}",
  });
  const own = exportLocalCache();
  expect(Object.keys(own.keys)).toEqual([layout, quick, expect.stringContaining(`${quick}:items:`), menu]);
  const all = exportLocalCache({ includeAllZelKeys: true });
  expect(Object.keys(all.keys)).not.toContain("zel:employeeSession:v1:MAIN");

  await keepQuickMenu(main, { items: [{ id: "soup", level: "level1", price: 9 }], customizations: [] });
  localStorage.removeItem("zel:outbox:panel:payments:v1:1");
  const result = await importLocalCache({ backup: JSON.stringify(all) });
  // A part of the quick menu brings nothing back by its own key; it counts as applied because its
  // head names it. The layout of MAIN2 is skipped for want of a boolean "exists", the other two
  // because they are no menu keys.
  expect(result).toMatchObject({
    applied: Object.keys(own.keys),
    skipped: ["zel:brain:v1:MAIN2:main:layout", "zel:menuUses:v1", "zel:outbox:panel:payments:v1:1"],
  });
  expect(getM2QuickMenu(main)?.items).toEqual([{ id: "soup", level: "level1", price: 6 }]);
  expect(getViewLayout({ ...main, contextKey: "cat:tea" })?.layout).toEqual({ rects: { a: 1 } });
  expect([titleNow(), localStorage.getItem("zel:outbox:panel:payments:v1:1")]).toEqual(["Tea", null]);

  const green = file({ [menu]: JSON.stringify(cards("Green tea")) });
  expect(await importLocalCache({ backup: green, overwrite: false })).toMatchObject({ skipped: [menu] });
  expect(titleNow()).toBe("Tea");
  expect(await importLocalCache({ backup: green })).toMatchObject({ applied: [menu] });
  expect(titleNow()).toBe("Green tea");
});

test("a new till that goes off before the browser has stored its menu has it at the next start", async () => {
  const account = { restaurantUid: "owner", restaurantBranch: "MAIN" };
  localStorage.clear();
  Object.assign(localStorage, account);
  const safe = await openRecords("firstMenu");
  // it was loaded anew before its menu came
  await safe.put(account.restaurantUid, { at: Date.now() });
  await guardFirstMenu(false);
  // so many that they are stored in several parts
  const items = Array.from({ length: 300 }, (_, at) => ({
    id: `soup${at}`,
    level: "level1" as const,
    price: 6,
  }));
  await keepQuickMenu(main, { items, customizations: [] });
  // The closing quote makes this match the key of the head and not those of its parts, which go on
  // after it.
  const isSafe = async () => JSON.stringify([...(await safe.read(""))]).includes(`"${quick}"`);
  await expect.poll(isSafe).toBe(true);
  localStorage.clear();
  Object.assign(localStorage, account);
  await guardFirstMenu(false);
  // Looks into the store itself, as the screen can still have the menu at hand from before the
  // clearing.
  expect(localStorage.getItem(quick)).toContain("items:");
});

// Each entry fails at another step of the import. Cut text and the number 7 parse to nothing;
// "items:1:0" points to a part that the file lacks, which leaves an undefined dish in the list. An
// empty raw is passed over only while the device has a menu at that path, so that case leans on
// the menu of the first test.
test.each<[string, Record<string, unknown>]>([
  ["cut off", { [menu]: JSON.stringify(cards("Tea")).slice(0, -3) }],
  ["no text", { [menu]: 7 }],
  [
    "a menu without dishes to show",
    { [menu]: JSON.stringify({ raw: { kioskMenuData: { cards: [null] } } }) },
  ],
  ["a menu that says there is none", { [menu]: JSON.stringify({ raw: {} }) }],
  [
    "a quick menu without its parts",
    { [quick]: JSON.stringify({ items: ["items:1:0"], customizations: [] }) },
  ],
  ["a quick menu without lists", { [quick]: "{}" }],
  ["another place", { "zel:menuBundle:v1:branches/MAIN/orders/menustate": JSON.stringify(cards("Tea")) }],
  ["a setting", { restaurantBranch: "OTHER", "zel:printer:own:v1": "{}" }],
])("%s is left alone, and named", async (_, keys) => {
  // Both what the screen shows and the raw store are compared, since a copy is put at hand before
  // it is stored and a change could show in one alone.
  const before = [titleNow(), getM2QuickMenu(main)?.items, { ...localStorage }];
  const result = await importLocalCache({ backup: file(keys) });
  expect(result).toMatchObject({ ok: true, applied: [], skipped: Object.keys(keys) });
  expect([titleNow(), getM2QuickMenu(main)?.items, { ...localStorage }]).toEqual(before);
});

// The schema is checked before the keys, so a file with keys but no schema is invalid_backup, not
// missing_keys.
test.each([
  ["{", "invalid_backup"],
  [{ keys: {} }, "invalid_backup"],
  [{ schema: "zel_brain_backup_v1" }, "missing_keys"],
])("%j is no backup", async (backup, reason) => {
  expect(await importLocalCache({ backup })).toEqual({ ok: false, reason });
});
