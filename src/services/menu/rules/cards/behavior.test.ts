/*
 * Checks what one dish card sells on three sides: the till's quick menu, the photo menu's flow and
 * the online payload. menuWith builds a small menu around the card, and each function in SIDES
 * orders from it in its own way. All three answer with a text such as "7.00 Dish, Large", or with
 * undefined where the dish is not sold, so they can be compared side by side. KINDS holds the
 * expected answers by behaviour; the table at the end adds other spellings, older field names and
 * unusual prices.
 */
import { expect, test } from "vitest";
import { NO_FLOW } from "../../../../screens/menu-editor/flow/flow";
import { openPage, type Step, tapCard } from "../../../../screens/menu-editor/flow/steps";
import { buildUberMenuPayloadFromViewState } from "../../../channels/rules/uber/from-cards";
import { lineTexts } from "../../../orders/rules/items/line-texts";
import type { CardBehavior, MenuCard } from "../menu-types";
import { Till } from "../quick/test-till";
import { quickRecordsOf } from "./card-menu";
import { joinMenu, type Menu } from "./join";

/**
 * The values are unknown, so that a case can hold what the card's type forbids, such as the
 * behaviour "SPECIAL".
 */
type Fields = { [Name in keyof MenuCard]?: unknown };

/** A page with this card and something that is always sold; what the card may open has a size. */
function menuWith(fields: Fields): Menu {
  const sold = { behavior: "ADD_TO_CART" };
  // The fields come last and replace the defaults: { price: null } takes away the 5 but leaves the
  // page.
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
    // Once there is a line the other taps are skipped, so a dish that sells at once stays "5.00
    // Dish".
    for (const id of ["Food", "dish", "Large"]) if (till.lines.length === 0) till.tap(id);
    return till.cart()[0];
  },
  photo(menu: Menu) {
    const shown = { pages: menu.kioskSubmenus, isSoldOut: () => false };
    let step: Step = openPage(shown, NO_FLOW, "food");
    // Each tap goes on from the flow that the last one left.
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
    // Tea is always sold, so when it comes first the dish was left out.
    if (dish.title.translations.en_us === "Tea") return undefined;
    // Only groups that demand an option count, each with its first one: 500 + 200 cents make "7.00
    // Dish, Large".
    const parts = payload.modifier_groups
      .filter(({ quantity_info }) => (quantity_info.quantity.min_permitted ?? 0) > 0)
      .map(({ modifier_options }) => items.get(modifier_options[0]!.id)!);
    const cents = [dish, ...parts].reduce((sum, { price_info }) => sum + price_info.price, 0);
    return `${(cents / 100).toFixed(2)} ${[dish, ...parts].map(({ title }) => title.translations.en_us).join(", ")}`;
  },
};

const PLAIN = "5.00 Dish";
const LARGE = "7.00 Dish, Large";
/**
 * The size alone, where the dish only led to it and adds neither its name nor its 5.00.
 */
const SIZE = "2.00 Large";

type Sold = [till: string | undefined, photo: string | undefined, online: string | undefined];

/** Each kind of card, also with the page that it may have opened once. */
const KINDS: Record<CardBehavior, Sold> = {
  ADD_TO_CART: [PLAIN, PLAIN, PLAIN],
  ADD_TO_CART_DIRECT: [PLAIN, LARGE, LARGE],
  TOGGLE: [PLAIN, LARGE, LARGE],
  "": [PLAIN, LARGE, LARGE],
  OPEN_SUBMENU: [LARGE, LARGE, LARGE],
  CATEGORY: [LARGE, LARGE, undefined],
  NEXT: [SIZE, SIZE, undefined],
  CHOICE: [undefined, undefined, undefined],
  OPTIONAL: [undefined, undefined, undefined],
  OPTIONAL_WITH_LEVEL: [undefined, undefined, undefined],
  NOTE: [SIZE, undefined, undefined],
};

// The dish costs 5 in the rows from KINDS, so its empty behaviour is read as "priced"; the row
// with a null price reaches the "" kind instead.
test.each<[string, Fields, ...Sold]>([
  ...Object.entries(KINDS).map(([behavior, sold]): [string, Fields, ...Sold] => [
    behavior || "no behaviour, with a price",
    { behavior },
    ...sold,
  ]),
  ["in small letters", { behavior: "add_to_cart" }, PLAIN, PLAIN, PLAIN],
  ["no behaviour and no price", { price: null }, SIZE, "2.00 Dish, Large", undefined],
  [
    "its page under an older name",
    { behavior: "OPEN_SUBMENU", targetSubmenuId: "", openSubmenuId: "inside" },
    LARGE,
    LARGE,
    LARGE,
  ],
  ["without a page", { behavior: "OPEN_SUBMENU", targetSubmenuId: null }, undefined, undefined, PLAIN],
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
