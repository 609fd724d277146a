/** A large quick menu, for bench/quick-menu.ts. */

import { startCart } from "../src/screens/order/cart/box";
import { drawMenu } from "../src/screens/order/menu/draw";
import { startQuickLevels, tapQuickCard } from "../src/screens/order/quick/levels";
import { takeMenu } from "../src/screens/order/quick/menu";
import { buildRegions } from "../src/screens/order/regions";
import { cart, change, onDraw } from "../src/screens/order/state";
import { type BrainQuickMenu, storeQuickCopy } from "../src/services/menu/quick-copies";
import type { QuickCustomization, QuickItem } from "../src/services/menu/rules/menu-types";
import type { QuickCard } from "../src/services/menu/rules/quick/quick-choices";
import "../src/ui/look";
import { takeFrames } from "./frames-page";
import { median } from "./median-page";
import type { Figures } from "./page";

const CATEGORIES = 20;
const DISHES = 900;
const SIZES = 1_080;
const GROUPS = 400;

/**
 * Makes 20 categories, 900 dishes and 1,080 sizes, 2,000 items in all, and 400 groups of eight
 * options.
 */
function largeMenu(): { items: QuickItem[]; customizations: QuickCustomization[] } {
  const list = <Made>(length: number, make: (index: number) => Made) =>
    Array.from({ length }, (_, at) => make(at));
  const kitchen = (name: string) => ({
    printToKitchen: name,
    printToKitchenSecondLanguage: name,
    prep: "Grill",
  });
  // Wraps around after the last dish. Size 900 belongs to dish 0 again, so dishes 0 to 179 have
  // two sizes and the others one. Group 399 reaches up to 1,199, which is dish 299. With nine
  // dishes to a group, a dish has four groups: dish 0 has 0, 100, 200 and 300.
  const dish = (index: number) => `itm_${index % DISHES}`;
  return {
    items: [
      ...list(
        CATEGORIES,
        (at): QuickItem => ({ id: `cat_${at}`, name: `Category ${at}`, level: "category" }),
      ),
      ...list(
        DISHES,
        (at): QuickItem => ({
          id: dish(at),
          title: `Dish ${at}`,
          level: "level1",
          price: 9.5,
          behavior: "ADD_TO_CART_DIRECT",
          parentIds: [`cat_${at % CATEGORIES}`],
          parentLevel: "category",
          revealOnLevel: "category",
          ...kitchen(`Dish ${at}`),
        }),
      ),
      ...list(
        SIZES,
        (at): QuickItem => ({
          id: `size_${at}`,
          title: `Size ${at}`,
          level: "level2",
          price: 1,
          behavior: "ADD_TO_CART_DIRECT",
          parentIds: [dish(at)],
          parentLevel: "level1",
          revealOnLevel: "level1",
          ...kitchen(`Size ${at}`),
        }),
      ),
    ],
    customizations: list(GROUPS, (at) => ({
      id: `cus_${at}`,
      title: `Group ${at}`,
      level: "level2",
      parentLevel: "level1",
      revealOnLevel: "level1",
      parentIds: list(9, (place) => dish(at + place * 100)),
      options: list(8, (place) => ({
        id: `opt_${place}`,
        label: `Option ${place}`,
        price: place / 4,
        default: place === 0,
        defaultOffLabel: `No option ${place}`,
        ...kitchen(`Option ${place}`),
      })),
      rules: { maxOptions: 0 },
    })),
  };
}

/** Of the steps that work does in pauses. */
async function longest(work: () => Promise<void>): Promise<number> {
  const steps: number[] = [];
  // The replacement stays for the rest of the page's life. It tells a step that no time is left,
  // so work that asks before going on is measured in its smallest pieces.
  window.requestIdleCallback = (step) =>
    window.setTimeout(() => {
      // Promise callbacks that the step sets off run before the next task, so they count as part
      // of it.
      const start = performance.now();
      step({ didTimeout: false, timeRemaining: () => 0 });
      // runs when all that the step has set off is done
      setTimeout(() => steps.push(performance.now() - start));
    });
  await work();
  // Without a single idle step this would be -Infinity.
  return Math.max(...steps);
}

export async function measure(): Promise<Figures> {
  // Branch and view are the same here, in the copy, in its key and in the state set below.
  localStorage.setItem("restaurantUid", "bench");
  localStorage.setItem("restaurantBranch", "LARGE");
  const copy: BrainQuickMenu = {
    branch: "LARGE",
    viewId: "main",
    systemType: "m2",
    version: "1",
    savedAt: 1,
    ...largeMenu(),
  };
  const key = "zel:brain:v1:LARGE:main:m2QuickMenu";
  // Comes before `takeMenu`, which needs a stored copy to read.
  const longestStep = await longest(async () => void (await storeQuickCopy(key, copy)));

  const { draw, timeOfTap } = takeFrames();
  const regions = buildRegions(document.body);
  change({ viewId: "main" });
  // A single run, ahead of every other reading, since a later one could profit from it. The middle
  // of one is that one: 1 >> 1 is 0.
  const firstReading = await median(takeMenu, 1);
  startQuickLevels();
  onDraw(() => drawMenu(regions.menu));
  startCart(regions.cart);

  // `before` brings the screen to the same starting point and is handed over apart from the tap to
  // be timed.
  const tap = (card: (run: number) => QuickCard, before: () => void) =>
    timeOfTap((run) => tapQuickCard(card(run)), before);
  // Empties the cart and goes back to category 0, which holds dish 0. The timed taps open
  // categories 1 to 9, so none of them hits the one already open.
  const open = () => {
    cart.set([]);
    tapQuickCard({ id: "cat_0" });
  };
  // Group 0 hangs on dish 0, so selling that dish brings up the options that the next figure taps.
  // The cart is not emptied here.
  const sell = () => tapQuickCard({ id: "itm_0" });
  return {
    "a tap that opens a category": tap((run) => ({ id: `cat_${1 + (run % 9)}` }), open),
    "a tap that sells a dish and opens its options": tap(() => ({ id: "itm_0" }), open),
    "a tap on an option": tap((run) => ({ id: "cus_0", option: `opt_${run % 8}` }), sell),
    "the longest step by which a new copy is stored": longestStep,
    "a start reads the copy": firstReading,
    "a new copy is on screen": await median(() => {
      // Reads the stored copy again and draws in the same run, so the figure holds both.
      takeMenu();
      draw();
    }),
  };
}
