import { dayKey, readTime } from "../../../../base/time";
import { hasPaidStatus } from "../money/money";
import { paymentsOf, recordsOf } from "../money/taken";
import { begunAt, type OrderRow } from "../order-row";
import type { Sale } from "./takings";

/** Fields of orders that others wrote. */
interface ReadyTimes {
  readyAt?: unknown;
  readyFor?: unknown;
}

/**
 * The time by whose day an order counts, whole: when it was paid, else when it is due, else when it was made. One that
 * owes something again, or was paid in part, says only in its list of payments when that was.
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
    money.paid > 0 && paidOnItsDayAt(order),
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

/**
 * The last payment, if it came on the day on which the order was made: what a till changes later, or sends later, moves no cash
 * out of a drawer that was counted. By other days' payments reports would not find the order, and it goes by its last change.
 */
function paidOnItsDayAt(order: OrderRow): number | undefined {
  const tickets = [order, ...recordsOf(order.addons)];
  const times = tickets.flatMap(paymentsOf).map(({ entry }) => readTime(entry.at) ?? 0);
  const [last, made] = [Math.max(0, ...times), getOrderCreatedAtForDisplay(order)];
  return last > 0 && made !== undefined && dayKey(last) === dayKey(made) ? last : undefined;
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
