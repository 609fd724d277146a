import { createSignal } from "../../base/signal";
import { findOrder, ordersChanged } from "../../services/counter/orders";
import type { OrderReference, TodayOrderRow } from "../../services/orders/today";

/** The one order that the board marks, the panel shows and the footer's actions mean. */

/** Fires when another order is selected, or none. A change of the selected order itself is told by `ordersChanged`. */
export const selectionChanged = createSignal();

let selected: TodayOrderRow | undefined;

/** As it stands now, also when its id has changed since it was selected. */
export function getSelectedOrder(): TodayOrderRow | undefined {
  return selected && (findOrder({ orderId: selected.id }) ?? selected);
}

/** So long what a screen tells late does not move the selection away from the card that somebody has tapped. */
const TAP_HOLDS = 4_500;
let tappedAt = Number.NEGATIVE_INFINITY;

/** For a person's own choice. */
export function chooseOrder(order: TodayOrderRow): void {
  tappedAt = performance.now();
  selectOrder(order);
}

export function selectOrder(order: TodayOrderRow | undefined): void {
  stopWaiting();
  const isOther = order?.screenKey !== selected?.screenKey;
  selected = order;
  if (isOther) selectionChanged.emit();
}

/** Ends the selection if it is still this order, which may have come among today's since. */
export function deselect(order: TodayOrderRow): void {
  if (getSelectedOrder() === (findOrder({ orderId: order.id }) ?? order)) selectOrder(undefined);
}

let stopWaiting = () => {};

/** For an order that was just taken here: selected as soon as it is known, unless somebody chooses another before. */
export function selectWhenKnown(reference: OrderReference): void {
  const look = () => {
    const order = findOrder(reference);
    if (order) selectOrder(order);
  };
  stopWaiting();
  stopWaiting = ordersChanged.listen(look);
  look();
}

/** The same for news that may come late: whoever has tapped a card since means that one. */
export function selectUnlessTapped(reference: OrderReference): void {
  if (performance.now() >= tappedAt + TAP_HOLDS) selectWhenKnown(reference);
}
