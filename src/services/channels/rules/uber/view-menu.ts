import { byName, joinMenu } from "../../../menu/rules/cards/join";
import type { QuickCustomization, QuickItem } from "../../../menu/rules/menu-types";
import type { MenuDocument } from "../../../menu/rules/stock/stock-list";
import type { ViewMenu } from "./pages";

/** A view's menu out of all its documents. A missing one would take its dishes out of the store: pass on what was read whole. */
export function viewMenuOf(
  documents: readonly MenuDocument[],
  view: Pick<ViewMenu, "viewId" | "systemType" | "requiredLevels">,
): ViewMenu {
  const fieldsOf = (kind: MenuDocument["kind"]) =>
    documents.filter((document) => document.kind === kind).map(({ fields }) => fields as unknown);
  const cards = documents.filter(({ kind }) => kind === "menu" || kind === "submenu");
  return {
    ...view,
    menu: joinMenu(byName(cards)),
    items: fieldsOf("quickItem") as QuickItem[],
    groups: fieldsOf("quickGroup") as QuickCustomization[],
  };
}
