/*
 * Checks that taps on a row shown elsewhere open and close its line in turn, even after a tap in
 * the menu.
 */
import { expect, test } from "vitest";
import { readLine } from "../../../services/orders/rules/items/line";
import { cart, getState } from "../state";
import { openBorrowedLine, startLineEditing } from "./edit";

test("a row that the register shows opens and closes its line with each tap, whatever was tapped in the menu", () => {
  const { stored, ...burger } = readLine({ lineId: "burger", itemId: "burger", name: "Burger", price: 8 });
  cart.set([burger]);
  startLineEditing();
  const menu = document.body.appendChild(document.createElement("main"));
  menu.id = "menuContainer";
  const isOpenAfterTap = () => {
    openBorrowedLine("burger");
    return getState().editedLine === "burger";
  };
  expect(isOpenAfterTap()).toBe(true);
  menu.click();
  // The menu tap leaves the line open but is noted as having found it open; openBorrowedLine
  // forgets that, so the first tap closes.
  expect([isOpenAfterTap(), isOpenAfterTap(), isOpenAfterTap()]).toEqual([false, true, false]);
});
