/*
 * Makes one elaborate dish and three option groups for the counter's menu. quickMenu puts them
 * after everything made from MENU and only then gives them their times, so they carry none here.
 * They hang under a category and two dishes of MENU by ids written out in full, which have to
 * change when those names do.
 */
import type { QuickCustomization, QuickItem } from "../../../src/services/menu/rules/menu-types";
import { idOf } from "./dishes";
import { below, names, optionRecord } from "./quick-records";

/**
 * What only the counter sells, as it uses all that a quick menu can do: a dish with a filling that must be chosen, a
 * tortilla and a size, down to level 4, of two salsas; a sauce that a whole category shares; sides on a level of their own.
 */

const CATEGORY = "cat_bowls_and_plates";
const PLATE = "itm_taco_plate";

/**
 * These prices come on top of the plate's 11.5: beef, flour tortillas and five tacos make 11.5 + 1
 * + 0.5 + 5 = 18.
 */
const CHOICES: [level: "level2" | "level3" | "level4", name: string, second: string, price: number][] = [
  ["level2", "Beef", "Res", 1],
  ["level2", "Chicken", "Pollo", 0],
  ["level2", "Grilled cactus", "Nopales asados", 0],
  ["level3", "Corn tortillas", "Tortillas de maíz", 0],
  ["level3", "Flour tortillas", "Tortillas de harina", 0.5],
  ["level4", "Three tacos", "Tres tacos", 0],
  ["level4", "Five tacos", "Cinco tacos", 5],
];
const ABOVE = { level2: "level1", level3: "level2", level4: "level3" } as const;

export function tacoPlate(): { items: QuickItem[]; groups: QuickCustomization[] } {
  const plate: QuickItem = {
    id: PLATE,
    ...names("Harbor Street Build Your Own Taco Plate"),
    level: "level1",
    ...below("category", CATEGORY),
    behavior: "ADD_TO_CART_DIRECT",
    directToCart: true,
    price: 11.5,
    prep: "Grill",
    printToKitchen: "Taco plate",
    printToKitchenSecondLanguage: "Plato de tacos para armar a su gusto",
  };
  // All choices have the plate as parent, whatever their level. The spread of below would show
  // them all on level1, so revealOnLevel has to follow it: the tortillas then show on level2 and
  // the sizes on level3.
  const choices = CHOICES.map(
    ([level, name, second, price]): QuickItem => ({
      id: `${PLATE}_${idOf(name)}`,
      ...names(name),
      level,
      ...below("level1", PLATE),
      revealOnLevel: ABOVE[level],
      behavior: "OPEN_LEVEL",
      price,
      printToKitchen: name,
      printToKitchenSecondLanguage: second,
    }),
  );
  // Passes neither isDefault nor off, so none of these is chosen beforehand and their kitchen
  // texts get no slashes.
  const option = (name: string, second: string, price = 0) => optionRecord({ name, second, price });
  // A minimum and a maximum of 2 with quantity 1 ask for two different salsas. In the other groups
  // maxOptions 0 sets no limit. The table sauce has the category as its parent, which is how all
  // dishes there share it.
  return {
    items: [plate, ...choices],
    groups: [
      {
        id: "cus_salsas",
        title: "Salsas",
        level: "level2",
        ...below("level1", PLATE),
        options: [
          option("Mild salsa", "Salsa suave"),
          option("Green salsa", "Salsa verde"),
          option("Hot salsa", "Salsa picante"),
        ],
        rules: { minNumber: 2, maxQuantity: 1, allowMultiple: false, maxOptions: 2 },
      },
      {
        id: "cus_table_sauce",
        title: "Table sauce",
        level: "level2",
        ...below("category", CATEGORY),
        options: [option("Hot sauce", "Salsa picante de mesa"), option("Soy sauce", "Salsa de soya")],
        rules: { minNumber: 0, maxQuantity: 1, allowMultiple: false, maxOptions: 0 },
      },
      {
        id: "cus_fish_sides",
        title: "On the side",
        level: "level3",
        ...below("level1", "itm_fish_and_chips", "itm_half_chicken"),
        revealOnLevel: "level2",
        options: [
          option("Mushy peas", "Puré de chícharos", 1.5),
          option("Side salad", "Ensalada chica", 2.5),
        ],
        rules: { minNumber: 0, maxQuantity: 1, allowMultiple: false, maxOptions: 0 },
      },
    ],
  };
}
