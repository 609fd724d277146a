import { moneyText } from "../../../base/money";
import { recordOf, textOf } from "../../../base/text";
import { readTime, SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { showToast } from "../../../ui/overlays/toast";
import { awaitAnswer } from "../../cloud/branch";
import { readPastCopy } from "../../cloud/follow";
import { DISCOUNT_PUT_BACK } from "../../orders/edits/send-discount";
import { getOrderRef } from "../../orders/edits/writer";
import { moneyOf, overText } from "../../orders/rules/money/money";
import { findRecorded } from "../../orders/rules/money/pay";
import { recordsOf } from "../../orders/rules/money/taken";
import { getDisplayNumber } from "../../orders/rules/numbers";
import type { PaymentDetails } from "../../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { successorIdsOf } from "../../orders/rules/successors";
import { withSoundLists } from "../../orders/rules/today/sound-lists";
import { namesOf } from "../../orders/rules/today/today-order";
import { orderNamesOf } from "../../outbox/rules/task";
import { type OutboxEvent, QUEUES, tasksOfOrder } from "../../outbox/tasks";
import { findOrder, ordersChanged } from "../orders";
import { endWarnings, showPanelWarningBanner } from "./warning-banner";

/**
 * What becomes of payments and changes that a screen has already called done. Each is said once an order, and on the left:
 * nobody waits for it, and the next guest is served on the right.
 */
export function tellHowWorkEnds(): void {
  addEventListener("zel:outbox", ({ detail }) => {
    if (detail.task.type === "updateOrderPayment") tellOfPayment(detail);
    if (detail.task.type === "m2EditSave") tellOfEdit(detail);
  });
  ordersChanged.listen(keepMoneyTroubles);
}

const pending = new Set<string>();
const retrying = new Set<string>();
/** The changes that fail: a payment of the same order waits for them, and is told by itself. */
const failing = new Set<string>();
/** Most changes that fail at first are there a moment later. */
const MANY = 20;
/** What a task says that waits for its order, or for a change of it: nothing has failed. */
const WAITS = /to reach|not reached/;

function isNew(order: string, told: Set<string>): boolean {
  const isFirst = !told.has(order);
  told.add(order);
  return isFirst;
}

function tellOfPayment({ task, ...news }: OutboxEvent): void {
  const order = orderNamesOf(task)[0] ?? task.id;
  if (news.event === "task_failed") {
    const isEarly = task.refusals === 0 && task.attempts <= 3 && WAITS.test(news.error);
    if (isEarly && isNew(order, pending)) {
      const text = "Payment sync pending (order is still syncing). Retrying automatically…";
      showToast(text, "info", { place: "left", ttlMs: 3.5 * SECOND });
    }
    if (!isEarly && isNew(order, retrying)) {
      const text =
        "Payment sync still retrying in background. Order is safe locally — Corvanta Desktop will keep trying.";
      showToast(text, "info", { place: "left", ttlMs: 5 * SECOND });
    }
  }
  if (news.event === "task_success") {
    const wasTold = [pending.delete(order), retrying.delete(order)].some(Boolean);
    if (wasTold) showToast("Payment synced to cloud.", "success", { place: "left", ttlMs: 2.5 * SECOND });
    const payment = recordOf(recordOf(task.payload).paymentDetails) as PaymentDetails;
    void tellOfMoney(textOf(recordOf(news.result).orderId), payment);
  }
  // why a task was refused stands at the top of the page
  if (news.event === "task_dead_lettered" && !task.isRefused) {
    const text =
      "Payment could not sync to cloud (saved locally). It is tried again every few minutes. If this comes back, call support.";
    showToast(text, "error", { place: "left", ttlMs: 12 * SECOND });
  }
}

/** What is paid is told once only, and often right when the line comes back, which is busy then. */
async function readFromCloud(orderId: string): Promise<object | undefined> {
  for (let tries = 1; tries < 20; tries++) {
    // the live channel may take another minute to come back
    const found = await awaitAnswer(readPastCopy(getOrderRef(orderId))).catch(() => undefined);
    if (found) return found.data();
    await delay(tries * SECOND);
  }
}

/**
 * Another till was paid, has cancelled the order, or has put more on it, before this payment arrived. Of money that is not owed
 * only the later till hears: two would give it back twice.
 */
async function tellOfMoney(orderId: string, payment: PaymentDetails): Promise<void> {
  if (orderId === "") return;
  const order = withSoundLists<OrderRow>({ ...(await readFromCloud(orderId)), id: orderId });
  // then the money stands on what it was split or merged into, where others may owe something
  const successors = successorIdsOf(order).filter((id) => id !== orderId);
  if (successors.length > 0) {
    const part = { ...payment, partial: true };
    await Promise.all(successors.map((successor) => tellOfMoney(successor, part)));
    return;
  }
  if (payment.partial === false && !isMoreOnItsWay(order)) tellOf("still due", order);
  // right after an outage both payments arrive before either till asks: then the later one's till tells. The cloud may book a
  // card by itself, and no till hears of that
  const last = recordsOf(order.payments).at(-1);
  const isLast = last === undefined || findRecorded({ payments: [last] }, payment) !== undefined;
  if (last?.method === "cash" && !isLast && findRecorded(order, payment)) return;
  tellOf("overpaid", order);
}

/** Whether this till has taken more money for the order: after an outage each payment arrives by itself. */
const isMoreOnItsWay = (order: OrderRow) => tasksOfOrder(QUEUES.payments, namesOf(order)).length > 0;

type MoneyTrouble = "overpaid" | "still due";

/** Each is empty once it is over. */
const MONEY_TEXTS: Record<MoneyTrouble, (order: OrderRow) => string> = {
  overpaid(order) {
    const over = overText(moneyOf(order));
    return over && `Order #${getDisplayNumber(order)}: ${over}. It was paid twice, or changed meanwhile.`;
  },
  "still due"(order) {
    const { due } = moneyOf(order);
    const text = `Order #${getDisplayNumber(order)}: ${moneyText(due)} is still due. It was changed meanwhile.`;
    return due > 0 ? text : "";
  },
};

function tellOf(trouble: MoneyTrouble, order: OrderRow): void {
  showPanelWarningBanner(MONEY_TEXTS[trouble](order), { about: { trouble, names: [orderIdOf(order)] } });
}

/** Who has paid too much may order something for it: then so much is not given back any more. */
function keepMoneyTroubles(): void {
  for (const trouble of Object.keys(MONEY_TEXTS) as MoneyTrouble[]) {
    const renewed: [text: string, renews: string, names: readonly string[]][] = [];
    endWarnings(trouble, ({ text, at, names }) => {
      const order = names.map((orderId) => findOrder({ orderId })).find(Boolean);
      // a copy from before the second payment says nothing of it
      if (!order || (readTime(order.updatedAt) ?? 0) <= at) return false;
      const next = MONEY_TEXTS[trouble](order);
      if (next !== "" && next !== text) renewed.push([next, text, names]);
      return next === "";
    });
    for (const [text, renews, names] of renewed)
      showPanelWarningBanner(text, { renews, about: { trouble, names } });
  }
}

function tellOfEdit({ task, ...news }: OutboxEvent): void {
  const order = orderNamesOf(task)[0] ?? task.id;
  const hasFailed = news.event === "task_failed" && task.attempts >= MANY && !WAITS.test(news.error);
  if (hasFailed && isNew(order, failing)) {
    showToast("Save failed — will retry.", "error", { place: "left", ttlMs: 4.2 * SECOND });
  }
  if (news.event === "task_success") {
    failing.delete(order);
    // what the order did not take stands at the top of the page
    const { unsaved } = recordOf(news.result);
    if (Array.isArray(unsaved) && unsaved.length > 0) return;
    if (recordOf(task.payload).editedReason === DISCOUNT_PUT_BACK) return;
    showToast("Order saved.", "success", { place: "left", ttlMs: 2.2 * SECOND });
  }
}
