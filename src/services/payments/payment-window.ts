import { type OrderRow, orderIdOf } from "../orders/rules/order-row";
import { BESIDE, openPage } from "../platform/open-page";

/** For a counter that has no payment screen in a frame. It finds the order among today's. */
export function openPaymentWindow(order: OrderRow, whenClosed?: () => void): void {
  const address = (way: Record<string, string>) =>
    `payment.html?${new URLSearchParams({ orderId: orderIdOf(order), ...way })}`;
  openPage(address({ [BESIDE]: "1" }), address({ return: location.href }), whenClosed);
}
