import { findOrder, listOrders, ordersChanged } from "../../../services/counter/orders";
import { successorOf } from "../../../services/orders/rules/successors";
import { placeOrders } from "../board/placed-orders";
import { getSelectedOrder, selectOrder } from "../selection";

/**
 * The board's first card is selected when the first ones are there, and again when the selected order has left, as at
 * midnight or for another day. One that was split or merged gives way to what stands for it now. A selection that somebody
 * has ended stays ended.
 */
export function keepSelection(): void {
  let isWanted = true;
  ordersChanged.listen(() => {
    const selected = getSelectedOrder();
    const successor = selected && successorOf(selected, listOrders());
    if (successor) selectOrder(successor);
    else if (selected) isWanted = !findOrder({ orderId: selected.id });
    if (successor || !isWanted) return;
    const [first] = placeOrders();
    // with nothing to end: it would end the wait for an order that was just taken
    if (selected || first) selectOrder(first?.order);
    isWanted = first === undefined;
  });
}
