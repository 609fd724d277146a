import { centsOf, readCents, readNumber } from "../../base/money";
import { keysWith, readJson, remove } from "../../base/store";
import { asRecord, firstText, isRecord, textOf } from "../../base/text";
import { MINUTE, readTime } from "../../base/time";
import { findRestaurantContext } from "../identity/context";
import { writeForSure } from "../outbox/headroom";
import { enqueue, QUEUES } from "../outbox/tasks";
import { findCreatedOrder, isToBeCreated } from "./cloud-order-id";
import { handOver } from "./hand-over";
import { readCustomerInfo } from "./rules/customer-info";
import { readDiscountType } from "./rules/discount";
import { linesOf } from "./rules/items/line";
import type { ClientOrderId, OrderDoc, Tender } from "./rules/order-document";
import { getOrderScheduledMs } from "./rules/order-row";
import { getTaxRate } from "./tax-rate";
import type { TodayOrdersStore } from "./today";

/**
 * Older versions kept an order that was being paid as a "payment draft", apart from the queues, and so the payments taken
 * on it. What a device has left of them becomes an order and payments like any other, once.
 */
type PaymentDraft = OrderDoc & { name?: string };

interface DraftPayment {
  /** Money was taken only where this is true. */
  ok: boolean;
  method: Tender;
  /** Whether this payment alone covered the order. */
  isFull: boolean;
  paymentId?: string;
  /** Cash with the change still in it. */
  amountReceived: number;
  /** What was due before. */
  dueLocal: number;
  createdAt?: number;
}

const DRAFTS = "zel:m2:paymentDraft:v1:";
const PAYMENTS = "zel:m2:paymentDraftPayIntent:v1:";
const NOTES = ["zel:m2:paymentDraftResolve:v1:", "zel:m2:paymentDraftPayResult:v1:"];

const listDraftIds = () => [
  ...new Set([DRAFTS, PAYMENTS].flatMap((prefix) => keysWith(prefix).map((key) => key.slice(prefix.length)))),
];

const readDraft = (id: string): PaymentDraft => readJson(DRAFTS + id, asRecord) ?? {};

/**
 * Notes for which branch the drafts were made, as they do not say it. To be called before anybody signs in, perhaps for
 * another branch.
 */
export function noteBranchOfDrafts(): void {
  const branch = findRestaurantContext()?.branch;
  if (!branch) return;
  for (const id of listDraftIds()) {
    const draft = readDraft(id);
    if (!draft.branch) writeForSure(DRAFTS + id, JSON.stringify({ ...draft, branch }));
  }
}

/**
 * Makes orders and payments of the drafts. Those of other branches wait until somebody works for these again, and all for as
 * long as the cloud is away.
 */
export async function takeOverDrafts(store: TodayOrdersStore): Promise<void> {
  const own = listDraftIds().filter((id) => [undefined, "", store.branchCode].includes(readDraft(id).branch));
  let isLeft = false;
  for (const id of own) {
    try {
      await takeOver(id, store);
      for (const prefix of [DRAFTS, PAYMENTS]) remove(prefix + id);
    } catch (error) {
      // a draft that can never be taken over holds up no other one
      isLeft = true;
      console.warn("[ORDERS] What an older version has left of an order has to wait:", error);
    }
  }
  if (isLeft) setTimeout(takeOverDrafts, MINUTE, store);
  else for (const key of NOTES.flatMap(keysWith)) remove(key);
}

async function takeOver(id: string, store: TodayOrdersStore): Promise<void> {
  const isWaiting = isToBeCreated(id);
  const created = isWaiting ? undefined : await findCreatedOrder([id]);
  const draft = readDraft(id);
  const lines = linesOf(draft);
  // nobody knows for which branch a draft was made that names none
  if (!created && !isWaiting && draft.branch && lines.length > 0) {
    const { order } = handOver(
      {
        key: id,
        lines,
        note: textOf(draft.notes),
        customer: readCustomerInfo(draft),
        terms: {
          discount: {
            type: readDiscountType(draft.discountType) ?? null,
            value: readNumber(draft.discountValue) ?? 0,
          },
          taxRate: getTaxRate(),
          taxExempt: draft.taxExempt === true,
        },
        readyAt: getOrderScheduledMs(draft) || undefined,
        kitchenLeadTimeMin: readNumber(draft.kitchenLeadTimeMin) ?? 0,
        viewId: textOf(draft.viewId) || "main",
        before: {
          takenAt: readTime(draft.createdAtClient ?? draft.createdAt),
          // some versions put an L and zeros before their own numbers
          displayNumber: /^L?0*([1-9]\d*)$/i.exec(firstText(draft.displayNumber, draft.orderNumber))?.[1],
        },
      },
      id.startsWith("draft_") ? "checkout" : "kitchen",
    );
    store.upsertLocalOrder(order);
  }
  queuePayments(id as ClientOrderId, created);
}

function queuePayments(id: ClientOrderId, orderId: string | undefined): void {
  // an older record is itself the one payment
  const payments = readJson(PAYMENTS + id, (value) =>
    isRecord(value)
      ? ((Array.isArray(value.intents) ? value.intents : [value]) as DraftPayment[])
      : undefined,
  );
  for (const [place, payment] of (payments ?? []).entries()) {
    const { ok, method, isFull, amountReceived, dueLocal, createdAt } = payment;
    if (ok !== true || !(method === "cash" || method === "card")) continue;
    // a payment without a name would be booked anew with each try
    const paymentId = payment.paymentId || `${id}_${place}`;
    const tender = centsOf(amountReceived);
    const paymentDetails = {
      partial: !isFull,
      amountReceived,
      ...(method === "cash" && { applyAmount: Math.min(readCents(dueLocal) ?? tender, tender) / 100 }),
      ...(createdAt && { takenAt: createdAt }),
      paymentId,
      note: "draft_payment_rescued",
    };
    const payload = {
      ...(orderId && { orderId }),
      clientOrderId: id,
      paymentStatus: isFull ? "paid" : "pending",
      paymentType: method,
      paymentDetails,
    } as const;
    // under the payment's own id, so that a second try puts nothing in twice
    enqueue(QUEUES.payments, { id: paymentId, type: "updateOrderPayment", payload });
  }
}
