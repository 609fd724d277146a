import { MENU } from "./dishes";
import { categoryId } from "./quick-menu";

/**
 * How the counter's menu stands on the screen: large cells, in rows as each category needs them, so that its cards fill the
 * screen once a dish is open.
 */

const STEPS = { widthStepPct: 0.12, heightStepPct: 0.2 };
const COLUMNS = 7;

const AREAS = ["m2RectBlue", "m2RectGreen", "m2RectRed", "m2RectPurple", "m2RectOrange", "m2RectTeal"];

/** Rows of levels 1, 2 and so on, five in all. */
const ROWS: Record<string, number[]> = {
  Burgers: [1, 3, 1],
  "Bowls and Plates": [1, 2, 1, 1],
  Drinks: [1, 1, 3],
};
const USUAL_ROWS = [1, 2, 2];

export function layoutOfView() {
  return layout(USUAL_ROWS);
}

/** By the keys of the contexts. */
export function layoutsOfCategories(): [contextKey: string, layout: object][] {
  return MENU.map(({ name }) => [`cat:${categoryId(name)}`, layout(ROWS[name] ?? USUAL_ROWS)]);
}

function layout(rows: readonly number[]) {
  const { widthStepPct: width, heightStepPct: height } = STEPS;
  const area = (left: number, top: number, cols: number, lines: number) => ({
    visible: lines > 0,
    leftPct: left * width,
    topPct: top * height,
    leftCol: left,
    topRow: top,
    widthPct: cols * width,
    heightPct: Math.max(1, lines) * height,
    colSpan: cols,
    rowSpan: Math.max(1, lines),
    cols,
    rows: Math.max(1, lines),
  });
  let above = 0;
  const levels = AREAS.map((id, index) => {
    const top = Math.min(4, above);
    above += rows[index] ?? 0;
    return [id, area(1, top, COLUMNS, rows[index] ?? 0)] as const;
  });
  return {
    schemaVersion: 2,
    type: "m2_blue_page",
    gridStep: { colPct: width * 100, rowPct: height * 100, ...STEPS },
    rects: Object.fromEntries([["m2RectYellow", area(0, 0, 1, 5)], ...levels]),
  };
}
