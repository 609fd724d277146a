import { rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { getStanding } from "../../layout/areas";
import { changeArea } from "../../layout/arrange";
import { AREA_IDS, withNextLevel } from "../../layout/geometry";
import { getQuickMenu } from "../../quick/menu";
import { change, getState } from "../../state";
import { tellSaving } from "../tell";

/** How many levels the open category has. */

const shownLevels = () => {
  const { areas } = getStanding() ?? {};
  return (Object.keys(AREA_IDS) as (keyof typeof AREA_IDS)[]).filter((level) => areas?.[level].isShown);
};

export function deepestShown(): number {
  return Math.max(1, ...shownLevels().map(rankOf));
}

export async function addLevel(): Promise<void> {
  const before = getStanding();
  const next = before && withNextLevel(before);
  const level = next && shownLevelsIn(next).at(-1);
  if (level) await tellSaving(changeArea(level, next.areas[level]));
}

const shownLevelsIn = ({ areas }: NonNullable<ReturnType<typeof getStanding>>) =>
  (Object.keys(AREA_IDS) as (keyof typeof AREA_IDS)[]).filter((level) => areas[level].isShown);

/** What stands on it stays in the menu, and comes back with the level. */
export async function removeLevel(): Promise<void> {
  const last = shownLevels().at(-1);
  const { picks } = getState();
  if (!last || rankOf(last) <= 1) return;
  // nothing below it is open any more
  const isAbove = (id: string) => rankOf(getQuickMenu()?.items.get(id)?.level) < rankOf(last);
  if (picks) change({ picks: { ...picks, path: picks.path.filter(isAbove) } });
  await tellSaving(changeArea(last, { isShown: false }));
}
