import { sendMessage } from "../../../services/frames/frames";
import type { FrameMessages } from "../../../services/frames/messages";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { openPaymentWindow } from "../../../services/payments/payment-window";
import { getState } from "../state";

/** The shell, when this screen stands in its frame. */
export function shellWindow(): Window | undefined {
  return parent === window ? undefined : parent;
}

/** The end of what the shell opened this screen for. A late word of an earlier opening carries that one's nonce. */
export function postDone(
  fields: Omit<FrameMessages["m2:done"], "__nonce">,
  { nonce } = getState().session,
): void {
  sendMessage(shellWindow(), "m2:done", { ...fields, ...(nonce && { __nonce: nonce }) });
}

/** The shell opens the payment by itself. */
export function payNext(order: OrderRow): void {
  if (!shellWindow()) openPaymentWindow(order);
}
