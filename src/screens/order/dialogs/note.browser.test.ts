/*
 * Checks in a real page which line the Note button means, and that a typed note is neither put on
 * the wrong unit nor lost. The first test finds the line by the last tap on a quantity, the second
 * by the dish just added. Both share the cart of the screen's state, so the first one empties it
 * at its end.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { type OrderLine, readLine } from "../../../services/orders/rules/items/line";
import { dismissModals } from "../../../ui/overlays/modal";
import { applyToCart } from "../cart/add";
import { startCart } from "../cart/box";
import { startLineEditing } from "../cart/edit";
import { cart } from "../state";
import { openNote } from "./note";

/**
 * Lines made without an option differ in nothing but their id; an option gives them a text by
 * which the cart can name them.
 */
const burger = (lineId: string, option = ""): OrderLine => {
  const path = option === "" ? [] : [{ id: option, label: option }];
  const { stored, ...line } = readLine({ lineId, itemId: "burger", name: "Burger", basePrice: 8, path });
  return line;
};

test("a note is for the line on which one more or less was tapped last, and says which one that is", async () => {
  cart.set([burger("one"), burger("two", "Cheese"), burger("three")]);
  const box = document.body.appendChild(document.createElement("section"));
  startCart(box);
  const noteButton = document.body.appendChild(document.createElement("button"));
  noteButton.addEventListener("click", openNote);
  // The rows have to be there before one can be tapped.
  await expect.poll(() => box.querySelectorAll(".cart-item").length).toBe(3);
  // Index 1 is the row of "two", the only burger with cheese, so the dialog's text shows whether
  // the right line was found.
  box.querySelectorAll<HTMLElement>('[title="One more"]')[1]!.click();
  noteButton.click();
  expect(document.querySelector(".ui-modal")?.textContent).toContain("Burger, Cheese");
  dismissModals();
  cart.set([]);
});

test("a note after a second tap on a dish is for the unit just added, and is found again", async () => {
  // The same dish twice under two ids, as two taps in the menu would add it.
  for (const lineId of ["one", "two"]) applyToCart({ add: burger(lineId) });
  startLineEditing();
  const noteButton = document.body.appendChild(document.createElement("button"));
  noteButton.addEventListener("click", openNote);
  // Looked up anew each time, because the dialog is closed and opened again in between.
  const text = () => document.getElementById("noteModalText") as HTMLTextAreaElement;

  noteButton.click();
  await userEvent.type(text(), "no pickles");
  // Tab leads from the text to the price, and Enter submits the form.
  await userEvent.keyboard("{Tab}1{Enter}");
  const said = () => cart.lines.map(({ quantity, note, unitPrice }) => [quantity, note, unitPrice]);
  // Only one of the two units has the note, and its price of 1 makes 9 out of 8.
  expect(said()).toEqual([
    [1, "", 8],
    [1, "no pickles", 9],
  ]);
  // Saving has touched the line with the note, so the button leads back to it and not to the plain
  // one.
  noteButton.click();
  expect(text().value).toBe("no pickles");
  await userEvent.type(text(), ", allergy");
  // A tap near the corner, away from the fields: with a changed text the dialog has to stay.
  await userEvent.click(document.querySelector(".ui-modal")!, { position: { x: 2, y: 2 } });
  expect(text()?.value).toBe("no pickles, allergy");
});
