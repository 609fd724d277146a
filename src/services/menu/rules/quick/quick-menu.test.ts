/*
 * Plays taps against a simulated till and checks what stands on the levels, in the cart and in the
 * messages. Fixed cases come from a JSON table, and random runs tap through generated menus. Taps
 * change the till's picks and lines, so each check depends on the taps before it. The random runs
 * compare a line grown tap by tap with one built at once from the same picks, then thin out the
 * menu and open the lines again.
 */
import { expect, test } from "vitest";
import { quickMenu } from "../../../../../local/demo/menu/quick-menu";
import { createRandom, type Random } from "../../../../../local/demo/random";
import { type OrderLine, readLine } from "../../../orders/rules/items/line";
import type { QuickBehavior, QuickCustomization, QuickItem, QuickLevel } from "../menu-types";
import cases from "./quick-cases.json";
import { choicesOf, groupsOn, type QuickPicks } from "./quick-choices";
import { QUICK_LEVELS } from "./quick-levels";
import { newLine } from "./quick-line";
import { findMissing } from "./quick-missing";
import { findGroup, levelsOf } from "./quick-tree";
import { type Happening, type Menu, Till } from "./test-till";

/**
 * Cases: `taps` are items, "group:option" ("-" before it lowers the count), or something else that happens; `takeOff`
 * is the × on the first line. `levels` are what stands on level 1 and below afterwards, "[…]" is chosen.
 */

interface Case {
  name: string;
  menu: string;
  taps: (string | Partial<Happening>)[];
  soldOut?: string[];
  required?: string[];
  lines?: object[];
  levels: string[];
  cart: string[];
  says?: string;
  missing?: string;
}

const menus = Object.fromEntries(
  Object.entries(cases.menus).map(([name, { items, groups }]) => [
    name,
    { items, customizations: groups } as unknown as Menu,
  ]),
);

test.each(cases.cases as Case[])(
  "$name",
  ({ menu, taps, soldOut = [], lines = [], required, ...expected }) => {
    const till = new Till(menus[menu]!);
    for (const name of soldOut) till.soldOut.add(name);
    till.lines = lines.map((line) => {
      const { stored, ...read } = readLine(line);
      return read;
    });
    for (const tap of taps) {
      if (typeof tap === "string") till.tap(tap);
      else till.happen(tap);
    }
    const { levels, cart, says, missing } = expected;
    // A case without `says` demands silence: `toEqual` takes an undefined key for a missing one,
    // while any text would fail.
    expect({ levels: till.levels(), cart: till.cart(), says: till.says }).toEqual({ levels, cart, says });
    // Only the first finding counts, and `findMissing` puts required levels before broken group
    // rules.
    const found = findMissing(till.menu, till.picks, required ?? []);
    expect(found[0]?.text).toBe(missing);
  },
);

test("of two options with one id each is chosen by itself", () => {
  const items: QuickItem[] = [
    { id: "Drinks", level: "category" },
    { id: "Tea", level: "level1", parentId: "Drinks", price: 3, directToCart: true },
  ];
  // The second "a" is tapped as "a'". Lemon has no price, so the line stays at 3.00; Honey would
  // make it 4.00.
  const options = [
    { id: "a", label: "Honey", price: 1 },
    { id: "a", label: "Lemon" },
  ];
  const till = new Till({
    items,
    customizations: [{ id: "cus", level: "level2", parentId: "Tea", options }],
  });
  for (const tap of ["Tea", "cus:a'"]) till.tap(tap);
  expect(till.cart()).toEqual(["3.00 Tea, Lemon"]);
});

/**
 * `satisfies` makes a behavior that is added to the type but not listed here a type error, so
 * random menus cannot miss it.
 */
const BEHAVIORS = Object.keys({
  ...{ "": true, OPEN_LEVEL: true, ADD_TO_CART: true, TOGGLE: true },
  ADD_TO_CART_DIRECT: true,
  OPTIONAL: true,
  OPTIONAL_WITH_LEVEL: true,
} satisfies Record<QuickBehavior, true>) as QuickBehavior[];

/** Items and groups that hang anywhere and show anywhere: more than any editor would make. */
function randomMenu(random: Random): Menu {
  const items: QuickItem[] = [
    { id: "c0", level: "category" },
    { id: "c1", level: "category" },
  ];
  const customizations: QuickCustomization[] = [];
  // Both draws may give the same parent, so duplicate parent ids are covered too. A card of rank 3
  // hangs under ranks 0 to 2.
  const place = (rank: number) => {
    const above = items.filter(({ level }) => QUICK_LEVELS.indexOf(level) < rank);
    const parentIds = [random.pick(above).id, random.pick(above).id];
    const reveal = random.chance(0.2) ? null : QUICK_LEVELS[random.whole(0, rank - 1)]!;
    return { level: QUICK_LEVELS[rank]!, parentIds, revealOnLevel: reveal };
  };
  // Ranks must go upwards, because `place` picks parents from the items pushed so far.
  for (let rank = 1; rank <= 6; rank++) {
    for (let index = 0; index < 9; index++) {
      const behavior = random.pick(BEHAVIORS);
      const isOn = random.chance(0.3);
      const off = random.chance(0.5) ? { defaultOffLabel: `no i${rank}${index}` } : {};
      items.push({ id: `i${rank}${index}`, behavior, price: index, default: isOn, ...off, ...place(rank) });
    }
    for (let index = 0; index < 3; index++) {
      const id = `cus_${rank}${index}`;
      // Ids run down from 9 while the list runs up: an object keyed by them would list its integer
      // keys the other way round.
      const options = Array.from({ length: random.whole(1, 5) }, (_, option) => ({
        id: String(9 - option),
        label: `${id} ${option}`,
        price: option / 4,
        default: random.chance(0.3),
        ...(random.chance(0.5) && { defaultOffLabel: `no ${id} ${option}` }),
      }));
      // A `maxOptions` of 0 sets no limit. Defaults are drawn without regard to these rules, so a
      // group may start with more than it allows.
      const rules = { allowMultiple: random.chance(0.4), maxQuantity: 3, maxOptions: random.whole(0, 3) };
      customizations.push({ id, options, rules, ...place(rank) });
    }
  }
  return { items, customizations };
}

function demoMenu(): Menu {
  const { items, groups } = quickMenu(0);
  return { items, customizations: groups };
}

/** What the guest pays for and the kitchen reads. */
const content = ({ itemId, path, unitPrice }: OrderLine) => ({
  itemId,
  path,
  unitPrice: unitPrice.toFixed(4),
});
/**
 * Sorted, since the order of groups and choices does not matter here, while that of the path does.
 * A group with no choices still leaves its id.
 */
const shown = ({ path, chosen }: QuickPicks) => ({
  path,
  chosen: Object.entries(chosen)
    .map(([id, choices]) => [id, ...choices.map((choice) => `${choice.id} x${choice.count}`).sort()].join())
    .sort(),
});

// Seeds 0, 4, 8 and so on use the demo menu, the others a random one.
test.each(Array.from({ length: 24 }, (_, seed) => seed))("any taps, seed %i", (seed) => {
  const random = createRandom(seed);
  const till = new Till(seed % 4 === 0 ? demoMenu() : randomMenu(random));
  // Reads the picks anew at each call, so calls before and after a tap can be compared. `levelsOf`
  // leaves out the category level, which must not be asked for.
  const cardsOn = (level: QuickLevel) => {
    const { items, groups } = levelsOf(till.menu, till.picks.path).find((other) => other.level === level)!;
    return [
      ...items.map(({ id }) => id),
      ...groups.flatMap(({ id, options }) => options.map((option) => `${id}:${option.id}`)),
    ];
  };
  // An item's card has no ":", so its option is undefined and it never counts as on. Add-ons come
  // as group and option like the rest.
  const isOn = (card: string) => {
    const [group = "", option] = card.split(":");
    return choicesOf(till.picks, group).some(({ id }) => id === option);
  };

  for (let tap = 0; tap < 150; tap++) {
    const lines = [...till.lines];
    const level = random.pick(QUICK_LEVELS.slice(1).filter((each) => cardsOn(each).length > 0));
    if (level === undefined || random.chance(0.05)) till.tap(random.pick(till.menu.categories).id);
    else {
      const cards = cardsOn(level);
      const card = random.pick(cards);
      till.tap(card);
      expect(cardsOn(level), "no card moves under the finger").toEqual(cards);

      const { maxOptions = 0, allowMultiple = false } =
        findGroup(till.menu, card.split(":")[0]!)?.rules ?? {};
      const chosen = choicesOf(till.picks, card.split(":")[0]!).length;
      // Checked after the first tap, so the next two switch the option off and on. With
      // `maxOptions` 1 and three defaults chosen the check is skipped, as the group is over its
      // limit.
      if (isOn(card) && !allowMultiple && (maxOptions === 0 || chosen <= maxOptions)) {
        const contents = () => till.lines.map(content);
        const once = contents();
        till.tap(card);
        till.tap(card);
        expect(contents(), "off and on again leaves no trace").toEqual(once);
      }
    }
    // Compared by identity with the copy taken before the tap; an appended line has no counterpart
    // and counts as changed.
    const changed = till.lines.filter((line, index) => line !== lines[index]);
    expect(changed.length, "a tap changes one line at most").toBeLessThanOrEqual(1);
    for (const [index, { itemId }] of lines.entries()) expect(till.lines[index]!.itemId).toBe(itemId);
    const line = till.lines[till.edited];
    expect(line === undefined).toBe(till.picks.edit === undefined);
    if (line) {
      expect(content(line), "as if all had been chosen before").toEqual(
        content(newLine(till.menu, till.picks)!),
      );
    }
    const open = shown(till.picks);
    till.reload();
    expect(shown(till.picks), "a reload changes nothing").toEqual(open);

    if (random.chance(0.1)) till.endEdit();
    if (random.chance(0.1) && till.lines.length > 0) {
      till.open(random.whole(0, till.lines.length - 1));
      // Read after opening, so the line is measured against the picks made from it.
      const opened = content(till.lines[till.edited]!);
      expect(content(newLine(till.menu, till.picks)!), "opened again, all of it is there").toEqual(opened);
    }
  }

  const { items, customizations } = till.records;
  const isKept = () => random.chance(0.8);
  // Categories all stay, but an item may lose its parents and a group some or all of its options.
  till.records = {
    items: items.filter(({ level }) => level === "category" || isKept()),
    customizations: customizations
      .filter(isKept)
      .map((group) => ({ ...group, options: group.options!.filter(isKept) })),
  };
  till.index();
  // Spread first, so that lines added by the taps do not lengthen the loop.
  for (const index of [...till.lines.keys()]) {
    till.open(index);
    for (let tap = 0; tap < 4; tap++) {
      const line = till.lines[index]!;
      const cards = QUICK_LEVELS.slice(1).flatMap(cardsOn);
      // nothing is left in the open category, and the line's dish is gone
      if (cards.length === 0) break;
      const card = random.pick(cards);
      const [group = "", option] = card.split(":");
      till.tap(card);
      // The tap went to another line, so the picks no longer describe this one.
      if (till.edited !== index) break;
      const others = ({ path }: OrderLine) => path.filter(({ id }) => !id.includes(group));
      if (option) expect(others(till.lines[index]!), "a tap changes only its group").toEqual(others(line));
      // The line may say more than is marked, but nothing marked may be absent from it.
      expect(said(till.lines[index]!), "in another menu too, the line says what is marked").toEqual(
        expect.arrayContaining(marked(till)),
      );
    }
  }
});

const said = ({ path }: OrderLine) => path.map(({ id, count }) => `${id} x${count}`);
/**
 * Written as paths write it: an add-on by its id alone, an option as "group:option", such as
 * "cus_31:9 x1".
 */
const marked = ({ menu, picks }: Till) =>
  groupsOn(menu, picks.path).flatMap(({ id, addOn }) =>
    choicesOf(picks, id).map((choice) => `${addOn ? id : `${id}:${choice.id}`} x${choice.count}`),
  );
