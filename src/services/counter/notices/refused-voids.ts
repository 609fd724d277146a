import { currentTime } from "../../../base/clock";
import { textOf } from "../../../base/text";
import { dayKey } from "../../../base/time";
import { moneyOf } from "../../orders/rules/money/money";
import { orderNamesOf } from "../../outbox/rules/task";
import { listDeadLetters, onUnsentWork, QUEUES, removeTask, type TaskOf } from "../../outbox/tasks";
import { findOrder, ordersChanged } from "../orders";
import { ofOtherBranch } from "./refused-work";
import { showPanelWarningBanner } from "./warning-banner";

/** An order that the cloud refuses to void stands again as it was. Whoever voided it has to hear of it, also tomorrow. */
export function tellOfRefusedVoids(): void {
  const tell = () => {
    for (const task of listDeadLetters(QUEUES.voids).filter(({ isRefused }) => isRefused)) {
      const { payload, deadReason, id } = task;
      const text = `Order #${textOf(payload.orderNumber)}${ofOtherBranch(task)} was not voided: ${deadReason}`;
      const takeAway = showPanelWarningBanner(text);
      removeTask(QUEUES.voids, id);
      const isSettled = followOrder(task);
      const end = ordersChanged.listen(() => {
        if (!isSettled()) return;
        takeAway();
        end();
      });
    }
  };
  onUnsentWork(tell);
  tell();
}

/** Whether the order has been voided after all, was paid, or is gone for another reason than midnight. */
function followOrder(task: TaskOf<typeof QUEUES.voids>): () => boolean {
  const day = dayKey(currentTime());
  const find = () => orderNamesOf(task).map((orderId) => findOrder({ orderId }));
  const wasKnown = find().some(Boolean);
  const isRefusedForMoney = /money was taken/i.test(task.deadReason ?? "");
  return () => {
    const order = find().find(Boolean);
    if (!order) return wasKnown && day === dayKey(currentTime());
    const { state } = moneyOf(order);
    return state.startsWith("cancelled") || (state === "paid" && !isRefusedForMoney);
  };
}
