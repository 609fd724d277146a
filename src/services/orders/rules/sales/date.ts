import { readTime } from "../../../../base/time";
import { hasPaidStatus } from "../money/money";
import { begunAt, type OrderRow } from "../order-row";
import type { Sale } from "./takings";

/** Fields of orders that others wrote. */
interface ReadyTimes {
  readyAt?: unknown;
  readyFor?: unknown;
}

/**
 * The time by whose day an order counts, whole: when it was paid, else when it is due, else when it was made. One that
 * owes something again, or was paid in part, has no time of payment, and goes by its last change.
 */
export function getReportOrderDate({
  order,
  money,
  kind,
}: Pick<Sale<OrderRow & ReadyTimes>, "order" | "money" | "kind">): number | undefined {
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

export function getOrderCreatedAtForDisplay({ createdAtClient, createdAt }: OrderRow): number | undefined {
  const [said, arrivedAt] = [readTime(createdAtClient), readTime(createdAt)];
  return arrivedAt === undefined ? said : begunAt(said, arrivedAt);
}

/** The first that names a time. */
export function firstTime(...values: unknown[]): number | undefined {
  for (const value of values) {
    const time = readTime(value);
    if (time !== undefined) return time;
  }
  return undefined;
}
