import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { moneyText, readCents } from "../../base/money";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { showToast } from "../../ui/overlays/toast";
import { branchCollection } from "../cloud/branch";
import { getStoredDeviceId } from "../devices/binding";
import { resolveCloudOrderId } from "../orders/cloud-order-id";
import { fateOf } from "../orders/find-in-cloud";
import type { OrderRow } from "../orders/rules/order-row";
import { listDeadLetters, QUEUES, removeTask, type TaskOf } from "../outbox/tasks";
import { centsTaken } from "./notices/late-orders-text";
import { showPanelWarningBanner } from "./notices/warning-banner";
import { getOrdersStore } from "./orders";

/**
 * What the queues have given up is reported to the cloud, where it can be seen without anybody at the counter. It stays on
 * the device until a person decides: only a payment whose order was deleted has nothing left to wait for.
 */
export function followDeadTasks(): void {
  let last: Promise<unknown> = Promise.resolve();
  let isLooking = false;
  // one look after the other: without a connection the first one waits, and a write of the kit does not fail
  const look = () => {
    isLooking = true;
    last = last
      .then(reportDeadTasks)
      .then(clearDeletedOrders)
      .then(undefined, (error) => console.warn("[OUTBOX] What was given up could not be reported:", error))
      .finally(() => {
        isLooking = false;
      });
  };
  addEventListener("zel:outbox", ({ detail }) => detail.event === "task_dead_lettered" && look());
  setInterval(() => isLooking || look(), 30 * SECOND);
  look();
}

/** The reported tasks, by id and time of giving up: one that is tried again and fails again is reported anew. */
const reported = new Set<string>();
const nameOf = ({ id, deadAt }: TaskOf) => `${id} ${deadAt}`;

async function reportDeadTasks(): Promise<void> {
  for (const outboxKey of Object.values(QUEUES)) {
    for (const task of listDeadLetters(outboxKey)) {
      if (reported.has(nameOf(task))) continue;
      const { id, type, attempts, createdAt, updatedAt, deadAt, deadReason, payload, branch } = task;
      const report = {
        taskId: id,
        taskType: type,
        outboxKey,
        attempts,
        createdAt,
        updatedAt,
        deadAt,
        branch,
        deadReason: textOf(deadReason).slice(0, 800) || "unknown",
        payload: JSON.parse(JSON.stringify(payload)),
        deviceId: getStoredDeviceId() || null,
        appVersion: textOf(window.__appVersion),
        reportedAt: serverTimestamp(),
      };
      try {
        await setDoc(doc(branchCollection("deadLetterTasks", branch), id), report, { merge: true });
        reported.add(nameOf(task));
      } catch (error) {
        // a report that the cloud never takes must not hold up the others
        console.warn(`[OUTBOX] ${id} was given up and could not be reported:`, error);
      }
    }
  }
}

/**
 * Tells of a card that has paid for a deleted order: neither an order nor a report says so. Answers whether one was charged.
 */
function tellOfCharge({ type, payload }: TaskOf<typeof QUEUES.payments>): boolean {
  if (type !== "updateOrderPayment" || !payload.paymentDetails?.paymentIntentId) return false;
  const cents = readCents(payload.paymentDetails.chargedTotal) ?? centsTaken(payload);
  const number = textOf(payload.orderNumber).replace(/^#/, "");
  showPanelWarningBanner(`Order #${number} was deleted, but a card has paid ${moneyText(cents)} for it.`);
  return true;
}

/** Ends the payments of deleted orders, and answers of how many nobody has to know more. */
export async function clearDeletedOrders(): Promise<number> {
  let count = 0;
  for (const task of listDeadLetters(QUEUES.payments)) {
    const deleted = reported.has(nameOf(task)) && (await findDeletedOrder(task));
    if (!deleted) continue;
    const isCharged = tellOfCharge(task);
    removeTask(QUEUES.payments, task.id);
    getOrdersStore()?.dropDeleted(deleted);
    if (!isCharged) count++;
  }
  const s = count === 1 ? "" : "s";
  const text = `Cleared ${count} stale payment warning${s} for deleted order${s}.`;
  if (count > 0) showToast(text, "success", { ttlMs: 3_500 });
  return count;
}

/**
 * The id of a payment's order, when the cloud itself says that it was deleted. One that cannot be found may still be on its
 * way.
 */
async function findDeletedOrder({
  type,
  payload,
  branch,
}: TaskOf<typeof QUEUES.payments>): Promise<string | undefined> {
  if (type !== "updateOrderPayment") return undefined;
  const { orderId: id, clientOrderId } = payload;
  const orderId = await resolveCloudOrderId({ id, clientOrderId } as OrderRow, { waitMs: 0 });
  if (!orderId) return undefined;
  return (await fateOf(orderId, branch)) === "deleted" ? orderId : undefined;
}
