import type { QuickCustomization, QuickItem } from "../../../src/services/menu/rules/menu-types";
import { pictureAddress } from "../pictures/service";
import { DISHES, type Dish, idOf, MENU, type Size } from "./dishes";
import { type GroupId, OPTION_GROUPS, type OptionGroup } from "./options";
import { below, kitchenTexts, names, optionRecord } from "./quick-records";
import { tacoPlate } from "./taco-plate";

export interface QuickMenu {
  items: QuickItem[];
  groups: QuickCustomization[];
}

/**
 * The counter's menu: categories, dishes, sizes, and below them the option groups. A tap on a dish adds it to
 * the order and shows its options; a dish with sizes opens these first.
 */
export function quickMenu(madeAt: number): QuickMenu {
  const items = MENU.flatMap((category, index) => [
    { ...categoryItem(category.name), cellNumber: index * 10 },
    ...category.dishes.flatMap((dish) => [
      dishItem(dish, category.name),
      ...dish.sizes.map((size) => sizeItem(dish, size)),
    ]),
  ]);
  const groups = (Object.keys(OPTION_GROUPS) as GroupId[]).flatMap((id) => optionGroups(id));
  const special = tacoPlate();
  // screens show things in the order in which they were made
  const inOrder = <Made>(made: Made, index: number) => ({
    ...made,
    createdAt: madeAt + index,
    updatedAt: madeAt + index,
  });
  return {
    items: [...items, ...special.items].map(inOrder),
    groups: [...groups, ...special.groups].map(inOrder),
  };
}

/** Some categories, with all that hangs under them. */
export function partOf({ items, groups }: QuickMenu, ...categories: string[]): QuickMenu {
  const kept = new Set(categories.map(categoryId));
  let row = 0;
  const hangs = <Made extends { parentIds?: string[] }>(made: Made): Made | [] => {
    const parentIds = (made.parentIds ?? []).filter((id) => kept.has(id));
    return parentIds.length > 0 ? { ...made, parentIds, parentId: parentIds[0]! } : [];
  };
  // what stands above an item comes before it
  const part = items.flatMap((item) => {
    const own = kept.has(item.id) ? { ...item, cellNumber: 10 * row++ } : hangs(item);
    if ("id" in own) kept.add(own.id);
    return own;
  });
  return { items: part, groups: groups.flatMap(hangs) };
}

export const categoryId = (name: string) => `cat_${idOf(name)}`;
export const dishId = (dish: Dish) => `itm_${idOf(dish.name)}`;
export const sizeId = (dish: Dish, size: Size) => `${dishId(dish)}_${idOf(size.name)}`;
/** Below a dish with sizes the options show one level further down, so they are a group of their own. */
export const groupId = (id: GroupId, dish: Dish) => `cus_${id}${dish.sizes.length > 0 ? "_sized" : ""}`;

function categoryItem(name: string): QuickItem {
  return { id: categoryId(name), ...names(name), level: "category", behavior: "", ...below(null), price: 0 };
}

function dishItem(dish: Dish, category: string): QuickItem {
  const hasSizes = dish.sizes.length > 0;
  return {
    id: dishId(dish),
    ...names(dish.name),
    level: "level1",
    ...below("category", categoryId(category)),
    behavior: hasSizes ? "OPEN_LEVEL" : "ADD_TO_CART_DIRECT",
    directToCart: !hasSizes,
    price: dish.price,
    imageUrl: pictureAddress(dish),
    ...kitchenTexts(dish),
    prep: dish.station,
    extraPrinterRoutes: printerRoutes(dish),
  };
}

function sizeItem(dish: Dish, size: Size): QuickItem {
  return {
    id: sizeId(dish, size),
    ...names(size.name),
    level: "level2",
    ...below("level1", dishId(dish)),
    behavior: "ADD_TO_CART_DIRECT",
    directToCart: true,
    price: size.price,
    ...kitchenTexts(size),
  };
}

/** The group for the dishes that have no sizes, and the one for those that do. */
function optionGroups(id: GroupId): QuickCustomization[] {
  const { title, options, isRequired, most, times = 1 }: OptionGroup = OPTION_GROUPS[id];
  const dishes = DISHES.filter((dish) => dish.options.includes(id));
  return [false, true].flatMap((sized) => {
    const parents = dishes.filter((dish) => dish.sizes.length > 0 === sized);
    if (!parents[0]) return [];
    return {
      id: groupId(id, parents[0]),
      title,
      level: sized ? "level3" : "level2",
      ...below("level1", ...parents.map(dishId)),
      revealOnLevel: sized ? "level2" : "level1",
      options: options.map(optionRecord),
      rules: {
        minNumber: isRequired ? 1 : 0,
        maxQuantity: times,
        allowMultiple: times > 1,
        maxOptions: most,
      },
    };
  });
}

/** The fryer stands in another room and has a printer of its own. */
export const printerRoutes = (dish: Dish) =>
  ["Fryer", "Bar"].includes(dish.station) ? [dish.station.toLowerCase()] : [];
