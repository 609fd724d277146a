/*
 * Checks that a menu made of cards can be sold as a quick menu. The cards go through
 * quickRecordsOf into a Till, which is tapped by record id, and the tests compare its cart, its
 * messages and the path of a line that is opened again. Most use the small menu below, which packs
 * many ways of linking pages into a few submenus; the others use the demo's card menu. Each test
 * makes its own Till, because picks, lines and sold-out names stay in it from tap to tap.
 */
import { expect, test } from "vitest";
import { cardMenu } from "../../../../../local/demo/menu/card-menu";
import type { MenuMaps } from "../menu-bundle";
import type { MenuCard } from "../menu-types";
import { openLine } from "../quick/quick-line";
import { findMissing } from "../quick/quick-missing";
import { indexQuickMenu } from "../quick/quick-tree";
import { Till } from "../quick/test-till";
import { quickRecordsOf } from "./card-menu";

/**
 * Without a behaviour a price above 0 makes the card sell at once on the till. With opens and a
 * price of 0 it is no dish and only leads to the next page.
 */
const dish = (id: string, price: number, more: Partial<MenuCard> = {}): MenuCard => ({
  id,
  title: id,
  price,
  ...more,
});
const opens = (targetSubmenuId: string) => ({ behavior: "OPEN_SUBMENU", targetSubmenuId }) as const;
/**
 * Steps wait for it by its choiceKey, not its id. It has no default, yet the carts below expect
 * "Small" where nobody picks a size. "Cups" is what it is made of, so that running out of cups
 * closes the whole choice.
 */
const size: MenuCard = {
  id: "Size",
  behavior: "CHOICE",
  choiceKey: "size",
  required: true,
  prep: "Cups",
  options: [
    { id: "s", label: "Small" },
    { id: "l", label: "Large", price: 2 },
  ],
};
const submenu = (id: string, ...cards: MenuCard[]) => ({ [id]: { id, cards } });

/**
 * Several dishes share a submenu: Burger, Wrap and Family all open "make", whose records then hang
 * below each of them. Soup costs 4 in one place and 5 in another, so the second record gets the id
 * "Soup'". Pizza has no price and becomes a page of its own; the step that finishes it sells the
 * dish under "Pizza'", as "Pizza" is taken by that page. "box" and "more" lead to each other, and
 * "Back" leads to its own page, so building the records must stop at a page that it has already
 * passed.
 */
const menu: MenuMaps = {
  kioskMenuData: {
    categories: [
      { id: "cat_food" },
      { id: "cat_lunch", openSubmenuId: "lunch" },
      { id: "Drinks", submenu1Ids: ["Hot", "Cold"] },
    ],
  },
  kioskSubmenus: {
    ...submenu(
      "sub_food",
      dish("Burger", 8, opens("make")),
      dish("Soup", 4),
      dish("Menus", 0, { ...opens("menus"), prep: "Roast" }),
      dish("Plate", 12, opens("plate")),
      dish("Box", 10, opens("box")),
      dish("Tray", 10, opens("tray")),
    ),
    // two ways on, of which one leads back as well
    ...submenu(
      "box",
      { id: "Add to order", behavior: "NEXT" },
      { id: "More", behavior: "NEXT", targetSubmenuId: "more" },
    ),
    ...submenu("tray", dish("Large", 3), { id: "With sides", behavior: "NEXT", targetSubmenuId: "plate" }),
    ...submenu("more", dish("Dip", 0.5, { behavior: "OPTIONAL", default: "yes" }), dish("Fries", 3), {
      id: "Once more",
      behavior: "NEXT",
      targetSubmenuId: "box",
    }),
    ...submenu(
      "plate",
      {
        id: "Sides",
        behavior: "CHOICE",
        choiceKey: "sides",
        required: true,
        options: [
          { id: "rice", label: "Rice" },
          { id: "beans", label: "Beans", price: 1 },
          { id: "corn", label: "Corn" },
        ],
        rules: { minNumber: 2, maxOptions: 2, maxQuantity: 1, allowMultiple: false },
      },
      { id: "Done", behavior: "NEXT", dependsOnChoiceKeys: ["sides"] },
    ),
    ...submenu(
      "make",
      { id: "Add", behavior: "NEXT", dependsOnChoiceKeys: ["size"] },
      size,
      dish("Onion", 0, { behavior: "OPTIONAL", default: "yes", defaultOffLabel: "No onion" }),
      dish("Bacon", 1, {
        behavior: "OPTIONAL_WITH_LEVEL",
        levels: { price1: 0, price2: "" as unknown as number, price3: 1.5 },
      }),
    ),
    // a step among the dishes, and on a page that is all about one dish
    ...submenu("lunch", dish("Wrap", 9, opens("make")), dish("Pizza", 0, opens("pizza")), {
      id: "Next",
      behavior: "NEXT",
    }),
    ...submenu(
      "pizza",
      { ...size, id: "Slice" },
      { id: "Add it", behavior: "NEXT", nextAction: "ADD_TO_CART" },
    ),
    // a submenu that leads back to itself ends there
    ...submenu("menus", dish("Family", 30, opens("make")), dish("Back", 0, opens("menus"))),
  },
  submenus1: { Hot: { id: "Hot", targetSubmenu2Id: "hot" }, Cold: { id: "Cold", targetSubmenuId: "cold" } },
  submenus2: { ...submenu("hot", dish("Tea", 2)), ...submenu("cold", dish("Cola", 3), dish("Soup", 5)) },
};

// A tap is a record's id, with the option or level after a colon. Each cart line starts with the
// price of the dish and all that was added: Burger 8 + Large 2 = 10.00, Burger 8 + Bacon's level3
// 1.50 = 9.50. The price of level2 is empty, so Bacon's own 1 counts and the line costs 9.00.
test.each<[string, string[], string[]]>([
  [
    "a dish is sold by its last step, with what was chosen",
    ["Burger", "Size:l", "Add"],
    ["10.00 Burger, Large, Onion"],
  ],
  ["and is changed afterwards", ["Burger", "Add", "Onion"], ["8.00 Burger, Small, No onion"]],
  ["an add-on in a measure", ["Burger", "Bacon:level3", "Add"], ["9.50 Burger, Small, Onion, Bacon (Extra)"]],
  [
    "and in one without a price of its own",
    ["Burger", "Bacon:level2", "Add"],
    ["9.00 Burger, Small, Onion, Bacon (Regular)"],
  ],
  ["two sides are two", ["Plate", "Sides:rice", "Sides:beans", "Done"], ["13.00 Plate, Rice, Beans"]],
  ["a dish that was left is not charged", ["Burger", "Drinks", "Cold", "Cola"], ["3.00 Cola"]],
  [
    "a second one begins anew",
    ["Burger", "Size:l", "Add", "Add"],
    ["10.00 Burger, Large, Onion", "8.00 Burger, Small, Onion"],
  ],
  ["a page behind a page", ["Menus", "Family", "Add"], ["30.00 Family, Small, Onion"]],
  [
    "a step beside the dishes sells the one that was tapped",
    ["cat_lunch", "Wrap", "Next"],
    ["9.00 Wrap, Small, Onion"],
  ],
  ["or the dish that its page is about", ["Pizza", "Slice:l", "Pizza'"], ["2.00 Pizza, Large"]],
  ["tabs open their first page", ["Drinks", "Tea"], ["2.00 Tea"]],
  ["one id with two prices costs what its card says", ["Drinks", "Cold", "Soup'"], ["5.00 Soup"]],
])("%s", (_, taps, cart) => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of taps) till.tap(tap);
  expect(till.cart()).toEqual(cart);
});

test("a line says in which category it was sold, also behind a tab, and is opened again there", () => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of ["Soup", "Drinks", "Cold", "Cola"]) till.tap(tap);
  // The category has no name, so its id stands in. Cola says "Drinks", the category, and not
  // "Cold", the tab.
  expect(till.lines.map(({ categoryTitle }) => categoryTitle)).toEqual(["cat_food", "Drinks"]);
  // The path keeps the tab, without which the page of the dish could not be found again.
  expect(openLine(till.menu, till.lines[1]!, till.lines[1]!.categoryId!)?.path).toEqual(["Cold", "Cola"]);
});

test("a step beside the dishes sells no dish that nobody has tapped", () => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of ["cat_lunch", "Next"]) till.tap(tap);
  // "Next" belongs to the category's own page, which no dish opens, so it has nothing of its own
  // to sell.
  expect([till.cart(), till.says]).toEqual([[], "Choose an item first."]);
});

// A name that has run out may be an option's label, a choice's id or what it is made of. Sides
// asks for two, but with only Corn left one is enough.
test.each<[string, soldOut: string[], taps: string[], cart: string[]]>([
  ["none of its options is left", ["Small", "Large"], ["Burger", "Add"], ["8.00 Burger, Onion"]],
  ["it is out as a whole", ["Size"], ["Burger", "Size:l", "Add"], ["8.00 Burger, Onion"]],
  ["so is what it is made of", ["Cups"], ["Burger", "Size:l", "Add"], ["8.00 Burger, Onion"]],
  ["a part of it is left", ["Rice", "Beans"], ["Plate", "Sides:corn", "Done"], ["12.00 Plate, Corn"]],
])("a dish is sold without a choice that has run out: %s", (_, soldOut, taps, cart) => {
  const till = new Till(quickRecordsOf(menu));
  for (const name of soldOut) till.soldOut.add(name);
  for (const tap of taps) till.tap(tap);
  // Nothing may be reported as missing either, or the finished dish would still count as
  // incomplete.
  expect([till.cart(), findMissing(till.menu, till.picks, [])]).toEqual([cart, []]);
});

test("a step waits for a choice of which there is something, and says for which", () => {
  const till = new Till(quickRecordsOf(menu));
  // Beans and Corn are left, which is enough for the two that Sides asks for, so the step has to
  // wait.
  till.soldOut.add("Rice");
  for (const tap of ["Plate", "Done"]) till.tap(tap);
  expect([till.cart(), till.says]).toEqual([[], "Sides"]);
});

test("a dish of several pages is complete with what stands on all of them, and each can be changed on its line", () => {
  const till = new Till(quickRecordsOf(cardMenu()));
  // Opens the first line before it looks, so the answer is about that line's picks.
  const missing = () => {
    till.open(0);
    return findMissing(till.menu, till.picks, []).map(({ text }) => text);
  };
  for (const tap of ["cat_bowls_and_plates", "itm_lunch_box", "choice_lunch_main:lunch_falafel"])
    till.tap(tap);
  // Walks through all pages without choosing sides or a drink; only the sides are then reported.
  for (const step of ["next_lunch_sides", "next_lunch_drink", "next_lunch_done"]) till.tap(step);
  expect(missing()).toEqual(["Please select at least 2 option(s) for: Two Sides"]);
  till.tap("next_lunch_sides");
  for (const side of ["coleslaw", "brown_rice"]) till.tap(`choice_lunch_sides:lunch_${side}`);
  till.tap("choice_lunch_drink:lunch_lemonade");
  till.tap("next_lunch_done");
  // Brown rice stands before Coleslaw although it was tapped after it.
  const cart = [
    "14.70 Lunch Box, Falafel, Sesame, Spring Onion, Brown rice, Coleslaw, House sauce, Lemonade",
  ];
  // -1 means that no line is open for changes.
  expect([till.edited, till.cart()]).toEqual([-1, cart]);
  const [line] = till.lines;
  // The line is read after missing() has opened it: opening alone must not change it.
  expect([missing(), till.lines[0]]).toEqual([[], line]);
  till.tap("note_allergies");
  expect([till.edited, till.cart()]).toEqual([0, cart]);
});

test("where a page has two ways on, a line opens neither by itself, and a look at one changes nothing on it", () => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of ["Box", "Add to order"]) till.tap(tap);
  till.open(0);
  // The path ends at the dish, since neither "Add to order" nor "More" may be chosen for the
  // guest.
  expect(till.picks.path).toEqual(["cat_food", "Box"]);
  till.tap("More");
  expect([till.edited, till.cart()]).toEqual([0, ["10.00 Box"]]);
  till.reload();
  till.tap("Fries");
  till.open(0);
  till.tap("Fries");
  // Fries count once, 10 + 3, though they were tapped both before and after the line was opened.
  expect(till.cart()).toEqual(["13.00 Box, Fries"]);
});

test("a size that is chosen afterwards takes off nothing that another way from its page has brought", () => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of ["Tray", "With sides", "Sides:rice", "Sides:beans", "Done"]) till.tap(tap);
  till.open(0);
  till.tap("Large");
  // 10 for the tray, 3 for Large and 1 for Beans; Rice is free.
  expect(till.cart()).toEqual(["14.00 Tray, Large, Rice, Beans"]);
  for (const tap of ["With sides", "Sides:corn"]) till.tap(tap);
  // Sides takes two at most, so Corn pushes out Rice, the first one picked. Both are free and the
  // price stays.
  expect(till.cart()).toEqual(["14.00 Tray, Large, Beans, Corn"]);
});

test("a choice that runs out as a whole leaves the line that is being made", () => {
  const till = new Till(quickRecordsOf(menu));
  for (const tap of ["Burger", "Size:l", "Add"]) till.tap(tap);
  // This happens after the dish was added, so the line loses Large and its 2.00 again.
  till.happen({ soldOut: "Size" });
  expect(till.cart()).toEqual(["8.00 Burger, Onion"]);
});

test("a page is closed when the kitchen has run out of what its card is made of", () => {
  const till = new Till(quickRecordsOf(menu));
  till.soldOut.add("Roast");
  for (const tap of ["Menus", "Family", "Add"]) till.tap(tap);
  // The message names the card that is closed, not the "Roast" that ran out.
  expect([till.cart(), till.says]).toEqual([[], "Out of stock: Menus"]);
});

test("categories stand in the menu's order, whatever place they have on the photo menu's page", () => {
  const { items } = quickRecordsOf(cardMenu());
  const { categories } = indexQuickMenu({ items, customizations: [] });
  expect(categories.map(({ name }) => name)).toEqual(
    cardMenu().kioskMenuData!.categories!.map(({ name }) => name),
  );
});

test("each dish of the demo's card menu costs what its card says", () => {
  const maps = cardMenu();
  const { items } = quickRecordsOf(maps);
  const cards = Object.values(maps.kioskSubmenus!).flatMap(({ cards = [] }) => cards);
  for (const item of items.filter(({ level }) => level === "level1")) {
    // An id may stand on several cards, so the price has to match one of them. A card without a
    // price counts as 0, which is also the price given to steps that finish a dish.
    const costs = cards.filter(({ id }) => id === item.id).map(({ price }) => price ?? 0);
    expect(costs, item.id).toContain(item.price);
  }
});
