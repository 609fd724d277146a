import { expect, test } from "vitest";
import { NO_FLOW } from "../../../../screens/menu-editor/flow/flow";
import { openPage, type Step, tapCard } from "../../../../screens/menu-editor/flow/steps";
import { buildUberMenuPayloadFromViewState } from "../../../channels/rules/uber/from-cards";
import { lineTexts } from "../../../orders/rules/items/line-texts";
import type { MenuCard } from "../menu-types";
import { Till } from "../quick/test-till";
import { quickRecordsOf } from "./card-menu";
import { joinMenu, type Menu } from "./join";

type Fields = { [Name in keyof MenuCard]?: unknown };

/** A page with this card and something that is always sold; what the card may open has a size. */
function menuWith(fields: Fields): Menu {
  const sold = { behavior: "ADD_TO_CART" };
  const dish = { id: "dish", title: "Dish", price: 5, targetSubmenuId: "inside", ...fields };
  const cards = [dish, { ...sold, id: "Tea", price: 1 }];
  const kioskSubmenus = { food: { cards }, inside: { cards: [{ ...sold, id: "Large", price: 2 }] } };
  const categories = [{ id: "Food", submenuId: "food" }];
  return joinMenu({ menustate: { kioskMenuData: { categories }, kioskSubmenus } });
}

/** Each guest taps the dish and, where that has not sold it, the size. */
const SIDES = {
  till(menu: Menu) {
    const till = new Till(quickRecordsOf(menu));
    for (const id of ["Food", "dish", "Large"]) if (till.lines.length === 0) till.tap(id);
    return till.cart()[0];
  },
  photo(menu: Menu) {
    const shown = { pages: menu.kioskSubmenus, isSoldOut: () => false };
    let step: Step = openPage(shown, NO_FLOW, "food");
    for (const id of ["dish", "Large"]) if (!step.line) step = tapCard(shown, step.flow, { id });
    const { line } = step;
    return (
      line &&
      `${line.unitPrice.toFixed(2)} ${lineTexts(line)
        .map(({ text }) => text)
        .join(", ")}`
    );
  },
  /** The least that can be ordered. */
  online(menu: Menu) {
    const { payload } = buildUberMenuPayloadFromViewState({ viewId: "main", menu, items: [], groups: [] });
    const items = new Map(payload.items.map((item) => [item.id, item]));
    const dish = payload.categories[0]!.entities.map(({ id }) => items.get(id)!)[0]!;
    if (dish.title.translations.en_us === "Tea") return undefined;
    const parts = payload.modifier_groups
      .filter(({ quantity_info }) => (quantity_info.quantity.min_permitted ?? 0) > 0)
      .map(({ modifier_options }) => items.get(modifier_options[0]!.id)!);
    const cents = [dish, ...parts].reduce((sum, { price_info }) => sum + price_info.price, 0);
    return `${(cents / 100).toFixed(2)} ${[dish, ...parts].map(({ title }) => title.translations.en_us).join(", ")}`;
  },
};

const PLAIN = "5.00 Dish";
const LARGE = "7.00 Dish, Large";
const SIZE = "2.00 Large";

test.each<[string, Fields, till: string | undefined, photo: string | undefined, online: string | undefined]>([
  ["ADD_TO_CART that opened a page once", { behavior: "ADD_TO_CART" }, PLAIN, PLAIN, PLAIN],
  ["in small letters", { behavior: "add_to_cart" }, PLAIN, PLAIN, PLAIN],
  ["TOGGLE", { behavior: "TOGGLE" }, PLAIN, LARGE, LARGE],
  ["no behaviour, with a price", {}, PLAIN, LARGE, LARGE],
  ["no behaviour and no price", { price: null }, SIZE, "2.00 Dish, Large", undefined],
  ["OPEN_SUBMENU", { behavior: "OPEN_SUBMENU" }, LARGE, LARGE, LARGE],
  [
    "its page under an older name",
    { behavior: "OPEN_SUBMENU", targetSubmenuId: "", openSubmenuId: "inside" },
    LARGE,
    LARGE,
    LARGE,
  ],
  ["without a page", { behavior: "OPEN_SUBMENU", targetSubmenuId: null }, undefined, undefined, PLAIN],
  ["CATEGORY", { behavior: "CATEGORY" }, LARGE, LARGE, undefined],
  ["NEXT with a price and a page", { behavior: "NEXT" }, SIZE, SIZE, undefined],
  ["an extra among dishes", { behavior: "OPTIONAL" }, undefined, undefined, undefined],
  ["NOTE", { behavior: "NOTE" }, SIZE, undefined, undefined],
  ["a word of another program", { behavior: "SPECIAL" }, LARGE, LARGE, LARGE],
  [
    "an older price and name",
    { behavior: "ADD_TO_CART", price: null, basePrice: 5, title: "", label: "Dish" },
    PLAIN,
    PLAIN,
    PLAIN,
  ],
  ["a price that is no number", { behavior: "ADD_TO_CART", price: "9,50" }, undefined, undefined, undefined],
])("%s", (_, fields, till, photo, online) => {
  const menu = menuWith(fields);
  expect([SIDES.till(menu), SIDES.photo(menu), SIDES.online(menu)]).toEqual([till, photo, online]);
});
