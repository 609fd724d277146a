/*
 * Turns outbox events of the checkout queue into toasts: one when a task first fails, another when
 * an order for the kitchen gets through.
 */
import { textOf } from "../../../base/text";
import { readResolvedOrder } from "../../../services/orders/resolves";
import { QUEUES } from "../../../services/outbox/tasks";
import { showToast } from "../../../ui/overlays/toast";

/** Without a shell nobody else says what becomes of an order that was sent in the background. */
export function tellOfSentOrders(): void {
  const late = new Set<string>();
  addEventListener("zel:outbox", ({ detail: { outboxKey, event, task } }) => {
    if (outboxKey !== QUEUES.checkout) return;
    // The set outlives the single event, so a task that fails on three tries raises this toast
    // once.
    if (event === "task_failed" && !late.has(task.id)) {
      late.add(task.id);
      showToast("Network issue: order queued, will retry automatically", "info", {
        ...{ place: "left", ttlMs: 7000 },
      });
    }
    const isForKitchen = "sentMode" in task.payload && task.payload.sentMode === "kitchen";
    if (event !== "task_success" || !isForKitchen) return;
    // Without a resolved order or a number in it the text is empty, and the toast names no number.
    const number = textOf(readResolvedOrder(task.id)?.displayNumber);
    const text = number === "" ? "Order synced to kitchen" : `Order #${number} sent to kitchen`;
    showToast(text, "success", { place: "left", ttlMs: 6000 });
  });
}
