import { currentTime } from "../../../base/clock";
import { getRestaurantContext } from "../../../services/identity/context";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { TodayOrdersStore } from "../../../services/orders/today";
import { recoverUnsentWork } from "../../../services/outbox/journal";
import { sendQueuedWork } from "../../../services/sign-in/queues";

/** Without the shell around it, the screen does for its orders what the shell does. */

let orders: TodayOrdersStore | undefined;

export async function startAlone(): Promise<void> {
  await recoverUnsentWork().catch((error) => console.error("[M2]", error));
  sendQueuedWork();
  orders = await TodayOrdersStore.open(getRestaurantContext(), currentTime);
}

/** The payment screen finds the order among today's. */
export function payAlone(order: OrderRow, orderId: string): void {
  orders?.upsertLocalOrder(order);
  openPage(`payment.html?${new URLSearchParams({ orderId, return: location.href })}`);
}

/** Beside this screen. A browser that lets no window open shows it in place of this screen. */
export function openPage(address: string): void {
  const opened = open(address, "_blank");
  if (opened) opened.opener = null;
  else location.assign(address);
}
