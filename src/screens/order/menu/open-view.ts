import { findRestaurantContext } from "../../../services/identity/context";
import { isViewOnlyArranged } from "../../../services/menu/place";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { followPlacements } from "../layout/follow-placements";
import { takeMenu } from "../quick/menu";
import { cart, change } from "../state";

let unfollow: (() => void) | undefined;

/** How its cards are arranged comes from the cloud. */
export function followView(branch: string, viewId: string): void {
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
