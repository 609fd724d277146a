import { expect, test } from "vitest";
import { branchDocuments } from "../../../../../local/demo/branch";
import { createRandom, type Random } from "../../../../../local/demo/random";
import { RESTAURANT } from "../../../../../local/demo/restaurant";
import { toCents } from "../../../../base/money";
import { quickRecordsOf } from "../../../menu/rules/cards/card-menu";
import { type Fields, joinMenu, type Menu } from "../../../menu/rules/cards/join";
import type {
  CardBehavior,
  CustomizationRules,
  MenuCard,
  QuickBehavior,
  QuickCustomization,
  QuickItem,
  QuickLevel,
} from "../../../menu/rules/menu-types";
import { tapCard } from "../../../menu/rules/quick/quick-choices";
import { findMissing } from "../../../menu/rules/quick/quick-missing";
import { levelsOf } from "../../../menu/rules/quick/quick-tree";
import { Till } from "../../../menu/rules/quick/test-till";
import type { OrderLine } from "../../../orders/rules/items/line";
import { buildUberMenuSyncPlan } from "./compare";
import { buildUberMenuPayloadFromViewState } from "./from-cards";
import type { UberItem, UberMenuPayload } from "./types";

/** What must hold for any menu. Each thing has a name of its own. */

interface Records {
  items: QuickItem[];
  customizations: QuickCustomization[];
}

function randomRecords(random: Random): Records {
  const items: QuickItem[] = [{ id: "food", title: "food", level: "category" }];
  const customizations: QuickCustomization[] = [];
  const price = () => random.pick([0, 0, 0.5, 1.15, 2, 3.25]);
  const add = (parents: string[], level: QuickLevel, behavior: QuickBehavior): string => {
    const id = `${level}_${items.length}`;
    const measures = { level1: "A", level2: "B", level3: "C", price1: price(), price3: price() };
    const levels = behavior === "OPTIONAL_WITH_LEVEL" ? measures : null;
    const base = level === "level1" ? random.pick([0, 7, 9.99]) : price();
    const above = `level${Number(level.at(-1)) - 1}` as QuickLevel;
    items.push({
      ...{ id, title: id, level, behavior, levels, price: base },
      parentIds: parents,
      parentLevel: above,
    });
    return id;
  };
  const group = (parents: string[], level: QuickLevel) => {
    const id = `cus_${customizations.length}`;
    const options = [1, 2, 3].slice(random.whole(0, 2)).map((option) => {
      return { id: `o${option}`, label: `${id} ${option}`, price: price() };
    });
    const rules = { minNumber: random.whole(0, 1), maxOptions: random.whole(0, 2) };
    customizations.push({
      id,
      title: id,
      level,
      revealOnLevel: "level1",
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
    if (random.chance(0.4))
      add([id], "level2", random.pick<QuickBehavior>(["OPTIONAL", "OPTIONAL_WITH_LEVEL"]));
    if (random.chance(0.4)) group([id], "level2");
  }
  return { items, customizations };
}

interface Sold {
  line: OrderLine;
  /** Nothing is missing that the till asks for. */
  isComplete: boolean;
}

/** What a guest orders who taps here and there until something is sold and some of it chosen. */
function orderSomething(till: Till, random: Random, requiredLevels: string[]): Sold | [] {
  till.endEdit();
  till.tap(random.pick(till.menu.categories).id);
  for (let taps = 0; taps < 8; taps++) {
    const levels = levelsOf(till.menu, till.picks.path);
    const { items, groups } = random.pick(
      levels.filter((level) => level.items.length + level.groups.length > 0),
    );
    const cards = groups.flatMap(({ id, options }) => options.map((option) => ({ id, option: option.id })));
    till.take(tapCard(till.menu, till.picks, random.pick([...items, ...cards])));
  }
  const line = till.lines[till.edited];
  return line ? { line, isComplete: findMissing(till.menu, till.picks, requiredLevels).length === 0 } : [];
}

/** The same dish with the same choices there. */
function expectSame(payload: UberMenuPayload, { line, isComplete }: Sold): void {
  const items = new Map(payload.items.map((item) => [item.id, item]));
  const said = (id: string) => items.get(id)!.title.translations.en_us;
  const isDish = ({ external_data }: UberItem) => external_data.startsWith(`source_card:${line.itemId} |`);
  const dish = payload.items.find(isDish)!;
  const ids = dish.modifier_group_ids?.ids ?? [];
  const groups = payload.modifier_groups.filter(({ id }) => ids.includes(id));
  const taken = new Map(groups.map(({ id }) => [id, 0]));
  let cents = dish.price_info.price;
  for (const { label, baseLabel = label, price, count } of line.path) {
    // an extra in three measures is a group of its own
    const [, extra, measure] = /^(.*) \((.+)\)$/.exec(baseLabel) ?? [];
    const options = groups.flatMap(({ id, title, modifier_options }) =>
      modifier_options.map((option) => ({ id, title: title.translations.en_us, option })),
    );
    const found =
      options.find(({ option }) => said(option.id) === baseLabel) ??
      options.find(({ title, option }) => title === extra && said(option.id) === measure);
    // what only leads on is nothing to choose there
    if (!found) expect(price, `${label} is there`).toBe(0);
    if (!found) continue;
    taken.set(found.id, taken.get(found.id)! + count);
    cents += items.get(found.option.id)!.price_info.price * count;
  }
  expect(cents, JSON.stringify(line)).toBe(toCents(line.unitPrice));
  for (const { id, title, quantity_info, modifier_options } of isComplete ? groups : []) {
    const { min_permitted, max_permitted } = quantity_info.quantity;
    expect(taken.get(id), title.translations.en_us).toBeGreaterThanOrEqual(min_permitted!);
    const [override] = items.get(modifier_options[0]!.id)!.quantity_info.overrides!;
    // of what can be had several times, all portions together are fewer there
    const isSeveral = override!.quantity.max_permitted! > 1;
    if (!isSeveral) expect(taken.get(id), title.translations.en_us).toBeLessThanOrEqual(max_permitted!);
  }
}

/** Pages of dishes, some of which open a page with choices, sizes and extras. */
function randomCards(random: Random): Menu {
  const price = () => random.pick([0, 0.5, 1.15, 2, 3.25]);
  const kioskSubmenus: Menu["kioskSubmenus"] = {};
  const card = (id: string, behavior: CardBehavior, own: Partial<MenuCard>): MenuCard => ({
    ...{ id, title: id, behavior, price: price() },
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
    return [
      ...(random.chance(0.5) ? [card(`${dish} choice`, "CHOICE", choice)] : []),
      ...(random.chance(0.5) ? [card(`${dish} extra`, "OPTIONAL", {})] : []),
      ...(random.chance(0.5) ? [card(`${dish} measure`, "OPTIONAL_WITH_LEVEL", { levels })] : []),
      ...(random.chance(0.5) ? sizes : [card(`${dish} done`, "NEXT", step)]),
    ];
  };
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
    if (sold.length === 0) continue;
    const translate = ({ items, customizations: groups }: Records) => {
      const view = { viewId: "main", systemType: "m2", menu: joinMenu({}), items, groups, requiredLevels };
      return buildUberMenuPayloadFromViewState(view).payload;
    };
    const payload = translate(records);
    for (const each of sold) expectSame(payload, each);

    const { items, customizations } = records;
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
    const till = new Till(quickRecordsOf(menu));
    const sold = Array.from({ length: 5 }, () => orderSomething(till, random, [])).flat();
    for (const each of sold) expectSame(payload, each);
    count += sold.length;
  }
  expect(count).toBeGreaterThan(MENUS);
});

const documents = branchDocuments("ZEL_MAIN", RESTAURANT, { openedAt: 0, now: 0 });

test.each(["main", "bar", "table", "catering", "kiosk", "garden"])(
  "the demo's menu %s costs there what it does at the till",
  (viewId) => {
    const path = `branches/ZEL_MAIN/views/${viewId}`;
    const below = (name: string) =>
      [...documents].flatMap(([id, fields]) =>
        id.startsWith(`${path}/menu/menustate/${name}/`) ? fields : [],
      );
    const items = below("m2QuickItems") as QuickItem[];
    const groups = below("m2QuickCustomizations") as QuickCustomization[];
    const menu = joinMenu({ menustate: documents.get(`${path}/menu/menustate`) as Fields });
    const view = documents.get(path) as { systemType?: string; m2RequiredLevels?: string[] };
    const { systemType, m2RequiredLevels: requiredLevels = [] } = view;
    const { payload } = buildUberMenuPayloadFromViewState({
      ...{ viewId, systemType, requiredLevels, menu, items, groups },
    });
    const till = new Till(items.length > 0 ? { items, customizations: groups } : quickRecordsOf(menu));
    const random = createRandom(1);
    const sold = Array.from({ length: 200 }, () => orderSomething(till, random, requiredLevels)).flat();
    expect(sold.length).toBeGreaterThan(50);
    for (const each of sold) expectSame(payload, each);
  },
);
