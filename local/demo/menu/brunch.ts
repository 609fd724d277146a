/*
 * Turns the brunch dishes into a menu of cards with places set by hand. Categories lead to pages
 * of dishes and most dishes lead on to a page of extras, all linked by plain id strings that have
 * to match the ids of the pages. `brunchMenu` puts it together anew on each call; the small
 * helpers before it each make one kind of card or page.
 */
import type {
  CardPosition,
  MenuCard,
  MenuCategory,
  MenuState,
  MenuSubmenu,
} from "../../../src/services/menu/rules/menu-types";
import { pictureAddress } from "../pictures/service";
import { type BrunchDish, EGGS, HOT_DRINKS, PANCAKES } from "./brunch-dishes";
import { idOf } from "./dishes";

/**
 * A menu that several people have grown by hand, one Sunday after the other: cards lie over each other, and some of its
 * submenus exist two or three times, each opened by other dishes. One of those still has last year's prices.
 */

const place = (left: number, top: number, width: number, height: number): CardPosition => ({
  left,
  top,
  right: 100 - left - width,
  bottom: 100 - top - height,
});

/**
 * The same target in all three fields, so that it does not matter by which of them a page is
 * looked up.
 */
const opens = (id: string) => ({ targetSubmenuId: id, submenuId: id, openSubmenuId: id });

/**
 * With `opened` the card leads to that page, without it the dish goes straight into the cart. The
 * id comes from the name alone, so a drink has the same id on both pages of hot drinks.
 */
const dish = ({ name, price, description = "" }: BrunchDish, position: CardPosition, opened?: string) => ({
  id: `brunch_${idOf(name)}`,
  title: name,
  price,
  description,
  imageUrl: pictureAddress({ name }),
  prep: "Grill",
  position,
  ...(opened
    ? ({ behavior: "OPEN_SUBMENU", ...opens(opened) } as const)
    : ({ behavior: "ADD_TO_CART" } as const)),
});

/**
 * Ids begin with the page, so Bacon on `extras` and Bacon on `extras_2` remain two different
 * cards.
 */
const extras = (page: string, prices: Record<string, number>): MenuCard[] => [
  ...Object.entries(prices).map(([title, price], at): MenuCard => {
    // Cards are 28 wide but only 24 apart, so neighbours overlap by 4: the first spans 2 to 30,
    // the second starts at 26 and 4 lower. Three fit; a fourth would end at 102, beyond the page.
    const position = place(2 + 24 * at, 2 + 4 * (at % 2), 28, 32);
    return { id: `${page}_${idOf(title)}`, title, price, behavior: "OPTIONAL", position };
  }),
  {
    id: `${page}_done`,
    title: "Add to order",
    behavior: "NEXT",
    nextAction: "ADD_TO_CART",
    position: place(56, 76, 42, 16),
  },
];

const page = (id: string, name: string, cards: MenuCard[]): MenuSubmenu => ({ id, name, title: name, cards });

export function brunchMenu(): MenuState {
  const [benedict, shakshuka, toast] = EGGS as [BrunchDish, BrunchDish, BrunchDish];
  const [buttermilk, chocolate, waffle] = PANCAKES as [BrunchDish, BrunchDish, BrunchDish];
  // A function rather than a list, so that each of the two pages gets card objects of its own.
  const hotDrinks = () => HOT_DRINKS.map((drink, at) => dish(drink, place(2 + 30 * at, 4, 34, 44)));
  const eggExtras = { Bacon: 2.5, Avocado: 1.75, "Fried Egg": 1.5 };
  const toppings = { "Maple Syrup": 0.75, Berries: 1.5, "Whipped Cream": 1 };
  // The third page of extras differs in more than its prices: it has Hollandaise where the other
  // two have Avocado.
  const submenus = [
    page("sub_eggs", "Eggs", [
      dish(benedict, place(2, 2, 38, 44), "sub_extras"),
      dish(shakshuka, place(34, 10, 36, 44), "sub_extras_2"),
      dish(toast, place(60, 2, 38, 40), "sub_extras_old"),
    ]),
    page("sub_pancakes", "Pancakes", [
      dish(buttermilk, place(4, 6, 40, 40), "sub_toppings"),
      dish(chocolate, place(40, 2, 40, 40), "sub_toppings_2"),
      dish(waffle, place(20, 40, 44, 40), "sub_toppings_2"),
    ]),
    page("sub_hot_drinks", "Hot Drinks", hotDrinks()),
    page("sub_hot_drinks_2", "Hot Drinks", hotDrinks()),
    page("sub_extras", "Extras", extras("extras", eggExtras)),
    page("sub_extras_2", "Extras", extras("extras_2", eggExtras)),
    page("sub_extras_old", "Extras", extras("extras_old", { Bacon: 2, "Fried Egg": 1.25, Hollandaise: 1 })),
    page("sub_toppings", "Toppings", extras("toppings", toppings)),
    page("sub_toppings_2", "Toppings", extras("toppings_2", toppings)),
  ];
  // A category has no picture of its own and borrows that of the dish passed in.
  const category = (name: string, submenuId: string, { name: of }: BrunchDish, position: CardPosition) =>
    ({
      id: `cat_brunch_${idOf(name)}`,
      name,
      title: name,
      submenuId,
      position,
      behavior: "CATEGORY",
      isCategory: true,
      type: "category",
      imageUrl: pictureAddress({ name: of }),
    }) as MenuCategory;
  // Pages are keyed by their own ids, the ones that `submenuId` and the dishes name; of two pages
  // with one id only the later would remain.
  return {
    kioskMenuData: {
      categories: [
        category("Eggs", "sub_eggs", benedict, place(2, 2, 40, 46)),
        category("Pancakes", "sub_pancakes", buttermilk, place(36, 8, 36, 44)),
        category("Coffee", "sub_hot_drinks", HOT_DRINKS[0]!, place(66, 2, 32, 40)),
        category("Tea and Coffee", "sub_hot_drinks_2", HOT_DRINKS[1]!, place(10, 44, 40, 46)),
      ],
      cards: [],
    },
    kioskSubmenus: Object.fromEntries(submenus.map((submenu) => [submenu.id, submenu])),
    systemType: "new_panel",
  };
}
