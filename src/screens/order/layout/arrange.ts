import { doc, serverTimestamp } from "firebase/firestore";
import type { DocumentSnapshot } from "firebase/firestore/lite";
import { currentTime } from "../../../base/clock";
import { changeTogether } from "../../../services/cloud/branch";
import { getCloud } from "../../../services/cloud/client";
import { readDocument } from "../../../services/menu/documents";
import { editLayout, type LayoutEdit } from "../../../services/menu/edits/layouts";
import { createEditQueue, type Edit, hasEdit, type Saving } from "../../../services/menu/edits/unsent";
import type { Place } from "../../../services/menu/place";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";
import { QUICK_LEVELS } from "../../../services/menu/rules/quick/quick-levels";
import { getState, redraw } from "../state";
import { contextOf, forgetAreas, getStanding, setStanding } from "./areas";
import { type CardName, cardKey, cellsAfterDrop, type Drop, sizesOf, withCells } from "./cells";
import { AREA_IDS, areaRecord, type Standing, type StandingArea, type Steps, stepsRecord } from "./geometry";
import {
  cellsIn,
  getPlacements,
  keepPlacements,
  type Placements,
  placementsPathFor,
  readPlacements,
} from "./placements";
import { drawnLevel, forgetCells, holdCells } from "./standing-cells";

/**
 * For who arranges the menu: where its cards and areas stand. Each drop is kept as what somebody did, and done again over the
 * cells that the cloud has by then: so two people can arrange one menu.
 */

export interface GridDrop extends Drop {
  gridId: string;
  /** For other applications: "drag_drop_item", or "quick_add_item_cell" for a card that was made from an empty cell. */
  reason: string;
}

const queue = createEditQueue<GridDrop>("cells", {
  title: "The arrangement of the menu was not saved.",
  send,
  async takeBack(place) {
    show(place, await withOwnDrops(place, await readDocument(placementsPathFor(place))));
  },
});

/**
 * Puts a card of this area into a cell; the one that stands there takes its place. A card that is not on screen yet was just
 * made for the cell.
 */
export async function moveCard(
  gridId: string,
  card: CardName,
  cell: number,
  reason = "drag_drop_item",
): Promise<Saving> {
  const level = drawnLevel(gridId);
  if (!level) throw new Error("This level is not open.");
  const { place, grid, held } = level;
  const key = cardKey(card);
  const isNew = !level.cards.some((other) => other.key === key);
  const cards = isNew ? [...level.cards, { key, id: card.id }] : level.cards;
  const known = cellsIn(getPlacements(place), gridId);
  const drop: GridDrop = { gridId, reason, key, cell, cards, grid, held, known };
  // before it is safe: who has dropped a card must not see it jump back for a moment
  const met = level.cards.find((other) => held[other.key] === cell);
  if (!isNew) holdCells(gridId, { ...(met && { [met.key]: held[key]! }), [key]: cell });
  redraw();
  try {
    return await queue.add(place, [drop], () => show(place, withDrop(getPlacements(place), drop), gridId));
  } catch (error) {
    forgetCells(gridId);
    redraw();
    throw error;
  }
}

/** After a change of the menu: each card stays where it stood, and what is new stands where it does now. */
export async function keepCells(place: Place, drops: readonly GridDrop[]): Promise<void> {
  if (drops.length === 0) return;
  await queue.add(place, drops, () => show(place, drops.reduce(withDrop, getPlacements(place))));
}

/**
 * Gives an area another place or size, or shows or hides it. The categories stand so in the whole view, a level only in the
 * open category.
 */
export function changeArea(level: QuickLevel, change: Partial<StandingArea>): Promise<Saving> {
  return arrangeAreas((standing) => {
    const { steps, areas } = standing;
    const { cols = 1, rows = 1 } = change;
    const size = {
      ...(change.cols && { width: Math.min(1, cols * steps.width) }),
      ...(change.rows && { height: Math.min(1, rows * steps.height) }),
    };
    const area = { ...areas[level], ...size, ...change };
    const next = { ...areas, [level]: area };
    const patch = { ...LAYOUT, rects: { [AREA_IDS[level].id]: areaRecord(area, steps) } };
    const category = getState().picks?.path[0];
    // a menu may get its areas before its first category
    if (level === "category" || !category) return { standing: { steps, areas: next }, edit: { patch } };
    const all = QUICK_LEVELS.map((other) => [AREA_IDS[other].id, areaRecord(next[other], steps)]);
    const whole = { ...LAYOUT, gridStep: stepsRecord(steps), rects: Object.fromEntries(all) };
    const contextKey = contextOf(category);
    return { standing: { steps, areas: next }, edit: { contextKey, patch, whole } };
  });
}

/** Larger or smaller cells, in the whole view. */
export function changeSteps(steps: Steps): Promise<Saving> {
  return arrangeAreas(({ areas }) => {
    return { standing: { steps, areas }, edit: { patch: { ...LAYOUT, gridStep: stepsRecord(steps) } } };
  });
}

const LAYOUT = { schemaVersion: 2, type: "m2_blue_page" };

async function arrangeAreas(
  change: (standing: Standing) => { standing: Standing; edit: LayoutEdit },
): Promise<Saving> {
  const before = getStanding();
  if (!before) throw new Error("The menu is not open.");
  const { standing, edit } = change(before);
  setStanding(standing);
  redraw();
  try {
    return await editLayout({ viewId: getState().viewId }, edit);
  } catch (error) {
    forgetAreas();
    redraw();
    throw error;
  }
}

function show(place: Place, placements: Placements, gridId?: string): void {
  keepPlacements(place, placements, { updatedAtMs: currentTime(), source: "local" });
  forgetCells(gridId);
  redraw();
}

export function withDrop(placements: Placements, drop: GridDrop): Placements {
  const stored = cellsIn(placements, drop.gridId);
  return { ...placements, [drop.gridId]: withCells(stored, cellsAfterDrop(stored, drop), drop) };
}

/** What the cloud has, and over it what was arranged here and has not arrived there. */
export async function withOwnDrops(place: Place, document: DocumentSnapshot): Promise<Placements> {
  const drops = await queue.missingIn(place, document.get("lastEdits"));
  return drops.reduce(withDrop, readPlacements(document.data() ?? {}));
}

async function send(edit: Edit<GridDrop>): Promise<void> {
  const { change: drop, place, device, number } = edit;
  const reference = doc(getCloud().database, placementsPathFor(place));
  await changeTogether(async (transaction) => {
    const document = await transaction.get(reference);
    if (edit.isTried && hasEdit(document.get("lastEdits"), edit)) return;
    const stored = cellsIn(readPlacements(document.data() ?? {}), drop.gridId);
    const cells = cellsAfterDrop(stored, drop);
    const { columns, rows } = sizesOf(cells, drop);
    transaction.set(
      reference,
      {
        schemaVersion: 1,
        placements: { [drop.gridId]: cells },
        columns: { [drop.gridId]: columns },
        rows: { [drop.gridId]: rows },
        reason: drop.reason,
        updatedAtMs: currentTime(),
        updatedAt: serverTimestamp(),
        lastEdits: { [device]: number },
      },
      { merge: true },
    );
  });
}
