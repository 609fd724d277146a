/** A page of 40 cards beside a cart of 100 lines, for bench/menu-editor.ts. */

import { startCards } from "../src/screens/menu-editor/cards/draw";
import { startCart } from "../src/screens/menu-editor/cart/box";
import { buildRegions } from "../src/screens/menu-editor/regions";
import { cart, change } from "../src/screens/menu-editor/state";
import type { CartLine } from "../src/services/cart/rules/lines";
import type { MenuCard, MenuSubmenu } from "../src/services/menu/rules/menu-types";
import { newLineId } from "../src/services/orders/rules/items/line";
import "../src/ui/look";
import { takeFrames } from "./frames-page";
import type { Figures } from "./page";

/**
 * The picture sits in the address itself, so showing it needs no request and no network time gets
 * into the figures.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="160" height="110"><circle cx="80" cy="55" r="50"/></svg>')}`;

/** Pages of 40 cards, 8 beside each other. */
function page(id: string, card: (at: number) => Partial<MenuCard>): MenuSubmenu {
  // What `card` gives is spread last and so wins over the title, price and place set here.
  const cards = Array.from({ length: 40 }, (_, at): MenuCard => {
    // Left and right add up to 88 and top and bottom to 82, whatever the card. Card 39 is in
    // column 7 of row 4: left 86, top 74, right 2, bottom 8.
    const [left, top] = [2 + (at % 8) * 12, 2 + Math.floor(at / 8) * 18];
    return {
      id: `${id}_${at}`,
      title: `Dish number ${at}`,
      price: 9.5,
      position: { left, top, right: 88 - left, bottom: 82 - top },
      ...card(at),
    };
  });
  return { id, name: id, cards };
}

/**
 * The ids come from the index, but the line's own id is made anew at each call.
 */
function line(index: number): CartLine {
  return {
    lineId: newLineId(),
    itemId: `dish_${index}`,
    name: `Dish ${index}`,
    quantity: 1,
    voided: false,
    basePrice: 9,
    unitPrice: 9,
    note: "",
    notePrice: 0,
    isNote: false,
    refunds: [],
    path: ["Medium", "Lettuce", "No onion", "Extra bacon"].map((label) => ({
      id: label,
      label,
      price: 0,
      count: 1,
    })),
  };
}

export async function measure(): Promise<Figures> {
  const root = document.body.appendChild(document.createElement("div"));
  root.className = "menu-editor";
  root.style.setProperty("--zoom", "1");

  const { draw, timeOfTap } = takeFrames();

  const { menu, footer, cart: box } = buildRegions(root);
  const dishes = page("dishes", () => ({ imageUrl: PICTURE, behavior: "ADD_TO_CART" }));
  // Cards 0 to 4 are chosen from the start, and the last one is the only NEXT.
  const extras = page("extras", (at) => ({ behavior: at === 39 ? "NEXT" : "OPTIONAL", default: at < 5 }));
  const position = { left: 2, right: 50, top: 2, bottom: 50 };
  // A category has the id of the page it opens, so `tap("dishes")` finds the category's card on
  // the main menu.
  const categories = [dishes, extras].map(({ id }) => ({ id, name: id, submenuId: id, position }));
  const pages = { dishes, extras };
  change({ viewId: "bench", menu: { main: { categories }, pages, isSoldOut: () => false } });
  cart.set(Array.from({ length: 100 }, (_, index) => line(index)));
  startCards(menu, footer);
  startCart(box);
  draw();

  // A card that is not on the page at that moment makes this throw, so whatever shows it has to be
  // drawn first.
  const tap = (id: string) => root.querySelector<HTMLElement>(`[data-card-id="${id}"]`)!.click();
  const goToMenu = () => document.getElementById("mainMenuBtn")!.click();
  // Gives back the step to run before a tap. The `draw` in between puts the categories back on the
  // page; without it `tap(id)` could find nothing to click.
  const open = (id: string) => () => {
    goToMenu();
    draw();
    tap(id);
  };
  // The four run in this order over the same state and cart. Selling comes last, so that the lines
  // it adds don't weigh on the others.
  return {
    "a tap that opens 40 dishes with pictures": timeOfTap(() => tap("dishes"), goToMenu),
    "a tap that opens 40 extras": timeOfTap(() => tap("extras"), goToMenu),
    "a tap on an extra": timeOfTap((run) => tap(`extras_${run}`), open("extras")),
    "a tap that sells a dish": timeOfTap((run) => tap(`dishes_${run}`), open("dishes")),
  };
}
