import { showToast } from "../../ui/overlays/toast";
import { isForGuests } from "../devices/binding";
import { readResolvedOrder } from "../orders/resolves";
import { onUnsentWork, QUEUES, readTask } from "../outbox/tasks";

/**
 * Without a shell nobody else says what becomes of an order that was sent in the background. Another window of the device
 * may be the one that sends it.
 */
export function followSentOrder(key: string, way: "checkout" | "kitchen"): void {
  let isTold = false;
  const end = onUnsentWork(() => {
    const task = readTask(QUEUES.checkout, key);
    const isLate = task?.lastError != null;
    if (isLate && !isTold) {
      isTold = true;
      const text = isForGuests()
        ? "The kitchen does not see your order yet. Please tell somebody at the counter."
        : "Network issue: order queued, will retry automatically";
      showToast(text, "info", { place: "left", ttlMs: 7000 });
    }
    if (task) return;
    end();
    const sent = readResolvedOrder(key);
    // a guest has been told the number already
    if (!sent || way === "checkout" || isForGuests()) return;
    const text = sent.displayNumber
      ? `Order #${sent.displayNumber} sent to kitchen`
      : "Order synced to kitchen";
    showToast(text, "success", { place: "left", ttlMs: 6000 });
  });
}
