import { readTime, SECOND, twoDigits } from "../../../../base/time";
import { begunAt } from "../../../orders/rules/order-row";
import type { PrintedOrder } from "../order";

/**
 * The moment that a ticket shows: when the order was made, else paid, else changed, else now. One that had to wait for the
 * cloud says when it was taken: guest and kitchen have a receipt of that time.
 */
export function orderTime(order: PrintedOrder, now: number): number {
  const stored = [
    order.createdAt,
    order.created_at,
    order.paidAt,
    order.paid_at,
    order.updatedAt,
    order.updated_at,
  ];
  const time = stored.map(momentOf).find((moment) => moment !== undefined);
  return begunAt(momentOf(order.createdAtClient), time ?? now);
}

/** Orders from other systems count seconds. */
function momentOf(value: unknown): number | undefined {
  if (typeof value === "number" && value < 2_000_000_000) return readTime(value * SECOND);
  return readTime(value);
}

/** "01/18/2026" and "03:07 PM", made by hand: browsers put a narrow blank before PM that printers cannot print. */
export function dateAndTime(time: number): [date: string, time: string] {
  const date = new Date(time);
  const hour = date.getHours();
  return [
    `${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}/${date.getFullYear()}`,
    `${twoDigits(hour % 12 || 12)}:${twoDigits(date.getMinutes())} ${hour < 12 ? "AM" : "PM"}`,
  ];
}
