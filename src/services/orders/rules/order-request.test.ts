/*
 * Checks how cart lines become cloud items: first the unit price, which basePrice picks from
 * several fields in a fixed order, then the shape of a whole item. Both go through
 * convertCartToCloudFormat, since basePrice is not exported.
 */
import { expect, test } from "vitest";
import { convertCartToCloudFormat, type OrderLine } from "./order-request";

const option = (price: number) => ({ id: "o", label: "Option", price });

// A localBasePrice of 0 is an answer, while null falls through to basePrice. For the last case, 6
// / 2 is 3 a unit, and the option's 3 leaves 0.
test.each<[string, OrderLine, number]>([
  ["the price worked out here", { localBasePrice: 4.5, path: [option(1)] }, 4.5],
  ["taken from the last option instead of the item", { localBasePrice: 4.5, path: [option(4.5)] }, 0],
  ["free here, whatever else it says", { localBasePrice: 0, basePrice: 6 }, 0],
  ["of a stored line", { localBasePrice: null, basePrice: 6 }, 6],
  ["a line's total is for all its units", { totalPrice: 12, quantity: 3 }, 4],
  [
    "a free item with paid options is not charged for them twice",
    { totalPrice: 6, quantity: 2, path: [option(3)] },
    0,
  ],
])("base price: %s", (_, line, price) => {
  expect(convertCartToCloudFormat([line])[0]?.price).toBe(price);
});

test("a line goes to the cloud with what the kitchen needs, and without leftovers", () => {
  // Quantity 0 becomes 1, the two spellings of bar merge into one route, and empty choices add no
  // exc. "None" stays, as kitchenText doesn't count it among the written-out missing values.
  const line: OrderLine = {
    id: "burger",
    title: "Burger",
    quantity: 0,
    note: "NOTE - no onions",
    prep: " ",
    printToKitchen: "undefined",
    extraPrinterRoutes: [" Bar ", "bar", "", "GRILL"],
    choices: {},
    path: ["plain", { id: "__discount__", name: "Staff", price: -2, printToKitchen: "None" }],
  };
  expect(convertCartToCloudFormat([line])).toEqual([
    {
      itemId: "burger",
      name: "Burger",
      item: "Burger",
      quantity: 1,
      path: [
        "plain",
        {
          id: "__discount__",
          label: "Staff",
          price: -2,
          fontScale: 100,
          isDefault: false,
          printToKitchen: "None",
        },
      ],
      optionalItems: [],
      parts: [],
      modifiers: [],
      choices: {},
      extraPrinterRoutes: ["bar", "grill"],
      price: 0,
      note: "no onions",
    },
  ]);
});
