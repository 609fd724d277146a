import { readTime } from "../../../base/time";
import { type OrderLine, readLine, readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { isSplitSource, stateOf } from "../../orders/rules/state";
import { sourcesOf } from "../../orders/rules/successors";
import type { PrintedOrder } from "../../printing/rules/order";
import { withItems } from "../../printing/rules/receipt/items/item-list";
import { kv2PrinterIdFromJob } from "./bindings";
import type { PrintJob } from "./job";
import { addedAt, type KitchenPrintV2Printer } from "./printers";
import { concerns, hasContentFor, readsAlike } from "./ticket";

/** A ticket that a printer of the kitchen still lacks. */
export interface MissingTicket {
  printer: KitchenPrintV2Printer;
  order: PrintedOrder;
  /** Counts the tickets of this order on this printer, from 1: two pages name the same ticket alike. */
  number: number;
}

interface Kitchen {
  printers: readonly KitchenPrintV2Printer[];
  /** All that were asked for so far, printed or not: what failed is for people to print again. */
  jobs: readonly Partial<PrintJob>[];
  /** All of today's, also those that others have taken the place of. */
  orders: readonly OrderRow[];
}

/**
 * What the kitchen does not know of an order yet. A printer gets each unit of a line once, also when its order was taken
 * apart or put together since, and hears of those that were taken back.
 */
export function missingTickets(order: OrderRow, { printers, jobs, orders }: Kitchen): MissingTicket[] {
  const state = stateOf(order);
  const isForKitchen = order.isVisibleToKitchen !== false || sourcesOf(order).length > 0;
  if (state === "no-bill" || !isForKitchen) return [];
  // another page of the kitchen knows more of it: what this one misses, it would take back
  const isOutdated = jobs.some(
    ({ orderId, orderPayload }) =>
      orderId === orderIdOf(order) &&
      (readTime(orderPayload?.updatedAt) ?? 0) > (readTime(order.updatedAt) ?? Infinity),
  );
  if (isOutdated) return [];
  const lines = readLines(order.items);
  return printers.flatMap((printer) => {
    const isFor = (job: Partial<PrintJob>, { id }: KitchenPrintV2Printer) => kv2PrinterIdFromJob(job) === id;
    const own = jobs.filter((job) => job.orderId === orderIdOf(order) && !isCopy(job) && isFor(job, printer));
    // too large for a job: it printed as it then was, and nobody knows how
    if (own.some(({ orderPayload }) => !orderPayload)) return [];
    // a station that is new makes nothing that others were making already
    const isPast = (job: Partial<PrintJob>) =>
      isFor(job, printers[0]!) && (readTime(job.requestedAt) ?? Infinity) < addedAt(printer);
    const jobsOf = (id: string) =>
      jobs.filter((job) => job.orderId === id && !isCopy(job) && (isFor(job, printer) || isPast(job)));
    const had = unitsOn(jobsOf(orderIdOf(order)), printer);
    const isAddition = hadTickets(order, orders, (id) => jobsOf(id).length > 0);
    const past: Past = {
      orders,
      toldFor: (id, lineId) => unitsOn(jobsOf(id), printer).get(lineId),
      handed: new Map(),
    };
    const changes = lines.flatMap((line) => {
      const own = had.get(line.lineId);
      const known = handedOn(order, line, past) + (own?.quantity ?? 0);
      const wanted = line.voided || state === "cancelled" ? 0 : line.quantity;
      if (state === "replaced") {
        // what was taken off right before is on no later bill; all else is told with those
        const isGone = line.voided || (isSplitSource(order) && wanted < known);
        return isGone ? [{ line, units: wanted - known }] : [];
      }
      const before = own ?? toldBefore(order, line.lineId, past);
      if (!before || known <= 0 || wanted === 0 || readsAlike(before, line, printer))
        return [{ line, units: wanted - known }];
      // no onions after all: what it makes now is another dish
      return [
        { line: before, units: -known },
        { line, units: wanted },
      ];
    });
    const gone = [...had.values()].filter((line) => !lines.some(({ lineId }) => lineId === line.lineId));
    changes.push(...gone.map((line) => ({ line, units: -line.quantity })));
    if (changes.every(({ units }) => units === 0)) return [];
    const itemsOf = (isFresh: boolean) =>
      changes
        .filter(({ line, units }) => (isFresh ? units > 0 : units < 0) && concerns(printer, line))
        .map(({ line, units }) => toOrderItem({ ...line, voided: false, quantity: Math.abs(units) }));
    const takenItems = itemsOf(false);
    const fresh: PrintedOrder = {
      ...withItems(order, itemsOf(true)),
      ...((isAddition || takenItems.length > 0) && { __kitchenAddition: true }),
    };
    const taken: PrintedOrder = { ...withItems(order, takenItems), type: "cancel_after_kitchen" };
    // who reads "no onion after all" stops the old one first
    return [taken, fresh]
      .filter((ticket) => (ticket.items as object[]).length > 0 && hasContentFor(ticket, printer))
      .map((ticket, at) => ({ printer, order: ticket, number: own.length + 1 + at }));
  });
}

/** Also of an order that the bill was made of: a ticket like the first one would be taken for a repeat of it. */
function hadTickets(
  order: OrderRow,
  orders: readonly OrderRow[],
  isTold: (id: string) => boolean,
  seen = new Set<string>(),
): boolean {
  const id = orderIdOf(order);
  if (seen.has(id)) return false;
  seen.add(id);
  return (
    isTold(id) ||
    sourcesOf(order).some((source) => {
      const row = orders.find((each) => orderIdOf(each) === source);
      return row ? hadTickets(row, orders, isTold, seen) : isTold(source);
    })
  );
}

const isCopy = ({ orderPayload }: Partial<PrintJob>) => orderPayload?.__kitchenReceiptCopy === true;

interface Past {
  orders: readonly OrderRow[];
  /** A line as the printer was told to make it for this order alone. */
  toldFor: (id: string, lineId: string) => OrderLine | undefined;
  /** What is worked out already, by order and line. */
  handed: Map<string, number>;
}

/**
 * How much of a line the kitchen knows from the orders that a bill was made of, and from those before them. Of the tickets
 * of one order, each takes its share of what is left by the ones before it: what was added just before stays to be made.
 */
function handedOn(order: OrderRow, line: OrderLine, past: Past): number {
  const sources = sourcesOf(order);
  const { orders, toldFor, handed } = past;
  const { lineId } = line;
  const id = orderIdOf(order);
  const key = `${id} ${lineId}`;
  const before = handed.get(key);
  if (before !== undefined || sources.length === 0) return before ?? 0;
  // for orders that name each other
  handed.set(key, 0);
  const known = sources.reduce((sum, source) => {
    const row = orders.find((each) => orderIdOf(each) === source);
    const same = row && lineIn(row, lineId);
    return sum + (toldFor(source, lineId)?.quantity ?? 0) + (same ? handedOn(row, same, past) : 0);
  }, 0);
  const taken = order.parentOrderId
    ? orders
        .filter((each) => each.parentOrderId === order.parentOrderId && orderIdOf(each) < id)
        .reduce((sum, each) => sum + (lineIn(each, lineId)?.stored?.kitchenQuantity ?? 0), 0)
    : 0;
  // how many the kitchen had is noted when a bill is split; on other bills it is what was ordered first
  const most = order.parentOrderId ? line.stored?.kitchenQuantity : undefined;
  const share = Math.min(Math.max(0, known - taken), most ?? Infinity);
  handed.set(key, share);
  return share;
}

/** The line as the kitchen knows it from the orders that a bill was made of. */
function toldBefore(
  order: OrderRow,
  lineId: string,
  past: Past,
  seen = new Set<string>(),
): OrderLine | undefined {
  for (const source of sourcesOf(order).filter((id) => !seen.has(id))) {
    seen.add(source);
    const row = past.orders.find((each) => orderIdOf(each) === source);
    const told = past.toldFor(source, lineId) ?? (row && toldBefore(row, lineId, past, seen));
    if (told) return told;
  }
  return undefined;
}

const lineIn = (order: OrderRow, lineId: string) =>
  readLines(order.items).find((line) => line.lineId === lineId);

/** By line, what these tickets told the printer to make, less what they took back. */
function unitsOn(jobs: readonly Partial<PrintJob>[], printer: KitchenPrintV2Printer): Map<string, OrderLine> {
  const units = new Map<string, OrderLine>();
  for (const { orderPayload = {} } of jobs) {
    const takesBack = orderPayload.type === "cancel_after_kitchen";
    for (const item of Array.isArray(orderPayload.items) ? orderPayload.items : []) {
      const line = readLine(item);
      if (!concerns(printer, line)) continue;
      const known = units.get(line.lineId);
      const quantity = (known?.quantity ?? 0) + (takesBack ? -1 : 1) * line.quantity;
      units.set(line.lineId, { ...(takesBack && known ? known : line), quantity });
    }
  }
  return units;
}
