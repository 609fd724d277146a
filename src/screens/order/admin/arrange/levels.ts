import type { MenuPlace } from "../../../../services/menu/rules/editing/places";
import { QUICK_LEVELS, rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { getStanding } from "../../layout/areas";
import { changeArea } from "../../layout/arrange";
import type { Standing } from "../../layout/geometry";
import { withNextLevel } from "../../layout/next-level";
import { getQuickMenu } from "../../quick/menu";
import { change, getState } from "../../state";
import { tellSaving } from "../tell";

/** How many levels the open category has. */

const shownIn = (standing: Standing | undefined) =>
  QUICK_LEVELS.filter((level) => standing?.areas[level].isShown);

export function deepestShown(): number {
  return Math.max(1, ...shownIn(getStanding()).map(rankOf));
}

export async function addLevel(): Promise<void> {
  const before = getStanding();
  const next = before && withNextLevel(before);
  const level = next && shownIn(next).at(-1);
  if (level) await tellSaving(changeArea(level, next.areas[level]));
}

/** Something new stands there: in the open category it has to be seen. */
export async function showLevel({ level, parents }: Pick<MenuPlace, "level" | "parents">): Promise<void> {
  const isOpen = getState().picks?.path.some((id) => parents.includes(id));
  for (let tries = 0; isOpen && tries < 6 && deepestShown() < rankOf(level); tries++) await addLevel();
}

/** What stands on it stays in the menu, and comes back with the level. */
export async function removeLevel(): Promise<void> {
  const last = shownIn(getStanding()).at(-1);
  const { picks } = getState();
  if (!last || rankOf(last) <= 1) return;
  // nothing below it is open any more
  const isAbove = (id: string) => rankOf(getQuickMenu()?.items.get(id)?.level) < rankOf(last);
  if (picks) change({ picks: { ...picks, path: picks.path.filter(isAbove) } });
  await tellSaving(changeArea(last, { isShown: false }));
}
