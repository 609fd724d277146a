import { readNumber } from "../../../../base/money";
import { firstText, recordOf } from "../../../../base/text";
import { type Does, doesOf, pageOf as pageOfCard } from "../../../menu/rules/cards/behavior";
import type { Menu } from "../../../menu/rules/cards/join";
import type {
  MenuCard,
  MenuCategory,
  QuickCustomization,
  QuickItem,
  QuickLevel,
} from "../../../menu/rules/menu-types";
import type { StockedThing } from "../../../menu/rules/stock/out-of-stock";

/** A view's whole menu, as the cloud has it. */
export interface ViewMenu {
  viewId: string;
  /** "m2" for a quick menu. A view without a type has that of its branch. */
  systemType?: string;
  /** The levels on which each dish of this view asks for a pick. */
  requiredLevels?: readonly string[];
  /** Of cards, joined from its documents. */
  menu: Menu;
  items: readonly QuickItem[];
  groups: readonly QuickCustomization[];
  /** A dish stands in each of its categories, as at the till. Platforms take it once. */
  isAsAtTill?: boolean;
}

/** What is translated: pages of cards. That of a category has its dishes, that of a dish its options. */
export interface Pages {
  categories: MenuCategory[];
  submenus: Record<string, { cards?: Card[] }>;
  /** What a dish offers beside the cards of its page. */
  choicesOf?(dish: Card, page: readonly Card[]): Card[];
}

export interface Card extends MenuCard {
  /** Made of a quick item below a dish: of each level one is picked. */
  pick?: { level: QuickLevel; isRequired: boolean };
  /** At the till it only belongs to a pick that not everybody takes. */
  isOfOnePick?: boolean;
  /** Made of a quick group: at the till only its options run out, whatever dish is called like it. */
  isQuickGroup?: boolean;
  /** Of its category, on which it stands: it runs out with that. */
  tab?: StockedThing;
}

/** The first of these fields that has text. */
export function fieldOf(entry: object, ...names: string[]): string {
  const fields = recordOf(entry);
  return firstText(...names.map((name) => fields[name]));
}

export { nameOf as titleOf } from "../../../menu/rules/cards/behavior";

export const doesOnline = (card: Card) => doesOf(card, "online");

/** The page that a card opens; empty for none. */
export const pageOf = (card: Card) => pageOfCard(card, "online");

const DISHES: Record<Does, boolean | "without a page"> = {
  sells: true,
  opens: true,
  "opens or sells": true,
  "sells without a page": "without a page",
  "opens or picks": false,
  leads: false,
  step: false,
  choice: false,
  extra: false,
  measures: false,
  nothing: false,
};

/** Among the cards of a category. */
export function isDish(card: Card): boolean {
  const isSold = DISHES[doesOnline(card)];
  return isSold === "without a page" ? pageOf(card) === "" : isSold;
}

/** Among the cards of a dish. What is picked or added is an option by itself. */
export type OptionKind = "choice" | "measures" | "picked" | "added" | "step" | "nothing";

const OPTIONS: Record<Does, OptionKind | "picked without a page"> = {
  sells: "picked",
  opens: "picked without a page",
  "opens or sells": "picked",
  "sells without a page": "picked without a page",
  "opens or picks": "nothing",
  leads: "nothing",
  step: "step",
  choice: "choice",
  extra: "added",
  measures: "measures",
  nothing: "nothing",
};

export function optionKindOf(card: Card): OptionKind {
  const kind = OPTIONS[doesOnline(card)];
  if (kind !== "picked without a page") return kind;
  return pageOf(card) === "" ? "picked" : "nothing";
}

/**
 * The page behind NEXT that each guest comes to at the restaurant's screen. Empty where the dish can be finished before it, or
 * another card leads elsewhere: then nobody has to see it.
 */
export function onlyNextPage(cards: readonly Card[]): string {
  const ways = cards.flatMap((card) => {
    const [does, page] = [doesOf(card, "photo"), pageOfCard(card, "photo")];
    if (does === "step") return page;
    return does === "sells" || page !== "" ? "" : [];
  });
  return new Set(ways).size === 1 ? ways[0]! : "";
}

/** A whole number; an emptied field is 0, nothing stands for a missing one and for what is no number. */
export function countOf(value: unknown): number | undefined {
  if (value === null || (typeof value === "string" && value.trim() === "")) return 0;
  const number = readNumber(value);
  return number === undefined ? undefined : Math.max(0, Math.floor(number));
}
