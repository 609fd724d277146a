import { timedId } from "../../../../base/ids";
import { firstText } from "../../../../base/text";
import type { QuickItem } from "../menu-types";
import { behaviorOf, type MenuPlace, placeFields } from "./places";

/** Copies of dishes for another place of the menu, without what hangs below them. Each time they are new dishes. */
export function copiesFor(place: MenuPlace, sources: readonly QuickItem[], now: number): QuickItem[] {
  return sources.map((source, at) => {
    const { cellNumber: _, ofCards: __, updatedAt: ___, ...fields } = structuredClone(source);
    const copy: QuickItem = {
      ...fields,
      ...placeFields({ ...place, reveal: place.attach }),
      id: timedId(source.level === "category" ? "cat" : "itm", now, 6),
      name: firstText(source.name, source.title) || "Item",
      title: firstText(source.title, source.name) || "Item",
      // in the order in which they were chosen
      createdAt: now + at,
    };
    return { ...copy, ...behaviorOf(copy) };
  });
}
