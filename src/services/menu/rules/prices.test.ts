import { expect, test } from "vitest";
import type { CloudOrderItem, CloudPathEntry } from "../../orders/rules/order-document";
import { normalizeCustomizationRules } from "./customization-rules";
import type { MenuState } from "./menu-types";
import { listCards, listPrices, priceItem } from "./prices";

const menu: MenuState = {
  submenus2: {
    mains: {
      id: "mains",
      cards: [
        { id: "burger", title: "Burger", price: 9.5 },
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

const entry = (id: string, label: string, price: number): CloudPathEntry => {
  return { id, label, price, fontScale: 100, isDefault: false };
};

test.each<[string, Partial<CloudOrderItem>, [base: number, path: number]]>([
  ["the menu's price, not the sender's", { itemId: "burger", price: 1 }, [9.5, 0]],
  ["two of one option", { itemId: "burger", path: [entry("cus_1:opt_1", "Bacon (x2)", 3)] }, [9.5, 3]],
  [
    "a default taken off",
    { itemId: "burger", path: [entry("default_off_cus_1__onion", "No onion", 0)] },
    [9.5, 0],
  ],
  ["free, with priced options", { itemId: "bowl", price: 4, path: [entry("rice", "Rice", 4)] }, [0, 4]],
  [
    "itself in its path",
    { itemId: "burger", name: "Burger", path: [entry("burger", "burger", 9.5)] },
    [9.5, 0],
  ],
  [
    "a priced note and a line discount",
    {
      itemId: "burger",
      path: [entry("__note__", "extra hot", 0.5), entry("__discount__", "Discount 1", -1)],
    },
    [9.5, -0.5],
  ],
  [
    "choices that the menu prices",
    { itemId: "burger", path: [entry("choice:size:large", "Large x2", 0)] },
    [9.5, 2.5],
  ],
  [
    "a note of its own",
    { itemId: "__note_item__line_1", price: 2, path: [entry("__note__", "candle", 2)] },
    [2, 0],
  ],
  ["gone from the menu", { itemId: "special", price: 7, path: ["as text"] }, [7, 0]],
])("a unit costs: %s", (_, item, [basePrice, pathPrices]) => {
  const sent = {
    name: "",
    item: "",
    quantity: 1,
    path: [],
    optionalItems: [],
    parts: [],
    modifiers: [],
    choices: {},
    price: 0,
  };
  expect(priceItem({ itemId: "", ...sent, ...item }, (id) => prices.get(id))).toEqual({
    basePrice,
    pathPrices,
  });
});

test.each([
  [undefined, [0, 1, false, 1]],
  [{ allowMultiple: true }, [0, 1, true, 0]],
  [{ maxOptions: "", minNumber: -2, maxQuantity: 0 }, [0, 1, false, 0]],
  [{ maxOptions: 2.7, minNumber: "1", maxQuantity: 3.2 }, [1, 3, false, 2]],
  [{ maxOptions: "many" }, [0, 1, false, 1]],
])("the rules of a group: %o", (stored, rules) => {
  const { minNumber, maxQuantity, allowMultiple, maxOptions } = normalizeCustomizationRules(stored);
  expect([minNumber, maxQuantity, allowMultiple, maxOptions]).toEqual(rules);
});
