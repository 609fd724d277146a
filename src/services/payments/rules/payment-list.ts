import { type Cents, centsOf, readNumber } from "../../../base/money";
import { firstText, recordOf, textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { moneyOf } from "../../orders/rules/money/money";
import { type ListedPayment, paymentsOf, recordsOf } from "../../orders/rules/money/taken";
import { TENDER_NAMES } from "../../orders/rules/money/tenders";
import { tipOf } from "../../orders/rules/money/tips";
import type { OrderDoc, PaymentEntry, Tender } from "../../orders/rules/order-document";
import { ORIGIN_WORDS } from "../../orders/rules/origin";

/** A payment as people read it. */
export interface PaymentRow {
  /** "cash", "card", or what its writer calls it. */
  type: string;
  applied: Cents;
  received: Cents;
  change: Cents;
  tip: Cents;
  /** 0 when nobody noted it. */
  at: number;
  paidFrom: "Online" | "M2/Kiosk" | "Front" | "Unknown";
  /** Of the card; empty when it is not known. */
  last4: string;
  note: string;
}

/** Every payment of an order and of what was added to it, once and in their order. */
export function paymentRowsOf(order: OrderDoc): PaymentRow[] {
  const entries = [order, ...recordsOf(order.addons)].flatMap((ticket) => paymentsOf(ticket));
  const rows = entries.length > 0 ? entries.map((payment) => rowOf(payment, order)) : summaryOf(order);
  return rows.sort((one, other) => one.at - other.at);
}

/** Fields of other writers. */
interface Details extends PaymentEntry {
  createdAt?: unknown;
  paidAt?: unknown;
  timestamp?: unknown;
  last4?: string;
  card_last4?: string;
  payment_method_details?: unknown;
  paymentSource?: string;
  paidFrom?: string;
  origin?: string;
  source?: string;
  chargedTotal?: number;
  total?: number;
  change?: number;
}

function rowOf({ entry, method, cents: applied }: ListedPayment, order: OrderDoc): PaymentRow {
  const payment: Details = entry;
  const type = method || "payment";
  const handed = centsOf(payment.amountReceived);
  const change =
    centsOf(payment.changeDue ?? payment.change) || (type === "cash" ? Math.max(0, handed - applied) : 0);
  const received =
    centsOf(payment.amountReceived ?? payment.chargedTotal ?? payment.total) ||
    readNumber(payment.totalCents) ||
    applied + change;
  const tip = tipOf(payment);
  return {
    type,
    applied,
    change,
    tip,
    // what a card was charged is more than what the order got of it
    received: type === "card" ? Math.max(received, applied + tip) : received,
    at: timeOf(
      payment.at,
      payment.createdAt,
      payment.paidAt,
      payment.timestamp,
      order.paidAt,
      order.updatedAt,
    ),
    paidFrom: placeOf(wordsOf(payment, "note"), order, payment.deviceId),
    last4: type === "card" ? digitsOf(payment, order) : "",
    note: firstText(payment.note, payment.source),
  };
}

/** The payments of an order that only says how much came by each way. */
function summaryOf(order: OrderDoc): PaymentRow[] {
  const money = moneyOf(order);
  const at = timeOf(order.paidAt, order.updatedAt, order.createdAt);
  const row = (type: Tender): PaymentRow => ({
    type,
    applied: money[type],
    received: money[type],
    change: 0,
    tip: 0,
    at,
    note: "summary",
    paidFrom: placeOf(type, order, type === "card" ? order.deviceId : undefined),
    last4: type === "card" ? digitsOf({}, order) : "",
  });
  return TENDER_NAMES.filter((tender) => money[tender] > 0).map(row);
}

const timeOf = (...times: unknown[]) => times.map(readTime).find(Boolean) ?? 0;

function digitsOf(payment: Details, order: OrderDoc & { cardLast4?: string }): string {
  const details = recordOf(payment.payment_method_details);
  const number = firstText(
    ...[payment.cardLast4, payment.last4, payment.card_last4],
    ...[recordOf(details.card_present).last4, recordOf(details.card).last4, order.cardLast4],
  );
  const digits = number.replace(/\D/g, "");
  return digits.length === 4 ? digits : "";
}

type Placed = Pick<Details, "paymentSource" | "paidFrom" | "origin" | "source" | "note">;

const wordsOf = (payment: Placed, last: "note") =>
  firstText(payment.paymentSource, payment.paidFrom, payment.origin, payment.source, payment[last]);

/** The first that fits: beside the names of screens, payments have words of their own. */
const PLACES = [
  ["Online", ORIGIN_WORDS.website, /checkout/],
  ["M2/Kiosk", ORIGIN_WORDS.kiosk, /m2|fastcardpay/],
  ["Front", ORIGIN_WORDS.counter, /front|v2_local|draft_payment/, RegExp(`^(${TENDER_NAMES.join("|")})$`)],
] as const;

function placeOf(
  words: string,
  order: OrderDoc & Placed,
  deviceId: string | undefined,
): PaymentRow["paidFrom"] {
  const { paymentSource, paidFrom, source, orderSource, displaySlot } = order;
  const ticket = firstText(paymentSource, paidFrom, source, orderSource, displaySlot);
  const all = `${words} ${ticket}`.toLowerCase().trim();
  const [place] = PLACES.find(([, ...words]) => words.some((each) => each.test(all))) ?? [];
  return place ?? (textOf(deviceId) ? "M2/Kiosk" : "Unknown");
}
