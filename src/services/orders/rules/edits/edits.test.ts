/*
 * Checks that edits and voids respect what the kitchen already had: an edited list passes through
 * sanitizing and merging in turn, and a void goes to one line or to its equals.
 */
import { expect, test } from "vitest";
import type { OrderItem } from "../order-document";
import { mergeEditedLines, sanitizeOrderItems, voidOrgNegPairs } from "./lines";

test("an edited line keeps what the kitchen has had of it", () => {
  const stored: OrderItem[] = [
    { lineId: "0", quantity: 5, kitchenQuantity: 5 },
    { lineId: "1", quantity: 2, kitchenQuantity: 2, sentToKitchen: false },
  ];
  const edited = [
    { lineId: "1", quantity: 1, isLocked: true, __drawn: true },
    { name: "Tea" },
  ] as OrderItem[];
  expect(mergeEditedLines(stored, sanitizeOrderItems(edited))).toEqual([
    { lineId: "1", quantity: 1, kitchenQuantity: 2, sentToKitchen: false },
    { name: "Tea", sentToKitchen: true },
  ]);
});

test.each<[string, object, object, boolean[]]>([
  ["lines with ids", { lineId: "1" }, { lineId: "2" }, [true, false, false]],
  ["an older order", {}, {}, [true, true, false]],
])("a void in %s", (_, one, other, voided) => {
  const soup = { itemId: "soup", name: "Soup", path: ["Hot"], price: 4, quantity: 1, kitchenQuantity: 3 };
  const items: OrderItem[] = [
    { ...soup, ...one },
    { ...soup, ...other },
    { ...soup, path: ["Cold"] },
  ];
  // The kitchen's 3 units outrank the quantity of 1, so `cancelledQty` is 3.
  const lines = voidOrgNegPairs(items, 0, { reason: "other", by: "Ann", at: 1 });
  expect(lines.map((line) => line.voided === true)).toEqual(voided);
  expect(lines[0]).toMatchObject({ quantity: 0, cancelledQty: 3 });
});
