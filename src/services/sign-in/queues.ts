import { getCheckoutOutbox, getMenuEditorOutbox } from "../orders/checkout-queue";
import { getEditOutbox } from "../orders/edits/send-edit";
import { getOrderOutbox } from "../orders/place-order";
import { getVoidOutbox } from "../orders/voids";
import { getPaymentOutbox } from "../payments/send-payment";
import { sendApprovalReports } from "../permissions/approval-reports";

/** From now on this window sends what any screen of the device has left for the cloud. The shell does so from its start. */
export function sendQueuedWork(): void {
  for (const start of [
    getOrderOutbox,
    getCheckoutOutbox,
    getMenuEditorOutbox,
    getEditOutbox,
    getPaymentOutbox,
    getVoidOutbox,
    sendApprovalReports,
  ])
    start();
}
