import { recordOf } from "../../../base/text";
import { HOUR, MINUTE, readTime, startOfDay } from "../../../base/time";
import { namedLines, type OrderLine, readLine, readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { recordsOf } from "../../orders/rules/money/taken";
import { getOrderDateMs, type OrderRow, orderIdOf, startOfCooking } from "../../orders/rules/order-row";
import { isSplitSource, type OrderState, stateOf } from "../../orders/rules/state";
import { sourcesOf } from "../../orders/rules/successors";
import type { PrintedOrder } from "../../printing/rules/order";
import { linesToPrint, withItems } from "../../printing/rules/receipt/items/item-list";
import { kv2PrinterIdFromJob } from "./bindings";
import { isPanelRoutedJob, missedAt, type PrintJob } from "./job";
import { beganToPrint, type KitchenPrintV2Printer } from "./printers";
import { concerns, readsAlike, takenSince } from "./ticket";
import { printersFor } from "./who-prints";

/** A ticket that a printer of the kitchen still lacks. */
interface MissingTicket {
  printer: KitchenPrintV2Printer;
  order: PrintedOrder;
  /** Counts the tickets of this order on this printer, from 1: two pages name the same ticket alike. */
  number: number;
}

interface Kitchen {
  printers: readonly KitchenPrintV2Printer[];
  /** All tickets that were asked for so far, printed or not: what failed is for people to print again. */
  jobs: readonly Partial<PrintJob>[];
  /** All orders of today, also those that were split or merged since. */
  orders: readonly OrderRow[];
  now: number;
}

/** So long after midnight the kitchen still cooks for the day before. */
export const AFTER_MIDNIGHT = 3 * HOUR;

/** Since when the kitchen's screen follows orders: until 3 AM the guests of the evening may still wait, or order more. */
export const beginOfKitchenDay = (now: number) => startOfDay(now - AFTER_MIDNIGHT);

/** Guests who ordered before that have left, also where the kitchen is open past midnight. */
export const endOfLastNight = (now: number) => Math.min(new Date(now).setHours(5, 0, 0, 0), now - 3 * HOUR);

/**
 * What the kitchen does not know of an order yet. A printer gets each unit of a line once, also when its order was taken
 * apart or put together since, and hears of those that were taken back.
 */
export function missingTickets(order: OrderRow, { jobs, ...day }: Kitchen): MissingTicket[] {
  if (stateOf(order) === "no-bill" || isBeforePrinters(order, day)) return [];
  const origins = originsOf(order, day.orders);
  if (!isForKitchen(order, origins, day.orders)) return [];
  if (origins.size === 1 && isOfLastNight(order, day.now)) return [];
  // of the whole day's jobs a few; a guest's receipt that a counter has printed in the kitchen tells the cooks nothing
  const isTicket = (job: Partial<PrintJob>) => origins.has(job.orderId ?? "") && !isPanelRoutedJob(job);
  const kitchen = { ...day, jobs: jobs.filter(isTicket) };
  if (isOutdated(order, kitchen.jobs)) return [];
  return kitchen.printers.flatMap((printer) => {
    const own = jobsOn(printer, kitchen.jobs).filter(({ orderId }) => orderId === orderIdOf(order));
    // the order was too large for a job: nobody knows any more what its ticket said
    if (own.some(({ orderPayload }) => !orderPayload)) return [];
    const told = toldTo(printer, kitchen, usefulSince(order, day.now));
    const tickets = ticketsOf(changesOf(order, told), order, told);
    return tickets.map((ticket, at) => ({ printer, order: ticket, number: own.length + 1 + at }));
  });
}

/**
 * What guests have ordered by themselves waits for its money first. A split or merged bill is cooked when one of the orders
 * behind it was to be.
 */
function isForKitchen(
  order: OrderRow,
  [, ...sources]: Iterable<string>,
  orders: readonly OrderRow[],
): boolean {
  const isVisible = (row?: OrderRow) => row?.isVisibleToKitchen !== false;
  return isVisible(order) || sources.some((id) => isVisible(orders.find((row) => orderIdOf(row) === id)));
}

/** An order from before the branch had a printer in its kitchen: the cooks have heard of it in another way. */
function isBeforePrinters(order: OrderRow, { printers }: Pick<Kitchen, "printers">): boolean {
  return Math.max(getOrderDateMs(order), startOfCooking(order)) < beganToPrint(printers);
}

/**
 * An order of last night that has reached the cloud only since, as the line was cut until after the kitchen had closed. Its
 * guest was served by the receipt, or has left: a ticket in the morning would only be cooked by mistake.
 */
function isOfLastNight(order: OrderRow, now: number): boolean {
  const { createdAt, sentToKitchenAt, editedAt, editedAtClient, cancelledAt, noshowAt } = order;
  // a change of that night reaches the cloud right behind the order
  const settledAt = (readTime(createdAt) ?? 0) + 10 * MINUTE;
  const changes = [sentToKitchenAt, editedAtClient ?? editedAt, noshowAt ?? cancelledAt]
    .map((time) => readTime(time) ?? 0)
    .filter((time) => time > settledAt);
  return Math.max(getOrderDateMs(order), startOfCooking(order), ...changes) < endOfLastNight(now);
}

/**
 * From when on tickets count for an order. Where it was put off, what was made long before its new time is of no use any
 * more; until that time comes, the ticket can still be taken back.
 */
function usefulSince(order: OrderRow, now: number): number {
  const begin = startOfCooking(order);
  return begin > now ? 0 : begin - 12 * HOUR;
}

/** A job that the cloud has not dated yet was asked for just now. */
const timeOf = ({ requestedAt }: Partial<PrintJob>) => readTime(requestedAt) ?? Number.MAX_SAFE_INTEGER;

/**
 * Another page of the kitchen has asked for tickets by a newer copy of the order: this one would take back what its own copy
 * lacks.
 */
function isOutdated(order: OrderRow, jobs: Kitchen["jobs"]): boolean {
  const updatedAt = readTime(order.updatedAt) ?? Infinity;
  return jobs.some(
    ({ orderId, orderPayload }) =>
      orderId === orderIdOf(order) && (readTime(orderPayload?.updatedAt) ?? 0) > updatedAt,
  );
}

/** The printer's jobs, but for those that only repeat another one. */
function jobsOn({ id }: KitchenPrintV2Printer, jobs: Kitchen["jobs"]): Partial<PrintJob>[] {
  return jobs.filter((job) => kv2PrinterIdFromJob(job) === id && !job.orderPayload?.__kitchenReceiptCopy);
}

/** What a printer was told so far. */
interface Told {
  printer: KitchenPrintV2Printer;
  /** The main printer of the branch: it may have taken the place of another one. */
  isMain: boolean;
  jobs: readonly Partial<PrintJob>[];
  /** What the station's cook has read on papers of a printer that stood there before. */
  formerJobs: readonly Partial<PrintJob>[];
  /** What other printers were asked for as the main one. */
  mainJobs: readonly Partial<PrintJob>[];
  orders: readonly OrderRow[];
  now: number;
  /** Dishes that were made before that are of no use any more. */
  usefulSince: number;
  /** By order, what the printer was told of each line, once that is worked out: all lines of a bill ask for it. */
  units: Map<string, Map<string, OrderLine>>;
  /** What a bill has of a line from others, once that is worked out. */
  handed: Map<string, Handed>;
}

interface Handed {
  units: number;
  /** As the kitchen knows it. */
  look?: OrderLine | undefined;
}

function toldTo(
  printer: KitchenPrintV2Printer,
  { printers, jobs, orders, now }: Kitchen,
  usefulSince: number,
): Told {
  const own = jobsOn(printer, jobs);
  // tickets of an older program do not say whose they were
  const isMainJob = (job: Partial<PrintJob>) =>
    !job.orderPayload?.__kitchenReceiptCopy &&
    (job.orderPayload?.__kitchenMain ?? kv2PrinterIdFromJob(job) === printers[0]?.id);
  const mainJobs = jobs.filter((job) => isMainJob(job) && !own.includes(job));
  const formerJobs = jobs.filter(
    (job) =>
      !own.includes(job) &&
      !mainJobs.includes(job) &&
      printersFor(job, printers).some(({ id }) => id === printer.id),
  );
  const worked = { units: new Map(), handed: new Map() };
  const isMain = printer === printers[0];
  return { printer, isMain, jobs: own, formerJobs, mainJobs, orders, now, usefulSince, ...worked };
}

/**
 * By line, what the printer was told to make for this order alone, less what was taken back. A printer that has a dish only
 * since today does not print again what the main printer was asked for before: that counts as told.
 */
function unitsOf(
  id: string,
  { printer, isMain, jobs, mainJobs, usefulSince, units: worked }: Told,
): Map<string, OrderLine> {
  const before = worked.get(id);
  if (before) return before;
  const units = new Map<string, OrderLine>();
  worked.set(id, units);
  /** By line, how many units were made too early and never taken back. */
  const useless = new Map<string, number>();
  const asked = [...mainJobs, ...jobs].filter(({ orderId }) => orderId === id);
  // the last ticket says how the dish is made: compared with an older one, it would be taken back again and again
  for (const job of asked.sort((one, other) => timeOf(one) - timeOf(other))) {
    const orderPayload = recordOf(job.orderPayload);
    const isOwn = kv2PrinterIdFromJob(job) === printer.id;
    const takesBack = orderPayload.type === "cancel_after_kitchen";
    for (const line of readLines(orderPayload.items)) {
      // a station knows of a note by its own tickets alone
      const since = line.isNote && !isMain ? 0 : takenSince(printer, line);
      if (!concerns(printer, line) || isOwn !== missedAt(job) >= since) continue;
      const known = units.get(line.lineId);
      const quantity = (known?.quantity ?? 0) + (takesBack ? -1 : 1) * line.quantity;
      units.set(line.lineId, { ...(takesBack && known ? known : line), quantity });
      const isUseful = timeOf(job) > usefulSince;
      useless.set(line.lineId, isUseful ? Math.min(useless.get(line.lineId) ?? 0, quantity) : quantity);
    }
  }
  for (const [lineId, line] of units)
    units.set(lineId, { ...line, quantity: line.quantity - Math.max(0, useless.get(lineId) ?? 0) });
  return units;
}

/** Units of a line that the printer has to hear of: below 0, they are taken back. */
interface Change {
  line: OrderLine;
  units: number;
}

function changesOf(order: OrderRow, told: Told): Change[] {
  const lines = linesToPrint({ items: order.items });
  const own = unitsOf(orderIdOf(order), told);
  const begin = startOfCooking(order);
  const changes = lines.flatMap((line) => {
    const { lineId } = line;
    const handed = handedOn(order, line, told);
    const asked = own.get(lineId);
    const known = handed.units + (asked?.quantity ?? 0);
    const before = { ...((known > 0 && (asked ?? handed.look)) || line), lineId };
    const ordered = line.voided ? 0 : line.quantity;
    // an order that was put off after its ticket: what was made by then is of no use. Shortly before its time the ticket
    // stays, as another page with a faster clock may have asked for it
    const most = begin <= told.now ? ordered : begin > told.now + 5 * MINUTE ? 0 : known;
    const wanted = Math.min(ordered, most);
    return CHANGES[stateOf(order)]({ order, line, before, known, wanted, told });
  });
  const gone = [...own.values()].filter(({ lineId }) => !lines.some((line) => line.lineId === lineId));
  return [...changes, ...gone.map((line) => ({ line, units: -line.quantity }))];
}

/** A line of an order, with how many of it the kitchen knows of and how many the guest wants. */
interface KnownLine {
  order: OrderRow;
  line: OrderLine;
  /** As the kitchen knows it. */
  before: OrderLine;
  known: number;
  wanted: number;
  told: Told;
}

const CHANGES: Record<OrderState, (line: KnownLine) => Change[]> = {
  open: changesOfWanted,
  cancelled: ({ before, known }) => [{ line: before, units: -known }],
  replaced: changesOfReplaced,
  "no-bill": () => [],
};

function changesOfWanted({ line, before, known, wanted, told }: KnownLine): Change[] {
  if (wanted > 0 && readsAlike(before, line, told.printer)) return [{ line, units: wanted - known }];
  // no onions after all: for the kitchen that is another dish
  return [
    { line: before, units: -known },
    { line, units: wanted },
  ];
}

/**
 * Of an order that was split or merged, the kitchen hears by itself only what was taken off right before: all else is on the
 * bills that took its place.
 */
function changesOfReplaced({ order, line, before, known, wanted }: KnownLine): Change[] {
  const isGone = line.voided || (isSplitSource(order) && wanted < known);
  return isGone ? [{ line: before, units: wanted - known }] : [];
}

/** What is taken back comes first: a cook stops the burger with onions before he begins the one without. */
function ticketsOf(changes: readonly Change[], order: OrderRow, { printer, ...told }: Told): PrintedOrder[] {
  const own = changes.filter(({ line }) => concerns(printer, line));
  const origins = originsOf(order, told.orders);
  const known = [...told.jobs, ...told.formerJobs, ...(told.isMain ? told.mainJobs : [])];
  const isKnown = known.some((job) => timeOf(job) > told.usefulSince && origins.has(job.orderId ?? ""));
  // a note is for whoever makes something of the order
  const isNews = printer.isMain || isKnown || own.some(({ line, units }) => !line.isNote && units > 0);
  const itemsOf = (found: readonly Change[]) =>
    found.map(({ line, units }) => toOrderItem({ ...line, voided: false, quantity: Math.abs(units) }));
  const taken = itemsOf(own.filter(({ units }) => units < 0));
  const fresh = itemsOf(own.filter(({ units }) => isNews && units > 0));
  // a split or merged bill says "ADDED", too: a ticket that looks like the first one would be taken for a repeat
  const isAddition = taken.length > 0 || isKnown;
  const role = { __kitchenMain: told.isMain, __kitchenLookAt: told.now };
  return [
    { ...withItems(order, taken), type: "cancel_after_kitchen", ...role },
    { ...withItems(order, fresh), ...(isAddition && { __kitchenAddition: true }), ...role },
  ].filter((ticket) => (ticket.items as object[]).length > 0);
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
function handedOn(order: OrderRow, line: OrderLine, told: Told): Handed {
  const sources = sourcesOf(order);
  const { orders, handed } = told;
  const { lineId } = line;
  const id = orderIdOf(order);
  const key = `${id} ${lineId}`;
  const worked = handed.get(key);
  if (worked || sources.length === 0) return worked ?? { units: 0 };
  // for orders that name each other
  handed.set(key, { units: 0 });
  const known: Handed = { units: 0 };
  for (const source of sources) {
    const row = orders.find((each) => orderIdOf(each) === source);
    const before = nameIn(source, order, lineId);
    const same = row && lineIn(row, before);
    const asked = unitsOf(source, told).get(before);
    const earlier = same && handedOn(row, same, told);
    const units = (asked?.quantity ?? 0) + (earlier?.units ?? 0);
    known.units += units;
    if (units > 0) known.look ??= asked ?? earlier?.look;
  }
  const taken = order.parentOrderId
    ? orders
        .filter((each) => each.parentOrderId === order.parentOrderId && orderIdOf(each) < id)
        .reduce((sum, each) => sum + (lineIn(each, lineId)?.stored?.kitchenQuantity ?? 0), 0)
    : 0;
  // how many the kitchen had is noted when a bill is split; on other bills it is what was ordered first
  const most = order.parentOrderId ? line.stored?.kitchenQuantity : undefined;
  const share = { ...known, units: Math.min(Math.max(0, known.units - taken), most ?? Infinity) };
  handed.set(key, share);
  return share;
}

/** The id that a bill's line had in one of its sources; empty when it does not come from there. */
function nameIn(source: string, { renamedLines }: OrderRow, lineId: string): string {
  const renamed = recordsOf(renamedLines);
  const own = renamed.find((line) => line.lineId === lineId);
  if (own) return own.orderId === source ? own.before : "";
  return renamed.some((line) => line.orderId === source && line.before === lineId) ? "" : lineId;
}

/** Reads this one line of the order: every line of a bill asks for its own. */
function lineIn({ items }: OrderRow, lineId: string): OrderLine | undefined {
  const item = namedLines(items).find((line) => line.lineId === lineId);
  return item && readLine(item);
}
