import { type Cents, centsOf, readCents, readNumber } from "../../../base/money";
import { firstText, textOf } from "../../../base/text";
import type { PaymentEntry } from "../../orders/rules/order-document";
import { isLikelyLocalRow, type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import { isPaid } from "../../orders/rules/payment-state";

/**
 * What an order costs and what is paid on it. Its money stands in several fields, written by different screens at
 * different times, so that some are missing, late or doubled: everything shown is worked out here.
 */

export interface TicketTotals {
  subtotal: Cents;
  tax: Cents;
  total: Cents;
}

/** As the order has them, refunds not taken off. */
export function ticketBaseTotals(ticket: OrderRow): TicketTotals {
  const isLocal = isLikelyLocalRow(ticket);
  return {
    subtotal: eitherCents(ticket.subtotal, ticket.subtotalCents, isLocal),
    tax: eitherCents(ticket.tax, ticket.taxCents, isLocal),
    total: eitherCents(ticket.total, ticket.totalCents, isLocal),
  };
}

/** The decimal amount leads in the cloud's orders, the cents in those that a device has just written. */
function eitherCents(amount: unknown, mirror: unknown, isLocal: boolean): Cents {
  const cents = Math.round(readNumber(mirror) ?? 0);
  const decimal = readCents(amount) ?? cents;
  const isStale = cents !== 0 && Math.abs(decimal - cents) > 2;
  return isLocal && isStale ? cents : decimal;
}

/** Of an order and its further tickets together, less what was refunded on single lines. */
export function computeNetTotalsForTickets(tickets: readonly OrderRow[]): TicketTotals {
  const refunds = tickets.flatMap(({ items }) => (items ?? []).flatMap((item) => item.refunds ?? []));
  const sum = (field: keyof TicketTotals) =>
    tickets.reduce((total, ticket) => total + ticketBaseTotals(ticket)[field], 0) -
    refunds.reduce((total, refund) => total + centsOf(refund[field]), 0);
  return { subtotal: sum("subtotal"), tax: sum("tax"), total: sum("total") };
}

/** What is paid: the recorded payments, as far as the order's own figures do not show them to be doubled. */
export function computeTicketPaidAmount(ticket: OrderRow): Cents {
  const total = ticketBaseTotals(ticket).total;
  const isMarkedPaid = isPaid(ticket) || ticket.paid === true || Boolean(ticket.paidAt);
  const stated = statedPaid(ticket, isMarkedPaid ? total : 0);
  const recorded = sumPayments(ticket);
  if (recorded > 0) {
    if (stated > 0 && recorded > stated + 1) return stated;
    if (isMarkedPaid && total > 0 && recorded > total + 1) return stated || total;
    return recorded;
  }
  return stated || (isMarkedPaid ? total : centsOf(ticket.paidTotal));
}

/**
 * Whether the cloud says that nothing is due, whatever the total on this device: it may be the one from before an
 * edit.
 */
export function isPaidInCloud(ticket: OrderRow): boolean {
  const paid = [ticket.amountPaid, ticket.cashPaid, ticket.cardPaid, ticket.paidCents];
  return (
    /^(paid|fully_?paid)$/i.test(textOf(ticket.paymentStatus)) ||
    ticket.paid === true ||
    // a new order can say that nothing is due before anything was paid
    (ticket.balanceDueCents === 0 && paid.some((amount) => centsOf(amount) > 0))
  );
}

/** What the order's fields say. When they differ on a paid order, the one next to its total is right. */
function statedPaid(ticket: OrderRow, paidTotal: Cents): Cents {
  const stated = [
    centsOf(ticket.amountPaid),
    centsOf(ticket.cashPaid) + centsOf(ticket.cardPaid),
    Math.round(readNumber(ticket.paidCents) ?? 0),
  ].filter((paid) => paid > 0);
  if (paidTotal > 0) stated.sort((one, other) => Math.abs(one - paidTotal) - Math.abs(other - paidTotal));
  return stated[0] ?? 0;
}

function sumPayments(ticket: OrderRow): Cents {
  const payments = new Map<string, Cents>();
  for (const list of ["payments", "paymentsV2"] as const) {
    for (const [index, entry] of (ticket[list] ?? []).entries()) {
      const key = paymentKey(entry) || `${list}:${orderIdOf(ticket)}:${index}`;
      if (!payments.has(key)) payments.set(key, paymentAmount(entry));
    }
  }
  return [...payments.values()].reduce((sum, amount) => sum + amount, 0);
}

/** One payment can stand in both lists of an order, or twice in one. Empty when it has no id at all. */
export function paymentKey(entry: PaymentEntry): string {
  return firstText(entry.paymentIntentId, entry.paymentId, entry.terminalRef, entry.id);
}

/** What a payment has brought the order, without tip and change. */
export function paymentAmount(entry: PaymentEntry & OlderEntry): Cents {
  const amount = readCents(entry.amount ?? entry.appliedAmount ?? entry.amountApplied);
  const cents = readNumber(entry.amountCents ?? entry.appliedAmountCents);
  return Math.round(amount || cents || readNumber(entry.totalCents) || readCents(entry.amountReceived) || 0);
}

interface OlderEntry {
  appliedAmount?: number;
  amountApplied?: number;
  appliedAmountCents?: number;
}
