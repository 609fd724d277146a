import "./forms.css";
import { html, nothing } from "lit-html";
import { pause } from "../../../../base/pause";
import { isCardView } from "../../../../services/menu/place";
import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { levelsOf, titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import type { Area } from "../../layout/geometry";
import { areaTools } from "../../menu/tools";
import { getQuickMenu } from "../../quick/menu";
import { getState } from "../../state";
import { emptyCellTapped } from "../state";
import { openPath } from "./menu";

/** The forms load in a pause after Admin Mode has begun: then they open without a network, too. */
export function startForms(): void {
  pause()
    .then(() => Promise.all([import("./item"), import("./group"), import("../find/find-item")]))
    .catch((error) => console.warn("[ADMIN] Forms load when they are opened:", error));
  emptyCellTapped.fill((cell) => {
    const opening = isCardView(getState().viewId)
      ? import("./card").then(({ addCardOn }) => addCardOn(cell.level))
      : import("./item").then(({ addItemInCell }) => addItemInCell(cell));
    opening.catch(console.warn);
  });
  areaTools.wrap((inner, area, isRequired) => html`${inner(area, isRequired)}${invitation(area)}`);
}

/** What to do first in a menu that is empty, where it is done. Whoever follows it begins in the first cell. */
function invitation({ level, gridId }: Area) {
  const text = firstStep(level);
  if (!text) return nothing;
  const begin = () => emptyCellTapped({ level, gridId, cell: 0 });
  return html`<p class="menu-invitation"><button type="button" @click=${begin}>${text}</button></p>`;
}

function firstStep(level: QuickLevel): string | undefined {
  const menu = getQuickMenu();
  const [category, dish] = openPath();
  if (!menu || !category) return level === "category" ? "Tap here to add your first category." : undefined;
  if (level === "level1" && !menu.below.has(category.id))
    return `Tap here to add a dish to ${titleOf(category)}.`;
  if (level !== "level2" || !dish || isCardView(getState().viewId)) return undefined;
  // whoever has made one knows how
  const isFirst = [...menu.items.values()].every((item) => rankOf(item.level) <= rankOf("level1"));
  // it would lie over the dish's extras
  const isFree = levelsOf(menu, [category.id, dish.id]).every(({ groups }) => groups.length === 0);
  return isFirst && isFree
    ? `Tap here to add a size to ${titleOf(dish)}. Its extras are a Customization.`
    : undefined;
}
