import { keepPaymentSnapshots, storePaymentSnapshot } from "../../../services/orders/payment-snapshot";
import { listOrders, ordersChanged } from "../orders";
import { getSelectedOrder, selectionChanged } from "../selection";

/** So many of the newest orders have theirs at hand, besides the selected one. */
const KEPT = 24;

/** Keeps ready what the payment screen shows first, so that Pay opens with the order in it. */
export function followPaymentSnapshots(): void {
  let isWaiting = false;
  const store = () => {
    isWaiting = false;
    const newest = listOrders().filter((order) => !order.__isLocalDraft);
    const selected = getSelectedOrder();
    const orders = [...(selected ? [selected] : []), ...newest.slice(0, KEPT)];
    keepPaymentSnapshots(orders);
    for (const order of orders) storePaymentSnapshot(order);
  };
  const storeSoon = () => {
    if (!isWaiting) setTimeout(store, 1_000);
    isWaiting = true;
  };
  ordersChanged.listen(storeSoon);
  selectionChanged.listen(storeSoon);
}
