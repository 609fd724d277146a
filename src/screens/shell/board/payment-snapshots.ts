import { pause } from "../../../base/pause";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { listOrders, ordersChanged } from "../../../services/counter/orders";
import { keepPaymentSnapshots, storePaymentSnapshot } from "../../../services/orders/payment-snapshot";
import type { TodayOrderRow } from "../../../services/orders/today";
import { isLoggingOut } from "../../../services/sign-in/logout";
import { getSelectedOrder, selectionChanged } from "../selection";

/** So many of the newest orders have theirs at hand, besides the selected one. */
const KEPT = 24;

/** Keeps ready what the payment screen shows first, so that Pay opens with the order in it. */
export function followPaymentSnapshots(): void {
  let isWaiting = false;
  const storeSoon = async () => {
    if (isWaiting) return;
    isWaiting = true;
    await delay(SECOND);
    await pause();
    isWaiting = false;
    if (isLoggingOut()) return;
    const selected = getSelectedOrder();
    // one that has not left the device can still be taken back, and then leaves nothing behind
    const isSent = (order: TodayOrderRow) => order.__v2LocalMeta.source === "cloud";
    const orders = [
      ...(selected ? [selected] : []).filter(isSent),
      ...listOrders().filter(isSent).slice(0, KEPT),
    ];
    keepPaymentSnapshots(orders);
    for (const order of orders) storePaymentSnapshot(order);
  };
  ordersChanged.listen(storeSoon);
  selectionChanged.listen(storeSoon);
}
