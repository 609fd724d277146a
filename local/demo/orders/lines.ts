/*
 * Makes the lines of demo orders in the shape in which a screen sends them. `randomLines` draws
 * different dishes, and for each one `lineOf` collects a path: first the size, then what
 * `chosenOptions` draws from each option group of the dish. The ids of those options come from
 * `quickIds` or `cardIds`, depending on the menu. `tacoPlates` draws nothing and gives one fixed
 * line, built with the same `lineFields` and `entry`.
 */
import type { KitchenTexts } from "../../../src/services/orders/rules/items/kitchen-texts";
import type { CloudOrderItem, CloudPathEntry } from "../../../src/services/orders/rules/order-document";
import { DISHES, type Dish } from "../menu/dishes";
import { type GroupId, OPTION_GROUPS, type Option, type OptionGroup } from "../menu/options";
import { dishId, groupId, printerRoutes, sizeId } from "../menu/quick-menu";
import { kitchenTexts, optionId } from "../menu/quick-records";
import { tacoPlate } from "../menu/taco-plate";
import type { Random } from "../random";

interface Wishes {
  /** The card menu of kiosk and online orders names options in its own way. */
  isCardMenu: boolean;
  /** Fewest dishes. */
  least: number;
}

/** What a group of guests orders, as a screen sends it. The cloud finds the prices in the menu. */
export function randomLines(random: Random, { isCardMenu, least }: Wishes): CloudOrderItem[] {
  const count = Math.max(least, random.pick([1, 1, 2, 2, 2, 3, 3, 4, 5]));
  const dishes = new Set<Dish>();
  // A repeated draw leaves the set as it is, so the lines hold different dishes. The loop ends
  // only if the menu has at least `count` dishes.
  while (dishes.size < count) dishes.add(random.pick(DISHES));
  return [...dishes].map((dish) => lineOf(dish, random, isCardMenu));
}

function lineOf(dish: Dish, random: Random, isCardMenu: boolean): CloudOrderItem {
  const size = dish.sizes.length > 0 ? [random.pick(dish.sizes)] : [];
  return {
    ...lineFields(dishId(dish), dish.name),
    quantity: random.pick([1, 1, 1, 1, 1, 1, 2]),
    path: [
      ...size.map((chosen) => entry(sizeId(dish, chosen), chosen.name, chosen.price, kitchenTexts(chosen))),
      ...dish.options.flatMap((id) => {
        const named = isCardMenu ? cardIds(id) : quickIds(groupId(id, dish));
        return chosenOptions(OPTION_GROUPS[id], random, named);
      }),
    ],
    prep: dish.station,
    ...kitchenTexts(dish),
    extraPrinterRoutes: printerRoutes(dish),
  };
}

const lineFields = (itemId: string, name: string) => ({
  itemId,
  name,
  item: name,
  price: 0,
  optionalItems: [],
  parts: [],
  modifiers: [],
  choices: {},
});

/** Two of the longest name that the menu has, with all that can be chosen for it, and a note. */
export function tacoPlates(): CloudOrderItem[] {
  const { items, groups } = tacoPlate();
  const [plate, ...choices] = items;
  const salsas = groups[0]!;
  const textsOf = ({ printToKitchen, printToKitchenSecondLanguage }: KitchenTexts) => ({
    printToKitchen,
    printToKitchenSecondLanguage,
  });
  // Found by name, so a choice renamed in the menu drops out of the path without an error.
  const chosen = choices.filter(({ name }) => ["Beef", "Flour tortillas", "Five tacos"].includes(name!));
  return [
    {
      ...lineFields(plate!.id, plate!.name!),
      prep: plate!.prep,
      ...textsOf(plate!),
      quantity: 2,
      note: "One of them without onion, please",
      path: [
        ...chosen.map((choice) => entry(choice.id, choice.name!, choice.price!, textsOf(choice))),
        ...salsas
          .options!.slice(1)
          .map((salsa) => entry(`${salsas.id}:${salsa.id}`, salsa.label!, 0, textsOf(salsa))),
      ],
    },
  ];
}

interface OptionIds {
  taken(option: Option): string;
  left(option: Option): string;
}

const quickIds = (group: string): OptionIds => ({
  taken: (option) => `${group}:${optionId(option)}`,
  left: (option) => `default_off_${group}__${optionId(option)}`,
});
/**
 * A required group puts its own id into the option's id. The key `isRequired` decides by being
 * there, whatever its value.
 */
const cardIds = (id: GroupId): OptionIds => ({
  taken: (option) =>
    "isRequired" in OPTION_GROUPS[id] ? `choice:${id}:${optionId(option)}` : optionId(option),
  left: (option) => `default_off_${optionId(option)}`,
});

function chosenOptions(group: OptionGroup, random: Random, ids: OptionIds): CloudPathEntry[] {
  const { options, isRequired, times = 1 } = group;
  // Several of one option stay one entry: three at 1.50 give a price of 4.50 and ` (x3)` after the
  // label and both kitchen texts, under the same id.
  const take = (option: Option, count = 1) => {
    const suffix = count > 1 ? ` (x${count})` : "";
    const { printToKitchen: first, printToKitchenSecondLanguage: second } = kitchenTexts(option);
    return entry(ids.taken(option), option.name + suffix, option.price * count, {
      printToKitchen: first + suffix,
      printToKitchenSecondLanguage: second + suffix,
    });
  };
  const preset = options.filter((option) => option.isDefault);
  // The defaults stand in the list twice, which favours them: with one default among four options
  // it fills two of five places.
  if (isRequired) return [take(random.pick([...preset, ...options]))];
  if (preset.length === 0) {
    return random.chance(0.3) ? [take(random.pick(options), random.whole(1, times))] : [];
  }
  return preset.map((option) => {
    // A default without an `off` form is taken without a draw. Another is left out about 7 times
    // in 100, and then a free entry says so to the kitchen.
    if (!option.off || random.chance(0.93)) return take(option);
    return entry(ids.left(option), option.off.name, 0);
  });
}

function entry(
  id: string,
  label: string,
  price: number,
  texts: KitchenTexts = { printToKitchen: label },
): CloudPathEntry {
  return { id, label, price, fontScale: 100, isDefault: false, ...texts };
}
