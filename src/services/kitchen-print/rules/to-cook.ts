import { type OrderLine, readLine, readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { stateOf } from "../../orders/rules/state";
import type { PrintedOrder } from "../../printing/rules/order";
import { withItems } from "../../printing/rules/receipt/items/item-list";
import { kv2PrinterIdFromJob } from "./bindings";
import type { PrintJob } from "./job";
import type { KitchenPrintV2Printer } from "./printers";
import { hasContentFor } from "./ticket";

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
}

/**
 * What the kitchen does not know of an order yet. A printer gets each unit of a line once, also when its order was taken
 * apart or put together since, and hears of those that were taken back.
 */
export function missingTickets(order: OrderRow, { printers, jobs }: Kitchen): MissingTicket[] {
  const state = stateOf(order);
  const sources = [order.parentOrderId, ...(order.mergedFrom ?? [])].filter((id) => id !== undefined);
  const isForKitchen = order.isVisibleToKitchen !== false || sources.length > 0;
  if (state === "replaced" || state === "no-bill" || !isForKitchen) return [];
  const lines = readLines(order.items);
  return printers.flatMap((printer) => {
    const of = (ids: readonly string[]) =>
      jobs.filter(
        (job) =>
          ids.includes(job.orderId ?? "") &&
          kv2PrinterIdFromJob(job) === printer.id &&
          job.orderPayload?.__kitchenReceiptCopy !== true,
      );
    const own = of([orderIdOf(order)]);
    const had = unitsOn(own);
    const before = unitsOn(of(sources));
    const changes = lines.map((line) => {
      // a bill that was made of others has its share of what they had
      const share = Math.min(
        before.get(line.lineId)?.quantity ?? 0,
        line.stored?.kitchenQuantity ?? Infinity,
      );
      const known = share + (had.get(line.lineId)?.quantity ?? 0);
      const wanted = line.voided || state === "cancelled" ? 0 : line.quantity;
      return { line, units: wanted - known };
    });
    const gone = [...had.values()].filter((line) => !lines.some(({ lineId }) => lineId === line.lineId));
    changes.push(...gone.map((line) => ({ line, units: -line.quantity })));
    const itemsOf = (isFresh: boolean) =>
      changes
        .filter(({ units }) => (isFresh ? units > 0 : units < 0))
        .map(({ line, units }) => toOrderItem({ ...line, voided: false, quantity: Math.abs(units) }));
    const fresh: PrintedOrder = withItems(order, itemsOf(true));
    const taken: PrintedOrder = { ...withItems(order, itemsOf(false)), type: "cancel_after_kitchen" };
    return [fresh, taken]
      .filter((ticket) => (ticket.items as object[]).length > 0 && hasContentFor(ticket, printer))
      .map((ticket, at) => ({ printer, order: ticket, number: own.length + 1 + at }));
  });
}

/** By line, what these tickets told the printer to make, less what they took back. */
function unitsOn(jobs: readonly Partial<PrintJob>[]): Map<string, OrderLine> {
  const units = new Map<string, OrderLine>();
  for (const { orderPayload = {} } of jobs) {
    const sign = orderPayload.type === "cancel_after_kitchen" ? -1 : 1;
    for (const item of Array.isArray(orderPayload.items) ? orderPayload.items : []) {
      const line = readLine(item);
      const quantity = (units.get(line.lineId)?.quantity ?? 0) + sign * line.quantity;
      units.set(line.lineId, { ...line, quantity });
    }
  }
  return units;
}
