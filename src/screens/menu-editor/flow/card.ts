import { firstText, textOf, wordOf } from "../../../base/text";
import { behaviorOf, type Does, doesOf, nameOf, pageOf } from "../../../services/menu/rules/cards/behavior";
import { linkOfId } from "../../../services/menu/rules/cards/links";
import type { CardLevel, MenuCard } from "../../../services/menu/rules/menu-types";
import { priceOf, readMenuPrice } from "../../../services/menu/rules/prices";
import { sizeOf } from "../../../services/menu/rules/quick/quick-entries";
import { defaultMeasure, MEASURES, ownPriceIn } from "../../../services/menu/rules/quick/quick-tree";
import type { StockedThing } from "../../../services/menu/rules/stock/out-of-stock";
import { isOpener } from "../../../services/menu/rules/stock/stock-list";
import { readKitchenTexts } from "../../../services/orders/rules/items/kitchen-texts";
import type { PathEntry } from "../../../services/orders/rules/items/line";
import type { FlowMenu } from "./flow";

/** What a card is, says and costs, whatever was chosen. */

/** What a tap on a card brings to the dish that is put together. */
export type Part = "item" | "extra" | "choice" | "step" | "nothing";

const PARTS: Record<Does, Part> = {
  sells: "item",
  opens: "item",
  "opens or picks": "item",
  "opens or sells": "item",
  "sells without a page": "item",
  leads: "item",
  step: "step",
  choice: "choice",
  extra: "extra",
  measures: "extra",
  nothing: "nothing",
};

export const partOf = (card: MenuCard) => PARTS[doesOf(card, "photo")];

export const isStep = (card: MenuCard) => partOf(card) === "step";
export const isExtra = (card: MenuCard) => partOf(card) === "extra";

export const hasLevels = (card: MenuCard) => doesOf(card, "photo") === "measures" && !!card.levels;

/** The submenu that a card opens; empty for one that opens none. */
export const targetOf = (card: MenuCard) => pageOf(card, "photo");

/** In Admin Mode an old card can lead on that names its page only by its own id. */
export function adminTargetOf(card: MenuCard): string {
  const isNamed = behaviorOf(card) === "" && amountOf(card) === 0 && textOf(card.id).includes("cat_");
  return targetOf(card) || (isNamed ? linkOfId(card.id) : "");
}

/** What a NEXT card does: it opens this page, finishes the dish, or nothing. */
export function nextStepOf(card: MenuCard): { opens: string } | "finishes" | undefined {
  const target = targetOf(card);
  if (target !== "") return { opens: target };
  return wordOf(card.nextAction) === "open_submenu" ? undefined : "finishes";
}

export function isSoldOut(menu: FlowMenu, card: MenuCard): boolean {
  return canRunOut(card) && menu.isSoldOut(stockOf(card));
}

const CAN_RUN_OUT: Record<Part, boolean> = {
  item: true,
  extra: true,
  choice: true,
  step: false,
  nothing: false,
};

export const canRunOut = (card: MenuCard) => CAN_RUN_OUT[partOf(card)];

export function stockOf(card: MenuCard): StockedThing {
  const { id, prep } = card;
  return { kind: isOpener(card) ? "opener" : "item", id, title: nameOf(card), ...(prep && { prep }) };
}

export const amountOf = (card: MenuCard) => priceOf(card) ?? 0;

export interface Level {
  id: CardLevel;
  word: string;
  price: number;
}

export function levelsOf(card: MenuCard): Level[] {
  const { levels } = card;
  if (!hasLevels(card) || !levels) return [];
  return MEASURES.map(([id, priced, word]) => {
    const own = ownPriceIn(levels, priced);
    const price = own === undefined ? amountOf(card) : (readMenuPrice(own) ?? 0);
    return { id, word: firstText(levels[id], word), price };
  });
}

/** In this level, for an extra that has some. Nobody gets for nothing what has a price that cannot be read. */
export function hasPrice(card: MenuCard, level = defaultLevelOf(card)): boolean {
  const priced = MEASURES.find(([id]) => id === level)?.[1];
  const own = priced && ownPriceIn(card.levels, priced);
  return (own === undefined ? priceOf(card) : readMenuPrice(own)) !== undefined;
}

export const defaultLevelOf = (card: MenuCard) => (hasLevels(card) ? defaultMeasure(card) : undefined);

/** "Bacon Extra": the kitchen reads the level's word, too, and nobody reads that of the usual one. */
export function entryOf(card: MenuCard, levelId = defaultLevelOf(card)): PathEntry {
  const level = levelsOf(card).find(({ id }) => id === levelId);
  const word = level && level.id !== defaultLevelOf(card) ? ` ${level.word}` : "";
  const {
    printToKitchen: first,
    printToKitchenSecondLanguage: second,
    ...kitchen
  } = readKitchenTexts({ ...card });
  return {
    id: card.id,
    label: nameOf(card) + word,
    price: level?.price ?? amountOf(card),
    count: 1,
    ...sizeOf({ receiptFontScale: card.receiptFontScale ?? 0 }),
    ...kitchen,
    ...(first && { printToKitchen: first + word }),
    ...(second && { printToKitchenSecondLanguage: second + word }),
  };
}

/** What the line says when a default extra was taken off; nothing where the menu has no words for that. */
export function offEntryOf(card: MenuCard): PathEntry | undefined {
  const label = textOf(card.defaultOffLabel);
  if (label === "") return undefined;
  return {
    id: `default_off_${card.id}`,
    label,
    price: 0,
    count: 1,
    __src: "default_off",
    ...sizeOf({ receiptFontScale: card.receiptFontScale ?? 0 }),
    printToKitchen: firstText(card.defaultOffPrintToKitchen, label),
  };
}
