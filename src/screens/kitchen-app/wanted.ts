import { readTime, SECOND } from "../../base/time";
import { type PrintJob, waitsForTill } from "../../services/kitchen-print/rules/job";
import type { KitchenPrintV2Printer } from "../../services/kitchen-print/rules/printers";
import { missingTickets, originsOf } from "../../services/kitchen-print/rules/to-cook";
import { type Counter, printersFor, whoPrints } from "../../services/kitchen-print/rules/who-prints";
import {
  getOrderDateMs,
  type OrderRow,
  orderIdOf,
  startOfCooking,
} from "../../services/orders/rules/order-row";
import { isCancelled } from "../../services/orders/rules/state";
import { sourcesOf } from "../../services/orders/rules/successors";
import type { PrintedOrder } from "../../services/printing/rules/order";

/** What the kitchen's page asks the counters for, and in which order: decided by what it knows at one moment. */

export interface KitchenDay {
  /** The newest first. */
  orders: readonly OrderRow[];
  jobs: readonly Partial<PrintJob>[];
  printers: readonly KitchenPrintV2Printer[];
  now: number;
}

export interface Ticket {
  /** The id of its job. */
  id: string;
  order: PrintedOrder;
  printer: KitchenPrintV2Printer;
  reason: string;
  copies?: number | undefined;
}

/** An order of which a station lacks something. */
export interface WantedOrder {
  order: OrderRow;
  tickets: Ticket[];
  /** It was taken some time ago, and nobody has asked for it: others may come right behind it. */
  isLate: boolean;
}

/**
 * By order, how many tickets it had when no station lacked anything. It is looked at again once it has changed, or has a ticket
 * more: another page may have asked for that by an older copy of the order.
 */
export type CompleteOrders = WeakMap<OrderRow, number>;

/** A copy that the cloud has not dated yet is the newest. */
const changedAt = ({ updatedAt }: OrderRow) => readTime(updatedAt) ?? Number.MAX_SAFE_INTEGER;

/** Each order once, the newest first, of what several queries have brought. */
export function newestCopies(found: readonly OrderRow[]): OrderRow[] {
  const once = new Map<string | undefined, OrderRow>();
  for (const order of found) {
    const other = once.get(order.id);
    // one of the queries may hear later that the order was split, and its dishes would be made twice
    if (!other || changedAt(order) >= changedAt(other)) once.set(order.id, order);
  }
  return [...once.values()].sort((one, other) => getOrderDateMs(other) - getOrderDateMs(one));
}

/** It was made of other orders, and changes with them. */
export const isBill = (order: OrderRow) => sourcesOf(order).length > 0;

/** Who has ordered first eats first. Notes in `complete` which orders need not be looked at again. */
export function wantedOrders(day: KitchenDay, complete: CompleteOrders): WantedOrder[] {
  const { orders, jobs, now } = day;
  const asked = new Map<string | undefined, number>();
  for (const { orderId } of jobs) asked.set(orderId, (asked.get(orderId) ?? 0) + 1);
  const askedOf = (order: OrderRow) => asked.get(orderIdOf(order)) ?? 0;
  const isDue = (order: OrderRow) => startOfCooking(order) <= now;
  // one that was put off may have tickets from before
  const isAsked = (order: OrderRow) => [...originsOf(order, orders)].some((id) => asked.has(id));
  return orders
    .filter((order) => complete.get(order) !== askedOf(order) && (isDue(order) || isAsked(order)))
    .toReversed()
    .flatMap((order) => {
      const missing = missingTickets(order, day);
      if (missing.length === 0) {
        if (!isBill(order) && isDue(order)) complete.set(order, askedOf(order));
        return [];
      }
      const tickets = missing.map(({ number, ...ticket }) => ({
        ...ticket,
        id: `${orderIdOf(order)}_${ticket.printer.id}_${number}`,
        reason: "kitchen_auto",
      }));
      return [{ order, tickets, isLate: askedOf(order) === 0 && now - getOrderDateMs(order) > 10 * SECOND }];
    });
}

/**
 * Each printer gets its tickets in turn, and all get theirs together: where a station's printer is replaced in between, the new
 * one would take for told what the main one was asked for.
 */
export const firstOfEach = (tickets: readonly Ticket[]): Ticket[] =>
  tickets.filter(({ printer }, at) => tickets.findIndex((one) => one.printer === printer) === at);

/** The printers whose tickets wait until some till prints them. */
export const printersWithoutTill = ({
  orders,
  jobs,
  printers,
  counters,
  now,
}: KitchenDay & { counters: readonly Counter[] }): KitchenPrintV2Printer[] =>
  jobs
    .filter((job) => waitsForTill(job, now))
    .filter((job) => !orders.some((order) => orderIdOf(order) === job.orderId && isCancelled(order)))
    .flatMap((job) => printersFor(job, printers))
    .filter((printer) => !whoPrints(printer, counters).counter);
