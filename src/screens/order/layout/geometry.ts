import { readNumber } from "../../../base/money";
import { isRecord } from "../../../base/text";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";

/**
 * The menu is divided into areas, one for the categories and one for each level. Their places are fractions of the
 * whole, and each has as many equal cells as its size has steps: so every screen shows the same cells.
 */

export interface Steps {
  width: number;
  height: number;
}

export const DEFAULT_STEPS: Steps = { width: 0.12, height: 0.1 };

export interface Rect {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Area {
  level: QuickLevel;
  /** By which stored arrangements name the area and its cells. */
  id: string;
  gridId: string;
  rect: Rect;
  cols: number;
  rows: number;
}

const AREAS: readonly Pick<Area, "level" | "id" | "gridId">[] = [
  { level: "category", id: "m2RectYellow", gridId: "m2LevelYellowGrid" },
  { level: "level1", id: "m2RectBlue", gridId: "submenu2Grid" },
  { level: "level2", id: "m2RectGreen", gridId: "m2Level2Grid" },
  { level: "level3", id: "m2RectRed", gridId: "m2Level3Grid" },
  { level: "level4", id: "m2RectPurple", gridId: "m2Level4Grid" },
  { level: "level5", id: "m2RectOrange", gridId: "m2Level5Grid" },
  { level: "level6", id: "m2RectTeal", gridId: "m2Level6Grid" },
];

/** Rows of levels 1 to 6, by how many levels there are. */
const DEFAULT_ROWS: Record<number, readonly number[]> = {
  3: [4, 3, 3],
  4: [3, 3, 2, 2],
  5: [2, 2, 2, 2, 2],
  6: [2, 2, 2, 2, 1, 1],
};

/**
 * The areas of a view or category that nobody has arranged. `deepest` is the last level that something stands on: it
 * has room from the start, so that nothing moves when it opens.
 */
export function defaultAreas(deepest: number, steps = DEFAULT_STEPS): Area[] {
  const rows = DEFAULT_ROWS[Math.min(6, Math.max(3, deepest))]!;
  let top = 0;
  return AREAS.slice(0, rows.length + 1).map((area, at) => {
    if (at === 0) return withCells(area, { left: 0, top: 0, width: 0.12, height: 1 }, steps);
    const height = rows[at - 1]! / 10;
    const rect = { left: 0.12, top, width: 0.84, height };
    top += height;
    return withCells(area, rect, steps);
  });
}

/** The areas as somebody has arranged them; nothing for a layout of another kind. */
export function arrangedAreas(layout: unknown): Area[] | undefined {
  if (!isRecord(layout) || layout.type !== "m2_blue_page" || !isRecord(layout.rects)) return undefined;
  const steps = readSteps(layout.gridStep);
  const { rects } = layout;
  const areas = AREAS.flatMap((area) => {
    const stored = rects[area.id];
    if (!isRecord(stored) || stored.visible === false) return [];
    return withCells(area, readRect(stored, steps), steps);
  });
  return areas.some(({ level }) => level === "level1") ? areas : undefined;
}

/** Steps of an area's cells, from 5 to 50 percent. */
export function readSteps(stored: unknown): Steps {
  const record = isRecord(stored) ? stored : {};
  const read = (value: unknown, otherwise: number) =>
    Math.min(0.5, Math.max(0.05, readNumber(value) || otherwise));
  return {
    width: read(record.widthStepPct ?? record.w, DEFAULT_STEPS.width),
    height: read(record.heightStepPct ?? record.h, DEFAULT_STEPS.height),
  };
}

function readRect(stored: Record<string, unknown>, steps: Steps): Rect {
  const fraction = (value: unknown) => Math.min(1, Math.max(0, readNumber(value) ?? 0));
  // a size follows the steps, a place is free
  const size = (span: unknown, step: number, stated: unknown) => {
    const units = readNumber(span);
    return units === undefined
      ? Math.max(step, fraction(stated))
      : Math.min(1, Math.max(1, Math.round(units)) * step);
  };
  const width = size(stored.colSpan, steps.width, stored.widthPct);
  const height = size(stored.rowSpan, steps.height, stored.heightPct);
  const left = fraction(stored.leftPct ?? (readNumber(stored.leftCol) ?? 0) * steps.width);
  const top = fraction(stored.topPct ?? (readNumber(stored.topRow) ?? 0) * steps.height);
  return { left: Math.min(left, 1 - width), top: Math.min(top, 1 - height), width, height };
}

function withCells(area: Pick<Area, "level" | "id" | "gridId">, rect: Rect, steps: Steps): Area {
  // two fractions that mean seven steps are 6.999999 of them
  const count = (size: number, step: number) => Math.max(1, Math.ceil(size / step - 1e-6));
  const cols = area.level === "category" ? 1 : count(rect.width, steps.width);
  return { ...area, rect, cols, rows: count(rect.height, steps.height) };
}
