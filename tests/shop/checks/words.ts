import { fromCents, moneyText, toCents } from "../../../src/base/money";
import type {
  ClientOrderId,
  OrderDoc,
  OrderItem,
  PaymentEntry,
} from "../../../src/services/orders/rules/order-document";
import { isReplaced } from "../../../src/services/orders/rules/state";
import type { TodayOrderRow } from "../../../src/services/orders/today";
import {
  type BookedOrder,
  type Discounted,
  linesIn,
  type StoredLine,
  sumOf,
  totalOf,
  unitsOf,
} from "../book";
import type { Till } from "../browser/device";
import { BRANCH } from "../cloud/cloud";
import type { Shop } from "../shop";

/** The orders of the book, of the cloud and of the tills in the same words, so that equal texts are equal orders. */

export const tillsOf = ({ devices }: Shop): Till[] => devices.flatMap(({ tills }) => tills);

/** Without the sources of splits and merges, which no tab shows. */
export const boardOf = ({ shell }: Till): TodayOrderRow[] =>
  (shell.findOrders()?.listForRender() ?? []).filter((order) => isBill(order) && !isReplaced(order));

/** What is taken back from the kitchen has a ticket of its own. */
const isBill = ({ type }: OrderDoc) => type !== "cancel_after_kitchen";

export function ordersInCloud({ cloud }: Shop): OrderDoc[] {
  const stored = cloud.find({ collection: `branches/${BRANCH}/orders` });
  return stored
    .map(({ path, fields }) => ({ ...fields, id: path.slice(path.lastIndexOf("/") + 1) }) as OrderDoc)
    .filter(isBill);
}

/**
 * The orders as staff took them, whatever was made of them elsewhere: tickets are put together again, and orders that were
 * merged count as one, also for a till that has not heard of it.
 */
export function joinTickets(orders: readonly OrderDoc[], inCloud: readonly OrderDoc[]): OrderDoc[] {
  const open = orders.filter((order) => !isReplaced(order));
  const groups = groupBy(open, (order) => nameOf(order, inCloud));
  return [...groups].map(([name, tickets]) => {
    const [first] = tickets;
    if (tickets.length === 1 && first!.clientOrderId === name) return first!;
    const sum = (field: "total" | "amountPaid") =>
      fromCents(tickets.reduce((all, ticket) => all + toCents(ticket[field] ?? 0), 0));
    return {
      ...discountOf(name, inCloud),
      clientOrderId: name as ClientOrderId,
      items: joinUnits(tickets.flatMap(({ items = [] }) => items)),
      total: sum("total"),
      amountPaid: sum("amountPaid"),
      payments: joinParts(tickets.flatMap(({ payments = [] }) => payments)),
      noshow: tickets.every(({ noshow }) => noshow),
    };
  });
}

/** Its tickets have a share of it each. */
function discountOf(name: string, inCloud: readonly OrderDoc[]): Discounted {
  const { discountType, discountValue = 0 } = inCloud.find((order) => order.clientOrderId === name) ?? {};
  return discountType ? { discountType, discountValue } : {};
}

/** Guests can share the units of one line. */
function joinUnits(items: readonly OrderItem[]): OrderItem[] {
  const lines = new Map<string, OrderItem>();
  for (const item of items) {
    const known = lines.get(item.lineId ?? "");
    const quantity = unitsOf(known) + unitsOf(item);
    // all of it can be cancelled on one ticket alone
    lines.set(item.lineId ?? "", known ? { ...(known.voided ? item : known), quantity } : item);
  }
  return [...lines.values()];
}

/** "loc_1", or "loc_1+loc_2" for orders that the cloud has as one. */
export function nameOf(order: OrderDoc, inCloud: readonly OrderDoc[]): string {
  const origins = originsOf(order, inCloud);
  const joined = inCloud
    .map((other) => originsOf(other, inCloud))
    .filter((others) => origins.some((id) => others.includes(id)))
    .sort((one, other) => other.length - one.length)[0];
  return (joined ?? origins).sort().join("+");
}

function originsOf(
  { clientOrderId, parentOrderId, mergedFrom = [] }: OrderDoc,
  inCloud: readonly OrderDoc[],
) {
  if (clientOrderId) return [clientOrderId as string];
  const sources = inCloud.filter(({ id }) => id === parentOrderId || mergedFrom.some((from) => from === id));
  return sources.flatMap((source): string[] => originsOf(source, inCloud));
}

function groupBy<Entry>(entries: readonly Entry[], nameOfEntry: (entry: Entry) => string) {
  const groups = new Map<string, Entry[]>();
  for (const entry of entries) {
    const name = nameOfEntry(entry);
    groups.set(name, [...(groups.get(name) ?? []), entry]);
  }
  return groups;
}

/** A payment that several tickets share has a part on each. */
function joinParts(parts: PaymentEntry[]): PaymentEntry[] {
  const payments = groupBy(parts, ({ paymentId = "" }) => paymentId.replace(/_[A-Z]$/, ""));
  return [...payments].map(([paymentId, entries]) => ({
    ...entries[0],
    paymentId,
    amountCents: entries.reduce((sum, { amountCents = 0 }) => sum + amountCents, 0),
  }));
}

/** With those of its lines that tills changed at once as `doc` has them. */
export function bookedInShort(order: BookedOrder, doc: OrderDoc | undefined, isVoid = false): string {
  const paid = sumOf(order.payments);
  // a cent more than an order costs counts as rounded, also when it grows later
  const recorded = toCents(doc?.amountPaid ?? 0);
  const isRounded = Math.abs(recorded - paid) <= 1;
  const total = totalOf(order, doc?.items ?? []);
  // each of its tickets is rounded by itself once it is changed
  const ofTickets = order.isSplit ? toCents(doc?.total ?? 0) : total;
  return inShort(order.id, {
    total: Math.abs(ofTickets - total) <= 2 ? ofTickets : total,
    isVoid,
    paid: isRounded ? recorded : paid,
  });
}

export function docInShort({ clientOrderId, total = 0, amountPaid = 0, noshow = false }: OrderDoc): string {
  return inShort(`${clientOrderId}`, { total: toCents(total), paid: toCents(amountPaid), isVoid: noshow });
}

function inShort(
  id: string,
  { total, paid, isVoid }: { total: number; paid: number; isVoid: boolean },
): string {
  return `${id} of ${moneyText(total)}, ${moneyText(paid)} paid${isVoid ? ", void" : ""}`;
}

/** With its lines and each payment. */
export function bookedInFull(order: BookedOrder, doc: OrderDoc | undefined, isVoid = false): string {
  const payments = order.payments.map(({ id, cents }) => `${id} ${moneyText(cents)}`);
  return inFull(bookedInShort(order, doc, isVoid), linesIn(order, doc?.items ?? []), payments);
}

export function docInFull(doc: OrderDoc): string {
  const payments = doc.payments ?? [];
  const texts = payments.map(({ paymentId, amountCents = 0 }) => `${paymentId} ${moneyText(amountCents)}`);
  return inFull(docInShort(doc), doc.items ?? [], texts);
}

function inFull(order: string, lines: readonly StoredLine[], payments: string[]): string {
  const active = lines.filter((line) => unitsOf(line) > 0);
  const texts = active.map(({ quantity, itemId, lineId }) => `${quantity} ${itemId} (${lineId})`);
  return [order, ...texts.sort(), ...payments.sort()].join(", ");
}

/** Each text as often here as there. */
export function compare(
  shop: Shop,
  who: string,
  { found, expected }: { found: string[]; expected: string[] },
): void {
  const left = [...found];
  for (const text of expected) {
    const at = left.indexOf(text);
    if (at >= 0) left.splice(at, 1);
    else shop.fault(who, `lacks ${text}`);
  }
  for (const text of left) shop.fault(who, `has   ${text}`);
}
