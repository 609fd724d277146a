import type { QuickCustomization, QuickItem, QuickLevel } from "../../../src/services/menu/rules/menu-types";
import { pictureAddress } from "../pictures/service";
import { DISHES, type Dish, idOf, MENU, type Size } from "./dishes";
import { type GroupId, OPTION_GROUPS, type Option, type OptionGroup } from "./options";

/**
 * The counter's menu: categories, dishes, sizes, and below them the option groups. A tap on a dish adds it to
 * the order and shows its options; a dish with sizes opens these first.
 */
export function quickMenu(madeAt: number): { items: QuickItem[]; groups: QuickCustomization[] } {
  const items = MENU.flatMap((category, index) => [
    { ...categoryItem(category.name), cellNumber: index * 10 },
    ...category.dishes.flatMap((dish) => [
      dishItem(dish, category.name),
      ...dish.sizes.map((size) => sizeItem(dish, size)),
    ]),
  ]);
  const groups = (Object.keys(OPTION_GROUPS) as GroupId[]).flatMap((id) => optionGroups(id));
  // screens show things in the order in which they were made
  const inOrder = <Made>(made: Made, index: number) => ({
    ...made,
    createdAt: madeAt + index,
    updatedAt: madeAt + index,
  });
  return { items: items.map(inOrder), groups: groups.map(inOrder) };
}

export const categoryId = (name: string) => `cat_${idOf(name)}`;
export const dishId = (dish: Dish) => `itm_${idOf(dish.name)}`;
export const sizeId = (dish: Dish, size: Size) => `${dishId(dish)}_${idOf(size.name)}`;
export const optionId = (option: Option) => `opt_${idOf(option.name)}`;
/** Below a dish with sizes the options show one level further down, so they are a group of their own. */
export const groupId = (id: GroupId, dish: Dish) => `cus_${id}${dish.sizes.length > 0 ? "_sized" : ""}`;

const names = (name: string) => ({ name, title: name });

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
      options: options.map((option) => ({
        id: optionId(option),
        label: option.name,
        price: option.price,
        default: option.isDefault === true,
        ...kitchenTexts(option),
        ...(option.off && { defaultOffLabel: option.off.name, defaultOffPrintToKitchen: option.off.name }),
      })),
      rules: {
        minNumber: isRequired ? 1 : 0,
        maxQuantity: times,
        allowMultiple: times > 1,
        maxOptions: most,
      },
    };
  });
}

function below(parentLevel: QuickLevel | null, ...parentIds: string[]) {
  return { parentLevel, revealOnLevel: parentLevel, parentId: parentIds[0] ?? null, parentIds };
}

/** What everybody gets is hidden from the kitchen by the slashes: it reads only what differs. */
export function kitchenTexts({ name, second, off }: { name: string; second: string; off?: Option["off"] }) {
  const mark = off ? "//" : "";
  return { printToKitchen: mark + name, printToKitchenSecondLanguage: mark + second };
}

/** The fryer stands in another room and has a printer of its own. */
export const printerRoutes = (dish: Dish) => (dish.station === "Fryer" ? ["fryer"] : []);
