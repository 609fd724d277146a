import { isRecorded, payOrder } from "../money/pay";
import { sharePayment } from "../money/share";
import { isSubTicket } from "../order-list";
import { isReplaced } from "../state";
import { compareLetters, sourcesOf } from "../successors";
import type { QueuedPayment } from "./queued-work";
import type { TodayOrder } from "./today-order";

/** The orders of this device, by any of their ids. */
interface Orders {
  named(id: string): TodayOrder | undefined;
  values(): Iterable<TodayOrder>;
}

const NONE: readonly QueuedPayment[] = [];

/**
 * Money that was taken here for an order which was split or merged elsewhere. The cloud will book it on the bills that
 * took its place; until then they show it by this, else somebody asks the guest again.
 */
export function movedPayments(bill: TodayOrder, orders: Orders): readonly QueuedPayment[] {
  if (sourcesOf(bill.doc).length === 0 || isSubTicket(bill.doc)) return NONE;
  const paid = originsOf(bill, orders).filter(({ payments = [] }) => payments.length > 0);
  return paid.length === 0 ? NONE : paid.flatMap((origin) => partsOf(origin, bill, orders));
}

/**
 * All orders that a bill was made of, also in several steps. Outside programs write orders too, and one can lead back to
 * itself.
 */
function originsOf(bill: TodayOrder, orders: Orders, seen = new Set([bill])): TodayOrder[] {
  return sourcesOf(bill.doc).flatMap((id) => {
    const source = orders.named(id);
    if (!source || seen.has(source) || !isReplaced(source.doc)) return [];
    seen.add(source);
    return [source, ...originsOf(source, orders, seen)];
  });
}

/** What the bill gets of each payment for that order, one after the other, as the cloud books them. */
function partsOf(origin: TodayOrder, bill: TodayOrder, orders: Orders): QueuedPayment[] {
  const bills = billsOf(origin, orders);
  const place = bills.indexOf(bill);
  let docs = bills.map(({ doc }) => doc);
  const waiting = origin.payments!.filter(
    ({ id }) => !docs.some((doc) => isRecorded(doc, { paymentId: id })),
  );
  return waiting.flatMap((payment) => {
    const parts = sharePayment(docs, payment);
    docs = docs.map((doc, at) => ({ ...doc, ...payOrder(doc, parts[at]!) }));
    return place < 0 ? [] : { ...payment, ...parts[place] };
  });
}

/** What has taken the order's place by now. */
function billsOf(order: TodayOrder, orders: Orders, seen = new Set([order])): TodayOrder[] {
  const isNext = ({ doc }: TodayOrder) =>
    !isSubTicket(doc) && sourcesOf(doc).some((id) => orders.named(id) === order);
  const next = [...orders.values()].filter((other) => isNext(other) && !seen.has(other));
  next.sort((one, other) => compareLetters(one.doc, other.doc));
  for (const other of next) seen.add(other);
  return next.flatMap((other) => (isReplaced(other.doc) ? billsOf(other, orders, seen) : other));
}
