import { currentTime } from "../../../../base/clock";
import { moneyText } from "../../../../base/money";
import { textOf } from "../../../../base/text";
import { showPanelFriendlyMessage } from "../../../../services/counter/notices/messages";
import { findOrder, keepOrder } from "../../../../services/counter/orders";
import { hasPayment, withdrawOrder } from "../../../../services/counter/withdraw";
import { HOW_TO_REFUND } from "../../../../services/orders/edits/paid-order";
import { moneyOf, overText } from "../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { queueVoid } from "../../../../services/orders/voids";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { showToast } from "../../../../ui/overlays/toast";
import { deselect } from "../../selection";
import { footerLocks, PAID_ORDER_ACTION_MESSAGES } from "./footer-state";

/**
 * Takes an order off the board, once somebody who may has entered a PIN. It shows as voided at once; the cloud follows when
 * it can. What was paid for it stays on it.
 */
export async function voidOrder(selected: TodayOrderRow): Promise<void> {
  // an order that was never sent leaves nothing else behind, and its number goes to another guest
  const guest = [selected.customerName, selected.customerPhone].map(textOf).filter((text) => text !== "");
  const what = [`Void Order #${getDisplayNumber(selected)}`, ...guest, moneyText(moneyOf(selected).total)];
  const reason = what.join(", ");
  const approval = await psRequirePin("void", { reason, action: "void" });
  if (!approval) return;
  // while the PIN was entered, it may have been paid or split, or have reached the cloud
  const order = findOrder({ orderId: selected.id }) ?? selected;
  const lock = hasPayment(order, currentTime()) ? PAID_ORDER_ACTION_MESSAGES.void : footerLocks([order]).void;
  if (lock) showPanelFriendlyMessage(lock);
  // one that is still selected would count as gone by itself, and the next would be selected
  else if (withdrawOrder(order, deselect)) showToast("Order removed.", "success", { ttlMs: 2_200 });
  else {
    keepOrder(order);
    queueVoid({ order, seen: selected, approval });
    const paid = overText(moneyOf(findOrder({ orderId: order.id }) ?? order));
    deselect(order);
    if (paid) showPanelFriendlyMessage(`${paid}. ${HOW_TO_REFUND}`);
  }
}
