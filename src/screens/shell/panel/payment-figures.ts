import { type Cents, centsOf, readCents, readNumber } from "../../../base/money";
import { wordOf } from "../../../base/text";
import type { PaymentEntry } from "../../../services/orders/rules/order-document";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { isPaid } from "../../../services/orders/rules/payment-state";
import {
  computeNetTotalsForTickets,
  isPaidInCloud,
  paymentKey,
  type TicketTotals,
} from "../../../services/payments/rules/ticket-money";

export interface PaymentFigures extends TicketTotals {
  discount: Cents;
  cash: Cents;
  card: Cents;
  /** Given back in cash. */
  change: Cents;
  /** Beside the order: no part of its total. */
  tips: Cents;
  due: Cents;
  isPaidInFull: boolean;
}

/** The money of an order, its further tickets included, as the payment box shows it. */
export function paymentFigures(tickets: readonly OrderRow[]): PaymentFigures {
  const totals = computeNetTotalsForTickets(tickets);
  const paid = tickets.map(paidOf);
  const sum = (field: keyof Paid) => paid.reduce((all, one) => all + one[field], 0);
  // a payment can stand there twice until the cloud has joined the two
  const upToTotal = (amount: Cents) => Math.min(Math.max(0, amount), Math.max(0, totals.total));
  return {
    ...totals,
    discount: tickets.reduce((all, ticket) => all + centsOf(ticket.discountAmount), 0),
    cash: upToTotal(sum("cash")),
    card: upToTotal(sum("card")),
    change: sum("change"),
    tips: tickets.reduce((all, ticket) => all + tipOf(ticket), 0),
    due: tickets.every(isPaidInCloud) ? 0 : Math.max(0, totals.total - upToTotal(sum("all"))),
    isPaidInFull: totals.total > 0 && sum("all") >= totals.total,
  };
}

interface Paid {
  all: Cents;
  cash: Cents;
  card: Cents;
  change: Cents;
}

/** From the order's own figures, else from its payments, else from its state. */
function paidOf(ticket: OrderRow): Paid {
  const [all, cash, card] = [ticket.amountPaid, ticket.cashPaid, ticket.cardPaid].map(centsOf) as Triple;
  if (all > 0 || cash > 0 || card > 0) return { all: all > 0 ? all : cash + card, cash, card, change: 0 };
  if (ticket.payments?.length) return sumPayments(ticket.payments);
  const { total } = isPaid(ticket) ? computeNetTotalsForTickets([ticket]) : { total: 0 };
  return { ...withTender(total, ticket.paymentType), change: 0 };
}

type Triple = [Cents, Cents, Cents];

function sumPayments(payments: PaymentEntry[]): Paid {
  const paid: Paid = { all: 0, cash: 0, card: 0, change: 0 };
  for (const entry of payments) {
    const { all, cash, card } = withTender(centsOf(entry.amount), entry.type ?? entry.method);
    paid.all += all;
    paid.cash += cash;
    paid.card += card;
    if (cash !== 0) paid.change += changeOf(entry, cash);
  }
  return paid;
}

function withTender(amount: Cents, tender: unknown) {
  const name = wordOf(tender);
  return { all: amount, cash: name === "cash" ? amount : 0, card: name === "card" ? amount : 0 };
}

function changeOf({ changeDue, amountReceived }: PaymentEntry, amount: Cents): Cents {
  return Math.max(0, readCents(changeDue) ?? centsOf(amountReceived) - amount);
}

const TIP_FIELDS = ["tipAmount", "tip", "gratuityAmount", "gratuity", "serviceCharge"] as const;
type Tipped = { [Field in (typeof TIP_FIELDS)[number] | "tipCents"]?: unknown };

/** From the order itself, else from its payments. */
function tipOf(ticket: OrderRow): Cents {
  return (
    statedTip(ticket) ||
    sumTips(ticket.payments, statedTip) ||
    sumTips(ticket.paymentsV2, (entry) => statedTip(entry) || chargedTip(entry))
  );
}

/** The first field that is there decides, also when it says 0. */
function statedTip(record: Tipped): Cents {
  const tip = TIP_FIELDS.map((field) => record[field]).find((value) => value !== undefined && value !== null);
  return centsOf(tip) || Math.trunc(readNumber(record.tipCents) ?? 0);
}

/** What the card was charged beyond the amount for the order. */
function chargedTip({ totalCents = 0, amountCents = totalCents }: PaymentEntry): Cents {
  return Math.max(0, totalCents - amountCents);
}

function sumTips(payments: PaymentEntry[] = [], tip: (entry: PaymentEntry) => Cents): Cents {
  const seen = new Set<string>();
  return payments.reduce((sum, entry) => {
    const key = paymentKey(entry);
    if (key !== "" && seen.has(key)) return sum;
    seen.add(key);
    return sum + tip(entry);
  }, 0);
}
