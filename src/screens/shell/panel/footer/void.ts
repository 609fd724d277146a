import { moneyText } from "../../../../base/money";
import { messageOf, textOf } from "../../../../base/text";
import { getCloud } from "../../../../services/cloud/client";
import { callCloud } from "../../../../services/cloud/functions";
import { getRestaurantContext } from "../../../../services/identity/context";
import { noShowFields } from "../../../../services/orders/rules/no-show";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { CloudOrderId } from "../../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { ticketBaseTotals } from "../../../../services/payments/rules/ticket-money";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { showToast } from "../../../../ui/overlays/toast";
import { showPanelFriendlyMessage } from "../../notices/messages";
import { findOrder, getOrdersStore } from "../../orders";
import { deselect } from "../../selection";
import { resolveCloudOrderId } from "../cloud-order-id";
import { PAID_ORDER_ACTION_MESSAGES } from "./footer-state";
import { hasPayment, withdrawOrder } from "./withdraw";

/**
 * Takes an unpaid order off the board, once somebody who may has entered a PIN. It shows as voided at once, and as
 * it was when the cloud refuses. Ends when the next order can be voided; the cloud may still be at work then.
 */
export async function voidOrder(selected: TodayOrderRow): Promise<void> {
  const reason = `Void Order #${getDisplayNumber(selected)}, ${moneyText(ticketBaseTotals(selected).total)}`;
  const approval = await psRequirePin("void", { reason, action: "void" });
  if (!approval) return;
  // while the PIN was entered, it may have been paid or have reached the cloud
  const current = () => findOrder({ orderId: selected.id }) ?? selected;
  if (refusePaid(current())) return;
  if (withdrawOrder(current())) {
    showToast("Order removed.", "success", { ttlMs: 2_200 });
    return;
  }
  const orderId = await resolveCloudOrderId(current());
  if (!orderId) {
    const message = "Order is still syncing to cloud. Please wait a moment and retry.";
    showToast(message, "error", { ttlMs: 4_500 });
  } else if (!refusePaid(current())) {
    setNoShow(current(), orderId, approval.employee.name);
  }
}

function refusePaid(order: TodayOrderRow): boolean {
  const isPaid = hasPayment(order);
  if (isPaid) showPanelFriendlyMessage(PAID_ORDER_ACTION_MESSAGES.void);
  return isPaid;
}

async function setNoShow(order: TodayOrderRow, orderId: CloudOrderId, employeeName: string): Promise<void> {
  const store = getOrdersStore();
  store?.applyLocalVoid({ orderId, patch: noShowFields(Date.now()) });
  deselect(order);
  try {
    const employeeId = textOf(getCloud().auth.currentUser?.email) || getRestaurantContext().uid;
    await callCloud("setNoShow", { orderId, noshow: true, reason: "no-show", employeeId, employeeName });
  } catch (error) {
    store?.takeBack("void", { orderId });
    showToast(`Failed to void order: ${messageOf(error)}`, "error", { ttlMs: 8_000 });
  }
}
