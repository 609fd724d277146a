/*
 * Checks how options and items are put in order for kitchen tickets. Stored settings are sanitized
 * first, and the clean config then serves both the lookup of single options and the grouping of
 * lines. The category test fills one set of maps from a menu and from quick items before it sorts
 * against them.
 */
import { expect, test } from "vitest";
import { readLines } from "../../../orders/rules/items/line";
import { emptyMaps, mapMenu, mapQuickItems } from "./category-maps";
import { findCategorySort, sortItemsByKitchenCategory } from "./category-sort";
import { groupKitchenOptionalDetailEntries } from "./detail-groups";
import {
  findOptionSort,
  getKitchenOptionalSortPlacementForLine,
  sanitizeKitchenOptionalSortConfig,
} from "./option-sort";

test("cards keep their order within groups, whichever editor stored them", () => {
  // "group-1" and "1A" do not fit the pattern of a group key, so the first drops out of the order
  // and card u falls back to DEFAULT.
  const config = sanitizeKitchenOptionalSortConfig({
    groupOrder: ["C", "a", "group-1"],
    byCardId: {
      x: { group: "b", rank: 5 },
      y: { group: "B", rank: 2 },
      z: { group: "B", rank: null },
      u: { group: "1A" },
    },
    groups: { E: ["x", { cardId: "w", title: "W" }], B: [{ id: "v", rank: "1" }] },
    byName: { " Ketchup ": { group: "A", rank: 2.9 }, k: { name: "ketchup", rank: -3 } },
    noneTextByGroup: { A: "  no   sauce ", B: " " },
  });
  expect(config.groupOrder).toEqual(["DEFAULT", "C", "A", "B", "D", "E"]);
  // Card x stands in the map and in the list of E, and the map's B wins. In B the ranks 1, 2, 5
  // and none become 1 to 4.
  expect(Object.entries(config.byCardId).map(([id, { group, rank }]) => id + group + rank)).toEqual([
    "uDEFAULT1",
    "vB1",
    "yB2",
    "xB3",
    "zB4",
    "wE1",
  ]);
  // Both entries normalize to "ketchup", so the later one replaces the first as a whole, and its
  // rank of -3 is raised to 1.
  expect(config.byName).toEqual({ ketchup: { name: "ketchup", group: "DEFAULT", rank: 1 } });
  expect(config.noneTextByGroup).toEqual({ A: "no sauce" });
  expect(sanitizeKitchenOptionalSortConfig(config)).toEqual(config);
  // An order of groups alone places nothing, so no config comes back.
  expect(findOptionSort({ groupOrder: ["C"] })).toBeUndefined();
});

test.each([
  ["Extra Cheese (+$1.50)", "A"],
  ["extra  cheese $2", "A"],
  ["Hummus JD 3", "B"],
  ["hummus 2.5 usd", "B"],
  ["Hummus (Extra)", "C"],
  ["Hummus (Regular)", "B"],
  ["constructor", undefined],
])("%s is found by its name without prices", (label, group) => {
  // "Hummus (Extra)" is tried as "hummus extra" before plain "hummus", hence C and not B.
  const config = sanitizeKitchenOptionalSortConfig({
    byName: { "Extra Cheese": { group: "A" }, Hummus: { group: "B" }, "Hummus Extra": { group: "C" } },
  });
  // Plain objects inherit "toString" and "constructor", so a lookup that did not ask for own keys
  // would find a function here.
  expect(getKitchenOptionalSortPlacementForLine({ id: "toString", label }, config)?.group).toBe(group);
});

test("placed options gather where the first of them stood, with a text for an empty group", () => {
  const config = sanitizeKitchenOptionalSortConfig({ noneTextByGroup: { B: "No sauce" } });
  const placed = (label: string, group: string, rank: number) => ({
    label,
    placement: { cardId: "", group, rank },
  });
  const lines = [
    { label: "1" },
    placed("a2", "A", 2),
    { label: "2" },
    placed("d", "DEFAULT", 1),
    placed("a1", "A", 1),
  ];
  const shown = groupKitchenOptionalDetailEntries(lines, config).map((line) =>
    line === "rule" ? "-" : line.label,
  );
  // The block starts at index 1, where a2 stood. C and D have neither lines nor a text, so they
  // add no rule.
  expect(shown.join(" ")).toBe("1 d - a1 a2 - No sauce 2");
});

test("items print by category: their own, the menu's, or none", () => {
  const maps = emptyMaps();
  mapMenu(maps, {
    kioskMenuData: {
      categories: [
        { id: "c1", title: "Drinks", submenuId: "s1" },
        { id: "c2", name: "Burgers" },
      ],
    },
    submenus: {
      s1: { cards: [{ id: "more", targetSubmenuId: "s2" }] },
      s2: { id: "s2", cards: [{ id: "cola" }] },
    },
  });
  // q3 also names itself as a parent; its way to Burgers leads over q2 to q1.
  mapQuickItems(maps, [
    { id: "q1", fields: { level: "category", title: "Burgers" } },
    { id: "q2", fields: { level: "level1", parentId: "q1" } },
    { id: "q3", fields: { level: "level2", parentIds: ["q2", "q3"], title: "Big One" } },
  ]);
  const lines = readLines([
    { name: "Fries", categoryTitle: "Sides" },
    { name: "Zola", itemId: "cola" },
    { name: "Big one" },
    { name: "Napkin" },
    { name: "Água", category: { title: " drinks " } },
    { name: "Shake", categoryId: "Sides" },
    { name: "Anna's", categoryId: "c2" },
  ]);
  const names = (order: unknown) =>
    sortItemsByKitchenCategory(lines, findCategorySort({ order }), maps).map(({ name }) => name);
  // Sides is not in the order but still prints before Napkin, which has no category.
  expect(names(["Drinks", { name: "BURGERS" }])).toEqual(
    "Água,Zola,Anna's,Big one,Fries,Shake,Napkin".split(","),
  );
  expect(names([])).toEqual(lines.map(({ name }) => name));
});
