import { readTime } from "../../../base/time";
import { hasPaidStatus } from "../../../services/orders/rules/money/money";
import { begunAt, type OrderRow } from "../../../services/orders/rules/order-row";
import type { Sale as AnySale } from "../../../services/orders/rules/sales/takings";

/** Milliseconds, both ends included. */
export interface Range {
  start: number;
  end: number;
}

/** Fields of orders that others wrote, or that were written long ago. */
export interface ReportOrder extends OrderRow {
  readyAt?: unknown;
  readyFor?: unknown;
  sentAt?: unknown;
  sentToKitchenTime?: unknown;
  isPaidAddon?: boolean;
  paymentNote?: string;
  paymentIntentId?: string;
  stripePaymentIntentId?: string;
  terminalRef?: string;
  noshowBy?: string;
  localTotal?: number;
}

export type Sale = AnySale<ReportOrder>;

/** The first that names a time. */
function firstTime(...values: unknown[]): number | undefined {
  for (const value of values) {
    const time = readTime(value);
    if (time !== undefined) return time;
  }
  return undefined;
}

/**
 * The time by whose day an order counts, whole: when it was paid, else when it is due, else when it was made. One that
 * owes something again, or was paid in part, has no time of payment, and goes by its last change.
 */
export function getReportOrderDate({ order, money, kind }: Sale): number | undefined {
  const { paidAt, updatedAt, scheduledFor, scheduledReadyAt, readyAt, readyFor } = order;
  const isPaid = money.paid > 0 || kind === "refund" || hasPaidStatus(order);
  return firstTime(
    isPaid && paidAt,
    money.paid > 0 && updatedAt,
    scheduledFor,
    scheduledReadyAt,
    readyAt,
    readyFor,
    getOrderCreatedAtForDisplay(order),
    paidAt,
    updatedAt,
  );
}

/** What says nothing of a time is in every report, so that nobody misses it. */
export function isWithin(time: number | undefined, { start, end }: Range): boolean {
  return time === undefined || (time >= start && time <= end);
}

export function getOrderCreatedAtForDisplay({ createdAtClient, createdAt }: OrderRow): number | undefined {
  const [said, arrivedAt] = [readTime(createdAtClient), readTime(createdAt)];
  return arrivedAt === undefined ? said : begunAt(said, arrivedAt);
}

export function getOrderSentAtForDisplay(order: ReportOrder): number | undefined {
  return firstTime(order.sentAt, order.sentToKitchenAt, order.sentToKitchenTime);
}

export function getOrderVoidedAtForDisplay(order: OrderRow): number | undefined {
  const { noshowAt, cancelledAt, editedAt, updatedAt, voidStatus, hasVoids, items = [] } = order;
  const isChanged = Boolean(voidStatus || hasVoids);
  const lines = items
    .filter(({ voided }) => voided === true)
    .map((item) => readTime(item.voidedAt))
    .filter((time) => time !== undefined);
  return firstTime(
    noshowAt,
    cancelledAt,
    isChanged && editedAt,
    lines.length > 0 && Math.min(...lines),
    isChanged && updatedAt,
  );
}
