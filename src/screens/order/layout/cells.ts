import type { QuickGroup, QuickOption } from "../../../services/menu/rules/quick/quick-tree";

/** In which cell of its area each card stands. */

export interface PlacedCard {
  /** Names it on its level. */
  key: string;
  /** Names it wherever it stands: an option that several dishes have stands in the same cell in all of them. */
  id: string;
  /** It stands below other dishes, too. */
  isShared?: boolean;
  /** It was deleted: its cell stays empty. */
  isGone?: boolean;
  /** Of older menus: row × 10 + column on a page of 10 × 12 cells, of which the area is a part. */
  cellNumber?: number | undefined;
}

/** A card as the menu draws it: an option with its group. */
export interface CardName {
  id: string;
  group?: string | undefined;
}

export const cardKey = ({ id, group = "" }: CardName) => `${group}:${id}`;

/** By which the cell of an option is stored: a label, or a measure like "Light", names it only in its group. */
export function cellIdOf(group: Pick<QuickGroup, "id" | "addOn">, { id, isUnnamed }: QuickOption): string {
  return isUnnamed || (group.addOn && id !== group.id) ? `${group.id}_${id}` : id;
}

export interface CellGrid {
  cols: number;
  rows: number;
  /** The part of the old page that this area stands for. */
  bounds?: { startCol: number; endCol: number; startRow: number; endRow: number } | undefined;
}

/** What the restaurant has arranged in one area, by the ids of the cards. */
export interface StoredCells {
  cells: Readonly<Record<string, number>>;
  /** How many columns the area had by then; where missing, those that it has now. */
  columns: Readonly<Record<string, number>>;
  /** How many rows, where its cards needed more than it has: it keeps them when one of these is deleted. */
  rows: Readonly<Record<string, number>>;
}

export const NO_CELLS: StoredCells = { cells: {}, columns: {}, rows: {} };

/** By the keys of the cards. */
export type HeldCells = Readonly<Record<string, number>>;

export interface PlacedCells {
  /** By the place of each card in the list. Those for whom deleted ones leave no room stand below the last row. */
  cells: number[];
  /** More than the area has when its cards need them: all become lower. */
  rows: number;
}

/**
 * Rule by rule, the cards take a cell that the area has and where nobody stands: the one in which they stand on this
 * screen (`held`), row and column of the stored one, the number of the old page, the first free one.
 */
export function cellsOf(
  cards: readonly PlacedCard[],
  grid: CellGrid,
  stored: StoredCells,
  held: HeldCells = {},
): PlacedCells {
  const { cols } = grid;
  const left = cards.filter(({ isGone }) => !isGone);
  const kept = left.map(({ id }) => stored.rows[id] ?? 0);
  const rows = Math.max(grid.rows, Math.ceil(left.length / cols), ...kept);
  const room = Math.max(rows, Math.ceil(cards.length / cols)) * cols;
  const taken = new Set<number>();
  const cells = new Array<number>(cards.length).fill(-1);
  const claim = (cellOf: (card: PlacedCard) => number | undefined) => {
    for (const [at, card] of cards.entries()) {
      if (cells[at]! >= 0) continue;
      const cell = cellOf(card);
      if (cell === undefined || !(cell >= 0 && cell < room) || taken.has(cell)) continue;
      taken.add(cell);
      cells[at] = cell;
    }
  };
  claim(({ key }) => held[key]);
  claim(({ id }) => {
    const cell = Object.hasOwn(stored.cells, id) ? stored.cells[id]! : undefined;
    if (cell === undefined || !Number.isInteger(cell)) return undefined;
    const before = stored.columns[id] || cols;
    return cell % before < cols ? Math.floor(cell / before) * cols + (cell % before) : undefined;
  });
  claim(({ cellNumber }) =>
    cellNumber === undefined ? undefined : cellOfNumber(cellNumber, { ...grid, rows }),
  );
  let next = 0;
  claim(() => {
    while (taken.has(next)) next++;
    return next;
  });
  return { cells, rows };
}

/** Where they are drawn: who stands below the last row takes a cell that a deleted one has left, before all become lower. */
export function drawnCells(
  cards: readonly PlacedCard[],
  { cells, rows }: PlacedCells,
  { cols }: CellGrid,
): number[] {
  const isDrawn = (at: number) => !cards[at]!.isGone;
  const taken = new Set(cells.filter((_, at) => isDrawn(at)));
  let next = 0;
  return cells.map((cell, at) => {
    if (cell < rows * cols || !isDrawn(at)) return cell;
    while (taken.has(next)) next++;
    return next++;
  });
}

function cellOfNumber(cellNumber: number, { cols, rows, bounds }: CellGrid): number | undefined {
  if (!bounds) return undefined;
  const [column, row] = [cellNumber % 10, Math.floor(cellNumber / 10)];
  const isInside =
    column >= bounds.startCol && column <= bounds.endCol && row >= bounds.startRow && row <= bounds.endRow;
  const [localColumn, localRow] = [column - bounds.startCol, row - bounds.startRow];
  return isInside && localColumn < cols && localRow < rows ? localRow * cols + localColumn : undefined;
}

/**
 * Somebody has put a card into a cell. A new card stands there as the last one of its level. Without a card it is the level
 * that has lost or gained some, while all others are to stay where they stood.
 */
export interface Drop {
  key?: string;
  cell?: number;
  cards: readonly PlacedCard[];
  grid: CellGrid;
  /** Of the level before it lost a card, if these were more than the area has. */
  rows?: number;
  /** Where the cards stood on that screen, and what was stored of them then. */
  held: HeldCells;
  known: StoredCells;
}

/**
 * The cells that a drop saves, by the cards' ids: its own, that of the card it meets, as the two change places, and those
 * of all who would stand elsewhere at the next draw. Whoever got another cell meanwhile keeps that.
 */
export function cellsAfterDrop(stored: StoredCells, drop: Drop): Record<string, number> {
  const { key, cell = -1, cards, grid, known } = drop;
  const isAsKnown = ({ id }: PlacedCard) =>
    stored.cells[id] === known.cells[id] && stored.columns[id] === known.columns[id];
  const still = cards.filter((card) => Object.hasOwn(drop.held, card.key) && isAsKnown(card));
  const held = Object.fromEntries(still.map((card) => [card.key, drop.held[card.key]!]));
  const before = { ...grid, rows: drop.rows ?? grid.rows };
  const wanted = cellsOf(cards, before, stored, held).cells;
  const saved = new Map<string, number>();
  let moved: number[];
  if (key === undefined) {
    // where a shared card has a cell already, other dishes need it there
    const isPlaced = ({ id, isShared }: PlacedCard) => isShared === true && Object.hasOwn(stored.cells, id);
    moved = [...cards.keys()].filter(
      (index) => !Object.hasOwn(drop.held, cards[index]!.key) && !isPlaced(cards[index]!),
    );
  } else {
    const at = cards.findIndex((card) => card.key === key);
    if (at < 0) return {};
    const met = wanted.indexOf(cell);
    if (met >= 0) wanted[met] = wanted[at]!;
    wanted[at] = cell;
    moved = met >= 0 ? [at, met] : [at];
  }
  do {
    for (const index of moved) saved.set(cards[index]!.id, wanted[index]!);
    const next = cellsOf(cards, grid, withCells(stored, Object.fromEntries(saved), drop)).cells;
    moved = [...cards.keys()].filter((index) => {
      const { id, isShared } = cards[index]!;
      // below another dish a shared card would leave its place for that
      const stays = key === undefined && isShared === true;
      return next[index] !== wanted[index] && !saved.has(id) && !stays;
    });
  } while (moved.length > 0);
  return Object.fromEntries(saved);
}

export function withCells(
  { cells, columns, rows }: StoredCells,
  saved: Readonly<Record<string, number>>,
  drop: Pick<Drop, "grid" | "rows">,
): StoredCells {
  const size = sizesOf(saved, drop);
  return {
    cells: { ...cells, ...saved },
    columns: { ...columns, ...size.columns },
    rows: { ...rows, ...size.rows },
  };
}

/** What is stored beside the cells of a drop. */
export function sizesOf(
  saved: Readonly<Record<string, number>>,
  { grid, rows = 0 }: Pick<Drop, "grid" | "rows">,
) {
  const each = (value: number) => Object.fromEntries(Object.keys(saved).map((id) => [id, value]));
  return { columns: each(grid.cols), rows: each(rows) };
}
