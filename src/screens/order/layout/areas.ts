import { readNumber } from "../../../base/money";
import { readJson } from "../../../base/store";
import { asRecord } from "../../../base/text";
import { getViewLayout } from "../../../services/menu/layouts";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";
import { rankOf } from "../../../services/menu/rules/quick/quick-levels";
import type { QuickTree } from "../../../services/menu/rules/quick/quick-tree";
import { type Area, areasOnScreen, openAreas, type Standing } from "./geometry";

/** How the areas stand now. They go by the layouts of the open category and of its view, as this device has them. */

interface Opened {
  viewId: string;
  category: string;
  deepest: number;
}

let opened: Opened = { viewId: "", category: "", deepest: 0 };
let standing: Standing | undefined;
let areas: Area[] = [];

/** Only another category, or more levels in it, makes them others. */
export function areasOf(menu: QuickTree, viewId: string, category: string): Area[] {
  const next: Opened = { viewId, category, deepest: deepestLevelIn(menu, category) };
  const isSame = Object.entries(next).every(([name, value]) => opened[name as keyof Opened] === value);
  if (standing && isSame) return areas;
  const before = viewId === opened.viewId ? standing : undefined;
  opened = next;
  setStanding(standingIn(next, before));
  return areas;
}

function standingIn({ viewId, category, deepest }: Opened, before: Standing | undefined): Standing {
  const own = category ? getViewLayout({ viewId, contextKey: contextOf(category) })?.layout : undefined;
  return openAreas({ own, ofView: getViewLayout({ viewId })?.layout, deepest, before });
}

/** As they would stand if this category were open. */
export function areasIn(menu: QuickTree, viewId: string, category = opened.category): readonly Area[] {
  if (standing && viewId === opened.viewId && category === opened.category) return areas;
  return areasOnScreen(standingIn({ viewId, category, deepest: deepestLevelIn(menu, category) }, standing));
}

/** The levels that a category shows. Nobody can choose what stands on another one, so nothing there is asked for. */
export function shownLevels(menu: QuickTree, viewId: string, category: string): QuickLevel[] {
  return areasIn(menu, viewId, category).map(({ level }) => level);
}

export const contextOf = (category: string) => `cat:${category}`;

/** The next drawing takes all of them from the layouts. */
export function forgetAreas(): void {
  standing = undefined;
}

/** For who arranges them. Nothing before the first drawing. */
export function getStanding(): Standing | undefined {
  return standing;
}

/** Holds until another category opens, or a layout is news. */
export function setStanding(next: Standing): void {
  standing = next;
  areas = areasOnScreen(next);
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
