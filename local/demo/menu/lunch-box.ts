/*
 * Builds the pages on which a lunch box is put together. Small helpers fill in what options or
 * cards of one kind share, PAGES uses them, and lunchBoxPages turns the result into submenus.
 * Guests move on through cards whose targetSubmenuId names the next page, and the last such card
 * adds to the cart.
 */
import type { MenuCard, MenuChoiceOption, MenuSubmenu } from "../../../src/services/menu/rules/menu-types";
import { withOptionPlaces } from "./card-places";

/** A dish of the photo menu alone: it is put together on three pages, each with something that has to be chosen. */

export const LUNCH_BOX = "itm_lunch_box";

type Card = Partial<MenuCard> & Pick<MenuCard, "id" | "title" | "behavior">;

/**
 * The id comes from the label, "Mac and cheese" to lunch_mac_and_cheese, so a label must not
 * return on another page. Extras share the prefix: an option "Avocado" would get the same id as
 * that extra.
 */
const option = (label: string, price = 0, isDefault = false): MenuChoiceOption => ({
  id: `lunch_${label.toLowerCase().replace(/\W+/g, "_")}`,
  label,
  price,
  default: isDefault,
  printToKitchen: label,
});

/**
 * The key does two jobs: it makes the id, and dependsOnChoiceKeys on a later card refers to it, as
 * with "lunch_main".
 */
function choice(key: string, title: string, own: Partial<MenuCard>): Card {
  return { id: `choice_${key}`, title, behavior: "CHOICE", choiceKey: key, ...own };
}

const next = (id: string, title: string, own: Partial<MenuCard>): Card => ({
  id: `next_${id}`,
  title,
  behavior: "NEXT",
  ...own,
});

/**
 * What the caller passes comes last and can replace what is set here; Chili Oil does so to become
 * OPTIONAL_WITH_LEVEL.
 */
const extra = (id: string, title: string, own: Partial<MenuCard>): Card => ({
  id: `lunch_${id}`,
  title,
  behavior: "OPTIONAL",
  printToKitchen: title,
  ...own,
});

/**
 * Each targetSubmenuId has to match the id of a page in this list. In the rules, a minimum and a
 * maximum of 2 with quantity 1 mean exactly two different sides, while sauces can be none at all
 * or up to two kinds, three times each.
 */
const PAGES: { id: string; name: string; cards: Card[] }[] = [
  {
    id: "sub_lunch_box",
    name: "Your Lunch Box",
    cards: [
      choice("lunch_main", "Main", {
        required: true,
        options: [
          option("Grilled chicken"),
          option("Seared salmon", 3),
          option("Falafel"),
          option("Steak", 4.5),
        ],
      }),
      extra("avocado", "Avocado", { price: 1.75 }),
      extra("chili_oil", "Chili Oil", {
        behavior: "OPTIONAL_WITH_LEVEL",
        price: 0.5,
        levels: {
          level1: "A little",
          level2: "Regular",
          level3: "Very hot",
          default: "level2",
          price1: 0,
          price2: 0.5,
          price3: 1,
        },
      }),
      extra("sesame", "Sesame", { default: true, defaultOffLabel: "No sesame" }),
      extra("spring_onion", "Spring Onion", { default: true, defaultOffLabel: "No spring onion" }),
      next("lunch_sides", "Choose Your Sides", {
        nextAction: "OPEN_SUBMENU",
        targetSubmenuId: "sub_lunch_box_sides",
        dependsOnChoiceKeys: ["lunch_main"],
      }),
    ],
  },
  {
    id: "sub_lunch_box_sides",
    name: "Two Sides",
    cards: [
      choice("lunch_sides", "Two Sides", {
        rules: { minNumber: 2, maxOptions: 2, maxQuantity: 1, allowMultiple: false },
        options: [
          ...["Brown rice", "Coleslaw", "Roast potatoes", "Green beans", "Corn on the cob"].map((name) =>
            option(name),
          ),
          option("Mac and cheese", 1),
        ],
      }),
      choice("lunch_sauces", "Sauces", {
        rules: { minNumber: 0, maxOptions: 2, maxQuantity: 3, allowMultiple: true },
        options: [option("House sauce", 0, true), option("Garlic mayo", 0.5), option("Salsa verde", 0.5)],
      }),
      next("lunch_drink", "Choose a Drink", {
        nextAction: "OPEN_SUBMENU",
        targetSubmenuId: "sub_lunch_box_drink",
      }),
    ],
  },
  {
    id: "sub_lunch_box_drink",
    name: "And to Drink",
    cards: [
      choice("lunch_drink", "Drink", {
        required: true,
        options: [
          option("Water", 0, true),
          option("Iced tea"),
          option("Lemonade", 0.75),
          option("Orange juice", 1.25),
        ],
      }),
      extra("cookie", "Oat Cookie", { price: 1.5 }),
      extra("fruit", "Fresh Fruit", { price: 2.25 }),
      { id: "note_allergies", title: "Allergies? Tell us before you order.", behavior: "NOTE" },
      next("lunch_done", "Add to Cart", { nextAction: "ADD_TO_CART", dependsOnChoiceKeys: ["lunch_drink"] }),
    ],
  },
];

/**
 * The cards go through withOptionPlaces here, as PAGES sets no places; a page's name serves as its
 * title too.
 */
export const lunchBoxPages = (): MenuSubmenu[] =>
  PAGES.map(({ id, name, cards }) => ({ id, name, title: name, cards: withOptionPlaces(cards) }));
