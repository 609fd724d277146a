import { isRecorded } from "../money/pay";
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
 * Money that was taken here for an order which was split or merged elsewhere. The cloud will book it on the tickets that
 * took its place; until then they show it by this, else somebody asks the guest again.
 */
export function movedPayments(
  { key, doc, cloudId }: TodayOrder,
  orders: Orders,
  seen: readonly string[] = [],
): readonly QueuedPayment[] {
  const { parentOrderId } = doc;
  const origins = sourcesOf(doc);
  // outside programs write orders too, and one can lead back to itself
  if (origins.length === 0 || isSubTicket(doc) || seen.includes(key)) return NONE;
  const sources = origins.flatMap((id) => orders.named(id) ?? []);
  const waiting = sources
    .filter((source) => isReplaced(source.doc))
    .flatMap((source) => [...(source.payments ?? []), ...movedPayments(source, orders, [...seen, key])]);
  if (waiting.length === 0) return NONE;

  const isSibling = (other: TodayOrder) =>
    other.doc.parentOrderId === parentOrderId && !isSubTicket(other.doc);
  const tickets = parentOrderId ? [...orders.values()].filter(isSibling) : [];
  tickets.sort((one, other) => compareLetters(one.doc, other.doc));
  const bills = tickets.map((ticket) => ticket.doc);
  const place = tickets.findIndex((ticket) => ticket.cloudId === cloudId);
  return waiting
    .filter(({ id }) => ![doc, ...bills].some((bill) => isRecorded(bill, { paymentId: id })))
    .map((payment) => ({ ...payment, ...(place < 0 ? {} : sharePayment(bills, payment)[place]) }));
}
