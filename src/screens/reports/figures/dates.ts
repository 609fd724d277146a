/*
 * Finds the times that reports go by and decides whether one falls into a range. Orders carry
 * their times under several names, so each function lists the fields it accepts, the preferred one
 * first. An order without any gives undefined, which isWithin lets into every range.
 */
import { readTime } from "../../../base/time";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { firstTime } from "../../../services/orders/rules/sales/date";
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

/** What says nothing of a time is in every report, so that nobody misses it. */
export function isWithin(time: number | undefined, { start, end }: Range): boolean {
  return time === undefined || (time >= start && time <= end);
}

export function getOrderSentAtForDisplay(order: ReportOrder): number | undefined {
  return firstTime(order.sentAt, order.sentToKitchenAt, order.sentToKitchenTime);
}

/**
 * The server's field counts only if the client's is null or undefined, not if that one is merely
 * unreadable.
 */
export const editedAtOf = ({ editedAtClient, editedAt }: OrderRow) => readTime(editedAtClient ?? editedAt);

export function getOrderVoidedAtForDisplay(order: OrderRow): number | undefined {
  const { noshowAt, cancelledAt, updatedAt, voidStatus, hasVoids, items = [] } = order;
  const isChanged = Boolean(voidStatus || hasVoids);
  const lines = items
    .filter(({ voided }) => voided === true)
    .map((item) => readTime(item.voidedAt))
    .filter((time) => time !== undefined);
  // False takes the place of a time that does not apply. The length is checked because Math.min of
  // nothing is Infinity. With two lines voided at 500 and 300, the lines offer 300, but an edit
  // time goes before it.
  return firstTime(
    noshowAt,
    cancelledAt,
    isChanged && editedAtOf(order),
    lines.length > 0 && Math.min(...lines),
    isChanged && updatedAt,
  );
}
