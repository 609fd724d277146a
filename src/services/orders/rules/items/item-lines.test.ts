/*
 * Checks how a stored item becomes the rows of an order's list, with refunded units in rows of
 * their own. Items pass through the real reader first, so its handling of odd quantities and
 * refunds is covered too.
 */
import { expect, test } from "vitest";
import type { OrderItem } from "../order-document";
import { itemLinesOf, ORDER_NOTE_LINE } from "./item-lines";
import { readLine } from "./line";

/**
 * Missing cents join as empty text, and trimming drops the gap they leave at the end.
 */
const shown = (item: OrderItem) =>
  itemLinesOf([readLine(item)]).map(({ state, quantity, texts, cents, remark }) =>
    [state, quantity, texts.map(({ text }) => text).join("|"), cents, remark].join(" ").trim(),
  );

// Three soups for 12 cost 4 each: with one refunded, 800 cents stay ordered and 400 go back. The
// voided line has quantity 0, which the reader turns into 1.
test.each<[string, OrderItem, string[]]>([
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
    "two were refunded by another program, which writes numbers as text",
    { name: "Soup", quantity: 3, totalPrice: 12, refunds: [{ qty: "1" }, { qty: "1" }] as never },
    ["ordered 1 Soup 400", "refunded 1 Soup -400 REFUND", "refunded 1 Soup -400 REFUND"],
  ],
  [
    "voided",
    { name: "Soup", quantity: 0, totalPrice: 4, voided: true, voidReason: "cold" },
    ["voided 1 Soup"],
  ],
  [
    "the order's own note",
    { itemId: ORDER_NOTE_LINE, note: "hurry", __isKitchenNote: true },
    ["ordered 1 hurry"],
  ],
])("%s", (_, item, lines) => {
  expect(shown(item)).toEqual(lines);
});
