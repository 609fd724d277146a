import { expect, test } from "vitest";
import { itemLinesOf, ORDER_NOTE_LINE, type ShownItem } from "./item-lines";

const shown = (item: ShownItem) =>
  itemLinesOf([item]).map(({ state, quantity, texts, cents, remark }) =>
    [state, quantity, texts.map(({ label }) => label).join("|"), cents, remark].join(" ").trim(),
  );

test.each<[string, ShownItem, string[]]>([
  [
    "a part was refunded",
    { name: "Soup", quantity: 3, totalPrice: 12, refunds: [{ qty: 1, subtotal: 4, method: "cash" }] },
    ["ordered 2 Soup 800", "refunded 1 Soup -400 CASH REFUND"],
  ],
  [
    "all was refunded, and only the quantity is known",
    { name: "Soup", quantity: 2, price: 3.5, refundedQty: 2 },
    ["refunded 2 Soup -700 REFUND"],
  ],
  [
    "voided",
    { name: "Soup", quantity: 0, totalPrice: 4, voided: true, voidReason: "cold" },
    ["voided 1 Soup"],
  ],
  [
    "with choices and a note",
    {
      path: ["Soup", { label: "Bread", isDefault: true }, { label: "Hot" }],
      quantity: 1,
      note: "NOTE: no onions\nto go",
    },
    ["ordered 1 Soup|Hot|no onions|to go 0"],
  ],
  [
    "a note does not take the name's place",
    { name: "Soup", quantity: 1, note: "hot" },
    ["ordered 1 Soup|hot 0"],
  ],
  [
    "the order's own note",
    { id: ORDER_NOTE_LINE, name: "Note", quantity: 1, note: "hurry" },
    ["ordered 1 hurry"],
  ],
])("%s", (_, item, lines) => {
  expect(shown(item)).toEqual(lines);
});
