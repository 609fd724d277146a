import { readNumber } from "../../../base/money";
import { createSignal } from "../../../base/signal";
import { readJson, writeJson } from "../../../base/store";
import { asRecord, isRecord } from "../../../base/text";
import { followDocument } from "../../../services/cloud/follow";
import { menuPathFor } from "../../../services/menu/documents";
import type { Place } from "../../../services/menu/place";

/** The cells that the restaurant gave its cards: by area, the cell of each card. */
export type Placements = Readonly<Record<string, Readonly<Record<string, number>>>>;

/** Fires when another device has arranged the cards anew. */
export const placementsChanged = createSignal();

const copyKey = ({ branch, viewId }: Place) => `m2CellPlacementsV1:${branch}:${viewId}`;
const metaKey = ({ branch, viewId }: Place) => `m2CellPlacementsMetaV1:${branch}:${viewId}`;

let current: { place: string; placements: Placements } | undefined;

export function getPlacements(place: Place): Placements {
  const key = copyKey(place);
  if (current?.place !== key) current = { place: key, placements: read(readJson(key, asRecord)) };
  return current.placements;
}

/** The cloud's arrangement is the one that every till shows. */
export function followPlacements(place: Place): () => void {
  const path = menuPathFor(place).replace(/[^/]+$/, "m2CellPlacementsV1");
  return followDocument(
    path,
    (document) => {
      const placements = read(document.get("placements"));
      const updatedAtMs = readNumber(document.get("updatedAtMs")) ?? 0;
      if (JSON.stringify(placements) === JSON.stringify(getPlacements(place))) return;
      writeJson(copyKey(place), placements);
      writeJson(metaKey(place), { updatedAtMs, source: document.exists() ? "cloud" : "cloud_empty" });
      current = { place: copyKey(place), placements };
      placementsChanged.emit();
    },
    (error) => console.warn("[M2] The arrangement of the cards cannot be followed:", error),
  );
}

function read(stored: unknown): Placements {
  const grids = Object.entries(isRecord(stored) ? stored : {}).map(([grid, cards]) => {
    const cells = Object.entries(isRecord(cards) ? cards : {}).flatMap(([id, cell]) => {
      const index = readNumber(cell);
      return index === undefined ? [] : [[id, index] as const];
    });
    return [grid, Object.fromEntries(cells)] as const;
  });
  return Object.fromEntries(grids);
}
