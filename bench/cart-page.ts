/** The order screen's cart with 100 lines, for bench/cart.ts. */

import { applyToCart } from "../src/screens/order/cart/add";
import { startCart } from "../src/screens/order/cart/box";
import { keepOrder } from "../src/screens/order/session/keep";
import { cart } from "../src/screens/order/state";
import type { CartLine } from "../src/services/cart/rules/lines";
import { newLineId, withPath } from "../src/services/orders/rules/items/line";
import "../src/ui/look";
import { takeFrames } from "./frames-page";
import { median } from "./median-page";
import type { Figures } from "./page";

/**
 * A line with four choices that cost nothing: they make the row as tall as a real one and leave
 * the price at 9. Each call gives a new line id, even for the same index.
 */
function dish(index: number): CartLine {
  const chosen = ["Medium", "Lettuce", "No onion", "Extra bacon"];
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
    path: chosen.map((label) => ({
      id: `group:${label}`,
      label,
      price: 0,
      count: 1,
      __src: "customization",
    })),
  };
}

export async function measure(): Promise<Figures> {
  const place = document.createElement("aside");
  place.className = "order-cart";
  Object.assign(place.style, { width: "499px", height: "1058px" });
  document.body.append(place);
  // a frame's work counts as part of the tap that asks for it
  const { draw } = takeFrames();
  // Runs the frames that the change has asked for and the layout, all within the measured time.
  const drawn = (work: (run: number) => void) => (run: number) => {
    work(run);
    draw();
  };

  keepOrder();
  cart.set(Array.from({ length: 100 }, (_, index) => dish(index)));
  startCart(place);
  // Numbers from 200 on keep clear of dishes 0 to 99. The cart grows by a line with each run, so
  // the figure is for slightly more than 100.
  const added = await median(drawn((run) => applyToCart({ add: dish(200 + run) })));
  const { path } = dish(0);
  // Leaves four, three and two choices in turn, so that each run differs from the one before and
  // has something to draw.
  const changed = await median(
    drawn((run) => applyToCart({ change: (line) => withPath(line, { path: path.slice(run % 3) }) })),
  );

  const redrawn = new Set<Element>();
  const watch = new MutationObserver((changes) => {
    for (const { target } of changes) {
      // A text node has no `closest`, so the search starts at its parent.
      const row = (target instanceof Element ? target : target.parentElement)?.closest(".cart-item");
      if (row) redrawn.add(row);
    }
  });
  // Watches only from here on, so that rows drawn by the runs above are not counted.
  watch.observe(place, { subtree: true, childList: true, characterData: true, attributes: true });
  drawn(() => applyToCart({ change: (line) => ({ ...line, note: "hot" }) }))(0);
  // The observer is told after the running script has ended; a timeout comes later than that, so
  // the set is complete when it is read.
  await new Promise((resolve) => setTimeout(resolve));
  return {
    "a dish is added": added,
    "its line is changed": changed,
    "rows redrawn when one line changes": String(redrawn.size),
  };
}
