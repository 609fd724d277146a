import { type Place, placeOf } from "../../../services/menu/place";
import type { QuickItem } from "../../../services/menu/rules/menu-types";
import type { QuickTree } from "../../../services/menu/rules/quick/quick-tree";
import { areasIn, boundsOf } from "./areas";
import {
  type CellGrid,
  cardKey,
  cellsOf,
  drawnCells,
  type HeldCells,
  type PlacedCard,
  type PlacedCells,
} from "./cells";
import type { Area } from "./geometry";
import { cellsIn, getPlacements } from "./placements";

/**
 * Where cards stand on this screen. A newer menu or another tap on the way moves none of them under a finger, until the
 * gate lets another arrangement through.
 */

/** A level as it was drawn last. */
interface DrawnLevel {
  key: string;
  place: Place;
  cards: readonly PlacedCard[];
  grid: CellGrid;
  held: HeldCells;
}

let at = "";
/** By area and the path above it: what stands there changes, the way to it does not. */
let held = new Map<string, HeldCells>();
const drawn = new Map<string, DrawnLevel>();

export function placeCards(
  place: Place,
  area: Area,
  above: readonly string[],
  cards: readonly PlacedCard[],
): PlacedCells {
  const { key, grid, placed } = findCells(place, area, above, cards);
  const standing = Object.fromEntries(cards.map((card, index) => [card.key, placed.cells[index]!]));
  held.set(key, standing);
  drawn.set(area.gridId, { key, place, cards, grid, held: standing });
  return { ...placed, cells: drawnCells(cards, placed, grid) };
}

function findCells(place: Place, area: Area, above: readonly string[], cards: readonly PlacedCard[]) {
  const name = `${place.branch}/${place.viewId}`;
  if (at !== name) forgetCells();
  at = name;
  const { gridId, cols, rows } = area;
  const key = JSON.stringify([gridId, cols, rows, ...above]);
  const grid = { cols, rows, bounds: boundsOf(area.level) };
  const placed = cellsOf(cards, grid, cellsIn(getPlacements(place), gridId), held.get(key));
  return { key, grid, placed };
}

/** The categories as they stand, from the top left: the first is open at the start. */
export function categoriesInPlace(menu: QuickTree, viewId: string): QuickItem[] {
  const area = areasIn(menu, viewId).find(({ level }) => level === "category");
  if (!area) return [...menu.categories];
  const shown = menu.categories.filter(({ ofCards }) => !ofCards);
  const cards = shown.map((item) => ({ key: cardKey(item), id: item.id, cellNumber: item.cellNumber }));
  const { cells } = findCells(placeOf({ viewId }), area, [], cards).placed;
  const cellOf = new Map(shown.map((item, at) => [item, cells[at]!]));
  const placeIn = (item: QuickItem) => cellOf.get(item) ?? Number.MAX_VALUE;
  return [...menu.categories].sort((one, other) => placeIn(one) - placeIn(other));
}

/** What the restaurant has arranged holds from now on, everywhere or in one area. */
export function forgetCells(gridId?: string): void {
  const isLeft = (key: string) => gridId !== undefined && JSON.parse(key)[0] !== gridId;
  held = new Map([...held].filter(([key]) => isLeft(key)));
}

/** Where these cards of an area stand until it is told otherwise. */
export function holdCells(gridId: string, cells: HeldCells): void {
  const level = drawn.get(gridId);
  if (level) held.set(level.key, { ...level.held, ...cells });
}

/** For who arranges the cards. Nothing for an area that is not on screen. */
export function drawnLevel(gridId: string): DrawnLevel | undefined {
  return drawn.get(gridId);
}
