/*
 * Makes random menus, orders from them at a Till and checks that the payload built for the
 * platform offers the same dish with the same choices at the same price. One test starts from
 * quick records, the other from pages of cards; both hand their sold lines to expectSame. Each
 * test draws everything from one generator, so a draw that is added or moved changes all menus
 * after it for that seed.
 */
import { expect, test } from "vitest";
import { createRandom, type Random } from "../../../../../local/demo/random";
import { toCents } from "../../../../base/money";
import { quickRecordsOf } from "../../../menu/rules/cards/card-menu";
import { joinMenu, type Menu } from "../../../menu/rules/cards/join";
import type {
  CardBehavior,
  CustomizationRules,
  MenuCard,
  QuickBehavior,
  QuickCustomization,
  QuickItem,
  QuickLevel,
} from "../../../menu/rules/menu-types";
import { Till } from "../../../menu/rules/quick/test-till";
import { buildUberMenuSyncPlan } from "./compare";
import { buildUberMenuPayloadFromViewState } from "./from-cards";
import { orderSomething, orderThere, type Sold } from "./test-guest";
import type { UberMenuPayload } from "./types";

/** What must hold for any menu. Each thing has a name of its own. */

interface Records {
  items: QuickItem[];
  customizations: QuickCustomization[];
}

function randomRecords(random: Random): Records {
  const items: QuickItem[] = [{ id: "food", title: "food", level: "category" }];
  const customizations: QuickCustomization[] = [];
  const price = () => random.pick([0, 0, 0.5, 1.15, 2, 3.25]);
  // The list already holds the category, so the first dish is level1_1. The list only grows, which
  // keeps the ids, and the titles made from them, unique.
  const add = (parents: string[], level: QuickLevel, behavior: QuickBehavior): string => {
    const id = `${level}_${items.length}`;
    const measures = { level1: "A", level2: "B", level3: "C", price1: price(), price3: price() };
    const levels = behavior === "OPTIONAL_WITH_LEVEL" ? measures : null;
    const base = level === "level1" ? random.pick([0, 7, 9.99]) : price();
    // The last character of the level is counted down: level3 hangs below level2.
    const above = `level${Number(level.at(-1)) - 1}` as QuickLevel;
    items.push({
      id,
      title: id,
      level,
      behavior,
      levels,
      price: base,
      parentIds: parents,
      parentLevel: above,
    });
    return id;
  };
  const group = (parents: string[], level: "level2" | "level3") => {
    const id = `cus_${customizations.length}`;
    // A start of 0 keeps all three options, a start of 2 only the last. Option ids such as o3 come
    // back in other groups, but the label carries the group's id, and it is by label that
    // orderThere finds an option.
    const options = [1, 2, 3].slice(random.whole(0, 2)).map((option) => {
      return { id: `o${option}`, label: `${id} ${option}`, price: price() };
    });
    // A maxOptions of 0 is a case of its own: rulesOf reads a stored zero as no limit.
    const rules = { minNumber: random.whole(0, 1), maxOptions: random.whole(0, 2) };
    customizations.push({
      id,
      title: id,
      level,
      revealOnLevel: level === "level2" ? "level1" : "level2",
      parentIds: parents,
      options,
      rules,
    });
  };
  for (let dish = random.whole(1, 4); dish > 0; dish--) {
    const id = add(["food"], "level1", random.pick<QuickBehavior>(["OPEN_LEVEL", "ADD_TO_CART_DIRECT"]));
    const picks = Array.from({ length: random.whole(0, 3) }, () =>
      add([id], "level2", random.pick<QuickBehavior>(["OPEN_LEVEL", "ADD_TO_CART_DIRECT"])),
    );
    for (const pick of picks) {
      if (random.chance(0.3)) add([pick], "level3", "ADD_TO_CART_DIRECT");
    }
    // An extra is added after the picks and gets nothing below it, as only picks are given a third
    // level.
    if (random.chance(0.4))
      add([id], "level2", random.pick<QuickBehavior>(["OPTIONAL", "OPTIONAL_WITH_LEVEL"]));
    if (random.chance(0.4)) group([id], random.pick(["level2", "level3"]));
  }
  // This group hangs on the category instead of on a single dish.
  if (random.chance(0.3)) group(["food"], "level3");
  return { items, customizations };
}

/** The same dish with the same choices there. */
function expectSame(payload: UberMenuPayload, { line, isComplete }: Sold): void {
  const { id, options, missing } = orderThere(payload, line);
  // what only leads on is nothing to choose there
  expect(missing.filter(({ price }) => price !== 0)).toEqual([]);
  const items = new Map(payload.items.map((item) => [item.id, item]));
  const chosen = Object.values(options).flatMap((group) => Object.entries(group));
  // Portions count, not just kinds: a dish at 700 with two portions of an option at 115 must come
  // to 930, the till's unit price in cents.
  const cents = chosen.reduce(
    (sum, [option, count]) => sum + items.get(option)!.price_info.price * count,
    items.get(id)!.price_info.price,
  );
  expect(cents, JSON.stringify(line)).toBe(toCents(line.unitPrice));
  // A line for which the till still asks something may lie below a group's minimum, so the limits
  // are checked for complete lines only.
  if (!isComplete) return;
  for (const group of items.get(id)!.modifier_group_ids?.ids ?? []) {
    const { title, quantity_info } = payload.modifier_groups.find((other) => other.id === group)!;
    const { min_permitted, max_permitted } = quantity_info.quantity;
    // A group from which nothing was taken has no entry in options and counts as 0, which passes
    // only if its minimum allows it.
    const count = Object.values(options[group] ?? {}).reduce((sum, portions) => sum + portions, 0);
    expect(count, title.translations.en_us).toBeGreaterThanOrEqual(min_permitted!);
    expect(count, title.translations.en_us).toBeLessThanOrEqual(max_permitted!);
  }
}

/** Pages of dishes, some of which open a page with choices, sizes and extras. */
function randomCards(random: Random): Menu {
  const price = () => random.pick([0, 0.5, 1.15, 2, 3.25]);
  const kioskSubmenus: Menu["kioskSubmenus"] = {};
  // a card that did something else once still has what that needed
  const once = { submenuId: "once", choiceKey: "once", required: true, options: [{ id: "o", label: "o" }] };
  // The leftovers are spread first, so a card's own fields win: a dish that opens a page keeps its
  // own submenuId even when it also carries the one called once.
  const card = (id: string, behavior: CardBehavior, own: Partial<MenuCard>): MenuCard => ({
    ...(random.chance(0.3) && once),
    id,
    title: id,
    behavior,
    price: price(),
    ...own,
  });
  const optionsOf = (dish: string): MenuCard[] => {
    const options = ["a", "b", "c"].map((id) => ({ id, label: `${dish} ${id}`, price: price() }));
    const choice = {
      options,
      choiceKey: dish,
      required: true,
      rules: { minNumber: 1 } as CustomizationRules,
    };
    const step: Partial<MenuCard> = { price: null, nextAction: "ADD_TO_CART", dependsOnChoiceKeys: [dish] };
    const levels = { level1: "A", level2: "B", level3: "C", price1: price(), price3: price() };
    const sizes = ["small", "large"].map((size) => card(`${dish} ${size}`, "ADD_TO_CART", {}));
    // The cards are made before the chance is drawn, so those left out have used up their random
    // prices too.
    const perhaps = (...cards: MenuCard[]) => (random.chance(0.5) ? cards : []);
    // A page ends either in two sizes that add to the cart or in one unpriced card that waits for
    // the choice, never in both.
    const isSized = random.chance(0.5);
    // The Record type demands an entry for each CardBehavior, so a new behavior does not compile
    // until it is given a place here. The order of the keys is the order of the cards on the page.
    const made: Record<CardBehavior, MenuCard[]> = {
      CHOICE: perhaps(card(`${dish} choice`, "CHOICE", choice)),
      OPTIONAL: perhaps(card(`${dish} extra`, "OPTIONAL", {})),
      OPTIONAL_WITH_LEVEL: perhaps(card(`${dish} measure`, "OPTIONAL_WITH_LEVEL", { levels })),
      ADD_TO_CART: isSized ? sizes : [],
      NEXT: isSized ? [] : [card(`${dish} done`, "NEXT", step)],
      // these stand among dishes
      ...{ "": [], OPEN_SUBMENU: [], ADD_TO_CART_DIRECT: [], TOGGLE: [], CATEGORY: [], NOTE: [] },
    };
    return Object.values(made).flat();
  };
  // The leftover submenuId points to a page that exists, with dishes' choices on it, so following
  // it by mistake would show up in what is offered.
  kioskSubmenus.once = { id: "once", cards: optionsOf("once") };
  const categories = ["food", "drinks"].map((id) => ({ id, name: id }));
  for (const { id } of categories) {
    const cards = ["x", "y", "z"].map((name) => {
      const dish = `${id} ${name}`;
      const own = { price: random.pick([7, 9.99]) };
      if (random.chance(0.3)) return card(dish, "ADD_TO_CART", own);
      kioskSubmenus[dish] = { id: dish, cards: optionsOf(dish) };
      return card(dish, "OPEN_SUBMENU", { ...own, submenuId: dish });
    });
    kioskSubmenus[`sub_${id}`] = { id: `sub_${id}`, cards };
  }
  return joinMenu({ menustate: { kioskMenuData: { categories }, kioskSubmenus } });
}

/** Enough that each kind of menu comes by. */
const MENUS = 100;

test.each([1, 2, 3])("quick menus say and cost there what they do at the till, seed %i", (seed) => {
  const random = createRandom(seed);
  for (let made = 0; made < MENUS; made++) {
    const records = randomRecords(random);
    const requiredLevels = random.chance(0.3) ? ["level2"] : [];
    const till = new Till(records);
    const sold = Array.from({ length: 5 }, () => orderSomething(till, random, requiredLevels)).flat();
    // Nothing sold leaves nothing to compare, and such a menu skips the check of the reversed
    // records as well.
    if (sold.length === 0) continue;
    const translate = ({ items, customizations: groups }: Records) => {
      const view = { viewId: "main", systemType: "m2", menu: joinMenu({}), items, groups, requiredLevels };
      return buildUberMenuPayloadFromViewState(view).payload;
    };
    const payload = translate(records);
    for (const each of sold) expectSame(payload, each);

    const { items, customizations } = records;
    // The same records in reverse must make a menu without changes, or another order of the
    // documents alone would cause an upload.
    const shuffled = { items: items.toReversed(), customizations: customizations.toReversed() };
    const plan = buildUberMenuSyncPlan({ currentMenu: payload, desiredMenu: translate(shuffled) });
    expect(plan.hasChanges).toBe(false);
  }
});

test.each([1, 2, 3])("menus of cards do, too, seed %i", (seed) => {
  const random = createRandom(seed);
  let count = 0;
  for (let made = 0; made < MENUS; made++) {
    const menu = randomCards(random);
    const { payload } = buildUberMenuPayloadFromViewState({ viewId: "main", menu, items: [], groups: [] });
    // The till gets the cards turned into quick records, while the payload is built from the cards
    // themselves, so the two ways of reading a card are held against each other.
    const till = new Till(quickRecordsOf(menu));
    const sold = Array.from({ length: 5 }, () => orderSomething(till, random, [])).flat();
    for (const each of sold) expectSame(payload, each);
    count += sold.length;
  }
  // Without this the test would also pass if hardly anything were sold. Up to 500 lines can come
  // from the 100 menus, and more than 100 must.
  expect(count).toBeGreaterThan(MENUS);
});
