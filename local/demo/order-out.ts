import { type Dish, idOf, MENU } from "./menu/dishes";
import { RESTAURANT } from "./restaurant";

/** The restaurant's account at OrderOut, where somebody has typed the menu by hand. */

export const ORDER_OUT_PLACES = [
  { id: "oo_harbor", name: RESTAURANT.name, address: RESTAURANT.address },
  {
    id: "oo_market",
    name: `${RESTAURANT.name}, Market Hall`,
    address: "3 Market Square, Portland, ME 04101",
  },
];

interface OrderOutItem {
  id: string;
  name: string;
  category: string;
}

const itemsOf = (categories: typeof MENU): OrderOutItem[] =>
  categories.flatMap(({ name: category, dishes }) =>
    dishes.map((dish, index) => ({ id: `oo_${idOf(dish.name)}`, name: typed(dish, index), category })),
  );

/** Every eighth dish of a category is spelled as people do who are in a hurry. */
const typed = ({ name }: Dish, index: number) => (index % 8 === 3 ? name.toLowerCase() : name);

export const ORDER_OUT_MENUS = [
  { id: "oo_all_day", name: "All day", description: "Everything we deliver", items: itemsOf(MENU) },
  { id: "oo_late", name: "Late night", description: "After 9 pm", items: itemsOf(MENU.slice(0, 2)) },
];
