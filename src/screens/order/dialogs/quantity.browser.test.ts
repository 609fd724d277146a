/*
 * Types numbers into the open dialog with real key presses and checks how a line that the order
 * already had splits into kept and voided units.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { openLines } from "../../../services/cart/rules/lines";
import { touchLine } from "../cart/edit";
import { cart } from "../state";
import { openQuantity } from "./quantity";

test("of what the order has, fewer units leave voided ones behind; more do not, nor does a number that is put right", async () => {
  const burger = { lineId: "one", itemId: "burger", name: "Burger", quantity: 5, totalPrice: 52.5 };
  cart.set(openLines([burger], "void"), "void");
  // 55 voids nothing, 1 voids four of the five, and 3 brings two of those back.
  for (const quantity of ["55", "1", "3"]) {
    touchLine("one");
    openQuantity();
    await userEvent.keyboard(`${quantity}{Enter}`);
  }
  expect(cart.lines.map(({ quantity, voided }) => [quantity, voided])).toEqual([
    [3, false],
    [2, true],
  ]);
});
