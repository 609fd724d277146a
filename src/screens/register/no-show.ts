import { findOrder, keepOrder } from "../../services/counter/orders";
import { hasPayment, withdrawOrder } from "../../services/counter/withdraw";
import { PAID_ORDER_MESSAGES, PaidOrderError } from "../../services/orders/edits/paid-order";
import { getFullNumber } from "../../services/orders/rules/numbers";
import { isLikelyLocalRow } from "../../services/orders/rules/order-row";
import { deleteOrderGroup, queueVoid } from "../../services/orders/voids";
import { askConfirm } from "../../ui/overlays/dialog";
import { showRegisterNotice, showRegisterPaidOrderMessage, tellOfFailure } from "./notices";
import type { Group } from "./state";

/** Why an order cannot be cancelled: with a part payment, too, the money would disappear with it. */
export function whyNoCancel({ representative }: Group): string | undefined {
  return hasPayment(representative) ? PAID_ORDER_MESSAGES.cancel : undefined;
}

/** The guest never came: the kitchen sees the order crossed out, and the list no longer has it. */
export async function cancelNoShow(group: Group): Promise<void> {
  if (whyNoCancel(group)) {
    showRegisterPaidOrderMessage("cancel");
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
    if (failure instanceof PaidOrderError) showRegisterPaidOrderMessage("cancel");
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
  if (hasPayment(order)) throw new PaidOrderError("cancel");
  // changes of this counter go first
  if (!isLikelyLocalRow(order) && !order.__v2LocalMeta.pendingEdit) {
    await deleteOrderGroup(order.id, representative);
  } else if (!withdrawOrder(order)) {
    keepOrder(order);
    queueVoid(order, representative);
  }
}
