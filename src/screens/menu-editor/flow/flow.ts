import type { CardLevel, MenuCard, MenuSubmenu } from "../../../services/menu/rules/menu-types";
import type { StockedThing } from "../../../services/menu/rules/stock/out-of-stock";
import type { PathEntry } from "../../../services/orders/rules/items/line";

/** A dish that is being put together. The marks on the cards, the line and its price follow from it. */
export interface Flow {
  /** Submenus; the last is on screen, and one can come twice. Empty: the main menu. */
  way: readonly string[];
  /** In the order of the taps. */
  picks: readonly Pick[];
}

export interface Pick {
  /** "off" is a default extra that was switched off. */
  kind: "item" | "extra" | "off" | "choice";
  /** Its submenu; "" for a choice that counts on every page with its key. */
  page: string;
  /** The card's id, for a choice its key. */
  card: string;
  /** What the line will say, at the price of the tap. */
  entry: PathEntry;
  /** Of an extra. */
  level?: CardLevel;
  /** The place on the way of the first page that it opened. */
  opened?: number;
}

/** The menu as it is now. */
export interface FlowMenu {
  pages: Readonly<Record<string, MenuSubmenu>>;
  isSoldOut(thing: StockedThing): boolean;
}

export const NO_FLOW: Flow = { way: [], picks: [] };

/** The submenu on screen; nothing at the main menu. */
export function shownPage({ way }: Flow): string | undefined {
  return way.at(-1);
}

export function hasPage({ pages }: FlowMenu, page: string): boolean {
  return Object.hasOwn(pages, page);
}

/** One without a place among placed ones cannot be seen: it demands nothing, and no dish waits for it. */
export function cardsOn(menu: FlowMenu, page: string | undefined): readonly MenuCard[] {
  const cards = page !== undefined && hasPage(menu, page) ? (menu.pages[page]!.cards ?? []) : [];
  const placed = cards.filter(({ position }) => position);
  return placed.length > 0 ? placed : cards;
}
