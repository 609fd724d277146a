import type { QueryDocumentSnapshot } from "firebase/firestore";
import { BRAIN_PREFIX, readCopy, takeOver } from "./copies";
import { menuPathFor, readCollection } from "./documents";
import { brainEvents } from "./events";
import { getEffectiveSystemType, type Place, placeOf } from "./place";
import type { QuickCustomization, QuickItem } from "./rules/menu-types";
import { sortQuickEntries } from "./rules/quick-order";

/** Quick views keep an item or a group of options a document, below the menu's own. */

export interface BrainQuickMenu extends Place {
  systemType: "m2";
  items: QuickItem[];
  customizations: QuickCustomization[];
  savedAt: number;
}

const m2QuickCacheKey = ({ branch, viewId }: Place) => `${BRAIN_PREFIX}${branch}:${viewId}:m2QuickMenu`;

export function getM2QuickMenu(wanted: Partial<Place> = {}): BrainQuickMenu | undefined {
  return readCopy(m2QuickCacheKey(placeOf(wanted)));
}

/** Reads the whole quick menu. Answers false for a view that has none, as far as this device knows. */
export async function refreshM2QuickMenuFromFirestore(place: Place): Promise<boolean> {
  if (getEffectiveSystemType(place) !== "m2") return false;
  const [items, customizations] = await Promise.all(
    ["m2QuickItems", "m2QuickCustomizations"].map((name) => readCollection(`${menuPathFor(place)}/${name}`)),
  );
  const before = getM2QuickMenu(place);
  const copy: BrainQuickMenu = {
    ...place,
    systemType: "m2",
    items: sortQuickEntries(entriesOf<QuickItem>(items!), before?.items ?? []),
    customizations: sortQuickEntries(
      entriesOf<QuickCustomization>(customizations!),
      before?.customizations ?? [],
    ),
    savedAt: Date.now(),
  };
  if (takeOver(m2QuickCacheKey(place), copy)) {
    const counts = { items: copy.items.length, customizations: copy.customizations.length };
    brainEvents.emit({ event: "m2_quick_updated", ...place, ...counts, via: "refresh" });
  }
  return true;
}

function entriesOf<Entry>(documents: QueryDocumentSnapshot[]): Entry[] {
  return documents.map((document) => ({ ...document.data(), id: document.id }) as Entry);
}
