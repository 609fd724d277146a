import { currentTime } from "../../../base/clock";
import { dayKey } from "../../../base/time";
import { findOrder, listOrders, ordersChanged } from "../../../services/counter/orders";
import { successorOf } from "../../../services/orders/rules/successors";
import { placeOrders } from "../board/placed-orders";
import { getView } from "../board/view";
import { getSelectedOrder, selectionChanged, selectOrder } from "../selection";

/**
 * The board's first card is selected when the first ones are there, and again when the selected order has left, as for
 * another day. One that was split or merged gives way to what stands for it now. A selection that somebody has ended stays
 * ended, and so does one that midnight ends: whoever taps Pay then means the guest before him, not the board's first.
 */
export function keepSelection(): void {
  let isWanted = true;
  let selectedOn = "";
  selectionChanged.listen(() => {
    selectedOn = dayKey(currentTime());
  });
  /** Those that the board showed when the selected order was last there. */
  let { days } = getView();
  ordersChanged.listen(() => {
    // before all else: it can begin a new day, of which this hears at once
    const orders = listOrders();
    const selected = getSelectedOrder();
    const successor = selected && successorOf(selected, orders);
    if (successor) selectOrder(successor);
    else if (selected) {
      const isGone = !findOrder({ orderId: selected.id });
      const isOver = isGone && selectedOn !== dayKey(currentTime()) && days === getView().days;
      if (isOver) selectOrder(undefined);
      isWanted = isGone && !isOver;
      ({ days } = getView());
    }
    if (successor || !isWanted) return;
    const [first] = placeOrders();
    // with nothing to end: it would end the wait for an order that was just taken
    if (selected || first) selectOrder(first?.order);
    isWanted = first === undefined;
  });
}
