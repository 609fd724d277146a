import { QUICK_LEVELS, rankOf } from "../../../services/menu/rules/quick/quick-levels";
import type { Standing } from "./geometry";

/** Two fractions that mean the same edge differ in their last digits. */
const NEARLY = 1e-6;

/** One level more, below the last one; over its last row where there is no room. Nothing when there are six. */
export function withNextLevel({ steps, areas }: Standing): Standing | undefined {
  const last = QUICK_LEVELS.findLast((level) => areas[level].isShown) ?? "level1";
  const next = QUICK_LEVELS[rankOf(last) + 1];
  if (!next) return undefined;
  const below = Math.min(1, areas[last].top + areas[last].rows * steps.height + 0.02);
  const units = (size: number, step: number) => Math.max(1, Math.floor(size / step + 0.5 + NEARLY));
  const rows = units(Math.min(0.25, (1 - below) * 0.8), steps.height);
  const cols = units(0.84, steps.width);
  const [width, height] = [Math.min(1, cols * steps.width), rows * steps.height];
  const place = { left: Math.min(0.12, 1 - width), top: Math.min(below, 1 - height), width, height };
  return { steps, areas: { ...areas, [next]: { ...place, cols, rows, isShown: true } } };
}
