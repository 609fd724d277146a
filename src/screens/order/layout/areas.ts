import { readNumber } from "../../../base/money";
import { readJson } from "../../../base/store";
import { asRecord } from "../../../base/text";
import { Brain } from "../../../services/menu/brain";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";
import { rankOf } from "../../../services/menu/rules/quick/quick-levels";
import type { QuickTree } from "../../../services/menu/rules/quick/quick-tree";
import { type Area, arrangedAreas, defaultAreas, readSteps } from "./geometry";

/** Which arrangement of the areas holds now: that of the open category, else the view's own, else the usual one. */
export function areasOf(menu: QuickTree, category: string): Area[] {
  const own = category ? Brain.getViewLayout({ contextKey: `cat:${category}` })?.layout : undefined;
  const ofView = Brain.getViewLayout()?.layout;
  const steps = readSteps((own ?? ofView)?.gridStep);
  return arrangedAreas(own) ?? arrangedAreas(ofView) ?? defaultAreas(deepestLevelIn(menu, category), steps);
}

const deepest = new WeakMap<QuickTree, Map<string, number>>();

/** The last level on which anything of the category stands. */
function deepestLevelIn(menu: QuickTree, category: string): number {
  const known = deepest.get(menu) ?? new Map<string, number>();
  deepest.set(menu, known);
  const before = known.get(category);
  if (before !== undefined) return before;
  const seen = new Set<string>();
  const look = (id: string): number => {
    if (seen.has(id)) return 0;
    seen.add(id);
    const below = menu.below.get(id) ?? [];
    return below.reduce((most, { rank, record }) => Math.max(most, rank, look(record.id)), 0);
  };
  const answer = look(category);
  known.set(category, answer);
  return answer;
}

/** The part of the older page of 10 × 12 cells that a level stands for. Some devices keep other sizes. */
export function boundsOf(level: QuickLevel) {
  const yellow = savedSize("Yellow");
  const start = clamp(readNumber(yellow.startCol) ?? 0, 0, 9);
  const width = yellow.columns === undefined ? 1 : readNumber(yellow.columns) || 2;
  if (level === "category") {
    return { startCol: start, endCol: clamp(start + width - 1, start, 9), startRow: 0, endRow: 11 };
  }
  const rank = rankOf(level);
  if (rank > 3) return undefined;
  const saved = savedSize(["Blue", "Green", "Red"][rank - 1]!);
  const startRow = readNumber(saved.startRow) || (rank - 1) * 4;
  const endRow = Math.min(11, startRow + (readNumber(saved.rows) || 4) - 1);
  return { startCol: clamp(start + width, 0, 9), endCol: 9, startRow, endRow };
}

function savedSize(area: string): Record<string, unknown> {
  return readJson(`highlightSizes_menuColorHighlight${area}`, asRecord) ?? {};
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
