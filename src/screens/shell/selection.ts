import { createSignal } from "../../base/signal";
import type { TodayOrderRow } from "../../services/orders/today";
import { findOrder } from "./orders";

/** The one order that the board marks, the panel shows and the footer's actions mean. */

/** Fires when another order is selected, or none. A change of the selected order itself is told by `ordersChanged`. */
export const selectionChanged = createSignal();

let selected: TodayOrderRow | undefined;

/** As it stands now, also when its id has changed since it was selected. */
export function getSelectedOrder(): TodayOrderRow | undefined {
  return selected && (findOrder({ orderId: selected.id }) ?? selected);
}

export function selectOrder(order: TodayOrderRow | undefined): void {
  const isOther = order?.screenKey !== selected?.screenKey;
  selected = order;
  if (isOther) selectionChanged.emit();
}

/** Ends the selection if it is still this order. */
export function deselect(order: TodayOrderRow): void {
  if (selected?.screenKey === order.screenKey) selectOrder(undefined);
}
