import { readNumber } from "../../../base/money";
import { MINUTE, readTime } from "../../../base/time";
import { type OrderLine, readLine, readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { getOrderScheduledMs, type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { isSplitSource, type OrderState, stateOf } from "../../orders/rules/state";
import { sourcesOf } from "../../orders/rules/successors";
import type { PrintedOrder } from "../../printing/rules/order";
import { withItems } from "../../printing/rules/receipt/items/item-list";
import { kv2PrinterIdFromJob } from "./bindings";
import type { PrintJob } from "./job";
import { addedAt, type KitchenPrintV2Printer } from "./printers";
import { concerns, hasContentFor, readsAlike } from "./ticket";

/** A ticket that a printer of the kitchen still lacks. */
interface MissingTicket {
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

/** Long ago for what is eaten now. An order for later mostly says how much time it takes. */
export function startOfCooking(order: OrderRow): number {
  const lead = readNumber(order.kitchenLeadTimeMin) || 30;
  return getOrderScheduledMs(order) - lead * MINUTE;
}

/**
 * What the kitchen does not know of an order yet. A printer gets each unit of a line once, also when its order was taken
 * apart or put together since, and hears of those that were taken back.
 */
export function missingTickets(order: OrderRow, { jobs, ...day }: Kitchen): MissingTicket[] {
  const isForKitchen = order.isVisibleToKitchen !== false || sourcesOf(order).length > 0;
  if (stateOf(order) === "no-bill" || !isForKitchen) return [];
  const origins = originsOf(order, day.orders);
  // of all that the day has brought, a few
  const kitchen = { ...day, jobs: jobs.filter(({ orderId = "" }) => origins.has(orderId)) };
  if (isOutdated(order, kitchen.jobs)) return [];
  return kitchen.printers.flatMap((printer) => {
    const own = jobsOn(printer, kitchen.jobs).filter(({ orderId }) => orderId === orderIdOf(order));
    // too large for a job: it printed as it then was, and nobody knows how
    if (own.some(({ orderPayload }) => !orderPayload)) return [];
    const told = toldTo(printer, kitchen);
    const tickets = ticketsOf(changesOf(order, told), order, told);
    return tickets.map((ticket, at) => ({ printer, order: ticket, number: own.length + 1 + at }));
  });
}

/** Another page of the kitchen knows more of it: what this one misses, it would take back. */
function isOutdated(order: OrderRow, jobs: Kitchen["jobs"]): boolean {
  const updatedAt = readTime(order.updatedAt) ?? Infinity;
  return jobs.some(
    ({ orderId, orderPayload }) =>
      orderId === orderIdOf(order) && (readTime(orderPayload?.updatedAt) ?? 0) > updatedAt,
  );
}

/** Without those that were printed again. */
function jobsOn({ id }: KitchenPrintV2Printer, jobs: Kitchen["jobs"]): Partial<PrintJob>[] {
  return jobs.filter((job) => kv2PrinterIdFromJob(job) === id && !job.orderPayload?.__kitchenReceiptCopy);
}

/** What a printer was told so far. */
interface Told {
  printer: KitchenPrintV2Printer;
  jobs: readonly Partial<PrintJob>[];
  orders: readonly OrderRow[];
  /** How much of a line a bill has from others, once that is worked out. */
  handed: Map<string, number>;
}

/** A station that is new makes nothing that others were making already. */
function toldTo(printer: KitchenPrintV2Printer, { printers, jobs, orders }: Kitchen): Told {
  const past = jobsOn(printers[0]!, jobs).filter(
    ({ requestedAt }) => (readTime(requestedAt) ?? Infinity) < addedAt(printer),
  );
  const told = new Set([...jobsOn(printer, jobs), ...past]);
  return { printer, jobs: jobs.filter((job) => told.has(job)), orders, handed: new Map() };
}

/** By line, what the printer was told to make for this order alone, less what was taken back. */
function unitsOf(id: string, { printer, jobs }: Told): Map<string, OrderLine> {
  const units = new Map<string, OrderLine>();
  for (const { orderPayload = {} } of jobs.filter(({ orderId }) => orderId === id)) {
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

/** Units of a line that the printer has to hear of: below 0, they are taken back. */
interface Change {
  line: OrderLine;
  units: number;
}

function changesOf(order: OrderRow, told: Told): Change[] {
  const lines = readLines(order.items);
  const had = unitsOf(orderIdOf(order), told);
  const changes = lines.flatMap((line) => {
    const known = handedOn(order, line, told) + (had.get(line.lineId)?.quantity ?? 0);
    return CHANGES[stateOf(order)]({ order, line, known, wanted: line.voided ? 0 : line.quantity, told });
  });
  const gone = [...had.values()].filter(({ lineId }) => !lines.some((line) => line.lineId === lineId));
  return [...changes, ...gone.map((line) => ({ line, units: -line.quantity }))];
}

/** A line of an order, with how many of it the kitchen knows of and how many the guest wants. */
interface KnownLine {
  order: OrderRow;
  line: OrderLine;
  known: number;
  wanted: number;
  told: Told;
}

const CHANGES: Record<OrderState, (line: KnownLine) => Change[]> = {
  open: changesOfWanted,
  cancelled: ({ line, known }) => [{ line, units: -known }],
  replaced: changesOfReplaced,
  "no-bill": () => [],
};

function changesOfWanted({ order, line, known, wanted, told }: KnownLine): Change[] {
  const origins = known > 0 && wanted > 0 ? [...originsOf(order, told.orders)] : [];
  const before = origins.map((id) => unitsOf(id, told).get(line.lineId)).find(Boolean);
  if (!before || readsAlike(before, line, told.printer)) return [{ line, units: wanted - known }];
  // no onions after all: what it makes now is another dish
  return [
    { line: before, units: -known },
    { line, units: wanted },
  ];
}

/** What was taken off right before is on no later bill; all else is told with those. */
function changesOfReplaced({ order, line, known, wanted }: KnownLine): Change[] {
  const isGone = line.voided || (isSplitSource(order) && wanted < known);
  return isGone ? [{ line, units: wanted - known }] : [];
}

/** Who reads "no onion after all" stops the old one first. */
function ticketsOf(changes: readonly Change[], order: OrderRow, told: Told): PrintedOrder[] {
  const { printer } = told;
  const itemsOf = (isFresh: boolean) =>
    changes
      .filter(({ line, units }) => (isFresh ? units > 0 : units < 0) && concerns(printer, line))
      .map(({ line, units }) => toOrderItem({ ...line, voided: false, quantity: Math.abs(units) }));
  const [taken, fresh] = [itemsOf(false), itemsOf(true)];
  // also to a bill: a ticket like the first one would be taken for a repeat of it
  const origins = originsOf(order, told.orders);
  const isAddition = taken.length > 0 || told.jobs.some(({ orderId = "" }) => origins.has(orderId));
  return [
    { ...withItems(order, taken), type: "cancel_after_kitchen" },
    { ...withItems(order, fresh), ...(isAddition && { __kitchenAddition: true }) },
  ].filter((ticket) => (ticket.items as object[]).length > 0 && hasContentFor(ticket, printer));
}

/** The ids of the order, and of all that it was made of. */
export function originsOf(
  order: OrderRow,
  orders: readonly OrderRow[],
  ids = new Set<string>(),
): Set<string> {
  ids.add(orderIdOf(order));
  for (const source of sourcesOf(order).filter((id) => !ids.has(id))) {
    ids.add(source);
    const row = orders.find((each) => orderIdOf(each) === source);
    if (row) originsOf(row, orders, ids);
  }
  return ids;
}

/**
 * How much of a line the kitchen knows from the orders that a bill was made of, and from those before them. Of the tickets
 * of one order, each takes its share of what is left by the ones before it: what was added just before stays to be made.
 */
function handedOn(order: OrderRow, line: OrderLine, told: Told): number {
  const sources = sourcesOf(order);
  const { orders, handed } = told;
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
    return sum + (unitsOf(source, told).get(lineId)?.quantity ?? 0) + (same ? handedOn(row, same, told) : 0);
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

const lineIn = (order: OrderRow, lineId: string) =>
  readLines(order.items).find((line) => line.lineId === lineId);
