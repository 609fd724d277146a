import { SECOND } from "../../../base/time";
import { findRestaurantContext } from "../../../services/identity/context";
import { getCachedViewConfig, isSoldViewChosen } from "../../../services/menu/place";
import { isLocalOnly } from "../../../services/platform/order-screen-form";
import { cart, getState, redraw } from "../state";

/**
 * A new counter sells from the view called "main". A branch may have named its menu otherwise: where that is its only one,
 * the counter takes it by itself, and where there are several, somebody has to choose.
 */

const LOOK_AGAIN_AFTER = 10 * SECOND;

let isLooking = false;
let hasLooked = false;
let hasSeveral = false;

/** Whether the cloud has said that there is no such view as this screen is at. */
export function isViewMissing(): boolean {
  const { viewId } = getState();
  const branch = findRestaurantContext()?.branch;
  return branch !== undefined && getCachedViewConfig({ branch, viewId })?.exists === false;
}

/** Until it has ended, nobody knows whether the branch has a menu. */
export const isFirstLook = () => isLooking && !hasLooked;

export const hasMenusToChoose = () => hasSeveral;

const mayTake = () =>
  isViewMissing() && !isSoldViewChosen() && !getState().isAdminMode && cart.lines.length === 0;

/** `open` shows a view on this screen. */
export function findCounterMenu(open: (viewId: string) => void): void {
  if (isLooking || hasSeveral || isLocalOnly() || !mayTake()) return;
  isLooking = true;
  look(open)
    .catch((error) => console.warn("[VIEWS] No menu found for this counter:", error))
    .finally(() => {
      hasLooked = true;
      redraw();
      // somebody may be making the first menu at another counter
      setTimeout(() => {
        isLooking = false;
        redraw();
      }, LOOK_AGAIN_AFTER);
    });
}

async function look(open: (viewId: string) => void): Promise<void> {
  const [{ readOrderViews }, { sellFromView }] = await Promise.all([
    import("../../../services/menu/views"),
    import("../../../services/menu/choose-view"),
  ]);
  const branch = findRestaurantContext()?.branch ?? "";
  const views = await readOrderViews(branch);
  const [only] = views;
  hasSeveral = views.length > 1;
  redraw();
  if (!only || hasSeveral || !mayTake()) return;
  const { isChosen, says } = await sellFromView({ branch, viewId: only.id }, only.name, () => open(only.id));
  if (!isChosen) throw new Error(says);
}
