/*
 * Checks the rules by which dishes, preparations, categories and pages are marked as sold out,
 * kept out or freed again. Most cases take one path: changeStock or moveStockMark makes a patch
 * against some settings, withPatch lays it over them, and readStockMarks reads the result for a
 * given moment. What comes out is compared directly, or handed to findMark and listStock. The
 * settings are plain objects and the time is an argument, so cases move the clock by adding to
 * NOW, without fake timers.
 */
import { expect, test } from "vitest";
import { cardMenu, tabMenu } from "../../../../../local/demo/menu/card-menu";
import { quickMenu } from "../../../../../local/demo/menu/quick-menu";
import { DAY, HOUR } from "../../../../base/time";
import { findMark, NO_MARKS, readStockMarks, type StockMark } from "./out-of-stock";
import {
  changeStock,
  editOver,
  markOf,
  moveStockMark,
  type StockChange,
  stockOnTop,
  withPatch,
} from "./stock-changes";
import { listStock, type MenuDocument, renamePrepIn } from "./stock-list";

/**
 * Noon in local time, as months count from 0. The ends expected for "end_of_day" and "week" are
 * built with the same local constructor, so they hold in whatever time zone the tests run.
 */
const NOW = new Date(2026, 0, 18, 12).getTime();
/**
 * Without a duration a change frees the thing; spreading one in marks it as out.
 */
const burger = { kind: "item", id: "Burger", label: "Burger" } as const;
const fries = { kind: "prep", id: "Fries", label: "2 Fries" } as const;

/** Set by the menu editor, by another till and an hour ago. */
const settings = {
  outOfStockByItem: {
    card_1: { id: "card_1", title: "Burger", active: true, source: "menu_editor" },
    soup: { id: "Soup", label: "Soup", active: true, duration: "lifetime", untilMs: null },
    pie: { id: "Pie", label: "Pie", active: false },
    tea: { id: "Tea", label: "Tea", active: true, until: { _seconds: (NOW - HOUR) / 1_000 } },
  },
  prepOutOfStockByPrep: { "fries ": { prep: "3 fries", active: true, untilMs: NOW + HOUR } },
};

// The pie is inactive and the tea's end was an hour before NOW, so neither label may turn up in
// any row. In the first row the burger is already marked under card_1, so a second record left
// beside it would show as "Burger" twice.
test.each<[string, StockChange[], string[]]>([
  [
    "one mark takes the place of all names of the thing",
    [{ ...burger, duration: "1h" }],
    ["Burger", "Soup", "fries"],
  ],
  ["what others have marked stays", [burger], ["Soup", "fries"]],
  ["a preparation goes by its name, whatever its quantity", [fries], ["Burger", "Soup"]],
  ["nothing changed writes nothing", [], ["Burger", "Soup", "fries"]],
])("%s", (_, changes, left) => {
  const patch = changeStock(settings, changes, NOW);
  const marks = readStockMarks(withPatch(settings, patch), NOW);
  const labels = Object.values<Record<string, StockMark>>({ ...marks }).flatMap((kind) =>
    Object.values(kind).map(({ label }) => label),
  );
  // The default sort puts capitals before small letters, which is why "fries" stands last in the
  // expected lists.
  expect(labels.sort()).toEqual(left);
  // others write the same maps: only what was meant is named
  expect(JSON.stringify(patch)).not.toContain("Soup");
});

const coffee = { id: "card_1", label: "Coffee", duration: "1h" } as const;
/**
 * Marking on a card writes two marks, one for the dish and one for its submenu. The submenu mark
 * with this source is not expected to close the page called Coffee, whereas the plain submenu mark
 * in the last row below is.
 */
const byCard: StockChange[] = [
  { ...coffee, kind: "item", source: "new-panel" },
  { ...coffee, kind: "submenu", source: "new-panel" },
];

// two menus: they share the name and no id
test.each<[string, StockChange[], string[]]>([
  ["a dish, marked in the list", [{ ...coffee, kind: "item", id: "Coffee" }], ["item", "opener"]],
  ["a dish, marked on its card in the other menu", byCard, ["item", "opener"]],
  ["a category", [{ ...coffee, kind: "category" }], ["category"]],
  ["a page", [{ ...coffee, kind: "submenu" }], ["submenu", "opener"]],
])("what is called Coffee and closes with %s", (_, changes, closed) => {
  const marked = withPatch({}, changeStock({}, changes, NOW));
  // The id other_7 is marked nowhere, so a hit can come only from the title. Filtering a fixed
  // list also fixes the order of the kinds, so the result needs no sorting.
  const kinds = (["category", "submenu", "item", "opener"] as const).filter((kind) =>
    findMark(readStockMarks(marked, NOW), { kind, id: "other_7", title: "Coffee" }, NOW),
  );
  expect(kinds).toEqual(closed);
});

test("a card's two marks go together, wherever one of them is taken away", () => {
  const marked = withPatch({}, changeStock({}, byCard, NOW));
  expect(listStock([], readStockMarks(marked, NOW))).toMatchObject({ item: [{ id: "Coffee" }], submenu: [] });
  // Only the item is freed here, by its name as id and without a source, yet the submenu mark must
  // go as well. Otherwise a mark would remain that the list does not show.
  const there = withPatch(
    marked,
    changeStock(marked, [{ kind: "item", id: "Coffee", label: "Coffee" }], NOW),
  );
  expect(readStockMarks(there, NOW)).toEqual(NO_MARKS);
});

/**
 * These marks have no untilMs, so even the "1h" one still counts at NOW. The updatedAt of 5 lies
 * far before it.
 */
const ofOthers = (duration: string) => ({
  burger: { label: "Burger", active: true, duration, updatedAt: 5 },
});
const wasOut = ofOthers("lifetime");
/** Marked and unmarked. */
const freed = (updatedAt: number) => ({ burger: { label: "Burger", active: false, updatedAt } });
test.each([
  // what this till wanted in an outage, how the burger stood then and stands by now, the end, and what the till is told
  ["out", {}, {}, "out", ""],
  ["out", {}, ofOthers("1h"), "1h", "stays out"],
  ["out", {}, wasOut, "lifetime", ""],
  ["out", {}, freed(NOW + 1), "there", "stays on sale"],
  ["out", {}, freed(NOW - 1), "out", ""],
  ["there", wasOut, wasOut, "there", ""],
  ["there", wasOut, {}, "there", ""],
  ["there", wasOut, { burger: { ...wasOut.burger, updatedAt: 9 } }, "lifetime", "stays out"],
  ["1h", wasOut, {}, "there", "stays on sale"],
  // by then the hour is over
  ["1h", {}, wasOut, "lifetime", ""],
] as const)("%s, said late, undoes nothing newer", (wish, before, now, end, told) => {
  const at = (outOfStockByItem: object) => ({ outOfStockByItem });
  const duration = ({ out: "lifetime", there: undefined, "1h": "1h" } as const)[wish];
  const patch = changeStock(at(before), [{ ...burger, ...(duration && { duration }) }], NOW);
  // Only the last row has both this wish and this state, compared by reference. Its edit arrives
  // two hours late, when the hour it asked for is over, so the lifetime mark stays and nothing is
  // disputed.
  const late = NOW + (wish === "1h" && now === wasOut ? 2 * HOUR : 0);
  // editOver takes the settings as they stood when the edit was made, and stockOnTop weighs it
  // against those of now. A burger freed at NOW + 1 beats the edit made at NOW, one freed at NOW -
  // 1 does not.
  const onTop = stockOnTop(at(now), editOver(at(before), patch), late);
  const mark = readStockMarks(withPatch(at(now), onTop.patch), late).item.burger;
  expect(mark?.duration ?? "there").toBe(end === "out" ? "lifetime" : end);
  // Each dispute pairs a label with whether the thing stays out, so "stays on sale" is expected as
  // false.
  expect([...onTop.disputed]).toEqual(told ? [["Burger", told === "stays out"]] : []);
});

test("of two marks of equal length the later one counts, whichever arrives first", () => {
  const markedAt = (now: number) => changeStock({}, [{ ...burger, duration: "1h" }], now);
  // Both orders must end at NOW + 5 + HOUR: the time of marking decides, not the time of arrival.
  for (const [there, late] of [
    [NOW, NOW + 5],
    [NOW + 5, NOW],
  ] as const) {
    const settings = withPatch({}, markedAt(there));
    const { patch } = stockOnTop(settings, editOver({}, markedAt(late)), NOW + 9);
    expect(readStockMarks(withPatch(settings, patch), NOW).item.burger?.untilMs).toBe(NOW + 5 + HOUR);
  }
});

test("that something was freed is forgotten after two months", () => {
  const marked = withPatch({}, changeStock({}, [{ ...burger, duration: "1h" }], NOW));
  // Freeing keeps an inactive record under "burger" instead of removing the key. The cases above
  // need its updatedAt to tell whether a late edit is older than the freeing.
  const free = withPatch(marked, changeStock(marked, [burger], NOW));
  const keysAfter = (days: number) => {
    const now = NOW + days * DAY;
    const soup = { kind: "item", id: "Soup", label: "Soup", duration: "1h" } as const;
    // Old records are dropped along with some other change, here one to the soup: on day 59 the
    // burger's key is still there, on day 61 it is gone.
    return Object.keys(withPatch(free, changeStock(free, [soup], now)).outOfStockByItem as object);
  };
  expect([keysAfter(59), keysAfter(61)]).toEqual([["burger", "soup"], ["soup"]]);
});

test.each([
  ["1h", NOW + HOUR],
  ["end_of_day", new Date(2026, 0, 19).getTime()],
  ["week", new Date(2026, 0, 25, 12).getTime()],
  ["lifetime", undefined],
  ["2d", NOW + 48 * HOUR],
  ["1w", new Date(2026, 0, 25, 12).getTime()],
  ["indefinite", undefined],
] as const)("out for %s", (duration, end) => {
  const marked = withPatch({}, changeStock({}, [{ ...burger, duration }], NOW));
  const isOutAt = (now: number) => "burger" in readStockMarks(marked, now).item;
  // The end itself no longer counts as out: two milliseconds before it the mark is there, at it
  // the mark is gone. Marks without an end are looked at 1,000 days later instead.
  expect([isOutAt((end ?? NOW) - 2), isOutAt(end ?? NOW + 1_000 * 24 * HOUR)]).toEqual([
    true,
    end === undefined,
  ]);
});

const documents: MenuDocument[] = [
  ...[cardMenu(), tabMenu()].map((menu, at): MenuDocument => {
    return { path: `views/${at}`, kind: "menu", id: "menustate", fields: { ...menu } };
  }),
  // of another program, without an id
  {
    path: "views/other",
    kind: "menu",
    id: "menustate",
    fields: { kioskMenuData: { categories: [{ title: "Soups" }], cards: [] } },
  },
  { path: "views/empty", kind: "menu", id: "menustate", fields: { kioskMenuData: { categories: null } } },
  ...quickMenu(0).items.map((item): MenuDocument => {
    return { path: `quick/${item.id}`, kind: "quickItem", id: item.id, fields: { ...item } };
  }),
];

test("every dish stands in the list once, whichever menus have it, and so does a mark that no menu knows", () => {
  const marks = readStockMarks(settings, NOW);
  const { category, item, prep } = listStock(documents, marks);
  const named = (rows: { label: string }[], label: string) => rows.filter((row) => row.label === label);
  // Matching against an array also checks its length, so a second Cheeseburger row would fail
  // here.
  expect(named(item, "Cheeseburger")).toMatchObject([{ parent: "Burgers" }]);
  expect(named(category, "Burgers")).toHaveLength(1);
  expect(named(category, "Soups")).toHaveLength(1);
  expect(named(prep, "Grill")).toHaveLength(1);
  expect(markOf(marks, named(item, "Soup")[0] as never)?.label).toBe("Soup");
  // a dish of several parts is out as soon as one of them is, so each can be marked
  const meal = { path: "meal", kind: "quickItem", id: "meal", fields: { prep: "0,5 Dip,1 fries" } } as const;
  // The comma both separates parts and marks decimals: "0,5 Dip" has to stay one part with a
  // quantity, while ",1 fries" begins the next.
  expect(listStock([meal], NO_MARKS).prep.map(({ label }) => label)).toEqual(["Dip", "fries"]);
  // Neither the id nor the title is marked; the meal is out because the settings have fries marked
  // until NOW + HOUR.
  expect(
    findMark(marks, { kind: "item", id: "m", title: "Meal", prep: "6 wings, 1 fries" }, NOW),
  ).toBeDefined();
  expect(listStock([], NO_MARKS).item).toEqual([]);
});

test("a preparation is renamed wherever it stands, with its quantity", () => {
  const menu = {
    cards: [{ prep: "2 Fries", options: [{ prep: " fries " }] }, { prep: "Fries and dip" }],
    meal: { prep: "6 wings,1 fries" },
    at: new Date(),
  };
  // Names are compared without regard to case or repeated spaces.
  expect(renamePrepIn({ prep: "2  Large   Fries" }, "large fries", "Chips").tree.prep).toBe("2 Chips");
  // The 3 in the new name is dropped and each place keeps its own quantity: "2 Fries" becomes "2
  // Chips", " fries " becomes "Chips" and "1 fries" becomes "1 Chips", which makes a count of 3.
  // "Fries and dip" is another name and stays.
  const { tree, count } = renamePrepIn(menu, "fries", "3 Chips");
  expect([tree.cards[0], count]).toEqual([{ prep: "2 Chips", options: [{ prep: "Chips" }] }, 3]);
  expect(tree.meal.prep).toBe("6 wings, 1 Chips");
  expect([tree.cards[1], tree.at]).toEqual([menu.cards[1], menu.at]);
  expect(() => renamePrepIn(menu, "fries", " ")).toThrow("Prep name cannot be empty.");
});

test.each([
  ["a mark goes along until its end", "Chips", { fries: undefined, chips: NOW + HOUR }],
  ["in other letters too", "FRIES", { fries: NOW + HOUR }],
  ["one that the new name has stays", "Dip", { fries: undefined, dip: undefined }],
])("a renamed preparation: %s", (_, to, ends) => {
  const { prepOutOfStockByPrep } = settings;
  const dip = { prep: "Dip", active: true, duration: "lifetime", untilMs: null };
  const before = { prepOutOfStockByPrep: { ...prepOutOfStockByPrep, dip } };
  const { prep } = readStockMarks(
    withPatch(before, moveStockMark(before, { kind: "prep", from: "Fries", to }, NOW)),
    NOW,
  );
  expect(prep).toMatchObject({ dip: { duration: "lifetime" } });
  // For dip, undefined means a mark without an end, as its presence was checked just before; for
  // fries it means that the mark has gone.
  for (const [name, end] of Object.entries(ends)) expect(prep[name]?.untilMs).toBe(end);
  // Renamed to Dip, the fries merge into the mark already there and leave one. In the other rows
  // dip stands beside the moved mark.
  expect(Object.keys(prep)).toHaveLength(to === "Dip" ? 1 : 2);
});

test("while some menus have its old name, a preparation stays sold out under both", () => {
  const moved = moveStockMark(settings, { kind: "prep", from: "Fries", to: "Chips", keepsOld: true }, NOW);
  expect(Object.keys(readStockMarks(withPatch(settings, moved), NOW).prep).sort()).toEqual([
    "chips",
    "fries",
  ]);
});

test("a renamed dish stays sold out until the same moment, and so does its namesake in another menu; one tick frees it", () => {
  const burger = { id: "card_1", title: "Burger", active: true, untilMs: NOW + HOUR };
  const before = { outOfStockByItem: { card_1: burger } };
  const moved = withPatch(before, moveStockMark(before, { kind: "item", from: "Burger", to: "Big" }, NOW));
  // A second rename checks that the end survives a chain of moves. The mark under "burger" stays
  // for the namesake, although keepsOld is not given.
  const again = withPatch(moved, moveStockMark(moved, { kind: "item", from: "Big", to: "Big Burger" }, NOW));
  const { item } = readStockMarks(again, NOW);
  expect([item.burger?.untilMs, item["big burger"]?.untilMs]).toEqual([NOW + HOUR, NOW + HOUR]);
  const rows = listStock([], readStockMarks(again, NOW)).item;
  expect(rows.map(({ label }) => label)).toEqual(["Big Burger"]);
  // The rows carry no duration, so handing them back frees them. The single row for "Big Burger"
  // must clear the mark under "burger" too.
  expect(readStockMarks(withPatch(again, changeStock(again, rows, NOW)), NOW)).toEqual(NO_MARKS);
});
