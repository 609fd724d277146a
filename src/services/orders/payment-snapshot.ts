import { currentTime } from "../../base/clock";
import { fromCents } from "../../base/money";
import { keysWith, readJson, remove, writeJson } from "../../base/store";
import { firstText, isRecord, textOf } from "../../base/text";
import { MINUTE, readTime } from "../../base/time";
import { collectItemsFromTicket } from "./rules/items/order-items";
import { lessRefunds, moneyOfAll } from "./rules/money/money";
import type { OrderDoc, OrderItem } from "./rules/order-document";
import { getOrderScheduledMs, type OrderRow, orderIdOf, viewOf } from "./rules/order-row";
import { namesOf } from "./rules/today/today-order";

/**
 * An order as the payment screen and the order screen show it in their first moment, before they have asked anybody.
 * It stands under the order's number and under its id.
 */
interface LocalPaymentSnapshot
  extends Pick<
    OrderDoc,
    | "serviceFees"
    | "serviceFeesTotal"
    | "serviceFeeAmount"
    | "serviceFeeApplied"
    | "serviceFeeName"
    | "serviceFeeType"
    | "serviceFeeValue"
  > {
  v: 1;
  /** The id by which the device knows the order. */
  orderId: string | null;
  clientOrderId?: string | null;
  orderNumber: string | null;
  /** Milliseconds; 0 for none. */
  createdAt: number;
  scheduledFor: number;
  customerName: string;
  customerPhone: string;
  deliveryAddress: string;
  orderType: string;
  viewId: string;
  items: OrderItem[];
  /** Without what was refunded. */
  subtotal: number;
  tax: number;
  total: number;
  amountPaid: number;
  cashPaid: number;
  cardPaid: number;
  remainingDue: number;
  balanceDueCents: number;
  paidCents: number;
  paymentStatus: string;
  paymentType: string;
  /** When a screen of this device has taken or changed the order, and which. */
  optimisticAt?: number;
  optimisticSource?: "local_order" | "m2_edit";
}

const PREFIX = "ps:paymentLocalSnapshot:v1:";

function paymentSnapshotKey(reference: string): string {
  return PREFIX + reference.trim().replace(/^#/, "");
}

/** Of this very order: the short numbers come back every day. */
export function readPaymentSnapshot(order: OrderRow): LocalPaymentSnapshot | undefined {
  const ids = namesOf(order);
  const keys = [referenceOf(order), ...ids].map(paymentSnapshotKey);
  return keys
    .map((key) => readJson(key, decode))
    .find((snapshot) => ids.some((id) => id === snapshot?.orderId || id === snapshot?.clientOrderId));
}

/**
 * Stores an order for these screens, with its further tickets, and answers the key for them. What a screen has just
 * changed stays for some minutes, as the order may not show it yet; `isOpening` is for the order whose payment opens.
 */
export function storePaymentSnapshot(
  order: OrderRow,
  { tickets = [order], isOpening = false, now = currentTime() } = {},
): string {
  const snapshot = snapshotOf(order, tickets);
  const key = paymentSnapshotKey(referenceOf(order));
  const stored = readPaymentSnapshot(order);
  if (stored?.optimisticAt) {
    const age = now - stored.optimisticAt;
    const isBehind = age < 3 * MINUTE && countVoided(snapshot) < countVoided(stored);
    const isJustEdited = age < 2 * MINUTE && stored.optimisticSource === "m2_edit" && !isOpening;
    if (isBehind || isJustEdited) return key;
  }
  writeJson(key, snapshot);
  if (snapshot.orderId) writeJson(paymentSnapshotKey(snapshot.orderId), snapshot);
  return key;
}

/** Removes all but those of these orders. They can be made again at any time, and the store has better use for its room. */
export function keepPaymentSnapshots(orders: readonly OrderRow[]): void {
  const kept = new Set(
    orders.flatMap((order) => [referenceOf(order), ...namesOf(order)].map(paymentSnapshotKey)),
  );
  for (const key of keysWith(PREFIX)) if (!kept.has(key)) remove(key);
}

function snapshotOf(order: OrderRow, tickets: OrderRow[]): LocalPaymentSnapshot {
  const { subtotal, tax, total, cash, card, paid, due } = lessRefunds(moneyOfAll(tickets));
  return {
    v: 1,
    orderId: orderIdOf(order) || null,
    orderNumber: referenceOf(order) || null,
    createdAt: readTime(order.createdAt) ?? 0,
    scheduledFor: getOrderScheduledMs(order),
    customerName: textOf(order.customerName),
    customerPhone: firstText(order.customerPhone, order.phone),
    deliveryAddress: textOf(order.deliveryAddress),
    orderType: firstText(order.orderType, order.type, "walkin"),
    viewId: viewOf(order),
    items: tickets.flatMap(collectItemsFromTicket),
    subtotal: fromCents(subtotal),
    tax: fromCents(tax),
    total: fromCents(total),
    amountPaid: fromCents(paid),
    cashPaid: fromCents(cash),
    cardPaid: fromCents(card),
    remainingDue: fromCents(due),
    balanceDueCents: due,
    paidCents: paid,
    paymentStatus: textOf(order.paymentStatus) || "pending",
    paymentType: textOf(order.paymentType),
  };
}

/** What staff and addresses call the order by. */
function referenceOf(order: OrderRow): string {
  const { orderNumber, parentOrderNumber, displayNumber } = order;
  return firstText(orderNumber, parentOrderNumber, displayNumber, orderIdOf(order)).replace(/^#/, "");
}

function countVoided({ items }: LocalPaymentSnapshot): number {
  return items.filter(({ voided }) => voided === true).length;
}

function decode(value: unknown): LocalPaymentSnapshot | undefined {
  return isRecord(value) && value.v === 1 ? (value as unknown as LocalPaymentSnapshot) : undefined;
}
