import { expect, test, vi } from "vitest";
import { HOUR, MINUTE, SECOND } from "../../../base/time";
import { openLines } from "../../../services/cart/rules/lines";
import { setDisplayMode } from "../../../services/platform/device-mode";
import { cart } from "../state";
import { clearLeftOrders } from "./left-order";

test.each([
  ["the next guest begins anew", true, false, 0],
  ["who is still there goes on", true, true, 1],
  ["a cashier's order stays", false, false, 1],
])("when nobody has touched the screen for a while, %s", (_, isForGuests, isTouched, left) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  setDisplayMode("new_panel", { isForGuests });
  clearLeftOrders();
  cart.set(openLines([{ itemId: "latte", name: "Latte", quantity: 1, totalPrice: 4.5 }], "remove"));
  vi.advanceTimersByTime(2 * MINUTE + SECOND);
  if (isTouched) dispatchEvent(new PointerEvent("pointerdown"));
  vi.advanceTimersByTime(MINUTE);
  expect(cart.lines).toHaveLength(left);
  vi.useRealTimers();
});

test.each([
  ["has slept", () => dispatchEvent(new PointerEvent("pointerdown"))],
  ["was off", clearLeftOrders],
])("where the guests' screen %s since, the last one's order is gone", (_, begin) => {
  setDisplayMode("new_panel", { isForGuests: true });
  clearLeftOrders();
  cart.set(openLines([{ itemId: "latte", name: "Latte", quantity: 1, totalPrice: 4.5 }], "remove"));
  const later = Date.now() + 12 * HOUR;
  vi.spyOn(Date, "now").mockReturnValue(later);
  begin();
  vi.restoreAllMocks();
  expect(cart.lines).toHaveLength(0);
});
