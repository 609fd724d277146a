import { currentTime } from "../../base/clock";
import { findOrder, keepOrder } from "../../services/counter/orders";
import { hasPayment, withdrawOrder } from "../../services/counter/withdraw";
import { PAID_ORDER_MESSAGES, PaidOrderError } from "../../services/orders/edits/paid-order";
import { getFullNumber } from "../../services/orders/rules/numbers";
import { isLikelyLocalRow } from "../../services/orders/rules/order-row";
import { takesAdditionsOnly } from "../../services/orders/rules/payment-state";
import type { TodayOrderRow } from "../../services/orders/today";
import { deleteOrderGroup, queueVoid } from "../../services/orders/voids";
import { askConfirm } from "../../ui/overlays/dialog";
import { showRegisterNotice, showRegisterPaidOrderMessage, tellOfFailure } from "./notices";
import type { Group } from "./state";

/**
 * Why an order cannot be cancelled: with a part payment, too, the money would disappear with it. The board asks for a PIN, and
 * voids it as long as the kitchen has not begun.
 */
export function whyNoCancel({ representative }: Group): string | undefined {
  const lock = lockOf(representative);
  return lock && PAID_ORDER_MESSAGES[lock];
}

function lockOf(order: TodayOrderRow): keyof typeof PAID_ORDER_MESSAGES | undefined {
  const now = currentTime();
  if (!hasPayment(order)) return undefined;
  if (hasPayment(order, now)) return "cancel";
  return takesAdditionsOnly(order, now) ? "voidOnBoard" : "cancelOnBoard";
}

/** The guest never came: the kitchen sees the order crossed out, and the list no longer has it. */
export async function cancelNoShow(group: Group): Promise<void> {
  const lock = lockOf(group.representative);
  if (lock) {
    showRegisterPaidOrderMessage(lock);
    return;
  }
  const number = getFullNumber(group.representative);
  const message = [
    "This will:",
    "- Mark the order as cancelled",
    "- Hide it from the order list",
    "- Show it in Kitchen with X overlay",
    "- Cancel all associated add_after_kitchen tickets",
  ].join("\n");
  const title = `Mark order #${number} as "No-Show" (cancelled)?`;
  let failure: unknown;
  const work = () =>
    cancel(group).catch((error) => {
      failure = error;
    });
  const ask = { title, message, confirmLabel: "Cancel order", cancelLabel: "Keep it", dangerous: true };
  if (!(await askConfirm({ ...ask, work }))) return;
  if (failure !== undefined) {
    if (failure instanceof PaidOrderError) showRegisterNotice(failure.message, { ttlMs: 6_500 });
    else tellOfFailure("Failed to cancel order", failure);
    return;
  }
  const done = [
    `Order #${number} has been marked as "No-Show".`,
    ...["", "It will:", "- Show in Kitchen with X overlay", "- Be hidden from the order list"],
    "- All associated add_after_kitchen tickets will also be cancelled",
  ];
  showRegisterNotice(done.join("\n"), { type: "info", ttlMs: 6_500 });
}

/** While the question stood there, it may have been paid or have reached the cloud. */
async function cancel({ representative }: Group): Promise<void> {
  const order = findOrder({ orderId: representative.id }) ?? representative;
  const lock = lockOf(order);
  if (lock) throw new PaidOrderError(lock);
  // changes of this counter go first
  if (!isLikelyLocalRow(order) && !order.__v2LocalMeta.pendingEdit) {
    await deleteOrderGroup(order.id, representative);
  } else if (!withdrawOrder(order)) {
    keepOrder(order);
    queueVoid({ order, seen: representative });
  }
}
