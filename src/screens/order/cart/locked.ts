import { type CartLine, isLocked } from "../../../services/cart/rules/lines";
import { showToast } from "../../../ui/overlays/toast";
import { cart } from "../state";

/** Whether the line can be changed. Whoever has tried hears why it cannot. */
export function mayChange(line: CartLine): boolean {
  if (!isLocked(line, cart.mode)) return true;
  sayLocked();
  return false;
}

export function sayLocked(): void {
  showToast("Original paid items are locked. Add a new line for extra quantity.", "info", {
    place: "left",
    ttlMs: 2800,
  });
}
