import { describe, expect, test } from "vitest";
import type { QuickCustomization, QuickItem } from "../menu-types";
import { indexQuickMenu, levelsOf } from "../quick/quick-tree";
import { checkGroup, groupFields, groupFormOf, newGroupForm, newRow, withGroupForm } from "./group-form";
import { checkItem, itemFields, itemFormOf, newItemForm, withItemForm } from "./item-form";
import { openGroupPlaces, openPlaces, placeBelow } from "./places";
import { readTypedPrice } from "./typed-price";

test.each([
  ["", 0],
  ["7.50", 7.5],
  ["7,50", 7.5],
  ["7,5", 7.5],
  [",5", 0.5],
  ["12.", 12],
  ["$12.50", 12.5],
  ["12,50 €", 12.5],
  ["12,-", 12],
  ["1250", 1250],
  ["1,250.00", 1250],
  ["1.250,00", 1250],
  ["1 250,00", 1250],
  ["1\u202f250", 1250],
  ["1'250.50", 1250.5],
  ["٧٫٥٠", 7.5],
  ["７.５０", 7.5],
  ["−0.50", -0.5],
  // either a thousand and more or a dish at 1.25
  ["1.250", undefined],
  ["1,250", undefined],
  ["12 50", undefined],
  ["7.50.", undefined],
  ["1e3", undefined],
  ["free", undefined],
  ["$", undefined],
  [".", undefined],
])("a price typed as %j", (typed, price) => {
  expect(readTypedPrice(typed)).toBe(price);
});

const fish: QuickItem = { id: "fish", name: "Fish", level: "category" };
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
    expect(places.map(({ label }) => label)).toEqual(["New category", "In Fish", "Below Salmon"]);
    const shown = levelsOf(indexQuickMenu(menu), ["fish"]);
    expect(shown[0]?.items.map(({ id }) => id)).toEqual(["salmon"]);
  });

  test("keeps what somebody else has changed while its form was open", () => {
    const opened = salmon();
    const form = { ...itemFormOf(opened), prep: "grill" };
    const stored = { ...opened, price: 16, description: "Wild" };
    expect(withItemForm(stored, { opened, form })).toEqual({ ...stored, prep: "grill" });
  });

  test("is not saved without a name or a parent, nor at a price that nobody can read", () => {
    const form = { ...newItemForm(placeBelow([], "level2")), title: " ", price: "1.250" };
    expect(Object.keys(checkItem(form))).toEqual(["title", "price", "parents"]);
    expect(checkItem({ ...form, price: "-5" }).price).toBe("A price cannot be below 0.");
  });
});

describe("a group of options", () => {
  const place = openGroupPlaces([fish, salmon()]).at(-1)!.place;
  const form = {
    ...newGroupForm(place),
    rows: [newRow({ label: "Lemon" }), newRow({ label: "Dill", price: 1 })],
  };

  test("shows for its dish, whether that has sizes or not", () => {
    const customizations = [{ id: "cus_1", ...groupFields(form) }];
    const large: QuickItem = { id: "large", level: "level2", parentIds: ["salmon"], parentLevel: "level1" };
    const groupsOn = (path: string[], ...items: QuickItem[]) =>
      levelsOf(indexQuickMenu({ items, customizations }), path).flatMap(({ groups }) => groups);
    expect(groupsOn(["fish", "salmon"], fish, salmon())).toHaveLength(1);
    expect(groupsOn(["fish", "salmon", "large"], fish, salmon(), large)).toHaveLength(1);
  });

  test.each([
    ["more than there are", { minNumber: "3" }, "minNumber"],
    ["no parent", { place: { ...place, parents: [] } }, "parents"],
    ["nothing to choose from", { rows: [newRow()] }, "options"],
  ])("cannot ask for %s", (_, change, field) => {
    expect(checkGroup(form)).toBeUndefined();
    expect(checkGroup({ ...form, ...change })).toHaveProperty(field);
  });

  test("keeps another till's new price, and what its form does not show", () => {
    const stored: QuickCustomization = {
      id: "cus_1",
      level: "level3",
      startCellNumber: 4,
      options: [
        { id: "a", label: "Lemon", price: 1, receiptFontScale: 120, prep: "cold" },
        { label: "Dill" },
      ],
    };
    const opened = groupFormOf(stored);
    const [lemon, dill] = opened.rows;
    const next = withGroupForm(
      { ...stored, options: [{ ...stored.options![0]!, price: 2 }, stored.options![1]!] },
      { opened, form: { ...opened, rows: [{ ...lemon!, label: "Lime", prep: "" }, dill!] } },
    );
    expect(next).toMatchObject({
      startCellNumber: 4,
      options: [
        { id: "a", label: "Lime", price: 2, receiptFontScale: 120 },
        { id: dill!.id, label: "Dill" },
      ],
    });
    expect(next.options![0]).not.toHaveProperty("prep");
  });
});
