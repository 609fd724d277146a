import { MINUTE, SECOND } from "../../../base/time";
import { isForGuests } from "../../../services/devices/binding";
import { dismissModals } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { whenUntouched } from "../../../ui/untouched";
import { NO_FLOW } from "../flow/flow";
import { cart, getState } from "../state";
import { endAdminMode } from "../tools";
import { clearCart } from "./checkout";

/** Whoever is still there touches the screen before. */
const LEFT_AFTER = 2 * MINUTE;

/**
 * Guests walk away in the middle, and the next one would pay for their coffee. Staff are called away, too, and he would set
 * the tax to nothing.
 */
export function clearLeftOrders(): void {
  clearOldOrder();
  let touchedAt = Date.now();
  // no timer runs while a tablet sleeps, and after a night the first touch is the next guest's
  const touch = () => {
    if (Date.now() - touchedAt > LEFT_AFTER) endStaffWork();
    touchedAt = Date.now();
    clearOldOrder();
  };
  for (const sign of ["pointerdown", "keydown"])
    addEventListener(sign, touch, { capture: true, passive: true });
  whenUntouched(LEFT_AFTER, () => {
    if (!isForGuests()) return undefined;
    endStaffWork();
    if (cart.lines.length === 0 && getState().flow === NO_FLOW) return undefined;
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

/** Admin Mode, Settings, and the questions for a PIN that lead there. */
function endStaffWork(): void {
  if (!isForGuests()) return;
  leaveField();
  if (getState().isAdminMode) endAdminMode();
  dismissModals();
}

/** Some fields save once they are left, but "1" was only the beginning of a tax rate of 10%. */
function leaveField(): void {
  const isFinished = new AbortController();
  const options = { capture: true, signal: isFinished.signal };
  addEventListener("change", (event) => event.stopImmediatePropagation(), options);
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  isFinished.abort();
}

function clearOldOrder(): void {
  if (cart.lines.length > 0 && cart.isOld && isForGuests() && !getState().isAdminMode) clearCart();
}
