/** In which cell of its area each card stands. */

export interface PlacedCard {
  id: string;
  /** Of older menus: row × 10 + column on a page of 10 × 12 cells, of which the area is a part. */
  cellNumber?: number | undefined;
}

export interface CellGrid {
  cols: number;
  rows: number;
  /** The part of the old page that this area stands for. */
  bounds?: { startCol: number; endCol: number; startRow: number; endRow: number };
}

export interface PlacedCells {
  /** By the place of each card in the list. */
  cells: number[];
  /** More than the area has when its cards need them: all become lower. */
  rows: number;
}

/**
 * A cell that somebody gave a card comes first, then the number of older menus, then the first free cell. Cards with a
 * claim take their cells before the others fill the rest.
 */
export function placeCards(
  cards: readonly PlacedCard[],
  grid: CellGrid,
  saved: Readonly<Record<string, number>> = {},
): PlacedCells {
  const total = Math.max(grid.rows, Math.ceil(cards.length / grid.cols)) * grid.cols;
  const taken = new Set<number>();
  const cells = new Array<number>(cards.length).fill(-1);
  const claim = (cellOf: (card: PlacedCard) => number | undefined) => {
    for (const [at, card] of cards.entries()) {
      if (cells[at]! >= 0) continue;
      const cell = cellOf(card);
      if (cell === undefined || !Number.isInteger(cell) || cell < 0 || cell >= total || taken.has(cell))
        continue;
      taken.add(cell);
      cells[at] = cell;
    }
  };
  claim(({ id }) => (Object.hasOwn(saved, id) ? saved[id] : undefined));
  claim(({ cellNumber }) => (cellNumber === undefined ? undefined : cellOfNumber(cellNumber, grid)));
  let next = 0;
  claim(() => {
    while (taken.has(next)) next++;
    return next;
  });
  return { cells, rows: total / grid.cols };
}

function cellOfNumber(cellNumber: number, { cols, rows, bounds }: CellGrid): number | undefined {
  if (!bounds) return undefined;
  const [column, row] = [cellNumber % 10, Math.floor(cellNumber / 10)];
  const isInside =
    column >= bounds.startCol && column <= bounds.endCol && row >= bounds.startRow && row <= bounds.endRow;
  const [localColumn, localRow] = [column - bounds.startCol, row - bounds.startRow];
  return isInside && localColumn < cols && localRow < rows ? localRow * cols + localColumn : undefined;
}
