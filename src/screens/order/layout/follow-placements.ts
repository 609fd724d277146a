import type { DocumentSnapshot } from "firebase/firestore/lite";
import { readNumber } from "../../../base/money";
import { followDocument } from "../../../services/cloud/follow";
import { readSoon } from "../../../services/menu/documents";
import type { Place } from "../../../services/menu/place";
import {
  getPlacements,
  isArranged,
  keepPlacements,
  placementsChanged,
  placementsPathFor,
} from "./placements";

/** The cloud's arrangement is the one that every till shows, with what has been arranged here since. */
export function followPlacements(place: Place): () => void {
  let latest: DocumentSnapshot | undefined;
  const take = async (document: DocumentSnapshot) => {
    latest = document;
    const { withOwnDrops } = await import("./arrange");
    const placements = await withOwnDrops(place, document);
    if (latest !== document || JSON.stringify(placements) === JSON.stringify(getPlacements(place))) return;
    const updatedAtMs = readNumber(document.get("updatedAtMs")) ?? 0;
    keepPlacements(place, placements, { updatedAtMs, source: document.exists() ? "cloud" : "cloud_empty" });
    placementsChanged.emit();
  };
  const warn = (error: unknown) =>
    console.warn("[M2] The arrangement of the cards cannot be followed:", error);
  const path = placementsPathFor(place);
  // a new till has its menu seconds before the live channel answers, and its cards would move under the first taps
  if (!isArranged(place))
    readSoon(path)
      .then((document) => (latest ? undefined : take(document)))
      .catch(warn);
  return followDocument(path, (document) => void take(document).catch(warn), warn);
}
