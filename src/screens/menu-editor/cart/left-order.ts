import { MINUTE, SECOND } from "../../../base/time";
import { isForGuests } from "../../../services/devices/binding";
import { showToast } from "../../../ui/overlays/toast";
import { whenUntouched } from "../../../ui/untouched";
import { NO_FLOW } from "../flow/flow";
import { cart, getState } from "../state";
import { clearCart } from "./checkout";

/** Guests walk away in the middle, and the next one would pay for their coffee. Whoever is still there touches the screen. */
export function clearLeftOrders(): void {
  clearOldOrder();
  // after a night's sleep the first touch is the next guest's
  addEventListener("pointerdown", clearOldOrder, { capture: true, passive: true });
  whenUntouched(2 * MINUTE, () => {
    const { isAdminMode, flow } = getState();
    const isBegun = cart.lines.length > 0 || flow !== NO_FLOW;
    if (!isBegun || isAdminMode || !isForGuests()) return undefined;
    const text = "Are you still there? Touch the screen, or your order is cleared.";
    const hide = showToast(text, "info", { place: "top", ttlMs: -1 });
    const timer = setTimeout(() => {
      hide();
      clearCart();
    }, 30 * SECOND);
    return () => {
      hide();
      clearTimeout(timer);
    };
  });
}

function clearOldOrder(): void {
  if (cart.lines.length > 0 && cart.isOld && isForGuests() && !getState().isAdminMode) clearCart();
}
