/*
 * Puts a small menu on screen with showMenu and asks missingOf about one dish twice, so that only
 * the category in the line's picks differs.
 */
import { expect, test } from "vitest";
import { readLine } from "../../../services/orders/rules/items/line";
import { showMenu } from "./menu";
import { missingOf } from "./required";

test("a dish of two categories is asked for what belongs to the one in which it was sold", () => {
  localStorage.setItem("restaurantUid", "owner");
  localStorage.setItem("restaurantBranch", "MAIN");
  const under = { level: "level1", parentLevel: "category" } as const;
  const rules = { minNumber: 1 };
  showMenu({
    items: [
      { id: "burgers", level: "category" },
      { id: "lunch", level: "category" },
      { ...under, id: "burger", parentIds: ["burgers", "lunch"] },
    ],
    customizations: [
      { ...under, id: "sauce", level: "level2", parentId: "burgers", options: [{ label: "Mayo" }], rules },
    ],
  });
  const soldIn = (category: string) =>
    missingOf({ ...readLine({ itemId: "burger", name: "Burger", price: 5 }), picks: { category } });
  // The sauce hangs under burgers alone and wants one choice. The line brings none, so it is
  // missing there, while under lunch nothing asks for it.
  expect(soldIn("burgers")).toBe("Please select at least 1 option(s) for: sauce");
  expect(soldIn("lunch")).toBeUndefined();
});
