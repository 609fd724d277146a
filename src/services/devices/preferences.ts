import { readNumber } from "../../base/money";
import { readText } from "../../base/store";
import { textOf } from "../../base/text";

/** How this device shows orders and menus, as its settings say. */

/** How many cards the board shows at once, and how large their type is. */
export interface GridSize {
  columns: number;
  rows: number;
  scale: number;
}

export const GRID_SETTINGS = "ps:orders";

export function readGridSize(): GridSize {
  return {
    columns: Math.round(readWithin(`${GRID_SETTINGS}Cols`, 4, 2, 12)),
    rows: Math.round(readWithin(`${GRID_SETTINGS}Rows`, 3, 2, 12)),
    scale: readWithin(`${GRID_SETTINGS}FontScale`, 1, 0.5, 1.6),
  };
}

export const DETAILS_SCALE = "ps:detailsFontScale";

/** How large the type is in the panel, where the selected order's guest and money stand. */
export function readDetailsScale(): number {
  return readWithin(DETAILS_SCALE, 1, 0.5, 1.6);
}

export const ITEM_BOX_COLOUR = "ps:itemBoxBg";
export const CARD_TEXT_SCALE = "ps:m2FontScale";
export const CART_TEXT_SCALE = "ps:m2CartScale";

/** The ground of the cards on the order screen, and how large their type and that of its cart is. */
export function readOrderScreenLook(): { itemBoxColour: string; cardScale: number; cartScale: number } {
  const colour = textOf(readText(ITEM_BOX_COLOUR));
  return {
    itemBoxColour: /^#[\da-f]{6}$/i.test(colour) ? colour : "#ffffff",
    cardScale: readScale(CARD_TEXT_SCALE, 0.9),
    cartScale: readScale(CART_TEXT_SCALE, 1.35),
  };
}

function readScale(key: string, usual: number): number {
  const scale = readNumber(readText(key)) ?? usual;
  return scale >= 0.5 && scale <= 1.6 ? scale : usual;
}

function readWithin(key: string, usual: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, readNumber(readText(key)) ?? usual));
}
