import { toCents } from "../../../src/base/money";
import { dayKey, SECOND, startOfDay } from "../../../src/base/time";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import { isReplaced } from "../../../src/services/orders/rules/state";
import { successorOf } from "../../../src/services/orders/rules/successors";
import {
  type BookedOrder,
  type BookedPayment,
  type Deed,
  isOfToday,
  mustBeVoid,
  possibleLines,
  sumOf,
  totalCentsOf,
  unitsOf,
} from "../book";
import type { Till } from "../browser/device";
import type { Run } from "../day";
import type { Shop } from "../shop";
import { boardOf, bookedInFull, docInFull, docInShort, joinTickets, ordersInCloud, tillsOf } from "./words";

/** At any moment: what was taken at a till is on its board, and no guest is asked for the same money twice. */
export function checkBoards({ shop, book }: Run): void {
  checkPayments(shop);
  const documents = ordersInCloud(shop);
  const inCloud = joinTickets(documents, documents);
  for (const till of tillsOf(shop)) {
    // right after its start, and until it could store again what it had no room for, a till may lack something
    const { openedAt, frozenUntil, device } = till;
    if (shop.clock.now() < Math.max(openedAt + SECOND, frozenUntil + SECOND, device.roomSince + 6 * SECOND))
      continue;
    if (isLearning(till, shop.clock.now())) continue;
    const board = joinTickets(boardOf(till), documents);
    const unsent = till.counter.listUnsent();
    for (const order of book) {
      const shown = board.filter(({ clientOrderId }) => clientOrderId === order.id);
      const doc = inCloud.find(({ clientOrderId }) => clientOrderId === order.id);
      if (!order.isVoidAsked) checkOrder(shop, till, { order, shown, doc, unsent });
      else checkVoid(shop, till, { order, shown, doc, unsent });
    }
  }
}

/**
 * Windows of one device tell each other order by order, within moments: one can know that an order was split before it has the
 * tickets.
 */
function isLearning(till: Till, now: number): boolean {
  const rows = till.shell.findOrders()?.listAll() ?? [];
  const isBehind = rows.some((row) => isReplaced(row) && !successorOf(row, rows));
  till.behindSince = isBehind ? (till.behindSince ?? now) : undefined;
  return till.behindSince !== undefined && now < till.behindSince + SECOND;
}

/** What the technicians' report would name: an order's payments are those that its document adds up, and the ledger's. */
export function checkPayments(shop: Shop): void {
  for (const { device, shell } of tillsOf(shop)) {
    for (const { orderNumber, fields, old, next } of shell.findMismatches()) {
      const values = `${JSON.stringify(old)} for ${JSON.stringify(next)}`;
      shop.fault(device.name, `and its ledger do not agree on ${fields} of #${orderNumber}: ${values}`);
    }
  }
}

interface Seen {
  order: BookedOrder;
  /** On the till's board. */
  shown: OrderDoc[];
  /** In the cloud. */
  doc: OrderDoc | undefined;
  /** The orders and payments that wait on the till's device. */
  unsent: string[];
}

function checkOrder(shop: Shop, till: Till, { order, shown, doc, unsent }: Seen): void {
  const isUnsent = ({ id }: { id: string }) => unsent.includes(id);
  const refused = till.counter.listRefused();
  // a card that the cloud does not know of has paid nothing
  const counted = order.payments.filter(({ id, tender }) => tender !== "card" || !refused.includes(id));
  const payments = counted.filter(
    (payment) =>
      isKnown(shop, till, payment.taken, isUnsent(payment)) ||
      hasArrived(shop, till, arrivalOf(shop, payment, doc)),
  );
  const isOpen = isOfToday(order, shop.clock.now()) || [order, ...order.payments].some(isUnsent);
  // after midnight only those of its tickets stay that are unsent
  if (order.isSplit && dayKey(order.taken.at) !== dayKey(shop.clock.now())) return;
  // the cloud alone has an order that was sent right before a power cut, and its payments may wait here
  const isForgotten = wasForgotten(till, order.taken) && (till.openedFull || !isUnsent(order));
  const isLost = isForgotten || isUntold(shop, till, order.taken);
  const isExpected =
    isOpen && !isLost && (isKnown(shop, till, order.taken, isUnsent(order)) || payments.length > 0);
  if (!isExpected && shown.length === 0) return;

  const [row] = shown;
  const items = row?.items ?? [];
  const unsentEdits = till.counter.listUnsentEdits();
  // what was changed on an order that is split by now is about to be refused
  const wrong = (order.isSplit ? [] : possibleLines(order)).find(
    ({ lineId, quantities, onCopies, changed, key }) =>
      ![...quantities, ...onCopies].includes(unitsOf(items.find((line) => line.lineId === lineId))) &&
      isKnown(shop, till, changed, key ? unsentEdits.includes(key) : isUnsent(order)),
  );
  const paid = sumOf(payments);
  const isRight =
    shown.length === 1 &&
    // a cent more than an order costs counts as rounded, also when it grows later
    toCents(row!.amountPaid ?? 0) >= paid - 1 &&
    // a till may know only one of those that were merged
    (order.sources !== undefined ||
      (!wrong && Math.abs(toCents(row!.total ?? 0) - costOf(order, row!)) <= (order.isSplit ? 2 : 0)));
  if (isRight) return;
  const texts = shown.map(docInFull).join(" and ") || "nothing";
  const booked = `${bookedInFull(order, row)}${wrong ? `, with ${wrong.lineId} wrong` : ""}`;
  shop.fault(till.device.name, `shows ${texts} for ${booked}`);
}

/** What the lines of a copy cost, whether or not they are the right ones. */
function costOf(order: BookedOrder, { items = [], ...copy }: OrderDoc): number {
  const prices = new Map(possibleLines(order).map(({ lineId, priceCents }) => [lineId, priceCents]));
  return totalCentsOf(
    items.map((line) => ({ quantity: unitsOf(line), priceCents: prices.get(line.lineId ?? "") ?? 0 })),
    copy,
  );
}

function checkVoid(shop: Shop, till: Till, { order, shown, doc, unsent }: Seen): void {
  const { id, voided } = order;
  const isUnsent = [id, doc?.id].some((name) => unsent.includes(`void_${name}`));
  const isVoided = voided && mustBeVoid(order) && isKnown(shop, till, voided, isUnsent);
  const others = isVoided ? shown.filter(({ noshow }) => !noshow) : [];
  if (others.length > 0) shop.fault(till.device.name, `forgets that ${others.map(docInShort)} was voided`);
}

/** Whether the till has it from its own device. What was neither stored nor told, it finds in the queues when it opens. */
function isKnown({ clock }: Shop, till: Till, { at, till: other }: Deed, isUnsent: boolean): boolean {
  const { device, openedAt } = till;
  if (other.device !== device || clock.now() < at + SECOND) return false;
  return other === till || !wasForgotten(till, { at, till: other }) || (isUnsent && at < openedAt);
}

function wasForgotten({ device }: Till, { at, till }: Deed): boolean {
  return till.device === device && device.forgotten.some(({ from, to }) => at >= from && at <= to);
}

/** The till may have heard of it just before a power cut. Only the cloud can tell it again, and has had no time to. */
function isUntold(shop: Shop, till: Till, { at, till: other }: Deed): boolean {
  const { device } = till;
  const wasCut = device.forgotten.some(({ from, to }) => at <= to && from <= at + NEWS);
  return other.device !== device && wasCut && !hasArrived(shop, till, at);
}

/** So long the cloud's news take at most: after each write of its own a till's query begins anew. */
const NEWS = 120 * SECOND;

/** Whether the cloud, which has it since then, had the time to tell the till. */
function hasArrived({ clock }: Shop, { device, openedAt, frozenUntil }: Till, since: number): boolean {
  const now = clock.now();
  // a till looks once a minute whether a new day has begun
  const midnight = startOfDay(now) + NEWS;
  return now > Math.max(Math.max(since, device.onlineSince, openedAt, frozenUntil) + NEWS, midnight);
}

/** When the cloud was first seen to have it. */
function arrivalOf({ clock }: Shop, payment: BookedPayment, doc: OrderDoc | undefined): number {
  const isThere = doc?.payments?.some(({ paymentId }) => paymentId === payment.id);
  if (isThere) payment.arrivedAt ??= clock.now();
  return payment.arrivedAt ?? Number.POSITIVE_INFINITY;
}
