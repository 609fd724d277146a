/*
 * Replays taps on cards and checks what they lead to: the page on screen, the cart, the kitchen
 * texts, the printers and the messages. A small driver keeps the current flow, hands each tap to
 * the step functions and takes over the flow, line and message they return; changes of the menu go
 * through the same driver between taps. Cases from a JSON file cover the expected results one by
 * one, three tests set up situations of their own, and seeded random taps check rules that must
 * hold after every tap.
 */
import { expect, test } from "vitest";
import { readFlag } from "../../../base/text";
import { nameOf } from "../../../services/menu/rules/cards/behavior";
import { linkOf } from "../../../services/menu/rules/cards/links";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../../../services/menu/rules/menu-types";
import type { OrderLine } from "../../../services/orders/rules/items/line";
import { lineTexts } from "../../../services/orders/rules/items/line-texts";
import { cardFace } from "../cards/face";
import { awaitedBy, choiceOn, choicesOnWay, chosenOf } from "./choices";
import { cardsOn, type Flow, type FlowMenu, NO_FLOW, type Pick, shownPage } from "./flow";
import cases from "./flow-cases.json";
import { lineOf, soldOutOf } from "./line";
import {
  goBack,
  isHalfMade,
  keepFlow,
  openPage,
  type Step,
  tapAsAdmin,
  tapCard,
  withDefaults,
} from "./steps";

/** Somebody who takes orders by tapping cards, on a menu that others change. */
class Till {
  /**
   * Replaced by each step and not changed in place, so a test can keep an earlier flow and compare
   * it with the present one.
   */
  flow: Flow = NO_FLOW;
  lines: OrderLine[] = [];
  /**
   * Like `without`, it tells of the last step alone: a step that has nothing to say clears it.
   */
  says: string | undefined;
  without: string[] | undefined;
  readonly menu: FlowMenu;
  private isAdmin = false;
  private readonly soldOut = new Set<string>();

  constructor(
    private readonly categories: readonly MenuCategory[],
    pages: Record<string, MenuCard[]>,
  ) {
    const submenus = Object.entries(pages).map(([id, cards]): [string, MenuSubmenu] => [id, { id, cards }]);
    // One object for the whole life of the till. It asks the set at the time of each call, so a
    // sale that ends later is seen at the next tap.
    this.menu = {
      pages: Object.fromEntries(submenus),
      isSoldOut: ({ id, title }) => [id, title].some((name) => this.soldOut.has(name)),
    };
  }

  /**
   * "-Cheese:Blue" becomes card "Cheese", option "Blue" and takes one away. Without a colon the
   * option stays undefined, and a choice then ignores the tap.
   */
  tap(tap: string): void {
    const { menu, flow } = this;
    const category = this.categories.find(({ id }) => id === tap);
    const [id = "", option] = tap.replace(/^-/, "").split(":");
    // The order decides: a category opens only at the main menu, so inside a page a card with the
    // same id can still be tapped.
    if (tap === "Back") this.take(goBack(menu, flow));
    else if (tap === "Main Menu") this.take({ flow: NO_FLOW });
    else if (category && !shownPage(flow)) this.take(openPage(menu, flow, linkOf(category, true)));
    else if (this.isAdmin) this.take(tapAsAdmin(menu, flow, id));
    else this.take(tapCard(menu, flow, { id, option, takesOne: tap.startsWith("-") }));
  }

  /**
   * The menu changes first and the flow is held against it last, so a deleted page that is on
   * screen sends the flow back to the main menu with a message.
   */
  happens(news: Record<string, unknown>): void {
    const { pages } = this.menu as { pages: Record<string, MenuSubmenu> };
    if (news.soldOut) this.soldOut.add(news.soldOut as string);
    if (news.reload) this.flow = NO_FLOW;
    if (news.deleted) delete pages[news.deleted as string];
    for (const field of ["price", "options"]) {
      for (const [id, value] of Object.entries(news[field] ?? {})) {
        for (const page of Object.values(pages)) {
          // A changed card has to be a new object: what `choiceOn` has read is remembered per card
          // object, so options changed in place would go unnoticed.
          page.cards = page.cards!.map((card) => (card.id === id ? { ...card, [field]: value } : card));
        }
      }
    }
    if (news.admin === false) this.flow = withDefaults(this.menu, this.flow);
    // `??` lets a false through, which `||` would replace by the old mode; news without the field
    // leaves the mode as it is.
    this.isAdmin = (news.admin as boolean) ?? this.isAdmin;
    this.take(keepFlow(this.menu, this.flow));
  }

  private take({ flow, line, without, says }: Step): void {
    this.flow = flow;
    this.without = without;
    this.says = says;
    if (line) this.lines.push(line);
  }

  /** What is on screen, as the cases write it. */
  page(): string {
    // Brackets mark what is chosen, with a count above one, as in "[Egg x2]"; parentheses mark a
    // card that still waits for a choice. A picked item gets no mark, and neither does an extra
    // that was switched off.
    const { menu, flow } = this;
    const page = shownPage(flow);
    if (page === undefined) return this.categories.map(({ id }) => id).join(", ");
    return cardsOn(menu, page)
      .flatMap((card) => {
        const choice = choiceOn(page, card);
        const isOn = flow.picks.some(
          (pick) => pick.page === page && pick.card === card.id && pick.kind === "extra",
        );
        if (!choice) {
          const waits = awaitedBy(menu, flow, page, card).length > 0;
          return isOn ? `[${nameOf(card)}]` : waits ? `(${nameOf(card)})` : nameOf(card);
        }
        // Keyed by the id of the entry, which has the choice's key in it, and not by the option's
        // own id. A chosen option that has sold out is missing here, so it is written as not
        // chosen.
        const chosen = new Map(chosenOf(menu, flow, choice).map(({ entry }) => [entry.id, entry.count]));
        return choice.options.map(({ label, entry }) => {
          const count = chosen.get(entry.id) ?? 0;
          return count > 0 ? `[${label}${count > 1 ? ` x${count}` : ""}]` : label;
        });
      })
      .join(", ");
  }
}

const textsOf = (line: OrderLine, on: "screen" | "kitchen" = "screen") =>
  lineTexts(line, { on })
    .map(({ text }) => text)
    .join(", ");
/**
 * The dish comes first, then the parts in the order of the path; whatever has no extra routes is
 * left out.
 */
const printersOf = ({ name, path, extraPrinterRoutes = [] }: OrderLine) =>
  [{ label: name, extraPrinterRoutes }, ...path].flatMap(({ label, extraPrinterRoutes: to = [] }) =>
    to.length > 0 ? `${label}: ${to.join(", ")}` : [],
  );

test.each(cases.cases)("$name", (wanted) => {
  const { categories, pages } = structuredClone(cases.menus[wanted.menu as keyof typeof cases.menus]);
  const till = new Till(categories, pages as unknown as Record<string, MenuCard[]>);
  for (const tap of wanted.taps) typeof tap === "string" ? till.tap(tap) : till.happens(tap);
  const { lines, says } = till;
  const line = lines.at(-1);
  const found = {
    page: till.page(),
    cart: lines.map((one) => `${one.unitPrice.toFixed(2)} ${textsOf(one)}`),
    kitchen: lines.map((one) => textsOf(one, "kitchen")),
    ids: line?.path.map(({ id }) => id),
    printers: line && printersOf(line),
    says,
    without: till.without,
    half: isHalfMade(till.menu, till.flow),
  };
  const { name, menu, taps, ...rest } = wanted;
  // A case lists only the fields it cares about, and the others go unchecked. A message is the
  // exception: one that the case does not name fails it.
  expect(found).toMatchObject(rest);
  if (!("says" in wanted)) expect(says).toBeUndefined();
});

test("a card that stands nowhere on its page holds up no dish", () => {
  const position = { left: 0, right: 50, top: 0, bottom: 50 };
  const hidden = {
    id: "Size",
    behavior: "CHOICE",
    choiceKey: "size",
    required: true,
    options: [{ label: "S" }],
  };
  // Only Soup has a position, so `cardsOn` drops the required choice and the NEXT card alike. With
  // no step left to wait for, the tap on Soup sells it at once.
  const till = new Till([{ id: "Food", submenuId: "food" }], {
    food: [{ id: "Soup", price: 4, position }, hidden, { id: "Add", behavior: "NEXT" }] as MenuCard[],
  });
  for (const tap of ["Food", "Soup"]) till.tap(tap);
  expect(till.lines.map(({ name }) => name)).toEqual(["Soup"]);
});

test("a chosen card shows what its line will cost, whatever the menu says by then", () => {
  const { categories, pages } = structuredClone(cases.menus.diner);
  const till = new Till(categories, pages as unknown as Record<string, MenuCard[]>);
  const faces = () => {
    const shown = { menu: till.menu, flow: till.flow, page: "burger", textSize: 28, isAdminMode: false };
    return till.menu.pages.burger!.cards!.map((card) => cardFace(shown, card));
  };
  for (const tap of ["Food", "Burger", "Bacon:level3", "Bacon:level2", "Cheese:Blue"]) till.tap(tap);
  const before = faces();
  const options = [
    { label: "Cheddar", price: 2 },
    { label: "Blue", price: 4 },
  ];
  till.happens({ price: { Bacon: 3, Onion: 4 }, options: { Cheese: options } });
  // Cards, levels and options that are not chosen give no price here, so they may follow the new
  // menu; only the marked ones must keep the price of their tap.
  const chosen = (all: typeof before) =>
    all.map(({ price, isChosen, levels = [], options = [] }) => [
      isChosen && price,
      levels.flatMap((level) => (level.isChosen ? level.price : [])),
      options.flatMap((option) => (option.count > 0 ? option.price : [])),
    ]);
  expect(chosen(faces())).toEqual(chosen(before));
});

test("no more of a line is sold once something on it has run out", () => {
  const { categories, pages } = structuredClone(cases.menus.diner);
  // With a title unlike its id, Bacon can run out by title alone. The line says "Rashers Lots",
  // which is not that title, so the card has to be found by its id.
  const burger = pages.burger.map((card) => (card.id === "Bacon" ? { ...card, title: "Rashers" } : card));
  const till = new Till(categories, { ...pages, burger } as unknown as Record<string, MenuCard[]>);
  for (const tap of ["Food", "Burger", "Cooked:w", "Bacon:level3", "Add"]) till.tap(tap);
  const [line] = till.lines;
  expect(soldOutOf(till.menu, line!)).toEqual([]);
  // the counter's menu has other ids
  for (const soldOut of ["w", "Rashers"]) till.happens({ soldOut });
  expect(soldOutOf(till.menu, line!).sort()).toEqual(["Rashers Lots", "Well done"]);
});

/** The same every time. */
function createChance(seed: number): <Option>(options: readonly Option[]) => Option {
  let state = seed;
  return (options) => {
    // Seed 1 gives 48271 first, which picks index 1 of five options. The state never reaches 0
    // from the seeds used here, while a seed of 0 would stay there. The options must not be empty,
    // or the index is NaN.
    state = (state * 48271) % 2147483647;
    return options[state % options.length]!;
  };
}

/**
 * Level and count are left out, so an extra at another level is still the same pick.
 */
const nameOfPick = ({ kind, page, card, entry }: Pick) => JSON.stringify([kind, page, card, entry.id]);

/** Back brings these again, whatever was done with them. */
function isByItself({ menu }: Till, pick: Pick): boolean {
  const card = cardsOn(menu, pick.page).find(({ id }) => id === pick.card);
  return pick.kind === "off" || pick.kind === "choice" || (card !== undefined && readFlag(card.default));
}

test.each((["diner", "meals"] as const).flatMap((menu) => [1, 2, 3, 4, 5].map((seed) => ({ menu, seed }))))(
  "whoever taps at random loses nothing and pays for what is marked: $menu, seed $seed",
  ({ menu, seed }) => {
    const { categories, pages } = structuredClone(cases.menus[menu]);
    const till = new Till(categories, pages as unknown as Record<string, MenuCard[]>);
    const anyOf = createChance(seed);
    for (let taps = 0; taps < 400; taps++) {
      const before = till.flow;
      const cards: readonly MenuCard[] = cardsOn(till.menu, shownPage(before));
      const card = anyOf<MenuCard>(cards.length > 0 ? cards : categories);
      const options = card.options ?? [];
      const chosen = options.length > 0 ? anyOf(options) : undefined;
      const option = chosen ? `:${chosen.id ?? chosen.label}` : "";
      // Three of five chances are a plain tap, one takes away and one goes back.
      till.tap(anyOf([card.id + option, card.id + option, card.id + option, `-${card.id}${option}`, "Back"]));

      const { way, picks } = till.flow;
      const names = picks.map(nameOfPick);
      expect(names).toEqual([...new Set(names)]);
      const keys = choicesOnWay(till.menu, till.flow).map(({ key }) => key);
      // A choice without a page of its own belongs to the way as long as some page on it has its
      // key; any other pick needs its own page there.
      const isOnWay = ({ page, card: key }: Pick) => (page === "" ? keys.includes(key) : way.includes(page));
      expect(picks.filter((pick) => !isOnWay(pick))).toEqual([]);
      const sum = picks.reduce((total, { entry }) => total + entry.price, 0);
      // Before there is a dish no line exists, and the sum is then compared with itself.
      expect(lineOf(till.menu, till.flow)?.unitPrice ?? sum).toBeCloseTo(sum, 5);
      // A refused tap may lead to another page and add its defaults, but it must not drop a pick.
      if (till.says && way.length > 0)
        expect(names).toEqual(expect.arrayContaining(before.picks.map(nameOfPick)));

      // Back is tried only after a tap that led from one page to a new one without a message. It
      // must then restore the earlier picks, apart from those that defaults bring or change.
      if (way.length !== before.way.length + 1 || before.way.length === 0 || till.says) continue;
      const { flow } = goBack(till.menu, till.flow);
      const kept = (all: readonly Pick[]) => all.filter((pick) => !isByItself(till, pick)).map(nameOfPick);
      expect(kept(flow.picks)).toEqual(kept(before.picks));
    }
    // Without a single sale the run would have shown nothing about finished dishes.
    expect(till.lines.length).toBeGreaterThan(0);
  },
);
