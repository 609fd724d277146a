import { createSignal } from "../../base/signal";
import type { OrderReference, TodayOrderRow } from "../../services/orders/today";
import { findOrder, ordersChanged } from "./orders";

/** The one order that the board marks, the panel shows and the footer's actions mean. */

/** Fires when another order is selected, or none. A change of the selected order itself is told by `ordersChanged`. */
export const selectionChanged = createSignal();

let selected: TodayOrderRow | undefined;

/** As it stands now, also when its id has changed since it was selected. */
export function getSelectedOrder(): TodayOrderRow | undefined {
  return selected && (findOrder({ orderId: selected.id }) ?? selected);
}

export function selectOrder(order: TodayOrderRow | undefined): void {
  stopWaiting();
  const isOther = order?.screenKey !== selected?.screenKey;
  selected = order;
  if (isOther) selectionChanged.emit();
}

/** Ends the selection if it is still this order. */
export function deselect(order: TodayOrderRow): void {
  if (selected?.screenKey === order.screenKey) selectOrder(undefined);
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
