import type { QuickCustomization } from "../../../services/menu/rules/menu-types";
import type { QuickRecords } from "../../../services/menu/rules/quick/quick-changes";
import { levelOf } from "../../../services/menu/rules/quick/quick-levels";
import { type QuickGroup, type QuickOption, toGroup } from "../../../services/menu/rules/quick/quick-tree";
import { cellIdOf } from "./cells";
import { AREA_IDS } from "./geometry";
import { cellsIn, type Placements } from "./placements";

/**
 * An option that is deleted leaves its cell empty, until a new one of its group takes it. Those behind it stand in other cells
 * below each dish that has them, so no cells that are stored for them could keep them all there: its group keeps the place.
 */

interface OptionPlace {
  cellId: string;
  /** Nothing where one was deleted. */
  option?: QuickOption | undefined;
}

const known = new WeakMap<QuickGroup, OptionPlace[]>();

export function placesOf(group: QuickGroup): OptionPlace[] {
  const before = known.get(group);
  if (before) return before;
  const left = group.options.map((option): OptionPlace => ({ cellId: cellIdOf(group, option), option }));
  const kept = (group.places ?? []).map((cellId) => {
    const at = left.findIndex((place) => place.cellId === cellId);
    return at < 0 ? { cellId } : left.splice(at, 1)[0]!;
  });
  const places = [...kept, ...left];
  known.set(group, places);
  return places;
}

/** The changed menu, in which groups keep the places of what they have lost. */
export function keepPlaces(menu: QuickRecords, changed: QuickRecords, stored: Placements): QuickRecords {
  const before = new Map(menu.customizations.map((record) => [record.id, record]));
  const customizations = changed.customizations.map((record) => {
    const was = before.get(record.id);
    return was && was !== record ? withPlaces(was, record, stored) : record;
  });
  return { ...changed, customizations };
}

function withPlaces(
  was: QuickCustomization,
  record: QuickCustomization,
  stored: Placements,
): QuickCustomization {
  const level = levelOf(record.level);
  // it stands nowhere
  if (!level) return record;
  const ids = (group: QuickCustomization) => placesOf(toGroup(group)).map(({ cellId }) => cellId);
  const [before, now] = [ids(was), ids({ ...record, places: [] })];
  const isNew = now.filter((cellId) => !before.includes(cellId));
  const { cells } = cellsIn(stored, AREA_IDS[level].gridId);
  // where one was put by hand, no other comes by itself
  const isFree = (cellId: string) => !now.includes(cellId) && !Object.hasOwn(cells, cellId);
  const places = before.map((cellId) => (isFree(cellId) && isNew.shift()) || cellId);
  const isUsual = !record.places && places.every((cellId, at) => cellId === now[at]);
  return isUsual ? record : { ...record, places };
}
