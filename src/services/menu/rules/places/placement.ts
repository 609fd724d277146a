import { readNumber } from "../../../../base/money";
import { isRecord, recordOf } from "../../../../base/text";
import type { CardPosition, MenuData, MenuSubmenu } from "../menu-types";

/**
 * Cards stand in a grid of 10 × 12 cells, counted row by row from 0, or at four percentages, each measured inward
 * from its own edge. Quick views go by the cell, card views by the position; whoever reads a menu finds both.
 */

const DEFAULT_CELL_GRID = { columns: 10, rows: 12 };

const { columns, rows } = DEFAULT_CELL_GRID;
const CELL_WIDTH = 100 / columns;
const CELL_HEIGHT = 100 / rows;

/** Positions are kept with six decimals, so a card's edge can lie this far before its own cell. */
const ROUNDING = 1e-6;

export type PlacedBy = "cellNumber" | "position";

interface Placed {
  cellNumber?: number;
  position?: CardPosition;
  /** Oldest form of `position`. */
  positionPct?: unknown;
  style?: unknown;
}

/** The card or category with both forms of its place, made from the one that counts. */
export function normalizeEntityPlacement<Entity extends Placed>(entity: Entity, prefer: PlacedBy): Entity {
  if (!isRecord(entity)) return entity;
  const position = positionOf(entity);
  const number = readNumber(entity.cellNumber);
  const cellNumber = number === undefined ? undefined : Math.floor(number);
  if (position && (prefer === "position" || cellNumber === undefined)) {
    return { ...entity, position, cellNumber: cellNumber ?? positionToCellNumber(position) };
  }
  if (cellNumber === undefined) return { ...entity, position: undefined };
  return { ...entity, cellNumber, position: cellNumberToPosition(cellNumber) };
}

/** A cell outside the grid has the place of the nearest one. */
function cellNumberToPosition(cellNumber: number): CardPosition {
  const cell = clamp(Math.floor(cellNumber), 0, columns * rows - 1);
  const row = Math.floor(cell / columns);
  const column = cell % columns;
  return {
    left: toPercent(column * CELL_WIDTH),
    right: toPercent(100 - (column + 1) * CELL_WIDTH),
    top: toPercent(row * CELL_HEIGHT),
    bottom: toPercent(100 - (row + 1) * CELL_HEIGHT),
  };
}

/** The cell in which the position's top left corner lies. */
function positionToCellNumber({ left, top }: CardPosition): number {
  const column = clamp(Math.floor((left + ROUNDING) / CELL_WIDTH), 0, columns - 1);
  const row = clamp(Math.floor((top + ROUNDING) / CELL_HEIGHT), 0, rows - 1);
  return row * columns + column;
}

/** Where it stands, in whichever form that is stored. */
export function positionOf({ position, positionPct, style }: Placed): CardPosition | undefined {
  const [older, drawn] = [recordOf(positionPct), recordOf(style)];
  const first = (...stored: unknown[]) =>
    stored.map((one) => readNumber(one)).find((one) => one !== undefined);
  if (position || first(older.left, older.top) === undefined) return normalizePosition(position);
  const left = first(older.left) ?? 0;
  const top = first(older.top) ?? 0;
  // the oldest cards have a size in place of the far edges; without one they reach as far as there is room
  const width = first(older.width, older.widthPct, drawn.widthPct, drawn.width) ?? 100 - left;
  const height = first(older.height, older.heightPct, drawn.heightPct, drawn.height) ?? 100 - top;
  const right = first(older.right) ?? 100 - left - width;
  const bottom = first(older.bottom) ?? 100 - top - height;
  return normalizePosition({ left, top, right, bottom });
}

/** An edge that is no number is 0: else nobody would see the card. Without any it stands nowhere. */
function normalizePosition(position: unknown): CardPosition | undefined {
  const { left, right, top, bottom } = recordOf(position);
  const edges = [left, right, top, bottom].map((edge) => readNumber(edge));
  if (edges.every((edge) => edge === undefined)) return undefined;
  const [l = 0, r = 0, t = 0, b = 0] = edges.map((edge) => toPercent(edge ?? 0));
  return { left: l, right: r, top: t, bottom: b };
}

export function normalizeKioskMenuData(menuData: MenuData | undefined, prefer: PlacedBy): MenuData {
  if (!menuData) return { categories: [], cards: [] };
  return { ...menuData, categories: placeAll(menuData.categories, prefer) };
}

export function normalizeSubmenuMap(
  submenus: Record<string, MenuSubmenu> | undefined,
  prefer: PlacedBy,
): Record<string, MenuSubmenu> {
  return Object.fromEntries(
    Object.entries(submenus ?? {}).map(([id, submenu]) => [
      id,
      isRecord(submenu) ? { ...submenu, cards: placeAll(submenu.cards, prefer) } : submenu,
    ]),
  );
}

function placeAll<Entity extends Placed>(entities: Entity[] | undefined, prefer: PlacedBy): Entity[] {
  return Array.isArray(entities) ? entities.map((entity) => placeOnce(entity, prefer)) : [];
}

/** By what they were made of: a card that has not changed is not drawn anew. */
const placed: Record<PlacedBy, WeakMap<Placed, Placed>> = {
  cellNumber: new WeakMap(),
  position: new WeakMap(),
};

function placeOnce<Entity extends Placed>(entity: Entity, prefer: PlacedBy): Entity {
  if (!isRecord(entity)) return entity;
  const made = (placed[prefer].get(entity) as Entity | undefined) ?? normalizeEntityPlacement(entity, prefer);
  placed[prefer].set(entity, made);
  return made;
}

function toPercent(value: number): number {
  return clamp(Math.round(value * 1e6) / 1e6, 0, 100);
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
