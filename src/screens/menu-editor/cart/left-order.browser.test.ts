/*
 * Checks in a real browser what becomes of an order, Admin Mode and an open question once a screen
 * is left alone, for guests and at a counter. The tests share the app's one cart and state, so
 * each sets the display mode and its own content before it acts.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { HOUR, MINUTE, SECOND } from "../../../base/time";
import { openLines } from "../../../services/cart/rules/lines";
import { setDisplayMode } from "../../../services/platform/device-mode";
import { askText } from "../../../ui/overlays/dialog";
import { dismissModals } from "../../../ui/overlays/modal";
import { cart, change, getState } from "../state";
import { endAdminMode } from "../tools";
import { clearLeftOrders } from "./left-order";

test.each([
  ["the next guest begins anew", true, false, 0],
  ["who is still there goes on", true, true, 1],
  ["a cashier's order stays", false, false, 1],
])("when nobody has touched the screen for a while, %s", (_, isForGuests, isTouched, left) => {
  // Date is not faked: for the touch below hardly any time has passed, so it only answers the
  // question.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  setDisplayMode("new_panel", { isForGuests });
  clearLeftOrders();
  cart.set(openLines([{ itemId: "latte", name: "Latte", quantity: 1, totalPrice: 4.5 }], "remove"));
  // Just past the two minutes, so the question is up. The further minute covers its 30 seconds,
  // but is too short to ask again after a touch.
  vi.advanceTimersByTime(2 * MINUTE + SECOND);
  if (isTouched) dispatchEvent(new PointerEvent("pointerdown"));
  vi.advanceTimersByTime(MINUTE);
  expect(cart.lines).toHaveLength(left);
  vi.useRealTimers();
});

test.each([
  ["guests find neither Admin Mode nor a question of its own", true, [false, 0]],
  ["at a counter all stays", false, [true, 1]],
])("where somebody was called away while he arranged the menu, %s", async (_, isForGuests, left) => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  setDisplayMode("new_panel", { isForGuests });
  clearLeftOrders();
  endAdminMode.fill(() => change({ isAdminMode: false }));
  change({ isAdminMode: true });
  // Not awaited, as nobody answers it.
  void askText({ title: "Rename View" });
  // as the tax rate's field saves
  const save = vi.fn();
  // Leaving a field with typed text fires "change", which must be stopped before it gets here.
  addEventListener("change", save);
  await userEvent.type(page.getByRole("textbox"), "Brun");
  vi.advanceTimersByTime(2 * MINUTE + SECOND);
  removeEventListener("change", save);
  expect(save).not.toHaveBeenCalled();
  expect([getState().isAdminMode, document.querySelectorAll(".ui-modal").length]).toEqual(left);
  vi.useRealTimers();
  // At a counter the question is still open and would reach the next test.
  dismissModals();
  change({ isAdminMode: false });
});

test.each([
  // not where the last finger was: that would be a second tap
  ["has slept", () => dispatchEvent(new PointerEvent("pointerdown", { clientX: 100 }))],
  ["was off", clearLeftOrders],
])("where the guests' screen %s since, the last one's order is gone", (_, begin) => {
  setDisplayMode("new_panel", { isForGuests: true });
  // Adds the listeners that the sleeping case needs, while the cart has no new order yet.
  clearLeftOrders();
  cart.set(openLines([{ itemId: "latte", name: "Latte", quantity: 1, totalPrice: 4.5 }], "remove"));
  const later = Date.now() + 12 * HOUR;
  // Twelve hours pass for Date alone; no timer runs, as on a sleeping tablet.
  vi.spyOn(Date, "now").mockReturnValue(later);
  begin();
  vi.restoreAllMocks();
  expect(cart.lines).toHaveLength(0);
});
