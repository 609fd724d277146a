import { expect, test } from "vitest";
import { cart } from "../state";
import { startQuickLevels, tapQuickCard } from "./levels";
import { showMenu } from "./menu";

test("a hurried second tap does not sell the dish that has taken the place of the card that led to it", () => {
  localStorage.setItem("restaurantUid", "owner");
  localStorage.setItem("restaurantBranch", "MAIN");
  const tea = { id: "tea", price: 2, behavior: "ADD_TO_CART_DIRECT" } as const;
  showMenu({
    items: [
      { id: "food", level: "category" },
      { id: "drinks", level: "category", ofCards: { under: "food" } },
      { id: "more", level: "level1", parentId: "food", ofCards: { opens: "drinks" } },
      { ...tea, level: "level1", parentId: "drinks" },
    ],
    customizations: [],
  });
  startQuickLevels();
  const cell = document.body.appendChild(document.createElement("button"));
  const standing = ["more", "tea"];
  cell.onclick = () => tapQuickCard({ id: standing.shift()! });
  const tap = () => {
    for (const type of ["pointerdown", "click"]) {
      cell.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, detail: 1 }));
    }
  };
  tap();
  tap();
  expect(cart.lines).toEqual([]);
});
