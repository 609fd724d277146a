import { timedId } from "../../../../base/ids";
import { firstText } from "../../../../base/text";
import type { QuickItem } from "../menu-types";
import { rankOf } from "../quick/quick-levels";
import { withRoutes } from "./item-form";
import { behaviorOf, type MenuPlace, placeFields } from "./places";

/**
 * Copies of dishes for another place of the menu, without what hangs below them. Each time they are new dishes. They also print
 * where those of this place do: `routesAbove()`.
 */
export function copiesFor(
  place: MenuPlace,
  sources: readonly QuickItem[],
  now: number,
  routes: readonly string[] = [],
): QuickItem[] {
  return sources.map((source, at) => {
    const { cellNumber: _, ofCards: __, updatedAt: ___, ...fields } = structuredClone(source);
    const copy: QuickItem = {
      ...fields,
      ...placeFields({ ...place, reveal: place.attach }),
      id: timedId(rankOf(source.level) === 0 ? "cat" : "itm", now, 6),
      name: firstText(source.name, source.title) || "Item",
      title: firstText(source.title, source.name) || "Item",
      // in the order in which they were chosen
      createdAt: now + at,
      ...(routes.length > 0 && { extraPrinterRoutes: withRoutes(fields.extraPrinterRoutes, routes) }),
    };
    return { ...copy, ...behaviorOf(copy) };
  });
}
