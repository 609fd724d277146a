import { firstText, recordOf, textOf, wordOf } from "../../../../base/text";
import type { CardBehavior, MenuCard, MenuCategory } from "../menu-types";
import { priceOf } from "../prices";

/** What a card does, for every screen that sells it. */

export type Does =
  /** It finishes the dish. A page that it still names plays no part. */
  | "sells"
  /** It is picked and opens its page. Without one nothing happens; online there is always something to order. */
  | "opens"
  /** Without a page it waits for a step beside it, where there is one. */
  | "opens or picks"
  | "opens or sells"
  /** Online a card that only leads to a page is no dish. */
  | "sells without a page"
  /** It opens its page and is no part of the dish. */
  | "leads"
  /** It goes on or finishes the dish, and costs nothing by itself. */
  | "step"
  | "choice"
  | "extra"
  /** An extra that is had in three measures. */
  | "measures"
  | "nothing";

interface Row {
  /** The order screen, which makes a quick menu of the cards. */
  till: Does;
  /** The menu editor, for staff and guests. */
  photo: Does;
  /** The restaurant's own page and delivery platforms. */
  online: Does;
}

/** Cards without a behaviour differ by their price; "other" are words of other programs. */
const CARDS: Record<CardBehavior | "priced" | "other", Row> = {
  ADD_TO_CART: { till: "sells", photo: "sells", online: "sells" },
  ADD_TO_CART_DIRECT: { till: "sells", photo: "opens or picks", online: "opens or sells" },
  TOGGLE: { till: "sells", photo: "opens or picks", online: "opens or sells" },
  priced: { till: "sells", photo: "opens or picks", online: "opens or sells" },
  "": { till: "leads", photo: "opens or picks", online: "sells without a page" },
  OPEN_SUBMENU: { till: "opens", photo: "opens", online: "opens" },
  CATEGORY: { till: "opens", photo: "opens or picks", online: "nothing" },
  NEXT: { till: "step", photo: "step", online: "step" },
  CHOICE: { till: "choice", photo: "choice", online: "choice" },
  OPTIONAL: { till: "extra", photo: "extra", online: "extra" },
  OPTIONAL_WITH_LEVEL: { till: "measures", photo: "measures", online: "measures" },
  NOTE: { till: "leads", photo: "nothing", online: "nothing" },
  other: { till: "opens", photo: "opens or picks", online: "opens or sells" },
};

export function doesOf(card: MenuCard, where: keyof Row): Does {
  return CARDS[kindOf(card)][where];
}

function kindOf(card: MenuCard): keyof typeof CARDS {
  const word = behaviorOf(card);
  if (word !== "") return Object.hasOwn(CARDS, word) ? (word as CardBehavior) : "other";
  // somebody wrote a price also where nobody can read it
  if ((priceOf(card) ?? 1) > 0) return "priced";
  return saysCategory(card) ? "CATEGORY" : "";
}

/** In one spelling: other programs write "open submenu", too. */
export function behaviorOf({ behavior }: { behavior?: unknown }): string {
  return textOf(behavior).toUpperCase().replace(/\s+/g, "_");
}

/** Whether an entry is marked as a category, in one of the ways in which programs do it. */
export function saysCategory(entry: MenuCard | MenuCategory): boolean {
  const { id, behavior, isCategory, type }: Record<string, unknown> = recordOf(entry);
  return (
    [behavior, type].some((word) => wordOf(word) === "category") ||
    isCategory === true ||
    textOf(id).startsWith("cat_")
  );
}

/** What somebody says of a card beside its name, price and looks. */
export type CardPart =
  /** The page that it opens. */
  | "page"
  /** Whether it goes on to a page or ends the dish, and after which choices it is there. */
  | "step"
  | "options"
  /** Whether it is on the dish unless the guest says no. */
  | "extra"
  | "levels";

const PARTS: Record<CardBehavior, readonly CardPart[]> = {
  "": [],
  ADD_TO_CART: [],
  ADD_TO_CART_DIRECT: [],
  TOGGLE: [],
  OPEN_SUBMENU: ["page"],
  // its forms ask for the page by themselves
  CATEGORY: [],
  NEXT: ["step"],
  CHOICE: ["options"],
  OPTIONAL: ["extra"],
  OPTIONAL_WITH_LEVEL: ["extra", "levels"],
  NOTE: [],
};

/** The forms ask for what a kind of card has. All else is not saved with it. */
export function hasPart(behavior: string, part: CardPart): boolean {
  return Object.hasOwn(PARTS, behavior) && PARTS[behavior as CardBehavior].includes(part);
}

/** What a card names as its page, also where it does something else by now. */
export function namedPageOf(card: MenuCard | MenuCategory): string {
  const { targetSubmenuId, submenuId, openSubmenuId, targetSubmenu } = card;
  return firstText(targetSubmenuId, submenuId, openSubmenuId, targetSubmenu);
}

/** What goes on to the page that its card names. */
const OPENS_PAGE: Record<Does, boolean> = {
  sells: false,
  opens: true,
  "opens or picks": true,
  "opens or sells": true,
  "sells without a page": true,
  leads: true,
  step: true,
  choice: false,
  extra: false,
  measures: false,
  nothing: false,
};

/** The submenu that a tap on the card opens there; empty for none. */
export function pageOf(card: MenuCard, where: keyof Row): string {
  const does = doesOf(card, where);
  const isFinish = does === "step" && wordOf(card.nextAction) === "add_to_cart";
  return OPENS_PAGE[does] && !isFinish ? namedPageOf(card) : "";
}

export function categoryNameOf({ id, name, title, label }: MenuCategory & { label?: string }): string {
  return firstText(name, title, label, id);
}

export function nameOf({
  id,
  title,
  name,
  label,
}: Pick<MenuCard, "id" | "title" | "name" | "label">): string {
  return firstText(title, name, label, id);
}
