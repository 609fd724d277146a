/*
 * Checks what asPublished makes of categories with tabs, links or neither, and that a published
 * menu still sells the same dishes. The table runs one category at a time through a small menu
 * with the same tabs and older pages, then looks at the submenu that it opens. The last test takes
 * a whole demo menu through joinMenu, asPublished and withCard.
 */
import { expect, test } from "vitest";
import { tabMenu } from "../../../../../local/demo/menu/card-menu";
import type { MenuCategory } from "../menu-types";
import { quickRecordsOf } from "./card-menu";
import { joinMenu } from "./join";
import { withCard } from "./parts";
import { asPublished } from "./published";

const submenus1 = {
  hot: { id: "hot", title: "Hot", targetSubmenu2Id: "sub_hot" },
  cold: { id: "cold", targetSubmenuId: "sub_cold" },
};

const submenus2 = { sub_hot: { id: "sub_hot", cards: [{ id: "tea" }] } };

/**
 * The tab "cold" has no title, so its card is labelled with the tab's id. "gone" is no known tab
 * and gets no card: three tabs give two cards.
 */
const NAV = [
  { id: "nav_hot", title: "Hot", targetSubmenuId: "sub_hot", behavior: "OPEN_SUBMENU", price: 0 },
  { id: "nav_cold", title: "cold", targetSubmenuId: "sub_cold" },
];

test.each<[string, MenuCategory, string, object | undefined]>([
  ["one that opens a submenu keeps it", { id: "a", submenuId: "b", submenu1Ids: ["hot"] }, "b", []],
  ["one tab is opened directly", { id: "a", submenu1Ids: ["cold"] }, "sub_cold", []],
  ["also in the other spelling", { id: "a", submenu1IDs: ["cold"] }, "sub_cold", []],
  ["several tabs become cards", { id: "a/b c", submenu1Ids: ["hot", "cold", "gone"] }, "m2_cat_a_b_c", NAV],
  ["a tab that leads nowhere leaves an empty page", { id: "a", submenu1Ids: ["gone"] }, "m2_cat_a", []],
  ["a tab's page of an older menu goes along", { id: "a", submenu1Ids: ["hot"] }, "sub_hot", [{ id: "tea" }]],
  [
    "so does one that names it otherwise",
    { id: "cat_a", targetSubmenuId: "sub_hot" },
    "sub_hot",
    [{ id: "tea" }],
  ],
  ["without tabs its id says where it leads", { id: "cat_soups" }, "sub_soups", []],
  ["or it opens nothing", { id: "soups" }, "undefined", undefined],
])("%s", (_, category, opens, cards) => {
  const menu = asPublished({
    submenus1,
    kioskMenuData: { categories: [category] },
    kioskSubmenus: { new: { id: "new" } },
    submenus2,
  });
  // A category that opens nothing has no submenuId, which String turns into the "undefined" of the
  // table.
  expect(String(menu.kioskMenuData.categories![0]!.submenuId)).toBe(opens);
  const submenu = menu.kioskSubmenus[opens]?.cards;
  // toMatchObject also compares the length of lists, so an empty list here demands a page that is
  // there and has no cards.
  if (cards) expect(submenu).toMatchObject(cards);
  else expect(submenu).toBeUndefined();
});

test("a menu of the oldest kind sells the same once it is published, and from then on at the prices that it gets", () => {
  const menu = joinMenu({ menustate: { ...tabMenu() } });
  const published = asPublished(menu);
  const dishesOf = (shown: typeof menu) => quickRecordsOf(shown).items.map(({ madeOf, ...dish }) => dish);
  expect(dishesOf(published)).toEqual(dishesOf(menu));
  const { id, cards } = Object.values(menu.submenus2!)[0]!;
  // This changes the card in kioskSubmenus alone. The new price shows because asPublished has
  // moved the older pages there and dropped submenus2.
  const dearer = withCard(published, id, cards![0]!.id, (card) => card && { ...card, price: 99 });
  expect(dishesOf(dearer).filter(({ price }) => price === 99)).toHaveLength(1);
});
