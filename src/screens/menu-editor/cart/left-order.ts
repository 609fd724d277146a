import { MINUTE, SECOND } from "../../../base/time";
import { isForGuests } from "../../../services/devices/binding";
import { showToast } from "../../../ui/overlays/toast";
import { NO_FLOW } from "../flow/flow";
import { cart, getState } from "../state";
import { clearCart } from "./checkout";

const LEFT_AFTER = 2 * MINUTE;
const TIME_TO_ANSWER = 30 * SECOND;

/** Guests walk away in the middle, and the next one would pay for their coffee. Whoever is still there touches the screen. */
export function clearLeftOrders(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hideQuestion = () => {};
  const wait = () => {
    hideQuestion();
    hideQuestion = () => {};
    clearTimeout(timer);
    timer = setTimeout(ask, LEFT_AFTER);
  };
  const ask = () => {
    const { isAdminMode, flow } = getState();
    const isBegun = cart.lines.length > 0 || flow !== NO_FLOW;
    if (!isBegun || isAdminMode || !isForGuests()) return wait();
    const text = "Are you still there? Touch the screen, or your order is cleared.";
    hideQuestion = showToast(text, "warning", { place: "top", ttlMs: -1 });
    timer = setTimeout(() => {
      clearCart();
      wait();
    }, TIME_TO_ANSWER);
  };
  for (const sign of ["pointerdown", "keydown"])
    addEventListener(sign, wait, { capture: true, passive: true });
  wait();
}
