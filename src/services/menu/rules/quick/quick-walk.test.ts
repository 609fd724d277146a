/*
 * Walks the demo menu as somebody who changes it, then takes cards away and checks where the path
 * ends.
 */
import { expect, test } from "vitest";
import { quickMenu } from "../../../../../local/demo/menu/quick-menu";
import { indexQuickMenu } from "./quick-tree";
import { keepWay, walkTo } from "./quick-walk";

const { items, groups: customizations } = quickMenu(0);
/**
 * Everything is sold out, which must not stop a walk.
 */
const indexed = (isLeft = (_id: string) => true) => ({
  ...indexQuickMenu({ items: items.filter(({ id }) => isLeft(id)), customizations }),
  isSoldOut: () => true,
});

test("who changes a menu walks through it and sells nothing, and a change closes nothing that is still there", () => {
  const menu = indexed();
  // Starts with a chosen option, to show that walking drops it.
  const start = { path: ["cat_drinks"], chosen: { cus_ice: [{ id: "no", count: 1 }] } };
  const dish = walkTo(menu, walkTo(menu, start, { id: "cat_burgers" }), { id: "itm_bacon_burger" });
  expect(dish).toEqual({ path: ["cat_burgers", "itm_bacon_burger"], chosen: {} });
  // an option, and a dish that is not on screen
  expect(walkTo(menu, dish, { id: "cus_burgerExtras", option: "opt_extra_bacon" })).toBe(dish);
  // `toBe` asks for the very same picks, not just equal ones.
  expect(walkTo(menu, dish, { id: "itm_cola" })).toBe(dish);
  expect(keepWay(menu, dish)).toEqual(dish);
  expect(
    keepWay(
      indexed((id) => id !== "itm_bacon_burger"),
      dish,
    ).path,
  ).toEqual(["cat_burgers"]);
  // The dish is still there but its category is not, so the path falls back to one other category.
  expect(
    keepWay(
      indexed((id) => id !== "cat_burgers"),
      dish,
    ).path,
  ).toHaveLength(1);
});
