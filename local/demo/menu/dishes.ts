/*
 * Turns a compact table of food into full records, once, when the module loads. A category in the
 * table gives a station and options, and a row gives one dish; MENU joins the two and DISHES puts
 * all dishes in one list. The screens' menus and the list at OrderOut read these results, while
 * the table itself stays private. Ids are made from the English names through idOf, so a name is a
 * key as well as a label.
 */
import { type Drawing, draw } from "../pictures/drawings";
import type { GroupId } from "./options";

/** What the demo restaurant sells. Both of its menus and all of its orders are made from this list. */
export interface Category {
  /**
   * Also a key: categoryId makes "cat_bowls_and_plates" from "Bowls and Plates", and layout.ts
   * looks up rows by the exact name. A renamed category gets a new id and falls back to the usual
   * rows.
   */
  name: string;
  /** For the half of the kitchen that reads Spanish. */
  second: string;
  dishes: Dish[];
}

export interface Dish {
  /**
   * Has to differ from the names of all other dishes, as dishId builds on it alone: "Apple Pie"
   * becomes itm_apple_pie in whatever category it stands.
   */
  name: string;
  second: string;
  price: number;
  picture: Drawing;
  /**
   * Goes into the quick item as prep. Only Fryer and Bar also give a printer route, "fryer" or
   * "bar"; for the others printerRoutes returns an empty list.
   */
  station: Station;
  /**
   * Ids, not the groups themselves. optionGroups looks for the dishes that list an id, so a dish
   * with an empty list joins none of OPTION_GROUPS.
   */
  options: GroupId[];
  /** One of them has to be chosen. Each adds to the price. */
  sizes: Size[];
}

/**
 * Having sizes changes the dish too: a tap then opens a level instead of adding to the cart, and
 * the options move from level 2 to level 3. So Cola and Orange Juice both list "ice" but get
 * different groups, cus_ice_sized and cus_ice.
 */
export interface Size {
  name: string;
  second: string;
  /**
   * A surcharge, not the full price: a bowl of Clam Chowder is 5.95 + 2.5 = 8.45.
   */
  price: number;
}

export type Station = "Grill" | "Fryer" | "Cold" | "Bar";

const CUPS = [
  { name: "Small", second: "Chico", price: 0 },
  { name: "Medium", second: "Mediano", price: 0.5 },
  { name: "Large", second: "Grande", price: 1 },
];
const SOUPS = [
  { name: "Cup", second: "Taza", price: 0 },
  { name: "Bowl", second: "Plato", price: 2.5 },
];

/**
 * Both names are strings, so the compiler does not notice when they are swapped. The last part
 * replaces whole fields and adds nothing to them: Black Bean Burger repeats three of its
 * category's four options in order to lose "doneness".
 */
type Row = [name: string, second: string, price: number, picture: Drawing, own?: Partial<Dish>];

/** The dishes of a category share its station and options, but for those that say otherwise. */
const CATEGORIES: (Omit<Category, "dishes"> & Pick<Dish, "station" | "options"> & { dishes: Row[] })[] = [
  {
    name: "Burgers",
    second: "Hamburguesas",
    station: "Grill",
    options: ["doneness", "burgerToppings", "burgerExtras", "meal"],
    dishes: [
      ["Classic Burger", "Hamburguesa clásica", 9.5, draw("burger", "lettuce", "tomato", "beef")],
      ["Cheeseburger", "Hamburguesa con queso", 10.5, draw("burger", "lettuce", "cheese", "beef")],
      ["Bacon Burger", "Hamburguesa con tocino", 12, draw("burger", "bacon", "cheese", "beef")],
      ["Mushroom Burger", "Hamburguesa con setas", 11.75, draw("burger", "mushrooms", "cheese", "beef")],
      ["Double Smash", "Doble aplastada", 13.5, draw("burger", "cheese", "beef", "cheese", "beef")],
      [
        "Black Bean Burger",
        "Hamburguesa de frijol",
        10.75,
        draw("burger", "lettuce", "avocado", "beans"),
        { options: ["burgerToppings", "burgerExtras", "meal"] },
      ],
    ],
  },
  {
    name: "Sandwiches",
    second: "Sándwiches",
    station: "Grill",
    options: ["bread", "sandwichToppings", "meal"],
    dishes: [
      ["Chicken Club", "Club de pollo", 11.5, draw("sandwich", "lettuce", "tomato", "bacon", "chicken")],
      ["BLT", "Tocino, lechuga y tomate", 9.25, draw("sandwich", "lettuce", "tomato", "bacon")],
      ["Tuna Melt", "Atún con queso", 10.25, draw("sandwich", "cheese", "tuna")],
      ["Ham and Cheese", "Jamón con queso", 8.75, draw("sandwich", "cheese", "ham")],
      ["Fish Sandwich", "Pescado frito", 11.95, draw("sandwich", "lettuce", "fish"), { station: "Fryer" }],
    ],
  },
  {
    name: "Bowls and Plates",
    second: "Platos",
    station: "Grill",
    options: ["bowlBase", "bowlExtras"],
    dishes: [
      ["Chicken Bowl", "Tazón de pollo", 11.95, draw("bowl", "rice", "chicken", "corn")],
      ["Steak Bowl", "Tazón de res", 13.95, draw("bowl", "rice", "beef", "avocado")],
      ["Veggie Bowl", "Tazón vegetariano", 10.95, draw("bowl", "beans", "corn", "avocado", "tomato")],
      [
        "Fish and Chips",
        "Pescado con papas",
        14.5,
        draw("plate", "fish", "potatoes"),
        { station: "Fryer", options: ["dips"] },
      ],
      ["Half Chicken", "Medio pollo asado", 15.5, draw("plate", "chicken", "lettuce"), { options: [] }],
      ["Steak and Rice", "Bistec con arroz", 17.95, draw("plate", "beef", "rice"), { options: ["doneness"] }],
    ],
  },
  {
    name: "Salads and Soups",
    second: "Ensaladas y sopas",
    station: "Cold",
    options: ["dressing", "saladExtras"],
    dishes: [
      ["Caesar Salad", "Ensalada César", 8.95, draw("bowl", "lettuce", "cheese", "bread")],
      ["Cobb Salad", "Ensalada Cobb", 11.95, draw("bowl", "lettuce", "tomato", "egg", "avocado")],
      ["Garden Salad", "Ensalada verde", 7.5, draw("bowl", "lettuce", "tomato", "cabbage")],
      [
        "Tomato Soup",
        "Sopa de tomate",
        4.5,
        draw("soup", "tomato"),
        { station: "Grill", options: [], sizes: SOUPS },
      ],
      [
        "Clam Chowder",
        "Sopa de almejas",
        5.95,
        draw("soup", "chowder"),
        { station: "Grill", options: [], sizes: SOUPS },
      ],
    ],
  },
  {
    name: "Sides",
    second: "Guarniciones",
    station: "Fryer",
    options: ["dips"],
    dishes: [
      ["French Fries", "Papas fritas", 3.95, draw("fries", "potatoes")],
      ["Sweet Potato Fries", "Papas dulces", 4.5, draw("fries", "sweetPotatoes")],
      ["Onion Rings", "Aros de cebolla", 4.75, draw("basket", "batter")],
      [
        "Mac and Cheese",
        "Macarrones",
        5.25,
        draw("bowl", "macaroni", "cheese", "macaroni"),
        { station: "Grill", options: [] },
      ],
      [
        "Coleslaw",
        "Ensalada de col",
        3.25,
        draw("bowl", "cabbage", "sweetPotatoes", "cabbage"),
        { station: "Cold", options: [] },
      ],
    ],
  },
  {
    name: "Kids",
    second: "Niños",
    station: "Grill",
    options: [],
    dishes: [
      [
        "Kids Burger",
        "Hamburguesa para niños",
        6.95,
        draw("burger", "cheese", "beef"),
        { options: ["burgerToppings"] },
      ],
      [
        "Kids Tenders",
        "Tiras de pollo",
        6.95,
        draw("plate", "batter", "potatoes"),
        { station: "Fryer", options: ["dips"] },
      ],
      ["Grilled Cheese", "Pan con queso", 5.95, draw("sandwich", "cheese", "cheese")],
    ],
  },
  {
    name: "Desserts",
    second: "Postres",
    station: "Cold",
    options: [],
    dishes: [
      ["Apple Pie", "Tarta de manzana", 4.95, draw("pie", "apple")],
      ["Brownie", "Brownie", 3.95, draw("cake", "chocolate")],
      ["Strawberry Sundae", "Helado de fresa", 5.5, draw("sundae", "strawberry")],
      ["Chocolate Sundae", "Helado de chocolate", 5.5, draw("sundae", "chocolate")],
    ],
  },
  {
    name: "Drinks",
    second: "Bebidas",
    station: "Bar",
    options: ["ice"],
    dishes: [
      ["Cola", "Refresco de cola", 2.25, draw("glass", "cola"), { sizes: CUPS }],
      ["Lemonade", "Limonada", 2.95, draw("glass", "lemonade"), { sizes: CUPS }],
      ["Iced Tea", "Té helado", 2.5, draw("glass", "tea"), { sizes: CUPS }],
      ["Orange Juice", "Jugo de naranja", 3.95, draw("glass", "juice")],
      ["Bottled Water", "Agua", 2, draw("glass", "water"), { options: [] }],
      ["Coffee", "Café", 2.25, draw("mug", "coffee"), { options: ["hotDrink"], sizes: CUPS }],
      ["Hot Tea", "Té caliente", 2.25, draw("mug", "tea"), { options: ["hotDrink"] }],
    ],
  },
];

/**
 * The dish's own fields are spread last so that they win over the category's values and the empty
 * sizes. Fish and Chips starts with Grill and the two bowl groups and ends with Fryer and "dips".
 * Dishes without options of their own share their category's one array, so it must not be changed
 * in place.
 */
export const MENU: Category[] = CATEGORIES.map(({ name, second, station, options, dishes }) => ({
  name,
  second,
  dishes: dishes.map(([dish, dishSecond, price, picture, own]) => ({
    name: dish,
    second: dishSecond,
    price,
    picture,
    station,
    options,
    sizes: [],
    ...own,
  })),
}));

/**
 * The same objects as in MENU, in the same order. A flat list lets one option group span
 * categories: "burgerToppings" finds the six burgers and Kids Burger, and the first match, Classic
 * Burger, becomes the group's parentId.
 */
export const DISHES = MENU.flatMap((category) => category.dishes);

/** "Fish and Chips" → "fish_and_chips" */
export const idOf = (name: string) => name.toLowerCase().replace(/[^a-z0-9]+/g, "_");
