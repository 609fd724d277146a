import { BESIDE, openPage } from "../frames/open-page";
import { type OrderRow, orderIdOf } from "../orders/rules/order-row";

/** For a counter that has no payment screen in a frame. It finds the order among today's. */
export function openPaymentWindow(order: OrderRow): void {
  const address = (way: Record<string, string>) =>
    `payment.html?${new URLSearchParams({ orderId: orderIdOf(order), ...way })}`;
  openPage(address({ [BESIDE]: "1" }), address({ return: location.href }));
}
