import { currentTime } from "../../../base/clock";
import { findOrder, listOrders, ordersChanged } from "../../../services/counter/orders";
import { successorOf } from "../../../services/orders/rules/successors";
import { isOnTab } from "../board/tabs";
import { getSelectedOrder, selectOrder } from "../selection";

/**
 * The newest order is selected when the first ones are there, and again when the selected one has left the board, as
 * at midnight. One that was split or merged gives way to what stands for it now. A selection that somebody has ended
 * stays ended.
 */
export function keepSelection(): void {
  let isFirst = true;
  ordersChanged.listen(() => {
    const newest = listOrders().find((order) => isOnTab(order, { tab: "all" }, currentTime()));
    const selected = getSelectedOrder();
    const hasLeft = selected !== undefined && !findOrder({ orderId: selected.id });
    const successor = selected && successorOf(selected, listOrders());
    if (successor) selectOrder(successor);
    else if (hasLeft || (isFirst && newest && !selected)) selectOrder(newest);
    if (newest) isFirst = false;
  });
}
