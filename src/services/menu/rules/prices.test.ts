/*
 * Checks what one unit of an order line costs when the menu's prices meet those the line brings
 * along, and how stored rules of a choice group are normalized. A small menu is turned into a
 * price list once, and each order item is read into a line and then priced against that list. The
 * list is only read, so the cases do not depend on each other.
 */
import { expect, test } from "vitest";
import { readLine } from "../../orders/rules/items/line";
import type { OrderItem } from "../../orders/rules/order-document";
import { normalizeCustomizationRules } from "./customization-rules";
import type { MenuState } from "./menu-types";
import { listCards, listPrices, priceLine } from "./prices";

/**
 * The pie has no `price` of its own and falls back to `basePrice`; the bowl has neither and is
 * free. The option is listed as "choice:size:large".
 */
const menu: MenuState = {
  submenus2: {
    mains: {
      id: "mains",
      cards: [
        { id: "burger", title: "Burger", price: 9.5 },
        { id: "pie", title: "Pie", price: null, basePrice: 3 },
        { id: "bowl", title: "Build a bowl", price: null },
        {
          id: "size",
          behavior: "CHOICE",
          choiceKey: "size",
          options: [{ id: "large", label: "Large", price: 1.25 }],
        },
      ],
    },
  },
};
const prices = listPrices(listCards(menu));

// The answer is the base price, then the unit price with its path. Two large at 1.25 give 9.5 +
// 2.5 = 12. An entry that notes a `count` keeps its own price, even 0, so "Wings x6" adds 2 and
// its label is not read as a number of pieces.
test.each<[string, OrderItem, [base: number, unit: number]]>([
  ["the menu's price, not the sender's", { itemId: "burger", basePrice: 1 }, [9.5, 9.5]],
  ["free, with priced options", { itemId: "bowl", basePrice: 4, path: [{ id: "rice", price: 4 }] }, [0, 4]],
  [
    "itself in its path",
    { itemId: "burger", name: "Burger", path: [{ id: "burger", label: "burger", price: 9.5 }] },
    [9.5, 9.5],
  ],
  [
    "a priced note and a line discount",
    {
      itemId: "burger",
      path: [
        { id: "__note__", label: "hot", price: 0.5 },
        { id: "__discount__", label: "Staff", price: -1 },
      ],
    },
    [9.5, 9],
  ],
  [
    "choices that the menu prices",
    { itemId: "burger", path: [{ id: "choice:size:large", label: "Large (x2)", price: 0 }] },
    [9.5, 12],
  ],
  [
    "such a choice of an older line",
    { itemId: "burger", path: [{ id: "choice:size:large", label: "Large x2", price: 0 }] },
    [9.5, 12],
  ],
  [
    "a choice whose name ends like a count",
    { itemId: "burger", path: [{ id: "choice:size:large", label: "Wings x6", price: 2, count: 1 }] },
    [9.5, 11.5],
  ],
  [
    "a free choice that another dish charges for",
    { itemId: "burger", path: [{ id: "choice:size:large", label: "Large", price: 0, count: 1 }] },
    [9.5, 9.5],
  ],
  ["a card of an older menu", { itemId: "pie" }, [3, 3]],
  ["a note of its own", { itemId: "__note_item__line_1", name: "candle", basePrice: 2 }, [2, 2]],
  ["gone from the menu", { itemId: "special", basePrice: 7, path: ["as text"] }, [7, 7]],
])("a unit costs: %s", (_, item, answer) => {
  // An id that the list lacks gives undefined, and the line's own base price then stands, as for
  // the special at 7.
  const { basePrice, unitPrice } = priceLine(readLine(item), (id) => prices.get(id));
  expect([basePrice, unitPrice]).toEqual(answer);
});

// Expected order: least number, greatest quantity, whether several are allowed, most options.
// Fractions are cut, so 2.7 becomes 2 and 3.2 becomes 3; a least number of -2 becomes 0 and a
// greatest quantity of 0 becomes 1.
test.each([
  [undefined, [0, 1, false, 1]],
  [{ allowMultiple: true }, [0, 1, true, 0]],
  [{ maxOptions: "", minNumber: -2, maxQuantity: 0 }, [0, 1, false, 0]],
  [{ maxOptions: 2.7, minNumber: "1", maxQuantity: 3.2 }, [1, 3, false, 2]],
  [{ maxOptions: "many" }, [0, 1, false, 1]],
])("the rules of a group: %o", (stored, rules) => {
  // Picks out four fields, so anything else in the result does not affect the test.
  const { minNumber, maxQuantity, allowMultiple, maxOptions } = normalizeCustomizationRules(stored);
  expect([minNumber, maxQuantity, allowMultiple, maxOptions]).toEqual(rules);
});
