/*
 * Multiplies the dishes of MENU into one flat list of quick items. One dish becomes 28 of them:
 * four styles, each with an item that opens a level and six sizes that go into the cart. With 41
 * dishes in 8 categories that makes 1156 items. Options are left out, so groups is empty.
 */
import type { QuickItem } from "../../../src/services/menu/rules/menu-types";
import { idOf, MENU } from "./dishes";
import type { QuickMenu } from "./quick-menu";
import { below, names } from "./quick-records";

/** What a banquet house sells: each dish in four styles for six sizes of party. For whatever changes all cards at once. */

const STYLES = ["House", "Smoked", "Garden", "Festival"];
const GUESTS = [2, 4, 8, 12, 20, 40];

export function largeMenu(madeAt: number): QuickMenu {
  const items = MENU.flatMap((category, index): QuickItem[] => {
    const id = `cat_${idOf(category.name)}`;
    const page = { id, ...names(category.name), level: "category" as const, behavior: "" as const };
    const dishes = category.dishes.flatMap(({ name, price, station }) =>
      STYLES.flatMap((style): QuickItem[] => {
        const dish = `${style} ${name}`;
        const own = `itm_${idOf(dish)}`;
        return [
          {
            id: own,
            ...names(dish),
            level: "level1",
            ...below("category", id),
            price: 0,
            behavior: "OPEN_LEVEL",
            directToCart: false,
            prep: station,
          },
          ...GUESTS.map((guests): QuickItem => {
            // Holds the full price for the party, as the style above it costs 0: a Classic Burger
            // at 9.5 for 8 guests is 76.
            const size = { id: `${own}_${guests}`, ...names(`For ${guests}`), price: price * guests };
            const sells = { behavior: "ADD_TO_CART_DIRECT" as const, directToCart: true };
            return { ...size, ...sells, level: "level2", ...below("level1", own) };
          }),
        ];
      }),
    );
    return [{ ...page, ...below(null), price: 0, cellNumber: index * 10 }, ...dishes];
  });
  // One millisecond apart, so that sorting by time keeps the list's order.
  const times = (index: number) => ({ createdAt: madeAt + index, updatedAt: madeAt + index });
  return { items: items.map((item, index) => ({ ...item, ...times(index) })), groups: [] };
}
