import { currentTime } from "../../base/clock";
import { centsOf, readCents } from "../../base/money";
import { readJson, remove } from "../../base/store";
import { isRecord } from "../../base/text";
import { MINUTE } from "../../base/time";
import { enqueue, QUEUES } from "../outbox/tasks";
import { isOnline } from "../platform/online";
import { listDraftIds, removeLocalDraft } from "./drafts";
import { readDraftResolve, readResolvedOrder } from "./resolves";
import type { CloudOrderId, Tender } from "./rules/order-document";
import type { TodayOrdersStore } from "./today";

/** What was paid on a draft while its order was not in the cloud yet. */
interface DraftPayIntent {
  /** Only then money was taken. */
  ok: boolean;
  method: Tender;
  /** Whether this payment alone covered the order. */
  isFull: boolean;
  paymentId?: string;
  /** Cash with the change still in it. */
  amountReceived: number;
  /** What was due before. */
  dueLocal: number;
}

const PAY_INTENTS = "zel:m2:paymentDraftPayIntent:v1:";

/**
 * Takes away the drafts whose orders have come back from the cloud, or should have long ago. What was paid on one
 * is in the queue before it goes; on a full device both stay.
 */
export function retireDrafts(store: TodayOrdersStore, now = currentTime()): void {
  for (const draftId of listDraftIds()) {
    const created = readResolvedOrder(draftId);
    if (!created) continue;
    const order = store.find({ orderId: created.orderId });
    const hasCome = order !== undefined && order.__localDraftId === undefined;
    const isLate = isOnline() && now > (readDraftResolve(draftId)?.at ?? now) + MINUTE;
    if (!hasCome && !isLate) continue;
    try {
      queuePayments(draftId, created.orderId);
      removeLocalDraft(draftId);
    } catch (error) {
      console.error("[ORDERS] A draft's payments could not be queued:", error);
    }
  }
}

function queuePayments(draftId: string, orderId: CloudOrderId): void {
  const key = PAY_INTENTS + draftId;
  // an older record is itself the one payment
  const intents = readJson(key, (value) =>
    isRecord(value)
      ? ((Array.isArray(value.intents) ? value.intents : [value]) as DraftPayIntent[])
      : undefined,
  );
  for (const [place, intent] of (intents ?? []).entries()) {
    const { ok, method, isFull, amountReceived, dueLocal } = intent;
    if (ok !== true || !(method === "cash" || method === "card")) continue;
    // one without a name would be booked anew with each try
    const paymentId = intent.paymentId || `${draftId}_${place}`;
    const tender = centsOf(amountReceived);
    const paymentDetails = {
      partial: !isFull,
      amountReceived,
      ...(method === "cash" && { applyAmount: Math.min(readCents(dueLocal) ?? tender, tender) / 100 }),
      paymentId,
      note: "draft_payment_rescued",
    };
    const payload = {
      orderId,
      paymentStatus: isFull ? "paid" : "pending",
      paymentType: method,
      paymentDetails,
    } as const;
    // under the payment's own id, so that a second try puts nothing in twice
    enqueue(QUEUES.payments, { id: paymentId, type: "updateOrderPayment", payload });
  }
  remove(key);
}
