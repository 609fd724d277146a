import type { QuickLevel } from "./menu-types";
import type { QuickTree } from "./quick-tree";

/**
 * What is open and chosen in a quick menu. The levels on screen, the line in the cart and what a reload shows follow
 * from it.
 */
export interface QuickPicks {
  /** The open category, then at most one item a level, downwards. */
  path: readonly string[];
  /**
   * By group, in the order of the taps. An empty list is "nothing", a missing group was not seen yet. A list, as keys
   * like "30" would change their order.
   */
  chosen: Readonly<Record<string, readonly QuickChoice[]>>;
  /** The line that taps change: opened from the cart, or just sold. */
  edit?: { dish: string; isOpened: boolean };
}

export interface QuickChoice {
  id: string;
  count: number;
}

/** At the start nothing is open; the screen then opens the first category. */
export const NO_PICKS: QuickPicks = { path: [], chosen: {} };

/** The menu as it is now: what is sold out can be seen, but not chosen. */
export interface QuickMenu extends QuickTree {
  isSoldOut(thing: { id?: string; title?: string; prep?: string }): boolean;
}

/** A card on a level. An option is a card of its group. */
export interface QuickCard {
  id: string;
  option?: string;
  /** Takes one off an option that can be had several times. */
  isLess?: boolean;
}

export interface QuickTap {
  picks: QuickPicks;
  /** What happens to the cart: a new line, a change of the line being edited, the end of its edit, or nothing. */
  does?: "add" | "change" | "end";
  /** What cannot be had; nothing else happens then. */
  soldOut?: string;
}

/** What a tap on a card does. */
export function tapCard(_menu: QuickMenu, _picks: QuickPicks, _card: QuickCard): QuickTap {
  throw new Error("not built yet");
}

/** What is still to be chosen, and beside which levels that is said. */
export interface MissingChoice {
  levels: QuickLevel[];
  text: string;
}

export function findMissing(
  _menu: QuickMenu,
  _picks: QuickPicks,
  _requiredLevels: readonly string[],
): MissingChoice[] {
  throw new Error("not built yet");
}
