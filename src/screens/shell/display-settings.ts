import { readNumber } from "../../base/money";
import { readText } from "../../base/store";

/** How this device shows orders, as its settings say. */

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

function readWithin(key: string, usual: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, readNumber(readText(key)) ?? usual));
}
