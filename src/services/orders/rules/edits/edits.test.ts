import { expect, test } from "vitest";
import type { OrderItem } from "../order-document";
import { mergeEditedLines, sanitizeOrderItems, voidOrgNegPairs } from "./lines";

test("an edited line keeps what the kitchen has had of it", () => {
  const stored: OrderItem[] = [{ lineId: "1", quantity: 2, kitchenQuantity: 2, sentToKitchen: false }];
  const edited = [
    { lineId: "1", quantity: 1, isLocked: true, __drawn: true },
    { name: "Tea" },
  ] as OrderItem[];
  expect(mergeEditedLines(stored, sanitizeOrderItems(edited))).toEqual([
    { lineId: "1", quantity: 1, kitchenQuantity: 2, sentToKitchen: false },
    { name: "Tea", sentToKitchen: true },
  ]);
});

test("a void takes a line's twins along, and no other of the same item", () => {
  const soup = { itemId: "soup", name: "Soup", path: ["Hot"], price: 4 };
  const items: OrderItem[] = [
    soup,
    { ...soup, price: 5, lineId: "2" },
    { ...soup, path: [{ label: "Cold" }] },
  ];
  const voided = voidOrgNegPairs(items, 0, { reason: "other", by: "Ann", at: 1 });
  expect(voided.map((line) => line.voided === true)).toEqual([true, true, false]);
});
