/*
 * Drives the amount field and the keypad in a browser and compares what is shown or typed. The
 * first test holds `digits` and `isReplaced` itself and draws anew whenever `onDigits` reports, so
 * its steps build on each other and their order counts. The second puts the keys into a box too
 * low for them and drags a finger over it, and the table at the end calls `typeKey` alone.
 */
import { html, render } from "lit-html";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AGAIN, fingers } from "../../../tests/fingers";
import { amountEntry, keypad, typeKey } from "./keypad";

test("an amount comes from taps, keys and the clipboard alike", async () => {
  let digits = "2003";
  let isReplaced = true;
  const draw = () => render(amountEntry({ label: "Cash", digits, isReplaced, onDigits: set }), document.body);
  const set = (next: string) => {
    digits = next;
    isReplaced = false;
    // The handlers close over the digits they were drawn with: without this the second of two
    // quick keys would start from the old amount.
    draw();
  };
  const offer = (act: () => Promise<void>) => {
    isReplaced = true;
    draw();
    return act();
  };
  // Sends a press and no click, so a digit can only come from the `pointerdown` listener.
  const touch = (name: string) => {
    const key = page.getByRole("button", { name, exact: true }).element();
    key.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  };
  draw();
  const field = page.getByRole("textbox");
  await userEvent.click(field);
  // Traced: "2003" loses its 3 and is "200", then 5 and 0 make "20050", and 00 makes "2005000",
  // which is $20050.00.
  const steps: [string, () => Promise<void>, string][] = [
    ["backspace", () => userEvent.keyboard("{End}{Backspace}"), "$2.00"],
    ["digits, letters between", () => userEvent.keyboard("5x0"), "$200.50"],
    [
      "a tap keeps the field in use",
      () => userEvent.click(page.getByRole("button", { name: "00" })),
      "$20050.00",
    ],
    ["a key replaces what is marked", () => userEvent.keyboard("{Control>}a{/Control}7"), "$0.07"],
    ["an offered amount gives way", () => offer(() => userEvent.keyboard("8")), "$0.08"],
    ["a typed comma ends the dollars", () => userEvent.keyboard("{Backspace}12,509"), "$12.50"],
    ["clear", () => userEvent.click(page.getByRole("button", { name: "Clear" })), "$0.00"],
    [
      "two thumbs at once, of which the browser makes no click",
      async () => ["2", "5"].forEach(touch),
      "$0.25",
    ],
  ];
  for (const [step, act, shown] of steps) {
    await act();
    await expect.element(field, { message: step }).toHaveValue(shown);
  }
  // The last two are not taken as amounts, so the field keeps the digits of the first.
  for (const [text, shown] of [
    ["$1,234.50", "$1234.50"],
    ["twelve", "$1234.50"],
    ["-5", "$1234.50"],
  ]) {
    const source = document.body.appendChild(document.createElement("input"));
    source.value = text!;
    source.select();
    await userEvent.copy();
    source.remove();
    await userEvent.click(field);
    await userEvent.paste();
    await expect.element(field, { message: text }).toHaveValue(shown!);
  }
});

test("on a phone a dialog can be scrolled by its keys, which types nothing", AGAIN, async () => {
  let digits = "";
  const keys = keypad("pin", (key) => {
    digits += key;
  });
  render(html`<div class="ui-modal-body" style="height: 150px; overflow: auto">${keys}</div>`, document.body);
  const body = document.querySelector(".ui-modal-body")!;
  for (const y of [100, 70, 40, 10]) await fingers(y === 100 ? "Start" : "Move", [50, y]);
  await fingers("End");
  await expect.poll(() => body.scrollTop).toBeGreaterThan(0);
  await userEvent.click(page.getByRole("button", { name: "8" }));
  // A lone 8 shows that the touch which scrolled has added no digit.
  expect(digits).toBe("8");
});

test.each([
  ["123456789", "1", "123456789"],
  ["12345678", "00", "1234567800"],
  ["", "00", ""],
] as const)("%s and %s", (digits, key, result) => {
  // The limit left out is 9: eight digits are still below it, so 00 brings them to ten.
  expect(typeKey(digits, key)).toBe(result);
});
