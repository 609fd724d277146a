import { readNumber } from "../../../base/money";
import { firstText, textOf } from "../../../base/text";
import { DAY, dayKey, MINUTE, readTime } from "../../../base/time";
import { isLikelyLocalId } from "./ids";
import type { OrderDoc, StoredTime } from "./order-document";
import { readReadyTime } from "./ready-time";

/** An order in any of its forms: the cloud's document, or an order taken on this device. */
export interface OrderRow extends OrderDoc {
  /** An older spelling of `idempotencyKey`. */
  orderIntentKey?: string;
  /** An older spelling of `customerPhone`. */
  phone?: string;
  /** An older spelling of `scheduledFor`. */
  scheduledReadyAt?: StoredTime;
  /** Older spellings of `viewId`. */
  kioskViewId?: string;
  menuViewId?: string;
  __v2LocalMeta?: LocalMarks;
}

/** What this device knows of a row beyond what the cloud has. */
export interface LocalMarks {
  source: "cloud" | "local_order";
  /** Changed here, and no copy from the cloud shows it yet. */
  pendingEdit: boolean;
  pendingPayment: boolean;
  /** Why the cloud will not take something that was done here. */
  refusal?: string | undefined;
  /** When the device last took, changed or paid it, as far as the cloud does not show that; else 0. */
  localUpdatedAt: number;
}

/** Whether something of it has still to reach the cloud. */
export function hasUnsentWork({ __v2LocalMeta: marks }: OrderRow): boolean {
  if (!marks) return false;
  return marks.source !== "cloud" || marks.pendingEdit || marks.pendingPayment;
}

export function orderIdOf(row: OrderRow): string {
  return firstText(row.id, row.orderId);
}

/** Which screen or service the order came from, in small letters. */
export function sourceOf(row: OrderDoc): string {
  return firstText(row.source, row.orderSource, row.metadata?.source).toLowerCase();
}

/** Whose menu the order was taken from. */
export function viewOf({ viewId, kioskViewId, menuViewId }: OrderRow): string {
  return firstText(viewId, kioskViewId, menuViewId, "main");
}

/** The key under which somebody meant to create the order once. */
export function getIntentKey(row: OrderRow): string {
  return firstText(row.idempotencyKey, row.orderIntentKey, row.meta?.idempotencyKey);
}

export function isLikelyLocalRow(row: OrderRow): boolean {
  return (row.__v2LocalMeta?.source ?? "cloud") !== "cloud" || isLikelyLocalId(orderIdOf(row));
}

/** When the order was made; 0 when it does not say. */
export function getOrderDateMs(row: OrderRow): number {
  const [said, arrivedAt, ...others] = [row.createdAtClient, row.createdAt, row.updatedAt, row.paidAt].map(
    readTime,
  );
  return arrivedAt ? begunAt(said, arrivedAt) : ([said, ...others].find(Boolean) ?? 0);
}

/**
 * An order that is said to have waited longer comes from a device whose clock is wrong. A till can lie in a drawer for weeks:
 * what was sold at it then is eaten, and belongs to its own day.
 */
const LONGEST_WAIT = 60 * DAY;

/** The order belongs to the day on which its device began it, also when it reached the cloud on the next. */
export function begunAt(said: number | undefined, arrivedAt: number): number {
  return said !== undefined && said <= arrivedAt && said > arrivedAt - LONGEST_WAIT ? said : arrivedAt;
}

/** When a scheduled order is due; 0 for one that is made at once, whose `readyAt` is only an estimate. */
export function getOrderScheduledMs(row: OrderRow): number {
  return readReadyTime(row.scheduledFor || row.scheduledReadyAt) ?? 0;
}

/** Until when an order stays in view after its own day: it is due then, or the last of a merged bill's orders was; 0 for others. */
export const staysUntil = (order: OrderRow): number =>
  Math.max(getOrderScheduledMs(order), order.newestAt ?? 0);

/**
 * How many minutes before its ready time the kitchen begins with an order for later. Most say it. What is made now counts on
 * the day for which it is wanted: with more than a day, nobody would miss its money for years.
 */
export const leadMinutesOf = ({ kitchenLeadTimeMin }: OrderRow): number =>
  Math.min(readNumber(kitchenLeadTimeMin) || 30, DAY / MINUTE);

/** When the kitchen begins with an order: long ago where it is wanted at once. */
export const startOfCooking = (order: OrderRow): number =>
  getOrderScheduledMs(order) - leadMinutesOf(order) * MINUTE;

/** The business day that an order belongs to; empty when it does not say. */
export function orderDayOf(row: OrderRow): string {
  const time = getOrderDateMs(row);
  if (time > 0) return dayKey(time);
  return firstText(row.orderDayKey) || (/^\d{8}(?=-)/.exec(textOf(row.orderNumber))?.[0] ?? "");
}
