import { dayKey, MINUTE, startOfDay } from "../../src/base/time";
import type { OrderDoc } from "../../src/services/orders/rules/order-document";
import type { Till } from "./browser/device";
import type { TakenPayment } from "./screens/counter";

/** What staff did and were told that it is done. In the end it has to be so everywhere. */
export interface BookedOrder {
  id: string;
  taken: Deed;
  /** When the guest comes, if not at once. */
  dueAt?: number | undefined;
  lines: BookedLine[];
  edits: BookedEdit[];
  payments: BookedPayment[];
  /** Somebody wanted it voided. The cloud refuses that when money was taken, and says itself whether it did. */
  isVoidAsked?: boolean;
  /** Since when a till shows it so. */
  voided?: Deed;
  isGone?: boolean;
  /** As the cloud has it now. */
  discount?: Discounted;
  /** What staff gave off it, in turn. */
  discounts: (Discounted & { isDone: boolean; till: Till })[];
  isSplit?: boolean;
  /** It is these, merged. */
  sources?: BookedOrder[];
}

export type Discounted = Pick<OrderDoc, "discountType" | "discountValue">;

/** Cash that somebody took out of a drawer. */
export interface BookedPayout {
  note: string;
  cents: number;
  /** False once staff heard that it failed: the cloud may have it or not. */
  isDone: boolean;
}

export type BookedPayment = TakenPayment & { taken: Deed; arrivedAt?: number };

export interface Deed {
  at: number;
  till: Till;
}

export interface BookedLine {
  lineId: string;
  itemId: string;
  quantity: number;
  priceCents: number;
  /** Of the kitchen, beside the main one. */
  stations?: string[] | undefined;
}

/** One line was changed, or added. */
export interface BookedEdit {
  line: BookedLine;
  /** What the till showed of it; nothing for a new one. */
  before?: number | undefined;
  taken: Deed;
  /** By which the queue names it. */
  key?: string | undefined;
  /** So many more or fewer than the order had by then, as on one of its tickets. Perhaps it never heard of it. */
  by?: number;
}

/** Whether every till has it today. */
export function isOfToday({ taken, dueAt = 0 }: BookedOrder, now: number): boolean {
  return dayKey(taken.at) === dayKey(now) || dueAt >= startOfDay(now);
}

/** How many units of a line there may be: tills that change it at once do not know of each other. */
export interface PossibleLine extends BookedLine {
  quantities: Set<number>;
  /** Of a line that others had changed meanwhile a till shows what its copy of the order has, which may be an older one. */
  onCopies: number[];
  changed: Deed;
  /** Of the edit that did so. */
  key?: string | undefined;
}

export function possibleLines(order: BookedOrder): PossibleLine[] {
  if (order.sources) return order.sources.flatMap(possibleLines);
  const lines = new Map<string, PossibleLine>(
    order.lines.map((line) => [
      line.lineId,
      { ...line, quantities: new Set([line.quantity]), onCopies: [], changed: order.taken },
    ]),
  );
  order.edits.forEach(({ line, before, taken, key, by }, place) => {
    const known = lines.get(line.lineId);
    const quantities = new Set(known?.quantities);
    if (known && by) {
      // another till's change may arrive before it or after it
      for (const count of [...quantities, before ?? 0]) quantities.add(Math.max(0, count + by));
      lines.set(line.lineId, { ...known, quantities });
      return;
    }
    // what a till has still to hear of another one's change is not in its own
    const isOthers = order.edits
      .slice(0, place)
      .some((edit) => edit.line.lineId === line.lineId && edit.taken.till.device !== taken.till.device);
    // a till whose copy was behind may still not have heard
    const isBehind = (known?.onCopies.length ?? 0) > 0 || quantities.size > 1;
    const earlier = [...order.lines, ...order.edits.slice(0, place).map((edit) => edit.line)].filter(
      ({ lineId }) => lineId === line.lineId,
    );
    // others may have changed it and back since, and the copies in between are still to come
    const wasSoBefore = isOthers && earlier.filter(({ quantity }) => quantity === before).length > 1;
    const isDisputed = before !== undefined && (isBehind || wasSoBefore || !quantities.has(before));
    const onCopies = isDisputed ? earlier : [];
    const isRefused = wasRefused(order, place);
    if (before !== undefined && !isRefused && !isOthers) quantities.delete(before);
    if (before === undefined && isRefused) quantities.add(0);
    quantities.add(line.quantity);
    lines.set(line.lineId, {
      ...line,
      quantities,
      onCopies: onCopies.map(({ quantity }) => quantity),
      changed: taken,
      key,
    });
  });
  return [...lines.values()];
}

/** An edit goes out together with those that waited before it, some of which may have arrived. */
export function wasRefused({ edits }: BookedOrder, place: number): boolean {
  const { device } = edits[place]!.taken.till;
  return edits
    .slice(place)
    .some(({ taken, key }) => key && taken.till.device === device && device.refusedEdits.has(key));
}

/** The order's lines as they are in one of its copies, as far as they may be so. */
export function linesIn(order: BookedOrder, items: readonly StoredLine[]): BookedLine[] {
  return possibleLines(order)
    .map(({ quantities, onCopies, changed, key, ...line }) => {
      const found = unitsOf(items.find(({ lineId }) => lineId === line.lineId));
      return quantities.has(found) ? { ...line, quantity: found } : line;
    })
    .filter(({ quantity }) => quantity > 0);
}

export interface StoredLine {
  lineId?: string;
  itemId?: string;
  quantity?: number;
  voided?: boolean;
}

export const unitsOf = (line: StoredLine | undefined) => (line?.voided ? 0 : (line?.quantity ?? 0));

/** As somebody would work it out on paper, with 8 % tax; orders that were merged cost what they cost before. */
export function totalOf(order: BookedOrder, items: readonly StoredLine[]): number {
  if (order.sources) return order.sources.reduce((sum, source) => sum + totalOf(source, items), 0);
  return totalCentsOf(linesIn(order, items), order.discount);
}

export function totalCentsOf(
  lines: readonly Pick<BookedLine, "quantity" | "priceCents">[],
  { discountType, discountValue = 0 }: Discounted = {},
): number {
  const sum = lines.reduce((all, { quantity, priceCents }) => all + quantity * priceCents, 0);
  const [share, amount] = discountType === "percent" ? [discountValue, 0] : [0, discountValue * 100];
  return Math.round((Math.max(0, sum - amount) * (100 - share) * 108) / 10_000);
}

export function sumOf(payments: readonly TakenPayment[]): number {
  return payments.reduce((all, { cents }) => all + cents, 0);
}

/**
 * The cloud refuses a void only when money was taken and the kitchen had begun, the order has become others, or money or dishes
 * were put on it at another till or since: somebody may save what he had begun before. Dishes that an edit took off in vain are
 * more than the till showed, too.
 */
export function mustBeVoid(order: BookedOrder): boolean {
  const { voided, dueAt = 0, payments, isSplit, sources, edits } = order;
  if (!voided || isSplit || sources || edits.some((_, place) => wasRefused(order, place))) return false;
  if (payments.length > 0 && dueAt - 30 * MINUTE <= voided.at) return false;
  return [...edits, ...payments].every(({ taken }) => taken.till === voided.till && taken.at <= voided.at);
}
