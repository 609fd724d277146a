/*
 * Keeps the cell numbers stored for cards, grid by grid, in memory and in two entries of the
 * device's store: one for the cells, one for columns and rows with their time and source.
 * getPlacements and keepPlacements share the one remembered arrangement, that of the last place
 * used. Both the store and a document go through readPlacements, which turns loose fields into
 * typed grids.
 */
import { readNumber } from "../../../base/money";
import { createSignal } from "../../../base/signal";
import { readJson, readText, writeJson } from "../../../base/store";
import { asRecord, isRecord, recordOf } from "../../../base/text";
import { menuPathFor } from "../../../services/menu/documents";
import type { Place } from "../../../services/menu/place";
import { NO_CELLS, type StoredCells } from "./cells";

/** The cells that the restaurant gave its cards, by the areas' grids. */
export type Placements = Readonly<Record<string, StoredCells>>;

/** Fires when another device has arranged the cards anew. */
export const placementsChanged = createSignal();

const copyKey = ({ branch, viewId }: Place) => `m2CellPlacementsV1:${branch}:${viewId}`;
const metaKey = ({ branch, viewId }: Place) => `m2CellPlacementsMetaV1:${branch}:${viewId}`;

let current: { place: string; placements: Placements } | undefined;

/**
 * The store is read only when the place differs from the last one. Until then callers get the same
 * object, so a new arrangement has to come in through keepPlacements.
 */
export function getPlacements(place: Place): Placements {
  const key = copyKey(place);
  if (current?.place !== key) {
    const { columns, rows } = readJson(metaKey(place), asRecord) ?? {};
    current = {
      place: key,
      placements: readPlacements({ placements: readJson(key, asRecord), columns, rows }),
    };
  }
  return current.placements;
}

/** Whether this device has them already. */
export const isArranged = (place: Place): boolean => readText(copyKey(place)) !== undefined;

export const cellsIn = (placements: Placements, gridId: string): StoredCells =>
  placements[gridId] ?? NO_CELLS;

/**
 * Swaps the last segment of the menu's path, so a path "a/b/c" becomes "a/b/m2CellPlacementsV1",
 * beside the menu.
 */
export const placementsPathFor = (place: Place) => menuPathFor(place).replace(/[^/]+$/, "m2CellPlacementsV1");

/** This device shows them from now on. */
export function keepPlacements(
  place: Place,
  placements: Placements,
  meta: { updatedAtMs: number; source: "cloud" | "cloud_empty" | "local" },
): void {
  const grids = Object.entries(placements);
  const each = (name: "columns" | "rows") =>
    Object.fromEntries(grids.map(([grid, stored]) => [grid, stored[name]]));
  writeJson(copyKey(place), Object.fromEntries(grids.map(([grid, { cells }]) => [grid, cells])));
  writeJson(metaKey(place), { ...meta, columns: each("columns"), rows: each("rows") });
  // Set last, so the next getPlacements returns this very object without reading the store again.
  current = { place: copyKey(place), placements };
}

/** From the fields of the document, which the device keeps apart. */
export function readPlacements({ placements, columns, rows }: Record<string, unknown>): Placements {
  const [widths, heights] = [recordOf(columns), recordOf(rows)];
  // The grids come from the cells alone: sizes stored for a grid without cells are dropped.
  const grids = Object.entries(recordOf(placements)).map(([grid, cells]): [string, StoredCells] => {
    const sizes = { columns: readNumbers(widths[grid]), rows: readNumbers(heights[grid]) };
    return [grid, { cells: readNumbers(cells), ...sizes }];
  });
  return Object.fromEntries(grids);
}

function readNumbers(stored: unknown): Record<string, number> {
  const numbers = Object.entries(isRecord(stored) ? stored : {}).flatMap(([id, value]) => {
    const number = readNumber(value);
    // Compared with undefined, since 0 is a real cell, the one at the top left.
    return number === undefined ? [] : [[id, number] as const];
  });
  return Object.fromEntries(numbers);
}
