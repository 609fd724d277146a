/*
 * Drives the quick menu through real taps, menu changes and reopened cart lines, and checks the
 * cart, the open path and the toasts. The tests share one page and one module state, so their
 * order matters: only the first calls startQuickLevels, and the later ones need its listeners for
 * showMenu to bring the picks up to date.
 */
import { expect, test } from "vitest";
import { placeOf } from "../../../services/menu/place";
import { NO_CELLS } from "../layout/cells";
import { keepPlacements } from "../layout/placements";
import { cart, getState } from "../state";
import { openLineInMenu, startQuickLevels, tapQuickCard } from "./levels";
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
  // One button stands for both cards: the first click that gets through taps "more", the next
  // would sell "tea".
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

test("in the place of a category that was deleted the first one on screen opens", () => {
  const items = ["late", "first", "open"].map((id) => ({ id, level: "category" }) as const);
  // The cells run against the order of the items: once "open" is gone, "late" leads the list, but
  // "first" has cell 1 against 2.
  const grid = { ...NO_CELLS, cells: { open: 0, first: 1, late: 2 } };
  const place = placeOf({ viewId: getState().viewId });
  keepPlacements(place, { m2LevelYellowGrid: grid }, { updatedAtMs: 0, source: "local" });
  for (const left of [items, items.slice(0, 2)]) showMenu({ items: left, customizations: [] });
  expect(getState().picks?.path).toEqual(["first"]);
});

test("that a dish without its size is not in the cart is said when it is left, until it is sold", () => {
  const sold = { level: "level1", parentId: "drinks", behavior: "ADD_TO_CART_DIRECT" } as const;
  showMenu({
    items: [
      { id: "drinks", level: "category" },
      { ...sold, id: "Water", price: 1 },
      { ...sold, id: "Cola", price: 2, behavior: "OPEN_LEVEL" },
      { ...sold, id: "Large", price: 1, level: "level2", parentId: "Cola" },
    ],
    customizations: [],
  });
  const said = () => [...document.querySelectorAll(".ui-toast-text")].map((text) => text.textContent);
  const tap = (...ids: string[]) => {
    for (const id of ids) tapQuickCard({ id });
  };
  // Water is sold while Cola is still open, so the toast names Cola and outlasts the sale of
  // Water.
  tap("drinks", "Cola", "Water");
  expect(said()).toEqual(["Cola is not in the cart."]);
  // Large completes Cola: the dish in the path matches the one the toast was about, which ends it.
  tap("Cola", "Large");
  expect(said()).toEqual([]);
  // another one
  tap("Cola");
  // Opening the sold line leaves the second Cola, which still has no size.
  openLineInMenu(cart.lines.find(({ itemId }) => itemId === "Cola")!);
  expect(said()).toEqual(["Cola is not in the cart."]);
});
