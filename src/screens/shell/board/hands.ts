import type { TodayOrderRow } from "../../../services/orders/today";
import { chooseOrder, getSelectedOrder } from "../selection";
import { showOrderDetails } from "./hooks";

/** How long a hand is on its way to a card. */
const REACH = 200;
const SECOND_TAP = 520;

/** Finds the order that a tap or an arrow key means, among those that the board shows in their places. */
export interface Hands {
  tap(event: Event): void;
  press(event: KeyboardEvent): void;
  /** The orders have moved on by themselves, and stood so before. */
  noteMove(before: readonly TodayOrderRow[]): void;
}

export function createHands(place: HTMLElement, listPlaces: () => readonly TodayOrderRow[]): Hands {
  let moved = { at: Number.NEGATIVE_INFINITY, before: listPlaces() };
  let pressedAt = 0;
  let aimedAt = 0;
  let last = { order: "", at: 0 };
  place.addEventListener("pointerdown", () => {
    pressedAt = performance.now();
  });
  place.addEventListener("pointermove", ({ movementX, movementY }) => {
    // the cards also move under a mouse that rests
    if (movementX || movementY) aimedAt = performance.now();
  });
  return {
    noteMove(before) {
      moved = { at: performance.now(), before };
    },
    tap(event) {
      const card = (event.target as Element).closest(".order-card");
      const index = listPlaces().findIndex(({ screenKey }) => screenKey === card?.id);
      // who reaches for a card while a new order pushes it on means the one that stood there
      const { pointerType } = event as PointerEvent;
      const isAimed = pointerType === "touch" || (pointerType === "mouse" && aimedAt < moved.at);
      const isLate = isAimed && pressedAt < moved.at + REACH;
      const order = (isLate ? moved.before : listPlaces())[index];
      if (!order) return;
      // one that was voided since the first tap is chosen anew
      const isChosen = getSelectedOrder()?.screenKey === order.screenKey;
      const isSecond = isChosen && last.order === order.screenKey && event.timeStamp - last.at < SECOND_TAP;
      last = { order: order.screenKey, at: event.timeStamp };
      if (isSecond) showOrderDetails(order);
      else chooseOrder(order);
    },
    press(event) {
      const columns = getComputedStyle(event.currentTarget as Element).gridTemplateColumns.split(" ").length;
      const steps = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns };
      const step = steps[event.key as keyof typeof steps];
      if (!step) return;
      event.preventDefault();
      const chosen = getSelectedOrder()?.screenKey;
      const orders = listPlaces();
      const index = orders.findIndex(({ screenKey }) => screenKey === chosen);
      const next = orders[index < 0 ? 0 : index + step];
      if (!next) return;
      chooseOrder(next);
      document.getElementById(next.screenKey)?.scrollIntoView({ block: "nearest" });
    },
  };
}
