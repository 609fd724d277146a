/*
 * Builds one menu whose submenus share names but differ in price, picture, letter case or links,
 * and checks how findDoubles groups them. Its answer goes on to joinedInto, while leadsOf reads
 * the same menu, so a change to one page can shift several expectations.
 */
import { expect, test } from "vitest";
import type { MenuCard } from "../menu-types";
import { findDoubles, joinedInto, leadsOf } from "./doubles";
import type { Menu } from "./join";

const page = (id: string, name: string, ...cards: Partial<MenuCard>[]) => ({
  id,
  name,
  cards: cards.map((card, at) => ({ id: `${id}_${at}`, title: "Card", ...card })),
});

const menuOf = (...pages: ReturnType<typeof page>[]): Menu => ({
  kioskMenuData: { categories: [{ id: "cat_a", name: "Dips", submenuId: "a" }] },
  kioskSubmenus: Object.fromEntries(pages.map((one) => [one.id, one])),
});

test("of submenus with one name only those go by themselves that say, cost and open the same", () => {
  const size = (id: string, price: number) => ({ options: [{ id, label: "Large", price }] });
  const menu = menuOf(
    page("a", "Sauces", size("x", 1), { openSubmenuId: "a" }),
    page("b", "Sauces", { ...size("y", 1), imageUrl: "" }, { submenuId: "b" }),
    page("dearer", "Sauces", size("x", 2), { openSubmenuId: "a" }),
    page("alike", "Sauces", size("z", 2), { openSubmenuId: "b" }),
    page("other", "sauces", size("x", 1), { openSubmenuId: "a" }),
    // they open each other, and only one way leads to a price
    page("one", "Round", { openSubmenuId: "two" }),
    page("two", "Round", { openSubmenuId: "one" }),
    page("three", "Round", { openSubmenuId: "dearer" }),
  );
  const doubles = findDoubles(menu, "b");
  // All four pages named "Sauces" have two cards, so "b" is kept because it is the one shown.
  // "dearer" opens "a" and "alike" opens "b"; as those two are equal, so are "dearer" and "alike".
  expect(doubles).toEqual([
    {
      name: "Sauces",
      kept: "b",
      others: [
        { id: "a", into: "b", isSame: true },
        { id: "dearer", into: "alike", isSame: true },
        { id: "alike", into: "b", isSame: false },
      ],
    },
    {
      name: "Round",
      kept: "one",
      others: [
        { id: "two", into: "one", isSame: true },
        { id: "three", into: "one", isSame: false },
      ],
    },
  ]);
  // "dearer" was to become "alike", which goes as well, so it is led on to "b".
  expect([...joinedInto(doubles, new Set(["dearer", "alike"]))]).toEqual([
    ["dearer", "b"],
    ["alike", "b"],
  ]);
  // The link from "a" to itself does not count; the two cards are in "dearer" and "other".
  expect(leadsOf(menu).get("a")).toEqual({ categories: ["Dips"], cards: ["Card", "Card"] });
});
