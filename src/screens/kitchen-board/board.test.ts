/*
 * Follows kitchen names from menu documents through the catalog to the board's columns and back
 * into the stored form. The demo menus act as two views, "main" and "kiosk", so that names and
 * dishes can come from more than one place.
 */
import { expect, test } from "vitest";
import { cardMenu } from "../../../local/demo/menu/card-menu";
import { quickMenu } from "../../../local/demo/menu/quick-menu";
import type { MenuDocument } from "../../services/menu/rules/stock/stock-list";
import { sanitizeKitchenOptionalSortConfig } from "../../services/printing/rules/kitchen/option-sort";
import { columnsOf, configOf, placeBefore } from "./board";
import { catalogOf } from "./catalog";

const quick = quickMenu(0);
/**
 * The fourth part of the path is what `catalogOf` takes for the view, so `path("kiosk")` belongs
 * to "kiosk".
 */
const path = (view: string) => `branches/B1/views/${view}/menu/menustate`;
const documents: MenuDocument[] = [
  ...quick.items.map((item): MenuDocument => {
    return { path: `${path("main")}/x`, kind: "quickItem", id: item.id, fields: { ...item } };
  }),
  ...quick.groups.map((group): MenuDocument => {
    return { path: `${path("main")}/x`, kind: "quickGroup", id: group.id, fields: { ...group } };
  }),
  { path: path("kiosk"), kind: "menu", id: "menustate", fields: { ...cardMenu() } },
];

test("what can stand below a dish is there once, whichever menus have it, and dishes count in their category", () => {
  const { names, categories } = catalogOf(documents);
  // The view whose document comes first is read first, and a set keeps that order. The last number
  // says that the name was in the first of a group's three lists, its `options`.
  expect([...names.get("extra bacon")!.sources].slice(0, 1)).toEqual(["main:m2-option:1"]);
  expect(names.get("extra bacon")!.sources.size).toBeGreaterThan(1);
  const burgers = quick.items.filter(({ parentId }) => parentId === categoriesId("Burgers"));
  // The kiosk's menu may add dishes to the same category, so the quick items give a lower bound.
  expect(categories.get("burgers")!.itemCount).toBeGreaterThanOrEqual(burgers.length);
  expect([...names.values()].some(({ name }) => name.startsWith("//"))).toBe(false);
});

/**
 * Declared below its first use, which works because the test's body runs after the module has been
 * evaluated.
 */
const categoriesId = (name: string) => quick.items.find((item) => item.name === name)!.id;

test("what was placed comes back in its place, and a cleared text is gone", () => {
  const { names } = catalogOf(documents);
  const stored = sanitizeKitchenOptionalSortConfig({
    groupOrder: ["c", "x-1", "B"],
    byName: { "extra bacon": { group: "b", rank: 2 }, avocado: { group: "B", rank: 1 } },
    byCardId: { card_1: { group: "A" } },
    noneTextByGroup: { B: "Plain" },
  });
  const columns = columnsOf(names.values(), stored);
  // "x-1" is no group and falls out, "c" becomes "C", the default group comes first, and the
  // missing A and D are appended.
  expect([...columns.keys()]).toEqual(["DEFAULT", "C", "B", "A", "D"]);
  const b = columns.get("B")!;
  expect(b.map(({ name }) => name)).toEqual(["Avocado", "Extra bacon"]);
  // Extra bacon goes in front of avocado, so the ranks 2 and 1 are swapped when the columns are
  // saved.
  columns.set("B", placeBefore(b, b[1]!, b[0]!.key));
  const saved = configOf(columns, {
    ...stored,
    noneTextByGroup: { B: " " },
    groupLabels: { A: "Group A", C: "Sauces" },
  });
  expect(saved.byName).toMatchObject({
    "extra bacon": { group: "B", rank: 1 },
    avocado: { group: "B", rank: 2 },
  });
  expect(saved).toMatchObject({
    noneTextByGroup: {},
    groupLabels: { C: "Sauces" },
    byCardId: { card_1: { rank: 1 } },
  });
});
