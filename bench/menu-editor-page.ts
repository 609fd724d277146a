/** A page of 40 cards beside a cart of 100 lines, for bench/menu-editor.ts. */

import { startCards } from "../src/screens/menu-editor/cards/draw";
import { startCart } from "../src/screens/menu-editor/cart/box";
import { buildRegions } from "../src/screens/menu-editor/regions";
import { cart, change } from "../src/screens/menu-editor/state";
import type { CartLine } from "../src/services/cart/rules/lines";
import type { MenuCard, MenuSubmenu } from "../src/services/menu/rules/menu-types";
import { newLineId } from "../src/services/orders/rules/items/line";
import "../src/ui/look";
import type { Figures } from "./page";

const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="160" height="110"><circle cx="80" cy="55" r="50"/></svg>')}`;

/** Pages of 40 cards, 8 beside each other. */
function page(id: string, card: (at: number) => Partial<MenuCard>): MenuSubmenu {
  const cards = Array.from({ length: 40 }, (_, at): MenuCard => {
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

  // a frame's work counts as part of the tap that asks for it
  const frames: FrameRequestCallback[] = [];
  window.requestAnimationFrame = (frame) => frames.push(frame);
  const draw = () => {
    for (const frame of frames.splice(0)) frame(performance.now());
    root.getBoundingClientRect();
  };
  /** What comes in several frames counts by the longest. */
  const longestFrame = (work: () => void) => {
    let longest = 0;
    for (let next = work; next === work || frames.length > 0; next = () => {}) {
      const start = performance.now();
      next();
      draw();
      longest = Math.max(longest, performance.now() - start);
    }
    return longest;
  };

  const { menu, footer, cart: box } = buildRegions(root);
  const dishes = page("dishes", () => ({ imageUrl: PICTURE, behavior: "ADD_TO_CART" }));
  const extras = page("extras", (at) => ({ behavior: at === 39 ? "NEXT" : "OPTIONAL", default: at < 5 }));
  const position = { left: 2, right: 50, top: 2, bottom: 50 };
  const categories = [dishes, extras].map(({ id }) => ({ id, name: id, submenuId: id, position }));
  const pages = { dishes, extras };
  change({ viewId: "bench", menu: { main: { categories }, pages, isSoldOut: () => false } });
  cart.set(Array.from({ length: 100 }, (_, index) => line(index)));
  startCards(menu, footer);
  startCart(box);
  draw();

  const tap = (id: string) => root.querySelector<HTMLElement>(`[data-card-id="${id}"]`)!.click();
  /** `before` brings the screen to where the tap comes. */
  const measureTap = (id: (run: number) => string, before: () => void) => {
    const times: number[] = [];
    for (let run = 0; run < 21; run++) {
      longestFrame(before);
      times.push(longestFrame(() => tap(id(run))));
    }
    return times.sort((one, other) => one - other)[10]!;
  };
  const goToMenu = () => document.getElementById("mainMenuBtn")!.click();
  const open = (id: string) => () => {
    longestFrame(goToMenu);
    tap(id);
  };
  return {
    "a tap that opens 40 dishes with pictures": measureTap(() => "dishes", goToMenu),
    "a tap that opens 40 extras": measureTap(() => "extras", goToMenu),
    "a tap on an extra": measureTap((run) => `extras_${run}`, open("extras")),
    "a tap that sells a dish": measureTap((run) => `dishes_${run}`, open("dishes")),
  };
}
