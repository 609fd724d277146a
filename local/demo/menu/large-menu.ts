import { idOf, MENU } from "./dishes";
import type { QuickMenu } from "./quick-menu";
import { below, names } from "./quick-records";

/** The kitchen of a banquet house: each dish in many styles. For whatever changes all cards of a menu at once. */

const STYLES = [
  ...["House", "Smoked", "Grilled", "Spicy", "Garlic", "Honey", "Lemon", "Pepper", "Herb", "Maple"],
  ...["Ginger", "Sesame", "Garden", "Harbor", "Winter", "Summer", "Light", "Family", "Late Night"],
  ...["Sunday", "Two Bridges", "Old Town", "Farmhouse", "Festival", "Chef's"],
];

export function largeMenu(madeAt: number): QuickMenu {
  const categories = MENU.map(({ name }, index) => ({
    ...{ id: `cat_${idOf(name)}`, ...names(name), level: "category" as const, behavior: "" as const },
    ...{ ...below(null), price: 0, cellNumber: index * 10 },
  }));
  const dishes = MENU.flatMap((category) =>
    category.dishes.flatMap((dish) =>
      STYLES.map((style, index) => ({
        id: `itm_${idOf(`${style} ${dish.name}`)}`,
        ...names(`${style} ${dish.name}`),
        level: "level1" as const,
        ...below("category", `cat_${idOf(category.name)}`),
        ...{ behavior: "ADD_TO_CART_DIRECT" as const, directToCart: true, prep: dish.station },
        price: dish.price + index / 4,
      })),
    ),
  );
  const times = (index: number) => ({ createdAt: madeAt + index, updatedAt: madeAt + index });
  return {
    items: [...categories, ...dishes].map((item, index) => ({ ...item, ...times(index) })),
    groups: [],
  };
}
