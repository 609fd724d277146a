import { expect, test } from "vitest";
import { linkOf } from "../../../services/menu/rules/cards/links";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../../../services/menu/rules/menu-types";
import type { OrderLine } from "../../../services/orders/rules/items/line";
import { lineTexts } from "../../../services/orders/rules/items/line-texts";
import { nameOf } from "./card";
import { awaitedBy, choiceOn, chosenOf } from "./choices";
import { cardsOn, type Flow, type FlowMenu, NO_FLOW, shownPage } from "./flow";
import cases from "./flow-cases.json";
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
  flow: Flow = NO_FLOW;
  lines: OrderLine[] = [];
  says: string | undefined;
  readonly menu: FlowMenu;
  private isAdmin = false;
  private readonly soldOut = new Set<string>();

  constructor(
    private readonly categories: readonly MenuCategory[],
    pages: Record<string, MenuCard[]>,
  ) {
    const submenus = Object.entries(pages).map(([id, cards]): [string, MenuSubmenu] => [id, { id, cards }]);
    this.menu = { pages: Object.fromEntries(submenus), isSoldOut: ({ id }) => this.soldOut.has(id) };
  }

  tap(tap: string): void {
    const { menu, flow } = this;
    const category = this.categories.find(({ id }) => id === tap);
    const [id = "", option] = tap.replace(/^-/, "").split(":");
    if (tap === "Back") this.take(goBack(menu, flow));
    else if (tap === "Main Menu") this.take({ flow: NO_FLOW });
    else if (category && !shownPage(flow)) this.take(openPage(menu, flow, linkOf(category, true)));
    else if (this.isAdmin) this.take(tapAsAdmin(menu, flow, id));
    else this.take(tapCard(menu, flow, { id, option, takesOne: tap.startsWith("-") }));
  }

  happens(news: Record<string, unknown>): void {
    const { pages } = this.menu as { pages: Record<string, MenuSubmenu> };
    if (news.soldOut) this.soldOut.add(news.soldOut as string);
    if (news.reload) this.flow = NO_FLOW;
    if (news.deleted) delete pages[news.deleted as string];
    for (const [id, price] of Object.entries(news.price ?? {})) {
      for (const page of Object.values(pages)) {
        page.cards = page.cards!.map((card) => (card.id === id ? { ...card, price } : card));
      }
    }
    if (news.admin === false) this.flow = withDefaults(this.menu, this.flow);
    this.isAdmin = (news.admin as boolean) ?? this.isAdmin;
    this.take(keepFlow(this.menu, this.flow));
  }

  private take({ flow, line, says }: Step): void {
    this.flow = flow;
    this.says = says;
    if (line) this.lines.push(line);
  }

  /** What is on screen, as the cases write it. */
  page(): string {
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
    half: isHalfMade(till.menu, till.flow),
  };
  const { name, menu, taps, ...rest } = wanted;
  expect(found).toMatchObject(rest);
  if (!("says" in wanted)) expect(says).toBeUndefined();
});
