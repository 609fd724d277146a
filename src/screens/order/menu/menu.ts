import { findRestaurantContext } from "../../../services/identity/context";
import { followStock } from "../../../services/menu/out-of-stock";
import { startQuickLevels, tapQuickCard } from "../quick/levels";
import { followSoldOut } from "../quick/menu";
import { onDraw } from "../state";
import { findCounterMenu, isViewMissing } from "./counter-menu";
import { drawMenu } from "./draw";
import { followView, openBetweenOrders } from "./open-view";
import { startUpdateGate } from "./update-gate";

/** The menu at the left of the screen: drawn at once from what the device has, and following the cloud from then on. */
export function startMenu(place: HTMLElement, viewId: string): void {
  const branch = findRestaurantContext()?.branch;
  if (!branch) return;
  followStock(branch);
  startUpdateGate();
  followSoldOut();
  startQuickLevels();
  followView(branch, viewId);
  place.addEventListener("click", tap);
  place.addEventListener("contextmenu", tap);
  place.addEventListener("keydown", (event) => {
    if (event.key === "Enter" || event.key === " ") tap(event);
  });
  onDraw(() => {
    // first: what is drawn says that it looks
    if (isViewMissing()) findCounterMenu(openBetweenOrders);
    drawMenu(place);
  });
}

/** One listener for all cards: a card that is drawn anew between press and release loses no tap. */
function tap(event: Event): void {
  const target = event.target as Element;
  const card = target.closest<HTMLElement>(".menu-card");
  if (!card) return;
  event.preventDefault();
  const { cardId = "", customizationId: group } = card.dataset;
  const repeats = card.classList.contains("repeats");
  const isSecondary = event.type === "contextmenu";
  // a finger that stays too long means its tap all the same
  if (isSecondary && !repeats && (event as PointerEvent).pointerType !== "touch") return;
  const takes =
    repeats && (isSecondary || target.closest(".quick-custom-dec") || (event as MouseEvent).shiftKey);
  if (group === undefined) tapQuickCard({ id: cardId });
  else tapQuickCard({ id: group, option: cardId, ...(takes && { takes: "one" as const }) });
}
