/*
 * Runs the editing rules on small menus held in memory: forms are opened, changed and written
 * back, and dishes are copied, pasted, imported, repaired and searched. Many cases play two people
 * at once: one record is what the form was opened with, another what has been stored since, and
 * the result must hold the changes of both. A category and a dish below it serve most tests; the
 * dish is built through the form's own functions, so a fault there shows in many places. Imports
 * and copies get a fixed time instead of the clock's.
 */
import { describe, expect, test } from "vitest";
import type { QuickCustomization, QuickItem } from "../menu-types";
import { type QuickRecords, quickChangesOf, withQuickChange, withQuickChanges } from "../quick/quick-changes";
import { indexQuickMenu, levelsOf } from "../quick/quick-tree";
import { copiesFor } from "./card-copies";
import { itemDraft, withItemDraft } from "./drafts";
import { findItems, pathText, pathTo } from "./find-item";
import {
  checkGroup,
  groupFields,
  groupFormOf,
  mergeOptions,
  newGroupForm,
  newRow,
  withGroupForm,
} from "./group-form";
import { takeEntries, withImport } from "./import";
import {
  checkItem,
  itemFields,
  itemFormOf,
  newItemForm,
  routesAbove,
  withItemForm,
  withRoutesBelow,
} from "./item-form";
import { findLost, findUnsold } from "./out-of-reach";
import { openGroupPlaces, openPlaces, placeBelow } from "./places";
import { withRepairs } from "./repair";

const fish: QuickItem = { id: "fish", name: "Fish", level: "category" };
/**
 * Each call builds a new record from a new form. The padded title and the comma in the price show
 * that both are put right on the way: " Salmon " becomes "Salmon" and "14,5" becomes 14.5.
 */
const salmon = (form = newItemForm(placeBelow([fish], "level1"))): QuickItem => ({
  id: "salmon",
  ...itemFields({ ...form, title: " Salmon ", price: "14,5" }),
});

describe("a dish", () => {
  test("with a name and a price is sold by a tap, from the place that is open", () => {
    expect(salmon()).toMatchObject({
      title: "Salmon",
      price: 14.5,
      level: "level1",
      parentIds: ["fish"],
      behavior: "ADD_TO_CART_DIRECT",
    });
    const menu = { items: [fish, salmon()], customizations: [] };
    const places = openPlaces([fish, salmon()]);
    // One place for a new category, then one for each dish of the open path, from the top down.
    expect(places.map(({ label }) => label)).toEqual(["New category", "In Fish", "Below Salmon"]);
    const shown = levelsOf(indexQuickMenu(menu), ["fish"]);
    // The fields written by the form must be those by which the menu's index finds a dish below
    // its parent.
    expect(shown[0]?.items.map(({ id }) => id)).toEqual(["salmon"]);
  });

  test("keeps what somebody else has changed while its form was open", () => {
    const opened = salmon();
    const form = { ...itemFormOf(opened), prep: "grill" };
    // Meanwhile the price went from 14.5 to 16. If saving wrote every field of the form, it would
    // go back to 14.5, so only the difference between the opened form and the edited one may be
    // written.
    const stored = { ...opened, price: 16, description: "Wild" };
    expect(withItemForm(stored, { opened, form })).toEqual({ ...stored, prep: "grill" });
  });

  test("can be sold again once its form was saved, where a till could not read its price or that of an option", () => {
    // The type promises a number, but stored menus can hold text, hence the cast.
    const price = "9,50" as unknown as number;
    const opened = { ...salmon(), price };
    // The form is saved as it was opened, so a comparison of the two finds no change. The price
    // must be written all the same, as a number.
    expect(withItemForm(opened, { opened, form: itemFormOf(opened) }).price).toBe(9.5);
    const group: QuickCustomization = {
      id: "cus_1",
      level: "level3",
      options: [{ id: "a", label: "Dill", price }],
    };
    const form = groupFormOf(group);
    expect(withGroupForm(group, { opened: form, form }).options).toEqual([
      { id: "a", label: "Dill", price: 9.5 },
    ]);
  });

  test("prints where its category does, besides its own printers", () => {
    // The category moves from "Bar" to "cold". The dish spells the old printer "bar", which has to
    // count as the same one.
    const opened = { ...fish, extraPrinterRoutes: ["Bar"] };
    const dish = { ...salmon(), extraPrinterRoutes: ["bar", "grill"] };
    // Stands below another category, so its "bar" is its own and must stay.
    const other = { ...dish, id: "egg", parentId: "eggs", parentIds: ["eggs"] };
    const menu = { items: [opened, dish, other], customizations: [] };
    const form = { ...itemFormOf(opened), routes: ["cold"] };
    const { items } = withRoutesBelow(menu, { opened, form });
    // The category itself comes back unchanged, since this function writes what lies below it. The
    // dish loses the old printer, keeps "grill" and gets "cold".
    expect(items.map(({ extraPrinterRoutes }) => extraPrinterRoutes)).toEqual([
      ["Bar"],
      ["grill", "cold"],
      ["bar", "grill"],
    ]);
    const place = placeBelow([fish], "level1");
    // The menu still has the category on "Bar" here, as the earlier call returned a new list and
    // left this one alone.
    const [copy] = copiesFor(
      place,
      [{ ...dish, extraPrinterRoutes: ["grill"] }],
      1,
      routesAbove(menu, place),
    );
    // The copy's own printers come first, then those of its new place.
    expect(copy!.extraPrinterRoutes).toEqual(["grill", "Bar"]);
  });

  test("carried to another place keeps a price to put right, its printers and how it is chosen", () => {
    const sauce: QuickItem = {
      ...salmon(),
      behavior: "OPTIONAL_WITH_LEVEL",
      levels: { price1: 0.5 },
      directToCart: false,
      extraPrinterRoutes: ["Bar Printer"],
    };
    // A price that cannot be read has to travel as text, or the person who pastes it would have
    // nothing to correct.
    const form = { ...itemFormOf(sauce), price: "1.250" };
    // The draft goes through text and back, which drops fields that are undefined. The pasted form
    // must be the same without them.
    const draft = JSON.parse(JSON.stringify(itemDraft(form)));
    // The known printer is given in its normalized spelling, while the dish says "Bar Printer".
    // They match, and the dish keeps its own spelling.
    const pasted = withItemDraft(newItemForm(form.place), draft, ["bar_printer"]);
    expect([pasted, itemFields(pasted).levels]).toEqual([form, sauce.levels]);
  });

  test("is not saved without a name or a parent, nor at a price that nobody can read", () => {
    // Three faults at once: all are reported together, not just the first.
    const form = { ...newItemForm(placeBelow([], "level2")), title: " ", price: "1.250" };
    expect(Object.keys(checkItem(form))).toEqual(["title", "price", "parents"]);
    // This one can be read, so it gets the other message.
    expect(checkItem({ ...form, price: "-5" }).price).toBe("A price cannot be below 0.");
    // other programs may name its parent in one of the two fields alone
    expect(checkItem(itemFormOf({ ...salmon(), parentIds: [] }))).toEqual({});
  });
});

describe("a group of options", () => {
  // The last place is the deepest one, below the dish and not below its category.
  const place = openGroupPlaces([fish, salmon()]).at(-1)!.place;
  const form = {
    ...newGroupForm(place),
    rows: [newRow({ label: "Lemon" }), newRow({ label: "Dill", price: 1 })],
  };

  test("shows for its dish, whether that has sizes or not", () => {
    const customizations = [{ id: "cus_1", ...groupFields(form) }];
    // A size of the dish, one level further down. The group still hangs on the dish itself.
    const large: QuickItem = { id: "large", level: "level2", parentIds: ["salmon"], parentLevel: "level1" };
    // Collects the groups of all levels shown, so a group that appeared on two of them would be
    // counted twice.
    const groupsOn = (path: string[], ...items: QuickItem[]) =>
      levelsOf(indexQuickMenu({ items, customizations }), path).flatMap(({ groups }) => groups);
    expect(groupsOn(["fish", "salmon"], fish, salmon())).toHaveLength(1);
    expect(groupsOn(["fish", "salmon", "large"], fish, salmon(), large)).toHaveLength(1);
  });

  // Each row spoils one thing in a form that is otherwise valid. The first asks for 3 where there
  // are two options.
  test.each([
    ["more than there are", { minNumber: "3" }, "minNumber"],
    ["no parent", { place: { ...place, parents: [] } }, "parents"],
    ["nothing to choose from", { rows: [newRow()] }, "options"],
  ])("cannot ask for %s", (_, change, field) => {
    // The untouched form has to pass first, or the error below could come from something other
    // than the change.
    expect(checkGroup(form)).toBeUndefined();
    expect(checkGroup({ ...form, ...change })).toHaveProperty(field);
  });

  test("keeps the price that one person gives an option without an id while another renames it", () => {
    const stored: QuickCustomization = {
      id: "cus_1",
      level: "level3",
      options: [{ label: "Dill", price: 1 }],
    };
    const opened = groupFormOf(stored);
    const menu = { items: [], customizations: [stored] };
    // Both people start from the same stored group, and each change is worked out without knowing
    // of the other.
    const changesOf = (patch: object) => {
      const rows = [{ ...opened.rows[0]!, ...patch }];
      const next = withGroupForm(stored, { opened, form: { ...opened, rows } });
      return quickChangesOf(menu, { ...menu, customizations: [next] });
    };
    const [renamed, dearer] = [changesOf({ label: "Fresh dill" }), changesOf({ price: "2" })];
    // The changes may arrive in either order and must end the same. Without an id, the option has
    // to be found again even after its name has changed.
    for (const changes of [renamed.concat(dearer), dearer.concat(renamed)])
      expect(withQuickChanges(menu, changes).customizations).toMatchObject([
        { options: [{ label: "Fresh dill", price: 2 }] },
      ]);
  });

  test("keeps what another till has done to its options meanwhile, and what its form does not show", () => {
    // The options cover the hard cases: two share an id, one has none, and one will be deleted by
    // the other till.
    const stored: QuickCustomization = {
      id: "cus_1",
      level: "level3",
      startCellNumber: 4,
      options: [
        { id: "a", label: "Lemon", price: 1, receiptFontScale: 120, prep: "cold" },
        { label: "Dill" },
        { id: "a", label: "Salt" },
        { id: "gone", label: "Mint" },
      ],
    };
    const opened = groupFormOf(stored);
    const [lemon, dill, salt, mint] = opened.rows;
    const [first, ...others] = stored.options!;
    const added = { id: "new", label: "Caper", price: 1 };
    // The other till has raised the first price from 1 to 2, deleted "Mint" and added "Caper". The
    // form, opened before that, renames "Lemon", empties its prep and still holds a row for
    // "Mint".
    const next = withGroupForm(
      { ...stored, options: [{ ...first!, price: 2 }, ...others.slice(0, 2), added] },
      { opened, form: { ...opened, rows: [{ ...lemon!, label: "Lime", prep: "" }, dill!, salt!, mint!] } },
    );
    // The price stays 2, as the form did not touch it, and "Mint" does not come back although its
    // row is still there. The second "a" gets an id of its own, so the two can be told apart.
    expect(next).toMatchObject({
      startCellNumber: 4,
      options: [
        { id: "a", label: "Lime", price: 2, receiptFontScale: 120 },
        { label: "Dill" },
        // as orders have named it
        { id: "a'", label: "Salt" },
        added,
      ],
    });
    // Asked separately, because a match on an object overlooks additional fields. An emptied field
    // is removed, not stored as an empty text.
    expect(next.options![0]).not.toHaveProperty("prep");
  });
});

test("an option that somebody has deleted takes none that has got its name since", () => {
  const small = { id: "a", label: "Small", price: 3 };
  const large = { id: "b", label: "Large", price: 5 };
  // "Small" is gone and "Large" now bears its name. Matched by name, the deleted option would take
  // over the one with id "b".
  const stored = [{ ...large, label: "Small" }];
  const merged = mergeOptions(stored, [small, large], [small, { ...large, price: 6 }]);
  // The new price reaches "b" by its id, the name given meanwhile stays, and the deleted option is
  // not added again.
  expect(merged).toEqual([{ id: "b", label: "Small", price: 6 }]);
});

test("two people who change options without ids at the same time double none", () => {
  // Two options share a name and none has an id, so the name alone cannot say which one is meant.
  const options = [{ label: "Lemon" }, { label: "Dill" }, { label: "Dill", price: 2 }];
  const group: QuickCustomization = { id: "cus_1", level: "level3", options };
  // What one person does: open the group, type a price in one row, and save. The result is the
  // change that would be sent, not the whole group.
  const price = (at: number, price: string) => {
    const opened = groupFormOf(group);
    const rows = opened.rows.map((row, index) => (index === at ? { ...row, price } : row));
    const changed = withGroupForm(group, { opened, form: { ...opened, rows } });
    const menuOf = (one: QuickCustomization) => ({ items: [], customizations: [one] });
    return quickChangesOf(menuOf(group), menuOf(changed))[0]!;
  };
  const [one, other] = [price(0, "1"), price(1, "3")];
  // The second change was made against the group as it was before the first. It must still hit the
  // first "Dill" and leave the one at 2 alone, with three options in the end.
  expect(withQuickChange(withQuickChange({ ...group }, one), other)).toEqual({
    ...group,
    options: [{ label: "Lemon", price: 1 }, { label: "Dill", price: 3 }, options[2]],
  });
});

describe("a menu file", () => {
  // A complete entry, with its parent in just one of the two fields. The cases below each spoil
  // one part of it.
  const entry = { id: "wrap", level: "level1", name: "Wrap", parentId: "lunch" };

  // A file is read more strictly than a form: "7,50" is refused here, though a person may type it.
  // A title does not stand in for the name of a dish either.
  test.each([
    [null, "not_object"],
    [{ ...entry, id: " " }, "missing_id"],
    [{ ...entry, id: "a/b" }, "invalid_id"],
    [{ ...entry, level: "Level1" }, "invalid_level:Level1"],
    [{ ...entry, level: undefined }, "invalid_level:empty"],
    [{ ...entry, name: " ", title: "Wrap" }, "missing_name"],
    [{ ...entry, price: "7,50" }, "invalid_price"],
    [{ ...entry, price: -1 }, "invalid_price"],
    [{ ...entry, imageUrl: `data:${"x".repeat(1_100_000)}` }, "too_large"],
    [{ ...entry, parentId: undefined }, "missing_parentIds"],
  ])("leaves %j out: %s", (faulty, reason) => {
    // The faulty entry stands second, so its position is 1. That the list has a single element
    // shows that the good entry was taken.
    expect(takeEntries([entry, faulty]).skipped).toEqual([{ at: 1, reason }]);
  });

  test("says what it does not say by where a dish stands", () => {
    // Between them the entries leave out or misstate parent lists, levels, behavior and price. An
    // empty text, as in the behavior of the second or the parent level of the last, counts as not
    // given.
    const entries = [
      { ...entry, price: "12.50", other: [[1]] },
      { ...entry, id: "direct", directToCart: true, behavior: "" },
      { id: "lunch", level: "category", title: "Lunch", behavior: "OPEN_LEVEL", parentId: "x" },
      { id: "deep", level: "level6", name: "Deep" },
      { id: "free", level: "level2", name: "Free", parentLevel: "", levels: { price1: null, price3: 1.5 } },
    ];
    const { records } = takeEntries(entries);
    const { items } = withImport({ items: [], customizations: [] }, records, { replaces: true, now: 1 });
    // The category comes last although it stood third. It loses the parent and behavior that its
    // entry named, as a category has neither, while a dish on level2 gets level1 as its parent's
    // level.
    expect(items).toMatchObject([
      {
        price: 12.5,
        parentIds: ["lunch"],
        parentLevel: "category",
        revealOnLevel: "category",
        behavior: "OPEN_LEVEL",
      },
      { behavior: "ADD_TO_CART_DIRECT" },
      { behavior: "ADD_TO_CART", price: 0 },
      { parentLevel: "level1", levels: { price3: 1.5 } },
      { name: "Lunch", parentId: null, parentIds: [], parentLevel: null, revealOnLevel: null, behavior: "" },
    ]);
    // The match above would let an unknown field pass, so its absence is asked for by itself.
    expect(items[0]).not.toHaveProperty("other");
  });

  test("leaves a dish its tap when it says nothing of that, and merged also its price", () => {
    // The empty prep is given, the price and the kitchen text are not. Merging must tell the two
    // apart: the first is overwritten, the others stay.
    const { records } = takeEntries([{ ...entry, id: "salmon", name: "Lachs", prep: "" }]);
    const before = { items: [{ ...salmon(), prep: "grill", printToKitchen: "SALM" }], customizations: [] };
    const [merged] = withImport(before, records, { replaces: false, now: 1 }).items;
    expect(merged).toMatchObject({ name: "Lachs", price: 14.5, prep: "", printToKitchen: "SALM" });
    const [replaced] = withImport(before, records, { replaces: true, now: 1 }).items;
    // Replacing starts from the entry alone, so what it leaves out falls back to 0 or an empty
    // text.
    expect(replaced).toMatchObject({ name: "Lachs", price: 0, printToKitchen: "" });
    for (const item of [merged, replaced])
      expect(item).toMatchObject({ behavior: "ADD_TO_CART_DIRECT", directToCart: true });
  });

  test.each([true, false])("changes nothing when it comes in twice, replacing: %s", (replaces) => {
    const { records } = takeEntries([{ id: "lunch", level: "category", name: "Lunch" }, entry]);
    const before = { items: [{ ...fish, description: "Fresh" }], customizations: [] };
    const once = withImport(before, records, { replaces, now: 1 });
    // The dish that the file does not name is no change, even when replacing.
    expect(quickChangesOf(before, once).map(({ id }) => id)).toEqual(["wrap", "lunch"]);
    // The second import comes at a later time, which must not count as a change by itself.
    expect(quickChangesOf(once, withImport(once, records, { replaces, now: 2 }))).toEqual([]);
    const again = takeEntries([{ ...fish, name: "Seafood" }]).records;
    const [changed] = withImport(before, again, { replaces, now: 2 }).items;
    // The entry has no description: replacing drops the stored one, merging keeps it.
    expect([changed?.name, changed?.description]).toEqual(["Seafood", replaces ? undefined : "Fresh"]);
  });
});

test("dishes that a change leaves out of reach are named, each once", () => {
  const kids = { id: "kids", name: "Kids", level: "category" } as const;
  // The parent's level defaults to level1, which fits what hangs below a dish of that level. A
  // dish directly below a category has to override it.
  const below = (parentId: string, id: string, level: QuickItem["level"], directToCart: boolean) =>
    ({ id, level, parentId, parentLevel: "level1", revealOnLevel: "level1", directToCart }) as QuickItem;
  const nuggets: QuickItem = { ...below("kids", "nuggets", "level1", false), parentLevel: "category" };
  const menu = {
    items: [
      fish,
      salmon(),
      kids,
      { ...nuggets, revealOnLevel: "category" },
      below("nuggets", "six", "level2", true),
    ],
    customizations: [],
  } as QuickRecords;
  // The category becomes a dish below another one, while what hung below it still names a parent
  // on category level.
  const moved = { ...kids, level: "level1", parentId: "fish", parentLevel: "category" } as QuickItem;
  const changed = { ...menu, items: menu.items.map((item) => (item.id === "kids" ? moved : item)) };
  // What hangs below the lost dish is not named as well.
  expect(findLost(menu, changed, "kids").map(({ id }) => id)).toEqual(["nuggets"]);
  // It is not sold by a tap itself, but it leads to one that is, which is enough while it can be
  // reached.
  expect(findUnsold(menu, ["nuggets"])).toEqual([]);
  // The other dish is sold by its own tap and so is not listed.
  expect(findUnsold(changed, ["nuggets", "salmon"]).map(({ id }) => id)).toEqual(["nuggets"]);
});

test("a repair opens what is below a dish again, and leaves what is sold by a tap", () => {
  // The second and third differ only in the flag for a tap, and that flag decides what their
  // shared behavior is turned into.
  const items: QuickItem[] = [
    fish,
    { id: "soup", level: "level1", behavior: "ADD_TO_CART" },
    { id: "cola", level: "level1", behavior: "ADD_TO_CART", directToCart: true },
    { id: "syrup", level: "level2", behavior: "OPTIONAL" },
    salmon(),
  ];
  const repaired = withRepairs({ items, customizations: [] }).items;
  // The category gets no behavior, and the add-on keeps its own.
  expect(repaired.map(({ behavior }) => behavior)).toEqual([
    undefined,
    "OPEN_LEVEL",
    "ADD_TO_CART_DIRECT",
    "OPTIONAL",
    "ADD_TO_CART_DIRECT",
  ]);
});

test("a dish is found by its name before its id and its kitchen text, and with its way", () => {
  // Each dish matches in another way: inside the name, as the whole name, in the id, in the
  // kitchen text, and at the start of the name.
  const items: QuickItem[] = [
    fish,
    { ...salmon(), id: "a", title: "Fish Wings", printToKitchen: "" },
    { ...salmon(), id: "b", title: "Wings" },
    { ...salmon(), id: "wings_9", title: "Hot" },
    { ...salmon(), id: "c", title: "Number 9", printToKitchen: "9 wings" },
    { ...salmon(), id: "d", title: "Wings XL", parentId: "gone", parentIds: ["gone"] },
  ];
  const found = findItems(" WINGS ", items);
  // The whole name comes first, then a name that begins with the word, then one that contains it.
  // Case and outer spaces do not count.
  expect(found.map(({ id }) => id)).toEqual(["b", "d", "a", "wings_9", "c"]);
  // A single letter finds nothing, although several of the names contain it.
  expect(findItems("w", items)).toEqual([]);
  const menu = indexQuickMenu({ items, customizations: [] });
  const ways = found.slice(0, 2).map((item) => pathTo(menu, item));
  // The second dish names a parent that does not exist. It is still found, but has no way to show.
  expect(ways.map((way) => way && pathText(way))).toEqual(["Fish › Wings", undefined]);
});
