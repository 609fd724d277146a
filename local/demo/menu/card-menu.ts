/*
 * Makes card menus out of the dishes and options that the counter menu uses too, and splits a
 * finished menu into the documents of a view. Dishes become cards on a page for each category, and
 * dishes with options or sizes open a further page, shared by those that offer the same. `menuOf`
 * joins categories and pages, while `tabMenu` takes the finished card menu and only changes the
 * way to its pages. Links are ids made by the same few helpers on both sides, so a change there
 * moves card and page together.
 */
import type {
  CardBehavior,
  MenuCard,
  MenuCategory,
  MenuState,
  MenuSubmenu,
} from "../../../src/services/menu/rules/menu-types";
import { pictureAddress } from "../pictures/service";
import { categoryPlaces, dishPlaces, sizePlaces, withOptionPlaces } from "./card-places";
import { type Category, DISHES, type Dish, idOf, MENU } from "./dishes";
import { LUNCH_BOX, lunchBoxPages } from "./lunch-box";
import { type GroupId, OPTION_GROUPS, type Option, type OptionGroup } from "./options";
import { categoryId, dishId, printerRoutes, sizeId } from "./quick-menu";
import { kitchenTexts, optionId } from "./quick-records";

/**
 * The menu of kiosk and online orders: a category opens its dishes, a dish its options, and the last card there
 * adds it to the order.
 */
export function cardMenu(): MenuState {
  // Cards that only this menu has follow the dishes of their category before the page is laid out,
  // since the places depend on how many cards there are.
  const submenus = [
    ...MENU.map((category) => pageOf(category, [...category.dishes.map(dishCard), ...cardsOnlyIn(category)])),
    ...optionPages(DISHES),
    ...lunchBoxPages(),
  ];
  return menuOf(MENU, submenus);
}

/** A few dishes for the evening, on larger cards. */
export function eveningMenu(): MenuState {
  // Goes by exact names: a category renamed in `MENU` would silently drop out here. The order
  // stays that of `MENU`, not of this list.
  const parts = MENU.filter(({ name }) => ["Bowls and Plates", "Desserts", "Drinks"].includes(name));
  const pages = parts.map((category) => pageOf(category, category.dishes.map(dishCard)));
  // A page may bear the name of a dish that is not on this menu, because its model is sought among
  // all dishes. The link still holds, as page and card ask for the same model.
  return menuOf(parts, [...pages, ...optionPages(parts.flatMap(({ dishes }) => dishes))]);
}

/**
 * It still has a record of submenus, if an empty one, so it is stored as a single document like
 * any menu without option pages.
 */
export const emptyMenu = (): MenuState => menuOf([], []);

/** The view's documents by their names: larger menus keep the pages of a dish in documents of their own. */
export function cardDocuments(menu: MenuState): [name: string, fields: object][] {
  // Menus with tabs keep their pages in `submenus2` and so stay in one piece.
  if (!menu.kioskSubmenus) return [["menustate", menu]];
  const all = Object.entries(menu.kioskSubmenus);
  // The ending is what `optionsSubmenu` gives its ids; with another ending there, the pages would
  // stay inside the main document.
  const isOwn = ([id]: [string, unknown]) => id.endsWith("_options");
  // The main document keeps a stub for each page moved out, so its id can still be found there.
  // The fields go to a name with a further prefix: `sub_x_options` is stored as
  // `sub__sub_x_options`.
  const stubs = all.filter(isOwn).map(([id]) => [id, { id, _migrated: true }]);
  const inside = Object.fromEntries([...all.filter((entry) => !isOwn(entry)), ...stubs]);
  const own = all.filter(isOwn).map(([id, fields]): [string, object] => [`sub__${id}`, fields]);
  return [["menustate", { ...menu, kioskSubmenus: inside }], ...own];
}

function optionPages(dishes: readonly Dish[]): MenuSubmenu[] {
  // The set compares objects, not contents. That is enough because `modelOf` returns the very same
  // object for all dishes that share a page.
  const models = new Set(dishes.filter(hasOptions).map(modelOf));
  return [...models].map((dish) => {
    const cards = optionCards(dish);
    // Only pages without sizes end in a NEXT card. On a page with sizes, options and sizes stand
    // together in one row, as wide as there are cards.
    const hasSteps = cards.some(({ behavior }) => behavior === "NEXT");
    const places = sizePlaces(cards.length);
    return submenu(
      optionsSubmenu(dish),
      "Make it yours",
      hasSteps ? withOptionPlaces(cards) : cards.map((entry, at) => ({ ...entry, position: places[at]! })),
    );
  });
}

function pageOf(category: Category, cards: MenuCard[]): MenuSubmenu {
  const places = dishPlaces(cards.length);
  const placed = cards.map((entry, at) => ({ ...entry, position: places[at]! }));
  return submenu(categorySubmenu(category), category.name, placed);
}

/** Dishes that the counter does not have: one of three pages, one with a very long name, one without its picture. */
function cardsOnlyIn({ name }: Category): MenuCard[] {
  if (name === "Bowls and Plates") {
    // Has to be the id of one of the pages from `lunchBoxPages`, which `cardMenu` adds; nothing
    // here checks it.
    const target = "sub_lunch_box";
    return [
      card(LUNCH_BOX, "Lunch Box", "OPEN_SUBMENU", {
        price: 13.95,
        description: "A main, two sides and a drink",
        printToKitchen: "LUNCH BOX",
        targetSubmenuId: target,
        submenuId: target,
        openSubmenuId: target,
        extraPrinterRoutes: ["grill"],
        imageUrl: pictureAddress(DISHES.find((dish) => dish.name === "Steak Bowl")!),
      }),
      card("itm_feast", "Slow-Roasted Lamb Shoulder with Rosemary Potatoes", "ADD_TO_CART", {
        price: 24.5,
        // sold out as soon as one of the two is
        prep: "1 Lamb shoulder, 2 Potatoes",
        imageUrl: pictureAddress(DISHES.find((dish) => dish.name === "Steak and Rice")!),
      }),
    ];
  }
  if (name !== "Salads and Soups") return [];
  const imageUrl = "/demo/pictures/soup_of_the_day.svg";
  return [card("itm_soup_of_the_day", "Soup of the Day", "ADD_TO_CART", { price: 5.25, imageUrl })];
}

/**
 * Places go to the categories by their order. Pages are keyed by id, so with a duplicate the later
 * one wins, and a category without dishes gets an empty picture address.
 */
function menuOf(parts: readonly Category[], submenus: readonly MenuSubmenu[]): MenuState {
  const places = categoryPlaces(parts.length);
  const categories = parts.map(
    (category, index): MenuCategory => ({
      id: categoryId(category.name),
      name: category.name,
      title: category.name,
      description: "",
      imageUrl: category.dishes[0] ? pictureAddress(category.dishes[0]) : "",
      submenuId: categorySubmenu(category),
      behavior: "CATEGORY",
      isCategory: true,
      type: "category",
      price: null,
      position: places[index]!,
    }),
  );
  return {
    kioskMenuData: { categories, cards: [] },
    kioskSubmenus: Object.fromEntries(submenus.map((entry) => [entry.id, entry])),
    systemType: "new_panel",
  };
}

/** The same dishes behind two categories, each with a tab for a part of them. */
export function tabMenu(): MenuState {
  const { kioskMenuData, kioskSubmenus = {} } = cardMenu();
  const isDrink = ({ id }: MenuCategory) => [categoryId("Drinks"), categoryId("Desserts")].includes(id);
  const parts = kioskMenuData?.categories ?? [];
  // The prefix has to be the one given to the tabs below, or a category would name tabs that do
  // not exist.
  const idsOf = (those: MenuCategory[]) => those.map(({ id }) => `tab_${id}`);
  const categories: MenuCategory[] = [
    { id: "cat_kitchen", name: "Kitchen", submenu1Ids: idsOf(parts.filter((part) => !isDrink(part))) },
    { id: "cat_bar", name: "Bar", submenu1Ids: idsOf(parts.filter(isDrink)) },
  ];
  // The way is one step longer than in `cardMenu`: a category lists tabs in `submenu1Ids`, the tab
  // names its page in `targetSubmenu2Id`, and the page lies in `submenus2`. For Burgers that is
  // `cat_kitchen`, then `tab_` with the category's id, then the same page of dishes as before.
  return {
    kioskMenuData: { categories, cards: [] },
    submenus1: Object.fromEntries(
      parts.map(({ id, name = "", submenuId = "" }) => {
        const tab = `tab_${id}`;
        return [tab, { id: tab, title: name, targetSubmenu2Id: submenuId }];
      }),
    ),
    submenus2: kioskSubmenus,
    systemType: "new_panel",
  };
}

const categorySubmenu = (category: Category) => `sub_${idOf(category.name)}`;
/**
 * Named after the model, so every dish that shares the page arrives at the same id.
 */
const optionsSubmenu = (dish: Dish) => `sub_${idOf(modelOf(dish).name)}_options`;
const hasOptions = (dish: Dish) => dish.options.length + dish.sizes.length > 0;

/** Dishes with the same options share one page for them; sizes have their own prices. */
function modelOf(dish: Dish): Dish {
  // The first dish without sizes whose options are the same in the same order; the same options in
  // another order count as different. A listed dish without sizes finds at the latest itself.
  const same = DISHES.find(
    (other) => other.options.join() === dish.options.join() && other.sizes.length === 0,
  );
  return dish.sizes.length > 0 ? dish : (same ?? dish);
}

function submenu(id: string, name: string, cards: MenuCard[]): MenuSubmenu {
  return { id, name, title: name, cards };
}

/** A card with the fields that its behaviour does not use empty, as the menu editor stores it. */
function card(id: string, title: string, behavior: CardBehavior, own: Partial<MenuCard>): MenuCard {
  // `own` comes last and replaces the empty values, so a caller names only what its behaviour
  // needs.
  return {
    id,
    title,
    description: "",
    imageUrl: "",
    price: null,
    behavior,
    receiptFontScale: 100,
    choiceKey: null,
    required: false,
    options: null,
    rules: null,
    levels: null,
    nextAction: null,
    dependsOnChoiceKeys: null,
    targetSubmenuId: null,
    submenuId: null,
    openSubmenuId: null,
    ...own,
  };
}

function dishCard(dish: Dish): MenuCard {
  // Null both when there is nothing to choose and in all three link fields then, which keeps the
  // behaviour and the links in step.
  const target = hasOptions(dish) ? optionsSubmenu(dish) : null;
  return card(dishId(dish), dish.name, target ? "OPEN_SUBMENU" : "ADD_TO_CART", {
    price: dish.price,
    imageUrl: pictureAddress(dish),
    prep: dish.station,
    ...kitchenTexts(dish),
    extraPrinterRoutes: printerRoutes(dish),
    targetSubmenuId: target,
    submenuId: target,
    openSubmenuId: target,
  });
}

function optionCards(dish: Dish): MenuCard[] {
  const options = dish.options.flatMap((id) => groupCards(id));
  // Only CHOICE cards have a key; the null of the others becomes an empty list and vanishes. The
  // card that adds to the order thus depends on just the groups in which something must be chosen.
  const choiceKeys = options.flatMap((option) => option.choiceKey ?? []);
  const sizes = dish.sizes.map((size) =>
    card(sizeId(dish, size), size.name, "ADD_TO_CART", { price: size.price || null, ...kitchenTexts(size) }),
  );
  // Choosing a size already adds the dish to the order, so no further card is needed.
  if (sizes.length > 0) return [...options, ...sizes];
  const add = { nextAction: "ADD_TO_CART", dependsOnChoiceKeys: choiceKeys } as const;
  return [...options, card(`next_${idOf(dish.name)}`, "Add to order", "NEXT", add)];
}

/** A group of which something has to be chosen is one card with a row an option, another has a card an option. */
function groupCards(id: GroupId): MenuCard[] {
  const { title, options, isRequired, most, times = 1 }: OptionGroup = OPTION_GROUPS[id];
  // Of the group's limits only `times` matters here, and only to decide whether the cards have
  // levels; its title and `most` do not reach them.
  if (!isRequired) return options.map((option) => optionCard(option, times > 1));
  return [
    card(`choice_${id}`, title, "CHOICE", {
      choiceKey: id,
      required: true,
      options: options.map((option) => ({
        id: optionId(option),
        label: option.name,
        price: option.price,
        default: option.isDefault === true,
        ...kitchenTexts(option),
      })),
      rules: { minNumber: 1, maxQuantity: times, allowMultiple: times > 1, maxOptions: most },
    }),
  ];
}

function optionCard(option: Option, hasLevels: boolean): MenuCard {
  const { name, price, isDefault = false, off, routes } = option;
  const levels = { level1: "Light", level2: "Regular", level3: "Extra" };
  // Light costs as much as regular, extra twice as much: an option for 1.50 gives 1.50, 1.50 and
  // 3.00. As `level2` is the default, the usual price applies until somebody changes the level.
  const prices = { price1: price, price2: price, price3: 2 * price };
  // A price of 0 is stored as null, like that of a free size, while the prices of the levels keep
  // their 0.
  return card(optionId(option), name, hasLevels ? "OPTIONAL_WITH_LEVEL" : "OPTIONAL", {
    price: price || null,
    default: isDefault,
    levels: hasLevels ? { ...levels, ...prices, default: "level2" } : null,
    ...(off && { defaultOffLabel: off.name, defaultOffPrintToKitchen: off.name }),
    ...(routes && { extraPrinterRoutes: routes }),
    ...kitchenTexts(option),
  });
}
