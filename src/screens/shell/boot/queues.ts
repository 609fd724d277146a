import { getOrderOutbox } from "../../../services/orders/place-order";
import { getVoidOutbox } from "../../../services/orders/voids";
import { getPaymentOutbox } from "../../../services/payments/send-payment";
import { sendApprovalReports } from "../../../services/permissions/approval-reports";

/** The shell is always open, so it sends what any screen of the device has left for the cloud. */
export function sendQueuedWork(): void {
  for (const start of [getOrderOutbox, getPaymentOutbox, getVoidOutbox, sendApprovalReports]) start();
}
