/*
 * Checks, mostly as tables of input and expected result, how stored menu documents are compared,
 * joined and laid out. First it settles when two deliveries count as the same: times become
 * milliseconds, contents become signatures, and a bundle's signature together with `isOtherMenu`
 * tells a real change from a new timestamp. Then it settles which copy holds where a menu or
 * submenu is stored twice, and last where cards are drawn and in which order a quick menu lists
 * them. The functions are called directly with nothing set up beforehand, so each test can run by
 * itself.
 */
import { expect, test } from "vitest";
import { byName, joinMenu } from "./cards/join";
import { extractMenu, isOtherMenu, makeMenuBundle, menuSignature } from "./menu-bundle";
import type { CardPosition, MenuState } from "./menu-types";
import { normalizeEntityPlacement, normalizeSubmenuMap, type PlacedBy } from "./places/placement";
import { sortQuickEntries } from "./quick/quick-order";
import { stableSig, toMillis } from "./signature";

/**
 * `soldSince` is 1 s and 5,000,000 ns, so 1005 ms: the same moment that a case below gives through
 * `toMillis()`.
 */
const card = {
  id: "burger",
  price: 9.5,
  tags: ["grill", "beef"],
  soldSince: { seconds: 1, nanoseconds: 5e6 },
};

// True means that the signature must not move. Key order and `updatedAt` don't count, even one
// level down in a card; list order and the type of a value do.
test.each<[string, object, boolean]>([
  ["its fields in another order", Object.fromEntries(Object.entries(card).reverse()), true],
  ["its time as the client kit has it", { ...card, soldSince: { toMillis: () => 1005 } }, true],
  ["only the time of the last change", { ...card, updatedAt: 5 }, true],
  ["another price", { ...card, price: 9.55 }, false],
  ["a list in another order", { ...card, tags: ["beef", "grill"] }, false],
  ["a price that became text", { ...card, price: "9.5" }, false],
])("a card delivered again with %s", (_, delivered, isSame) => {
  expect(stableSig({ card: delivered }) === stableSig({ card })).toBe(isSame);
});

// Ten digits are read as seconds, thirteen as milliseconds, and nanoseconds short of a whole
// millisecond are dropped. What can't be read gives 0, which `makeMenuBundle` turns into no time
// at all.
test.each([
  ["1712345678", 1_712_345_678_000],
  [" 1712345678123 ", 1_712_345_678_123],
  [{ seconds: 1, nanoseconds: 999_999 }, 1000],
  ["2024-04-05T19:34:38Z", 1_712_345_678_000],
  ["later", 0],
  [null, 0],
])("the time %o", (value, millis) => {
  expect(toMillis(value)).toBe(millis);
});

const menuAt = (price: number): MenuState => ({ kioskMenuData: { cards: [{ id: "burger", price }] } });

// With a time on both sides the contents are not compared. If one is missing they decide: a price
// going from 9 to 10 is another menu, a time that merely arrives moves the signature from `sig:`
// to `upd:` but is none.
test.each<[string, MenuState, MenuState, boolean]>([
  ["a new price", { ...menuAt(9), updatedAt: 1 }, { ...menuAt(10), updatedAt: 2 }, true],
  ["a new price without any time", menuAt(9), menuAt(10), true],
  [
    "a save whose time is not known yet",
    { ...menuAt(9), updatedAt: 1 },
    { ...menuAt(10), updatedAt: null },
    true,
  ],
  ["its time arriving", { ...menuAt(10), updatedAt: null }, { ...menuAt(10), updatedAt: 2 }, false],
  [
    "the same time in another shape",
    { updatedAt: 2000 },
    { updatedAt: { seconds: 2, nanoseconds: 0 } },
    false,
  ],
  ["a new edition", { updatedAt: 2, bundleHash: "a" }, { updatedAt: 2, bundleHash: "b" }, true],
  ["a menu under the names of older documents", menuAt(9), { menuData: menuAt(9).kioskMenuData }, false],
])("another menu? %s", (_, before, now, isOther) => {
  const [one, other] = [before, now].map((menu) =>
    makeMenuBundle(menu, { branch: "MAIN", viewId: "main", sourcePath: "" }, 0),
  );
  // Both halves are needed: for two copies dated 2000 `isOtherMenu` alone says true, and only
  // their equal signatures show that nothing changed.
  expect(menuSignature(one!) !== menuSignature(other!) && isOtherMenu(one!, other!)).toBe(isOther);
});

test("a document with a menu under old and new names", () => {
  const [old, current] = [{ cards: [{ id: "old" }] }, { cards: [{ id: "new" }] }];
  const submenus = { drinks: { id: "drinks" } };
  // Each pair of names is settled by itself, so a current `kioskMenuData` doesn't hide submenus
  // that exist only under the older name.
  expect(extractMenu({ menuData: old, kioskMenuData: current, submenus })).toMatchObject({
    kioskMenuData: current,
    kioskSubmenus: submenus,
  });
});

test("a submenu's own document holds over the copy in the menu, unless it only says that it was deleted", () => {
  // The price shows which source won: documents of their own cost ten times what the menu's copy
  // does.
  const submenu = (id: string, price: number, marks = {}) => ({ id, cards: [{ id, price }], ...marks });
  const kioskSubmenus = {
    drinks: submenu("drinks", 1),
    soups: submenu("soups", 2),
    moved: submenu("moved", 3, { _migrated: true }),
    lost: submenu("lost", 4, { _migrated: true }),
    gone: submenu("gone", 5, { deleted: true }),
  };
  const documents = [
    { id: "menustate", fields: {} },
    { id: "sub__drinks", fields: submenu("drinks", 10) },
    { id: "sub__soups", fields: { id: "soups", cards: [], _deleted: true } },
    { id: "sub__moved", fields: submenu("moved", 30) },
    { id: "sub__new", fields: submenu("new", 60) },
  ];
  for (const menustate of [{ kioskSubmenus }, { submenus: kioskSubmenus }]) {
    const joined = Object.values(joinMenu({ ...byName(documents), menustate }).kioskSubmenus);
    // `lost` goes because it is marked as moved and has no document, `gone` because it is deleted.
    // The order counts too: `new`, known only by its document, comes last.
    expect(joined.map(({ id, cards }) => [id, cards![0]!.price])).toEqual([
      ["drinks", 10],
      ["soups", 2],
      ["moved", 30],
      ["new", 60],
    ]);
  }
});

const at = (left: number, right: number, top: number, bottom: number): CardPosition => ({
  left,
  right,
  top,
  bottom,
});
/**
 * A twelfth of the height is one row, but 33.333333 × 12 / 100 is 3.99999996: simply rounding down
 * would put the card in row 3 instead of 4.
 */
const row4 = at(0, 90, 33.333333, 58.333333);

// Cell 23 is row 2, column 3 of 12 rows and 10 columns: left 30, right 100 − 30 − 10 = 60, top
// 2/12, bottom 9/12. Cell 500 is drawn in the last cell but keeps its number. With "position" the
// edges hold, and a cell that disagrees, like 7, stays as it is.
test.each<[string, PlacedBy, unknown, unknown, unknown, unknown]>([
  ["by its cell", "cellNumber", 23, at(1, 1, 1, 1), 23, at(30, 60, 16.666667, 75)],
  ["in the last cell", "cellNumber", 119, undefined, 119, at(90, 0, 91.666667, 0)],
  ["below the grid", "cellNumber", 500, undefined, 500, at(90, 0, 91.666667, 0)],
  ["by a cell as text", "cellNumber", "12.9", undefined, 12, at(20, 70, 8.333333, 83.333333)],
  ["without a cell", "cellNumber", null, at(55, 0, 50, 0), 65, at(55, 0, 50, 0)],
  ["by its position", "position", 7, at(55, 0, 50, 0), 7, at(55, 0, 50, 0)],
  ["beyond the edges", "position", undefined, at(150, -3, 99.99, 0), 119, at(100, 0, 99.99, 0)],
  ["on the rounded edge of its row", "position", undefined, row4, 40, row4],
  ["with an edge missing", "position", 0, { left: 5, right: 5, top: 5 }, 0, at(5, 5, 5, 0)],
  ["nowhere", "position", "", undefined, "", undefined],
])("a card %s", (_, prefer, cellNumber, position, cell, place) => {
  const placed = normalizeEntityPlacement({ cellNumber, position } as object, prefer);
  expect(placed).toEqual({ cellNumber: cell, position: place });
});

// Right and bottom are what the size leaves over: 100 − 11 − 30 = 59 and 100 − 21 − 19 = 60.
// Without a size both are 0.
test.each([
  ["its size", { left: 11, top: 21, width: 30, height: 19 }, {}, at(11, 59, 21, 60)],
  ["its size elsewhere", { left: 10, top: 20 }, { widthPct: 30, height: 20 }, at(10, 60, 20, 60)],
  ["one corner", { left: 2, top: 4 }, {}, at(2, 0, 4, 0)],
])("an old card of which only %s is known is drawn", (_, positionPct, style, position) => {
  expect(normalizeEntityPlacement({ positionPct, style }, "position")).toMatchObject({ position });
});

test("a submenu that was emptied by hand breaks no menu", () => {
  // The cast lets a null through that the types forbid but a stored document can hold.
  const stored = { gone: null, drinks: { id: "drinks" } } as never;
  expect(normalizeSubmenuMap(stored, "position")).toEqual({
    gone: null,
    drinks: { id: "drinks", cards: [] },
  });
});

test("cards of a quick menu keep their places, new ones follow by cell and age", () => {
  const entries = [
    { id: "new", createdAt: 2 },
    { id: "older", createdAt: 1 },
    { id: "placed", cellNumber: 3, createdAt: 9 },
    { id: "b", cellNumber: 1 },
    { id: "a", cellNumber: 2 },
  ];
  // `a` and `b` keep the order of the earlier list although their cells say otherwise, and `gone`
  // is passed over. A cell then goes before age: `placed` is the youngest, yet precedes `older`.
  const order = sortQuickEntries(entries, [{ id: "a" }, { id: "gone" }, { id: "b" }]).map(({ id }) => id);
  expect(order).toEqual(["a", "b", "placed", "older", "new"]);
  const food = [
    { id: "tea", createdAt: 1 },
    { id: "soup", createdAt: 2 },
    { id: "lunch", createdAt: 3 },
  ];
  // `soup` is missing from the earlier list, but its age of 2 puts it between 1 and 3, not at the
  // end.
  expect(sortQuickEntries(food, [{ id: "tea" }, { id: "lunch" }])).toEqual(food);
});
