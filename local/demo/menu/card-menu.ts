import type {
  CardBehavior,
  CardPosition,
  MenuCard,
  MenuCategory,
  MenuState,
  MenuSubmenu,
} from "../../../src/services/menu/rules/menu-types";
import { pictureAddress } from "../pictures/service";
import { type Category, DISHES, type Dish, idOf, MENU } from "./dishes";
import { type GroupId, OPTION_GROUPS, type Option, type OptionGroup } from "./options";
import { categoryId, dishId, printerRoutes, sizeId } from "./quick-menu";
import { kitchenTexts, optionId } from "./quick-records";

/**
 * The menu of kiosk and online orders: a category opens its dishes, a dish its options, and the last card there
 * adds it to the order.
 */
export function cardMenu(): MenuState {
  const submenus = [
    ...MENU.map((category) =>
      submenu(categorySubmenu(category), category.name, category.dishes.map(dishCard)),
    ),
    ...DISHES.filter((dish) => hasOptions(dish) && modelOf(dish) === dish).map((dish) =>
      submenu(optionsSubmenu(dish), "Make it yours", optionCards(dish)),
    ),
  ];
  const categories = MENU.map(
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
      position: position(index, MENU.length),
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
  const idsOf = (those: MenuCategory[]) => those.map(({ id }) => `tab_${id}`);
  const categories: MenuCategory[] = [
    { id: "cat_kitchen", name: "Kitchen", submenu1Ids: idsOf(parts.filter((part) => !isDrink(part))) },
    { id: "cat_bar", name: "Bar", submenu1Ids: idsOf(parts.filter(isDrink)) },
  ];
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
const optionsSubmenu = (dish: Dish) => `sub_${idOf(modelOf(dish).name)}_options`;
const hasOptions = (dish: Dish) => dish.options.length + dish.sizes.length > 0;

/** Dishes with the same options share one page for them; sizes have their own prices. */
function modelOf(dish: Dish): Dish {
  const same = DISHES.find(
    (other) => other.options.join() === dish.options.join() && other.sizes.length === 0,
  );
  return dish.sizes.length > 0 ? dish : (same ?? dish);
}

function submenu(id: string, name: string, cards: MenuCard[]): MenuSubmenu {
  const placed = cards.map((card, index) => ({ ...card, position: position(index, cards.length) }));
  return { id, name, title: name, cards: placed };
}

/** A card with the fields that its behaviour does not use empty, as the menu editor stores it. */
function card(id: string, title: string, behavior: CardBehavior, own: Partial<MenuCard>): MenuCard {
  return {
    ...{ id, title, description: "", imageUrl: "", price: null, behavior, receiptFontScale: 100 },
    ...{ choiceKey: null, required: false, options: null, rules: null, levels: null, nextAction: null },
    ...{ dependsOnChoiceKeys: null, targetSubmenuId: null, submenuId: null, openSubmenuId: null },
    ...own,
  };
}

function dishCard(dish: Dish): MenuCard {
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
  const choiceKeys = options.flatMap((option) => option.choiceKey ?? []);
  const sizes = dish.sizes.map((size) =>
    card(sizeId(dish, size), size.name, "ADD_TO_CART", { price: size.price || null, ...kitchenTexts(size) }),
  );
  if (sizes.length > 0) return [...options, ...sizes];
  const add = { nextAction: "ADD_TO_CART", dependsOnChoiceKeys: choiceKeys } as const;
  return [...options, card(`next_${idOf(dish.name)}`, "Add to order", "NEXT", add)];
}

/** A group of which something has to be chosen is one card with a row an option, another has a card an option. */
function groupCards(id: GroupId): MenuCard[] {
  const { title, options, isRequired, most, times = 1 }: OptionGroup = OPTION_GROUPS[id];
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
  const { name, price, isDefault = false, off } = option;
  const levels = { level1: "Light", level2: "Regular", level3: "Extra" };
  const prices = { price1: price, price2: price, price3: 2 * price };
  return card(optionId(option), name, hasLevels ? "OPTIONAL_WITH_LEVEL" : "OPTIONAL", {
    price: price || null,
    default: isDefault,
    levels: hasLevels ? { ...levels, ...prices, default: "level2" } : null,
    ...(off && { defaultOffLabel: off.name, defaultOffPrintToKitchen: off.name }),
    ...kitchenTexts(option),
  });
}

/** Cards in rows from the top left, with a gap around each; all edges are even percentages. */
function position(index: number, count: number): CardPosition {
  const columns = count <= 4 ? 2 : count <= 8 ? 4 : 6;
  const [column, row] = [index % columns, Math.floor(index / columns)];
  const [width, height] = [columns, Math.ceil(count / columns)].map(
    (cells) => 2 * Math.floor((50 - cells) / cells),
  );
  const [left, top] = [2 + column * (width! + 2), 2 + row * (height! + 2)];
  return { left, top, right: 100 - left - width!, bottom: 100 - top - height! };
}
