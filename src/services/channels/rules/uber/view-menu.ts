import { textOf, wordOf } from "../../../../base/text";
import { byName, joinMenu } from "../../../menu/rules/cards/join";
import type { QuickCustomization, QuickItem } from "../../../menu/rules/menu-types";
import type { MenuDocument } from "../../../menu/rules/stock/stock-list";
import type { ViewMenu } from "./pages";

type About = Pick<ViewMenu, "viewId" | "systemType" | "requiredLevels">;
type Fields = Record<string, unknown>;

/** What the documents of a view and of its branch say about how its menu is sold. */
export function aboutView(viewId: string, view: Fields = {}, ofBranch: Fields = {}): About {
  const { m2RequiredLevels: required } = view;
  return {
    viewId,
    // some views were made before they had types
    systemType: wordOf(view.systemType) || wordOf(ofBranch.systemType),
    requiredLevels: Array.isArray(required) ? required.map(textOf) : [],
  };
}

/** A view's menu out of all its documents. A missing one would take its dishes out of the store: pass on what was read whole. */
export function viewMenuOf(documents: readonly MenuDocument[], view: About): ViewMenu {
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
