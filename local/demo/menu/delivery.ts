/*
 * Builds the delivery menu in the form of a quick menu, a flat list of items and one of option
 * groups. Nothing is nested: sizes point to their dish, dishes to their categories and groups to
 * the dishes they belong to, by id. The helpers give each record its level and its parents, and
 * `deliveryMenu` puts them together.
 */
import type { CustomizationRules, QuickItem } from "../../../src/services/menu/rules/menu-types";
import { idOf } from "./dishes";
import type { QuickMenu } from "./quick-menu";
import { below, names, optionRecord } from "./quick-records";

/**
 * What the kitchen sends out in the evening. It has all that is hard to say in another system's words: prices that only the
 * sizes have, every kind of limit on options, a dish in two categories, names in other scripts.
 */

const [SHARING, NOODLES] = ["delivery_sharing", "delivery_noodles"];

/**
 * Starts as a dish of one price that goes straight into the cart; callers spread it and override
 * what differs. Each further argument is one more category, which is how the dumplings stand in
 * two.
 */
const dish = (id: string, name: string, price: number, ...categories: string[]): QuickItem => ({
  id,
  ...names(name),
  level: "level1",
  ...below("category", ...categories),
  behavior: "ADD_TO_CART_DIRECT",
  directToCart: true,
  price,
  prep: "Grill",
  printToKitchen: name,
});

/**
 * Level and parent come after the spread to replace those of a dish. The sizes keep the order in
 * which they are written, but a name that is a bare whole number would move to the front, as
 * object keys do.
 */
const sizes = (parent: string, prices: Record<string, number>) =>
  Object.entries(prices).map(
    ([name, price]): QuickItem => ({
      ...dish(`${parent}_${idOf(name)}`, name, price),
      level: "level2",
      ...below("level1", parent),
    }),
  );

/**
 * The id comes from the title, so titles must differ within the menu. `parents` are ids of dishes,
 * written by hand.
 */
const group = (
  title: string,
  {
    rules,
    options,
    parents,
  }: { rules: CustomizationRules; options: Record<string, number>; parents: string[] },
) => ({
  id: `delivery_${idOf(title)}`,
  title,
  level: "level2" as const,
  ...below("level1", ...parents),
  options: Object.entries(options).map(([name, price]) => optionRecord({ name, second: name, price })),
  rules,
});

export function deliveryMenu(): QuickMenu {
  const noodles = ["delivery_dandan", "delivery_ramen"];
  // Wings cost 0 themselves and open a level instead of going into the cart; the price comes from
  // the size, 7.50 for 6 pieces. The two categories get the cells 0 and 10.
  return {
    items: [
      ...[[SHARING, "To share"] as const, [NOODLES, "面 Noodles"] as const].map(
        ([id, name], index): QuickItem => ({
          id,
          ...names(name),
          level: "category",
          behavior: "",
          ...below(null),
          price: 0,
          cellNumber: index * 10,
        }),
      ),
      { ...dish("delivery_wings", "Wings", 0, SHARING), behavior: "OPEN_LEVEL", directToCart: false },
      ...sizes("delivery_wings", { "6 pieces": 7.5, "12 pieces": 13, "24 pieces": 24 }),
      dish("delivery_shawarma", "شاورما", 11, SHARING),
      dish("delivery_dandan", "担担面", 12.5, NOODLES),
      dish("delivery_ramen", "ラーメン Ramen", 13.5, NOODLES),
      dish("delivery_dumplings", "Пельмени", 9, SHARING, NOODLES),
    ],
    groups: [
      group("How hot", {
        rules: { minNumber: 1, maxQuantity: 1, allowMultiple: false, maxOptions: 1 },
        options: { Mild: 0, Hot: 0, "Very hot": 0.5 },
        parents: noodles,
      }),
      group("Toppings", {
        rules: { minNumber: 0, maxQuantity: 1, allowMultiple: false, maxOptions: 2 },
        options: { Egg: 1.5, Peanuts: 0.75, Greens: 1 },
        parents: noodles,
      }),
      group("Dips", {
        rules: { minNumber: 2, maxQuantity: 3, allowMultiple: true, maxOptions: 2 },
        options: { Garlic: 0, Chili: 0, Tahini: 0.5 },
        parents: ["delivery_shawarma", "delivery_dumplings"],
      }),
      group("With it", {
        rules: { minNumber: 0, maxQuantity: 1, allowMultiple: false, maxOptions: 0 },
        options: { Chopsticks: 0, Napkins: 0 },
        parents: [...noodles, "delivery_dumplings"],
      }),
    ],
  };
}
