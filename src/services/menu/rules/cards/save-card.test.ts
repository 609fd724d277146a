/*
 * Runs edits of menu cards through the same functions the editor saves with, and compares the
 * whole menu that comes out. Most cases build a small menu, read a card into a form, change the
 * form and hand both to `withCardEntry` or `withCardPatch`. Later cases check which submenu a name
 * leads to, which form fields are refused and how picture addresses are made. The fixtures at the
 * top are shared by the tests, so results are compared with them and new menus are spread from
 * them.
 */
import { describe, expect, test } from "vitest";
import { type CardForm, cardFormOf, checkCard, NEW_SUBMENU, newCardForm } from "../editing/card-form";
import { newRow } from "../editing/group-form";
import { typedIn } from "../editing/item-form";
import type { MenuCard, QuickItem } from "../menu-types";
import { addOnGroup } from "../quick/quick-tree";
import type { Menu } from "./join";
import { buildImageUrlFromTemplate, withPicturesOf } from "./picture-template";
import { type CardEntry, submenuNamed, withCardEntry, withCardPatch } from "./save-card";
import { newSubmenuOf, readTarget, targetsOf, typedTargetsOf } from "./targets";

/**
 * The first option has no id on purpose, as older data may; the first test relies on it. The card
 * fills the left upper quarter, which decides where a new card finds room.
 */
const steak = {
  id: "steak",
  title: "Steak",
  price: 20,
  behavior: "CHOICE",
  choiceKey: "size",
  options: [
    { label: "Small", extraPrinterRoutes: ["grill"] },
    { id: "opt_l", label: "Large", price: 4, printToKitchen: "LG" },
  ],
  rules: { minNumber: 1, maxQuantity: 1, allowMultiple: false, maxOptions: 1 },
  extraPrinterRoutes: ["grill"],
  style: { titleColor: "#111111", menuFontSizePx: 40 },
  position: { left: 0, right: 50, top: 0, bottom: 50 },
} as MenuCard;
/**
 * It names the steak's key "size" beside a foreign one, so a renamed key has to be followed here
 * and "side" left alone.
 */
const next = { id: "next", behavior: "NEXT", dependsOnChoiceKeys: ["size", "side"] } as MenuCard;
const menu: Menu = {
  kioskMenuData: { categories: [] },
  kioskSubmenus: { grill: { id: "grill", name: "Grill", cards: [steak, next] } },
};
const spot = { page: "grill", id: "steak", madeAt: 1 };
const cardsOf = (menu: Menu) => menu.kioskSubmenus.grill!.cards!;

/**
 * The opened form stays as it was read and only the second one takes the patch. Saving goes by the
 * difference between the two, so an empty patch means that nobody changed anything.
 */
function edit(patch: (form: CardForm) => Partial<CardForm>): CardEntry {
  const form = cardFormOf(steak, "card");
  return {
    page: "grill",
    id: "steak",
    madeAt: 1,
    opened: { card: steak, form },
    form: { ...form, ...patch(form) },
  };
}

describe("the form of a card", () => {
  test("changes what was changed in it, and leaves what it does not show or others have changed", () => {
    const entry = edit(({ rows }) => ({
      choiceKey: "cut",
      titleColor: "#222222",
      routes: ["bar"],
      rows: [{ ...rows[0]!, label: "Little" }, rows[1]!, newRow({ id: "opt_x", label: "Huge", price: 9 })],
    }));
    // Somebody else has set 25 while the form was open. Both forms still say 20, so the price
    // counts as untouched and 25 has to survive the save.
    const shown = { ...steak, price: 25 };
    const there = { ...menu, kioskSubmenus: { grill: { id: "grill", cards: [shown, next] } } };
    const [card, step] = cardsOf(withCardEntry(there, entry));
    expect(card).toEqual({
      ...shown,
      choiceKey: "cut",
      extraPrinterRoutes: ["bar"],
      style: { titleColor: "#222222", menuFontSizePx: 40 },
      options: [
        // orders name it by its first label, which has become its id
        { id: "Small", label: "Little", extraPrinterRoutes: ["grill"] },
        steak.options![1],
        { id: "opt_x", label: "Huge", price: 9, default: false },
      ],
    });
    // Behavior is CHOICE before and after, so `withCardEntry` passes "size" and "cut" on to the
    // page's other cards as well.
    expect(step!.dependsOnChoiceKeys).toEqual(["cut", "side"]);
    // An unchanged form must not even give the option "Small" its missing id.
    expect(
      withCardEntry(
        menu,
        edit(() => ({})),
      ),
      "nothing was changed",
    ).toEqual(menu);
  });

  test("what the kitchen reads of a thing goes along with its name, also where no form shows it", () => {
    const off = { defaultOffLabel: "No nuts", defaultOffPrintToKitchen: "No nuts" };
    const nuts = { id: "steak", title: "Nuts", behavior: "OPTIONAL", default: true, ...off } as const;
    const there = { ...menu, kioskSubmenus: { grill: { id: "grill", cards: [nuts] } } };
    // The kitchen's text was equal to the old label, so it has to go: kept, it would still print
    // "No nuts" for "No milk".
    const [card] = cardsOf(withCardPatch(there, spot, { defaultOffLabel: "No milk" }));
    expect(card).toMatchObject({ defaultOffLabel: "No milk" });
    expect(card).not.toHaveProperty("defaultOffPrintToKitchen");
    // Types the new name in two stages, as a field reports it. "Mild" equals the label and follows
    // to "Hot" and then "Hot Sauce". "Hot" is equal only to the half-typed name, so it has to
    // stay, and an empty text stays empty.
    const renamed = (printToKitchen: string) => {
      let row = newRow({ label: "Mild", printToKitchen });
      for (const label of ["Hot", "Hot Sauce"]) row = { ...row, ...typedIn(row, "label", label) };
      return row.printToKitchen;
    };
    // its own text may read like a half-typed name
    expect(["Mild", "Hot", ""].map(renamed)).toEqual(["Hot Sauce", "Hot", ""]);
  });

  test("on the card itself its behavior can be taken away and given, and nothing else goes with it", () => {
    // A form reads an empty behavior as one that goes into the cart. `withCardPatch` therefore
    // puts "" into both forms, or the save would see a change and write more than the behavior.
    const without = withCardPatch(menu, spot, { behavior: "" });
    expect(cardsOf(without)[0]).toEqual({ ...steak, behavior: "" });
    // Options, key and rules were never removed, so giving the behavior back restores the very
    // same menu.
    expect(withCardPatch(without, spot, { behavior: "CHOICE" })).toEqual(menu);
    const named = withCardPatch(without, spot, { title: "Rib" });
    expect(cardsOf(named)[0]).toEqual({ ...steak, behavior: "", title: "Rib" });
  });

  test("an extra keeps its price when it is had in measures, until one of them gets its own", () => {
    const bacon = { id: "bacon", title: "Bacon", price: 1, behavior: "OPTIONAL" } as const;
    const there = { ...menu, kioskSubmenus: { grill: { id: "grill", cards: [bacon] } } };
    const at = { ...spot, id: "bacon" };
    const pricesOf = (menu: Menu) =>
      addOnGroup(cardsOf(menu)[0] as unknown as QuickItem).options.map(({ price }) => price);
    const measured = withCardPatch(there, at, { behavior: "OPTIONAL_WITH_LEVEL" });
    expect(pricesOf(measured)).toEqual([1, 1, 1]);
    // Only two of the levels are patched; the middle one keeps falling back to the card's price of
    // 1. "0" is a price of its own and must not be taken for an empty field.
    const priced = withCardPatch(measured, at, { levels: { price1: "0", price3: "1.5" } });
    expect(pricesOf(priced)).toEqual([0, 1, 1.5]);
  });

  // The stored null and the emptied field need different results, null and 0. That works only
  // because the form does not start out empty for this soup, so that emptying it is a change.
  test.each<[string, unknown, Partial<CardForm>, unknown]>([
    ["an older price that was not touched", null, {}, null],
    ["a dish made free stays free", null, { price: "" }, 0],
    ["a price that nobody could read is the one shown", "9,50", {}, 9.5],
  ])("%s", (_, price, patch, saved) => {
    const soup = { id: "steak", title: "Soup", price, basePrice: 4, behavior: "ADD_TO_CART" } as MenuCard;
    const there = { ...menu, kioskSubmenus: { grill: { id: "grill", cards: [soup] } } };
    const form = cardFormOf(soup, "card");
    const entry = { ...spot, opened: { card: soup, form }, form: { ...form, ...patch } };
    expect(cardsOf(withCardEntry(there, entry))).toEqual([{ ...soup, price: saved }]);
  });

  // Opened and saved form are one object here, so the number 9.5 comes from reading the stored
  // text and not from an edit.
  test.each([
    { behavior: "CHOICE", options: [{ id: "xl", label: "XL", price: "9,50" }] },
    { behavior: "OPTIONAL_WITH_LEVEL", levels: { level1: "Some", price1: "9,50" } },
  ])("a price that no till could read is the one shown, also within a card of $behavior", (more) => {
    const card = { id: "steak", title: "Soup", ...more } as unknown as MenuCard;
    const there = { ...menu, kioskSubmenus: { grill: { id: "grill", cards: [card] } } };
    const form = cardFormOf(card, "card");
    const [saved] = cardsOf(withCardEntry(there, { ...spot, opened: { card, form }, form }));
    expect(saved!.options?.[0]?.price ?? saved!.levels?.price1).toBe(9.5);
  });

  test("puts a new dish on a free place, with the submenu that it opens", () => {
    const form: CardForm = { ...newCardForm("card"), title: " Figs ", price: "7,50" };
    const opens = { behavior: "OPEN_SUBMENU", target: NEW_SUBMENU, newSubmenu: "Sauces & Dips" } as const;
    const entry = { page: "grill", id: "figs", madeAt: 1, form: { ...form, ...opens } };
    const once = withCardEntry(menu, entry);
    expect(cardsOf(once)[2]).toMatchObject({ title: "Figs", price: 7.5, targetSubmenuId: "sub_sauces_dips" });
    // The steak covers the left half of the top, so the first free place starts at 50.
    expect(cardsOf(once)[2]!.position).toMatchObject({ left: 50, top: 0 });
    expect(once.kioskSubmenus.sub_sauces_dips).toEqual({
      id: "sub_sauces_dips",
      name: "Sauces & Dips",
      cards: [],
    });
    // The second save finds the card by its id and the submenu by its name, so neither is made
    // again.
    expect(withCardEntry(once, entry), "saved twice").toEqual(once);
    // The dish stands on "Grill" itself. That page is passed over in the search by name, so a
    // second submenu of this name is made; saving again finds that one, as its id is not the
    // page's.
    const inside = { ...entry, form: { ...entry.form, newSubmenu: "Grill" } };
    const named = withCardEntry(menu, inside);
    expect(cardsOf(named)[2], "as the page it stands on").toMatchObject({ targetSubmenuId: "sub_grill" });
    expect(withCardEntry(named, inside)).toEqual(named);
    expect(submenuNamed(once, "sauces & dips ", 1).id).toBe("sub_sauces_dips");
    // Another name, but it would come to the same id as "Sauces & Dips", so it gets a number.
    expect(submenuNamed(once, "Sauces, Dips", 1).id).toBe("sub_sauces_dips_2");
    expect(targetsOf(once, "gone").map(({ label }) => label)).toEqual([
      "None",
      "Grill",
      "Sauces & Dips",
      "(Current) gone",
      "+ Create new submenu",
    ]);
  });

  test("the second combo's NEXT gets a page of its own, and who names the first one's hears whose it is", () => {
    const next = { id: "next", title: "Next", behavior: "NEXT", targetSubmenuId: "sub_next" } as MenuCard;
    const kioskSubmenus = {
      family: { id: "family", name: "Family Deal", cards: [next] },
      kids: { id: "kids", name: "Kids Deal", cards: [] },
      sub_next: { id: "sub_next", name: "Next", cards: [steak] },
    };
    // Gives the proposed name and then who uses the typed one, in the order in which
    // `newSubmenuOf` writes its two fields.
    const say = (page: string | undefined, id: string, newSubmenu = "") =>
      Object.values(newSubmenuOf({ ...menu, kioskSubmenus }, { page, id }, { title: " Next", newSubmenu }));
    expect(say("kids", "new")).toEqual(["Kids Deal, Next", ""]);
    expect(say("kids", "new", "next ")).toEqual(["Kids Deal, Next", "Family Deal"]);
    expect(say("family", "next", "Next"), "its own").toEqual(["Next", ""]);
    // Without a page there is no name to put in front, so the first try is "Next" again, still
    // taken, and the second is "Next 2".
    expect(say(undefined, "new")).toEqual(["Next 2", ""]);
  });

  test("a submenu is chosen by its name, also one of two that are called the same", () => {
    const drinks = { a: { id: "a", name: "Drinks" }, b: { id: "b", name: "Drinks" } };
    const targets = typedTargetsOf({ ...menu, kioskSubmenus: drinks });
    expect(targets.map(({ shown }) => shown)).toEqual(["Drinks", "Drinks (2)"]);
    // "Drinks" fits the label of both, and the last one wins. "Drink" is still being typed and
    // gives undefined, while "None " and an empty text mean no submenu, which is an empty id.
    const read = ["drinks (2)", "Drinks", "Drink", "None ", ""].map((typed) => readTarget(targets, typed));
    expect(read).toEqual(["b", "b", undefined, "", ""]);
  });

  test.each<[string, Partial<CardForm>, string[]]>([
    ["nothing", {}, []],
    ["no name", { title: " " }, ["title"]],
    ["a price that can mean two", { price: "1.250" }, ["price"]],
    ["a price on a note", { price: "x", behavior: "NOTE" }, []],
    ["no target", { behavior: "OPEN_SUBMENU" }, ["target"]],
    ["no name for a new one", { behavior: "NEXT", target: NEW_SUBMENU }, ["newSubmenu"]],
    ["a step that opens none", { behavior: "NEXT", nextAction: "ADD_TO_CART" }, []],
    ["no key", { choiceKey: "" }, ["choiceKey"]],
    ["no option", { rows: [newRow()] }, ["options"]],
    ["two of one", { minNumber: "2" }, ["minNumber"]],
    ["more than there are", { minNumber: "3", maxOptions: "0", allowMultiple: true }, ["minNumber"]],
    ["one twice", { minNumber: "3", maxOptions: "0", allowMultiple: true, maxQuantity: "2" }, []],
  ])("is refused or not: %s", (_, patch, fields) => {
    // The steak has two options, each to be had once. Three are too many for it, but with a
    // quantity of 2 there can be four, so three pass. A `maxOptions` of "0" sets no limit there.
    // Comparing the keys also proves that no other field is refused.
    expect(Object.keys(checkCard({ ...cardFormOf(steak, "card"), ...patch }, "card"))).toEqual(fields);
  });
});

test("pictures are called like their dishes, wherever these stand", () => {
  const template = "https://pictures.test/{title}.jpg?of={Title}";
  // In a replacement text "$&" would insert the placeholder again, so a title that has it must
  // come out as plain encoded characters. The placeholder is found in both spellings, and the
  // spaces around the title are dropped.
  expect(buildImageUrlFromTemplate(template, " Fish & Chips$& ")).toBe(
    "https://pictures.test/Fish%20%26%20Chips%24%26.jpg?of=Fish%20%26%20Chips%24%26",
  );
  // The second card has no title, so its id names the picture.
  const { menu: next, count } = withPicturesOf("img/{title}.png", menu);
  expect([count, cardsOf(next).map(({ imageUrl }) => imageUrl)]).toEqual([
    2,
    ["img/Steak.png", "img/next.png"],
  ]);
});
