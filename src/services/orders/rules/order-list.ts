import { firstText } from "../../../base/text";
import type { OrderDoc } from "./order-document";
import { getOrderDateMs, getOrderScheduledMs, hasUnsentWork, type OrderRow } from "./order-row";
import { isCancelled, isUnsent } from "./state";

/** What staff have chosen to see. */
export interface ListFilters {
  /** A payment type as orders have it, or "all". */
  payment: string;
  pendingCashOnly: boolean;
}

const EVERYTHING: ListFilters = { payment: "all", pendingCashOnly: false };

/** Tickets that belong to another order are listed whatever became of that order. */
export function isSubTicket({ type, isAddon }: OrderDoc): boolean {
  return isAddon === true || ["addon", "add_after_kitchen", "cancel_after_kitchen"].includes(type ?? "");
}

/** Whether an order stands in the list of open and paid orders. */
export function isListed(order: OrderDoc, { payment, pendingCashOnly }: ListFilters = EVERYTHING): boolean {
  if (isSubTicket(order)) return true;
  if (order.hiddenInRegister || isUnsent(order) || isCancelled(order)) return false;
  if (order.isRemainingOrder && !order.isRefundDisplayOnly) return false;
  if (payment !== "all" && order.paymentType !== payment) return false;
  return !pendingCashOnly || (order.paymentType === "cash" && order.paymentStatus === "pending");
}

/** The moment that places an order on a day. A bill for a week's orders stands where the last of them did. */
export function getBoardDateMs(order: OrderRow): number {
  return Math.max(getOrderScheduledMs(order) || getOrderDateMs(order), order.newestAt ?? 0);
}

/** From the first to the last moment of the days that somebody wants to see. */
export interface DayWindow {
  start: number;
  end: number;
}

export function isOfDays(order: OrderRow, { start, end }: DayWindow, now: number): boolean {
  const date = getBoardDateMs(order);
  // an order that is still to be sent comes along into the next day
  const isCarriedOver = date < start && hasUnsentWork(order) && start <= now && now <= end;
  return (date >= start && date <= end) || isCarriedOver;
}

/** An order for next week also belongs to the day on which it was made: its guest may come back to pay or to cancel it. */
export function isMadeOrDueOn(order: OrderRow, days: DayWindow, now: number): boolean {
  const made = getOrderDateMs(order);
  return isOfDays(order, days, now) || (made >= days.start && made <= days.end);
}

/** An order with everything that was added to it or taken back as tickets of their own. */
export interface OrderGroup<Row extends OrderRow = OrderRow> {
  orderId: string;
  tickets: Row[];
  /** The ticket by whose number and guest the group goes. */
  representative: Row;
}

/**
 * Each group stands where its representative does: what is added to an order does not move it. A ticket that took dishes back
 * from the kitchen goes with its order when that is cancelled.
 */
export function groupOrders<Row extends OrderRow>(orders: readonly Row[]): OrderGroup<Row>[] {
  const groups = new Map<string, OrderGroup<Row>>();
  for (const order of orders) {
    const orderId = getParentKeyForOrder(order);
    const group = groups.get(orderId) ?? { orderId, tickets: [], representative: order };
    groups.set(orderId, group);
    group.tickets.push(order);
    if (isMainTicket(order)) group.representative = order;
  }
  const places = new Map(orders.map((order, place) => [order, place]));
  const placeOf = ({ representative }: OrderGroup<Row>) => places.get(representative)!;
  return [...groups.values()]
    .filter(({ tickets }) => tickets.some(({ type }) => type !== "cancel_after_kitchen"))
    .sort((one, other) => placeOf(one) - placeOf(other));
}

/** Whether this is the order itself, not a ticket that came later. Most writers leave its type out. */
export function isMainTicket({ type = "order", isAddon }: OrderDoc): boolean {
  return type === "order" && isAddon !== true;
}

/** The id of the order that a ticket belongs to, its own for an order by itself. */
function getParentKeyForOrder(order: OrderRow): string {
  const isPart = order.isAddon === true || order.type === "addon" || order.type === "cancel_after_kitchen";
  return firstText(order.orderId, isPart && order.parentOrderId, order.id);
}
