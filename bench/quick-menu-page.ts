/** A large quick menu, for bench/quick-menu.ts. */

import type { QuickCustomization, QuickItem } from "../src/services/menu/rules/menu-types";
import { firstPicks, tapCard } from "../src/services/menu/rules/quick-choices";
import { changeLine, newLine, openLine } from "../src/services/menu/rules/quick-line";
import { indexQuickMenu } from "../src/services/menu/rules/quick-tree";
import { median } from "./median-page";
import type { Figures } from "./page";

const CATEGORIES = 20;
const DISHES = 900;
const SIZES = 1_080;
const GROUPS = 400;

function largeMenu(): { items: QuickItem[]; customizations: QuickCustomization[] } {
  const list = <Made>(length: number, make: (index: number) => Made) =>
    Array.from({ length }, (_, at) => make(at));
  const kitchen = (name: string) => ({
    printToKitchen: name,
    printToKitchenSecondLanguage: name,
    prep: "Grill",
  });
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
          ...{
            id: dish(at),
            title: `Dish ${at}`,
            level: "level1",
            price: 9.5,
            behavior: "ADD_TO_CART_DIRECT",
          },
          ...{ parentIds: [`cat_${at % CATEGORIES}`], parentLevel: "category", revealOnLevel: "category" },
          ...kitchen(`Dish ${at}`),
        }),
      ),
      ...list(
        SIZES,
        (at): QuickItem => ({
          ...{
            id: `size_${at}`,
            title: `Size ${at}`,
            level: "level2",
            price: 1,
            behavior: "ADD_TO_CART_DIRECT",
          },
          ...{ parentIds: [dish(at)], parentLevel: "level1", revealOnLevel: "level1" },
          ...kitchen(`Size ${at}`),
        }),
      ),
    ],
    customizations: list(GROUPS, (at) => ({
      ...{
        id: `cus_${at}`,
        title: `Group ${at}`,
        level: "level2",
        parentLevel: "level1",
        revealOnLevel: "level1",
      },
      parentIds: list(20, (place) => dish(at + place * 45)),
      options: list(8, (place) => ({
        ...{ id: `opt_${place}`, label: `Option ${place}`, price: place / 4, default: place === 0 },
        ...{ defaultOffLabel: `No option ${place}`, ...kitchen(`Option ${place}`) },
      })),
      rules: { maxOptions: 0 },
    })),
  };
}

export async function measure(): Promise<Figures> {
  const text = JSON.stringify(largeMenu());
  const menu = { ...indexQuickMenu(JSON.parse(text)), isSoldOut: () => false };
  const start = firstPicks(menu);
  const sold = tapCard(menu, start, { id: "itm_0" }).picks;
  const line = newLine(menu, sold)!;
  return {
    "a copy is read from the store": await median(() => JSON.parse(text)),
    "a copy is indexed": await median(() => indexQuickMenu(JSON.parse(text))),
    "a dish is sold": await median(() => newLine(menu, tapCard(menu, start, { id: "itm_0" }).picks)),
    "an option is chosen": await median((run) => {
      const tap = tapCard(menu, sold, { id: "cus_0", option: `opt_${run % 8}` });
      changeLine(menu, line, sold, tap.picks);
    }),
    "a line is opened again": await median(() => openLine(menu, line, "")),
  };
}
