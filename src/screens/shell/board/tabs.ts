import { firstText, wordOf } from "../../../base/text";
import { startOfDay } from "../../../base/time";
import { hasPaidMark, isGivenAway, moneyOf } from "../../../services/orders/rules/money/money";
import { paymentsOf } from "../../../services/orders/rules/money/taken";
import { TENDER_NAMES } from "../../../services/orders/rules/money/tenders";
import {
  isEditedPanelOrder,
  isOrderOutDeliveryOrder,
  isVoidedPanelOrder,
} from "../../../services/orders/rules/order-kinds";
import { isOfDays } from "../../../services/orders/rules/order-list";
import { getOrderScheduledMs, type OrderRow } from "../../../services/orders/rules/order-row";
import { originOf } from "../../../services/orders/rules/origin";
import { isCancelled, isDeleted, isReplaced, isUnsent } from "../../../services/orders/rules/state";
import { windowOf } from "./days";
import type { BoardTab, BoardView } from "./view";

/** Whether an order stands on a tab of the board. */
export function isOnTab(order: OrderRow, { tab, days }: BoardView, now: number): boolean {
  if (isHidden(order, tab)) return false;
  if (tab === "scheduled") return getOrderScheduledMs(order) >= startOfDay(now) && !isPaidInFull(order);
  if (!isOfDays(order, windowOf(days, now), now)) return false;

  if (tab === "voided") return isVoidedPanelOrder(order);
  if (tab === "edited") return isEditedPanelOrder(order);
  // the delivery service has a tab of its own
  if (isOrderOutDeliveryOrder(order) !== (tab === "delivery")) return false;
  if (tab === "paid") return isPaidInFull(order) || hasPaidSignal(order);
  if (tab === "unpay") return isUnpaid(order);
  return true;
}

/** Whether the tab leaves it out, whatever else it shows. */
function isHidden(order: OrderRow, tab: BoardTab): boolean {
  const status = firstText(order.status, order.orderStatus).toLowerCase();
  // somebody has to give the money back; most orders are asked for none before their card is drawn
  const isOwed = () => moneyOf(order).state === "cancelled-paid";
  if ((isDeleted(order) && !isOwed()) || isUnsent(order)) return true;
  if (!order.items?.length && !["cancelled", "voided", "noshow"].includes(status)) return true;
  if (isCancelled(order) && !["voided", "delivery", ...(isOwed() ? ["all", "paid"] : [])].includes(tab))
    return true;
  // its rest stands on the order itself; this one is for the kitchen
  if (order.isRemainingOrder && !order.isRefundDisplayOnly) return true;
  if (isAbandonedAtKiosk(order)) return true;
  // the register also hides what is paid later, and that has to be paid here; other tickets stand for these
  return order.hiddenInRegister === true && isReplaced(order) && tab !== "delivery";
}

/** Who left the kiosk before paying there comes to the counter only if that was said. Whoever has paid a part is here. */
function isAbandonedAtKiosk(order: OrderRow): boolean {
  const paysHere = [...TENDER_NAMES, "pending", "pay_later", "in_store"];
  return (
    originOf(order) === "kiosk" && !moneyOf(order).isLocked && !paysHere.includes(wordOf(order.paymentType))
  );
}

/** Additions are paid apart. */
function isPaidInFull(order: OrderRow): boolean {
  const { total, due, addonsDue, state } = moneyOf(order);
  return total > 0 && due === addonsDue && !["no-bill", "replaced", "cancelled"].includes(state);
}

/** Also when something is due again: its card says how much. For what is given away nobody has to pay. */
function hasPaidSignal(order: OrderRow): boolean {
  return (
    hasPaidMark(order) || isGivenAway(moneyOf(order)) || paymentsOf(order).some(({ cents }) => cents > 0)
  );
}

function isUnpaid(order: OrderRow): boolean {
  if (hasPaidSignal(order) || isPaidInFull(order)) return false;
  return moneyOf(order).due > 0;
}
