import { editQuickMenu } from "../../../services/menu/edits/quick-records";
import type { Saving } from "../../../services/menu/edits/unsent";
import type { Place } from "../../../services/menu/place";
import type { QuickCustomization, QuickItem, QuickLevel } from "../../../services/menu/rules/menu-types";
import { type QuickRecords, quickChangesOf } from "../../../services/menu/rules/quick/quick-changes";
import { levelOf } from "../../../services/menu/rules/quick/quick-levels";
import {
  indexQuickMenu,
  levelsOf,
  parentsOf,
  type QuickTree,
  wayTo,
} from "../../../services/menu/rules/quick/quick-tree";
import { areasIn, boundsOf } from "./areas";
import { type GridDrop, keepCells, withDrop } from "./arrange";
import { cardKey, cellsAfterDrop, cellsOf, type PlacedCard } from "./cells";
import { keepPlaces, placesOf } from "./option-places";
import { cellsIn, getPlacements } from "./placements";

/**
 * Changes the menu so that no card moves but those that the change is about, on any till. Cards that nobody has arranged
 * stand in the menu's order: they would close up, or make way.
 */
export function editInPlace(place: Place, change: (menu: QuickRecords) => QuickRecords): Promise<Saving> {
  return editQuickMenu(place, (menu) => {
    const changed = keepPlaces(menu, change(menu), getPlacements(place));
    // first: other tills hear of the cells before they hear of the menu, and no card jumps there and back
    keepCells(place, cellsToKeep(place, menu, changed)).catch((error) =>
      console.warn("[ADMIN] Cards may close up:", error),
    );
    return changed;
  });
}

/** What is open above a level, and the level. */
interface Opened {
  path: readonly string[];
  level: QuickLevel;
}

export function cellsToKeep(place: Place, menu: QuickRecords, changed: QuickRecords): GridDrop[] {
  const [before, after] = [indexQuickMenu(menu), indexQuickMenu(changed)];
  const touched = quickChangesOf(menu, changed).map(({ id }) => id);
  const levels = [before, after].flatMap((tree) => touched.flatMap((id) => levelsWith(tree, id)));
  const placements = getPlacements(place);
  const distinct = new Map(levels.map((opened) => [JSON.stringify(opened), opened]));
  const drops = [...distinct.values()].flatMap((opened): GridDrop | [] => {
    const cards = cardsOn(after, opened);
    const was = cardsOn(before, opened);
    const area = areasIn(after, place.viewId, opened.path[0]).find(({ level }) => level === opened.level);
    if (!area || cards.map(({ key }) => key).join() === was.map(({ key }) => key).join()) return [];
    const { gridId, cols, rows } = area;
    const grid = { cols, rows, bounds: boundsOf(area.level) };
    const known = cellsIn(placements, gridId);
    const { cells, rows: had } = cellsOf(was, grid, known);
    const held = Object.fromEntries(was.map(({ key }, at) => [key, cells[at]!]));
    return {
      gridId,
      reason: "quick_items_changed",
      cards,
      grid,
      held,
      known,
      ...(had > rows && { rows: had }),
    };
  });
  // a cell that is free among the most cards is free below the other dishes, too
  drops.sort((one, other) => other.cards.length - one.cards.length);
  let next = placements;
  return drops.filter((drop) => {
    const isNeeded = Object.keys(cellsAfterDrop(cellsIn(next, drop.gridId), drop)).length > 0;
    if (isNeeded) next = withDrop(next, drop);
    return isNeeded;
  });
}

function levelsWith(menu: QuickTree, id: string): Opened[] {
  const record = menu.items.get(id) ?? menu.choices.get(id);
  const level = levelOf(record?.level);
  if (!record || !level) return [];
  if (level === "category") return [{ path: [], level }];
  return parentsOf(record).flatMap((parent) => {
    const path = wayTo(menu, parent);
    return path ? { path, level } : [];
  });
}

const homes = new WeakMap<QuickItem | QuickCustomization, string[]>();

/** Its parents. A group can hang under every dish of the menu, and is asked for them below each. */
function homesOf(record: QuickItem | QuickCustomization): string[] {
  const known = homes.get(record) ?? parentsOf(record);
  homes.set(record, known);
  return known;
}

/** In the order in which they take their cells. */
function cardsOn(menu: QuickTree, { path, level }: Opened): PlacedCard[] {
  const content = levelsOf(menu, path).find((one) => one.level === level);
  // what hangs under several, or higher up, stands below other dishes, too
  const isElsewhere = (record: QuickItem | QuickCustomization) =>
    path.length > 0 && homesOf(record).some((parent) => parent !== path.at(-1));
  const items = content?.items ?? menu.categories;
  const options = (content?.groups ?? []).flatMap((group) => {
    const isShared = isElsewhere(menu.choices.get(group.id)!);
    // a new option stands where the deleted one stood whose place it takes
    return placesOf(group).map(({ cellId, option }, at) => ({
      key: `${group.id}#${at}`,
      id: cellId,
      isShared,
      isGone: !option,
    }));
  });
  const own = items.map(
    (item): PlacedCard => ({
      key: cardKey(item),
      id: item.id,
      cellNumber: item.cellNumber,
      isShared: isElsewhere(item),
    }),
  );
  return [...own, ...options];
}
