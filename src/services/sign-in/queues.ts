import { findVisitedBranch } from "../identity/context";
import { getCheckoutOutbox, getMenuEditorOutbox } from "../orders/checkout-queue";
import { getEditOutbox } from "../orders/edits/send-edit";
import { getOrderOutbox } from "../orders/place-order";
import { getVoidOutbox } from "../orders/voids";
import { getPaymentOutbox } from "../payments/send-payment";
import { sendApprovalReports } from "../permissions/approval-reports";
import { sendForOtherBranches } from "./other-branches";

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
  // who works elsewhere himself is there for that branch alone
  if (!findVisitedBranch()) sendForOtherBranches();
}
