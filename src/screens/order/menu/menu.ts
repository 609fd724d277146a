import { findRestaurantContext } from "../../../services/identity/context";
import { followStock } from "../../../services/menu/out-of-stock";
import { isViewOnlyArranged } from "../../../services/menu/place";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { followPlacements } from "../layout/follow-placements";
import { startQuickLevels, tapQuickCard } from "../quick/levels";
import { followSoldOut, takeMenu } from "../quick/menu";
import { cart, change, onDraw } from "../state";
import { findCounterMenu, isViewMissing } from "./counter-menu";
import { drawMenu } from "./draw";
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
    drawMenu(place);
    if (isViewMissing()) findCounterMenu(openBetweenOrders);
  });
}

let unfollow: (() => void) | undefined;

function followView(branch: string, viewId: string): void {
  unfollow?.();
  if (!isLocalOnly()) unfollow = followPlacements({ branch, viewId });
}

/** Another view takes the place of the one on screen. Nothing may be in the cart. */
export function openView(viewId: string): void {
  const branch = findRestaurantContext()?.branch;
  if (!branch) return;
  followView(branch, viewId);
  change({ viewId, picks: undefined });
  takeMenu();
  if (parent !== window && !isViewOnlyArranged()) noteInAddress(viewId);
}

/** A guest may have come while the cloud was asked: that order ends in the menu in which it has begun. */
export function openBetweenOrders(viewId: string): void {
  if (cart.lines.length === 0) {
    openView(viewId);
    return;
  }
  const unlisten = cart.changed.listen(() => {
    if (cart.lines.length > 0) return;
    unlisten();
    openView(viewId);
  });
}

/** The shell sees by the frame's address whether this screen has to be loaded for the view that the device sells from. */
function noteInAddress(viewId: string): void {
  const address = new URL(location.href);
  address.searchParams.set("viewId", viewId);
  history.replaceState(history.state, "", address);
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
