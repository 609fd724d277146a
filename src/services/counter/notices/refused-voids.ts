import { currentTime } from "../../../base/clock";
import { textOf } from "../../../base/text";
import { dayKey, MINUTE, readTime } from "../../../base/time";
import { moneyOf } from "../../orders/rules/money/money";
import type { OrderRow } from "../../orders/rules/order-row";
import { orderNamesOf } from "../../outbox/rules/task";
import { listDeadLetters, onUnsentWork, QUEUES, removeTask } from "../../outbox/tasks";
import { findOrder, ordersChanged } from "../orders";
import { ofOtherBranch } from "./refused-work";
import { endWarnings, showPanelWarningBanner } from "./warning-banner";

/** An order that the cloud refuses to void stands again as it was. Whoever voided it has to hear of it, also tomorrow. */
export function tellOfRefusedVoids(): void {
  const tell = () => {
    for (const task of listDeadLetters(QUEUES.voids).filter(({ isRefused }) => isRefused)) {
      const { payload, deadReason, id } = task;
      const text = `Order #${textOf(payload.orderNumber)}${ofOtherBranch(task)} was not voided: ${deadReason}`;
      showPanelWarningBanner(text, { about: { trouble: "void refused", names: orderNamesOf(task) } });
      removeTask(QUEUES.voids, id);
    }
    look();
  };
  /**
   * By the warning, the day on which its order was first found: at midnight an order leaves the board without being settled.
   */
  const found = new Map<string, string>();
  const look = () =>
    endWarnings("void refused", ({ text, at, names }) => {
      const today = dayKey(currentTime());
      const order = names.map((orderId) => findOrder({ orderId })).find(Boolean);
      if (!order) return found.get(text) === today;
      if (!found.has(text)) found.set(text, today);
      return isSettled(order, at);
    });
  ordersChanged.listen(look);
  onUnsentWork(tell);
  tell();
}

/**
 * The order has been voided after all, or its guest has paid since. The money for which the void was refused says nothing of
 * that, also where this till hears of it only now. Two tills' clocks can differ by some seconds.
 */
function isSettled(order: OrderRow, toldAt: number): boolean {
  const { state } = moneyOf(order);
  const isPaidSince = state === "paid" && (readTime(order.paidAt) ?? 0) > toldAt + MINUTE;
  return state.startsWith("cancelled") || isPaidSince;
}
