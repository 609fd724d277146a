import { readNumber } from "../../../base/money";
import { isRecord, recordOf } from "../../../base/text";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";
import { QUICK_LEVELS } from "../../../services/menu/rules/quick/quick-levels";

/**
 * The menu is divided into areas, one for the categories and one for each level. Their places are fractions of the
 * whole, and each has as many equal cells as its size has steps: so every screen shows the same cells.
 */

export interface Steps {
  width: number;
  height: number;
}

export const DEFAULT_STEPS: Steps = { width: 0.12, height: 0.1 };

interface Rect {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** An area as somebody has placed it. Its size follows the steps, its place does not. */
export interface StandingArea extends Rect {
  cols: number;
  rows: number;
  isShown: boolean;
}

/** How the areas stand: the opening of a category changes it, a drawing does not. */
export interface Standing {
  steps: Steps;
  areas: Readonly<Record<QuickLevel, StandingArea>>;
}

/** An area on the screen. */
export interface Area {
  level: QuickLevel;
  /** By which stored arrangements name the area and its cells. */
  id: string;
  gridId: string;
  rect: Rect;
  cols: number;
  rows: number;
}

export const AREA_IDS: Readonly<Record<QuickLevel, Pick<Area, "id" | "gridId">>> = {
  category: { id: "m2RectYellow", gridId: "m2LevelYellowGrid" },
  level1: { id: "m2RectBlue", gridId: "submenu2Grid" },
  level2: { id: "m2RectGreen", gridId: "m2Level2Grid" },
  level3: { id: "m2RectRed", gridId: "m2Level3Grid" },
  level4: { id: "m2RectPurple", gridId: "m2Level4Grid" },
  level5: { id: "m2RectOrange", gridId: "m2Level5Grid" },
  level6: { id: "m2RectTeal", gridId: "m2Level6Grid" },
};

/** Rows of levels 1 to 6, by how many levels there are. */
const DEFAULT_ROWS: Record<number, readonly number[]> = {
  3: [4, 3, 3],
  4: [3, 3, 2, 2],
  5: [2, 2, 2, 2, 2],
  6: [2, 2, 2, 2, 1, 1],
};

const LEVEL_COLS = 7;

/**
 * The areas of a view or category that nobody has arranged. `deepest` is the last level that something stands on: it
 * has room from the start, so that nothing moves when it opens.
 */
function defaultAreas(deepest: number): Standing["areas"] {
  const levels = DEFAULT_ROWS[Math.min(6, Math.max(3, deepest))]!;
  let above = 0;
  return eachLevel((_level, rank) => {
    if (rank === 0) return { left: 0, top: 0, width: 0.12, height: 1, cols: 1, rows: 10, isShown: true };
    const rows = levels[rank - 1] ?? 1;
    const top = Math.min(9, above) / 10;
    above += rows;
    const place = { left: 0.12, top, width: 0.84, height: rows / 10 };
    return { ...place, cols: LEVEL_COLS, rows, isShown: rank <= levels.length };
  });
}

function eachLevel<Made>(make: (level: QuickLevel, rank: number) => Made): Record<QuickLevel, Made> {
  return Object.fromEntries(QUICK_LEVELS.map((level, rank) => [level, make(level, rank)])) as Record<
    QuickLevel,
    Made
  >;
}

/** What was stored of the areas; nothing for a layout of another kind, or one that has only steps. */
function readAreas(layout: unknown): Record<string, unknown> | undefined {
  if (!isRecord(layout) || layout.type !== "m2_blue_page" || !isRecord(layout.rects)) return undefined;
  return layout.rects;
}

export interface Opening {
  /** The layouts of the category and of the view, as they are stored. */
  own?: unknown;
  ofView?: unknown;
  /** The last level on which anything of the category stands. */
  deepest: number;
  /** How the areas stand so far. Without it all seven are taken from the layouts: at a start, or when one is news. */
  before?: Standing | undefined;
}

/** How the areas stand once a category is open. An area of which nothing is stored stays as it stands. */
export function openAreas({ own, ofView, deepest, before }: Opening): Standing {
  const steps = readSteps(recordOf(own).gridStep ?? recordOf(ofView).gridStep);
  const arranged = readAreas(own);
  const stored = arranged ?? (before ? undefined : readAreas(ofView)) ?? {};
  const usual = defaultAreas(3);
  const isArranged = QUICK_LEVELS.some((level, rank) => rank > 0 && isRecord(arranged?.[AREA_IDS[level].id]));
  // at a start, too: the view's areas may have no room for them
  const needsDeeper = !isArranged && deepest > 3;
  const standing = needsDeeper ? defaultAreas(deepest) : (before?.areas ?? usual);
  const areas = eachLevel((level, rank): StandingArea => {
    if (rank === 0 && before) return before.areas.category;
    const isUsual = (standing === before?.areas ? usual : standing)[level].isShown;
    const record = needsDeeper && rank > 0 ? undefined : stored[AREA_IDS[level].id];
    const area = isRecord(record)
      ? readArea(record, steps, isUsual)
      : { ...standing[level], isShown: isUsual };
    // without these two nothing could be sold
    return rank <= 1 ? { ...area, isShown: true } : area;
  });
  return { steps, areas };
}

/** Steps of an area's cells, from 5 to 50 percent. */
function readSteps(stored: unknown): Steps {
  const record = recordOf(stored);
  const read = (value: unknown, otherwise: number) =>
    Math.min(0.5, Math.max(0.05, readNumber(value) || otherwise));
  return {
    width: read(record.widthStepPct ?? record.w, DEFAULT_STEPS.width),
    height: read(record.heightStepPct ?? record.h, DEFAULT_STEPS.height),
  };
}

function readArea(stored: Record<string, unknown>, steps: Steps, isUsual: boolean): StandingArea {
  const fraction = (value: unknown) => Math.min(1, Math.max(0, readNumber(value) ?? 0));
  const units = (span: unknown, size: unknown, step: number) =>
    Math.max(1, Math.round(readNumber(span) ?? fraction(size) / step));
  const cols = units(stored.colSpan, stored.widthPct, steps.width);
  const rows = units(stored.rowSpan, stored.heightPct, steps.height);
  return {
    left: fraction(stored.leftPct ?? (readNumber(stored.leftCol) ?? 0) * steps.width),
    top: fraction(stored.topPct ?? (readNumber(stored.topRow) ?? 0) * steps.height),
    width: fraction(stored.widthPct ?? cols * steps.width),
    height: fraction(stored.heightPct ?? rows * steps.height),
    cols,
    rows,
    isShown: typeof stored.visible === "boolean" ? stored.visible : isUsual,
  };
}

/** Two fractions that mean the same edge differ in their last digits. */
const NEARLY = 1e-6;

interface Edges {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The areas as they fit on the screen. What does not loses whole columns and rows here, and nowhere else. */
export function areasOnScreen({ steps, areas }: Standing): Area[] {
  const shown = QUICK_LEVELS.filter((level) => areas[level].isShown);
  const edges = eachLevel((level): Edges => {
    const { left, top, cols, rows } = areas[level];
    const [right, bottom] = [left + cols * steps.width, top + rows * steps.height];
    return { left, top, right: Math.min(1, right), bottom: Math.min(1, bottom) };
  });
  const { category, ...levels } = edges;
  for (const own of Object.values(levels)) if (isOver(own, category)) own.left = category.right;
  return shown.map((level): Area => {
    const others = shown.filter((other) => other !== level && other !== "category");
    if (level !== "category") for (const other of others) makeWay(areas[level], edges[level], edges[other]);
    const { left, top, right, bottom } = edges[level];
    const columns = fit(right - left, areas[level].cols, steps.width);
    const lines = fit(bottom - top, areas[level].rows, steps.height);
    const rect = {
      left: Math.max(0, Math.min(left, 1 - columns.size)),
      top: Math.max(0, Math.min(top, 1 - lines.size)),
      width: columns.size,
      height: lines.size,
    };
    return {
      level,
      ...AREA_IDS[level],
      rect,
      cols: level === "category" ? 1 : columns.count,
      rows: lines.count,
    };
  });
}

/** Larger steps lay no level over one that it left free. Two that somebody has put over each other stay so. */
function makeWay(placed: Rect, own: Edges, other: Edges): void {
  if (!isOver(own, other)) return;
  if (placed.top + placed.height <= other.top + NEARLY) own.bottom = other.top;
  else if (placed.left + placed.width <= other.left + NEARLY) own.right = other.left;
}

function isOver(one: Edges, other: Edges): boolean {
  return (
    one.left < other.right - NEARLY &&
    other.left < one.right - NEARLY &&
    one.top < other.bottom - NEARLY &&
    other.top < one.bottom - NEARLY
  );
}

/** What stands at the very edge can still be seen. */
const LEAST_ROOM = 0.05;

function fit(room: number, units: number, step: number): { size: number; count: number } {
  const size = Math.min(1, units * step);
  if (room >= size - NEARLY) return { size, count: Math.ceil(size / step - NEARLY) };
  const count = Math.floor(room / step + NEARLY);
  // a row that is lower than it should be lies over no other level
  return count > 0 ? { size: count * step, count } : { size: Math.max(LEAST_ROOM, room), count: 1 };
}

/** As a layout keeps an area, and the steps that its size counts. */
export function areaRecord(area: StandingArea, steps: Steps) {
  const { left, top, width, height, cols, rows, isShown } = area;
  return {
    visible: isShown,
    leftPct: left,
    topPct: top,
    widthPct: width,
    heightPct: height,
    leftCol: Math.round(left / steps.width),
    topRow: Math.round(top / steps.height),
    colSpan: cols,
    rowSpan: rows,
    cols,
    rows,
  };
}

export function stepsRecord({ width, height }: Steps) {
  const percent = { colPct: Math.round(width * 100), rowPct: Math.round(height * 100) };
  return { ...percent, widthStepPct: width, heightStepPct: height };
}
