/*
 * Turns an order's fields into the words that the register displays: its kind, its payment, its
 * time and its amounts. The rules for money and dates come from the order services, and here their
 * results are only given words. Whatever has no known kind or time still gets a text, so callers
 * need no check of their own.
 */
import { currentTime } from "../../base/clock";
import { type Cents, fromCents } from "../../base/money";
import { firstText, textOf } from "../../base/text";
import { dayKey, readTime } from "../../base/time";
import { isOrderType, ORDER_TYPES } from "../../services/orders/rules/customer-info";
import { type MoneyState, moneyOf, overText } from "../../services/orders/rules/money/money";
import { TENDERS } from "../../services/orders/rules/money/tenders";
import { getOrderDateMs, getOrderScheduledMs, type OrderRow } from "../../services/orders/rules/order-row";
import { priceText } from "../../services/printing/rules/text";

/** How the register says things of an order. */

/** "$12.50", "$-3.00" */
export const formatCurrency = (cents: Cents): string => priceText(fromCents(cents));

/**
 * A refund is named before its type is looked at. "pickup" has its own word here, and a type that
 * isOrderType does not know reads as a walk-in.
 */
export function getOrderTypeDisplay(order: OrderRow): string {
  if (order.isRefundDisplayOnly) return "Refund";
  const type = firstText(order.orderType, order.type);
  if (type === "pickup") return "Pick-up";
  return ORDER_TYPES[isOrderType(type) ? type : "walkin"].word;
}

/**
 * Partial, because an order's payment type may be one without a word here. The lookup then gives
 * undefined.
 */
const WAYS: Partial<Record<string, { word: string }>> = { ...TENDERS, mixed: { word: "Cash and card" } };

const STATES: Record<MoneyState, string> = {
  unpaid: "Unpaid",
  "partly-paid": "Partially Unpaid",
  paid: "Paid",
  overpaid: "Overpaid",
  free: "Nothing due",
  cancelled: "Cancelled",
  "cancelled-paid": "Cancelled",
  replaced: "Split or merged",
  "no-bill": "No bill",
};

/**
 * The way is named for the state "paid" alone: "mixed" gives "Cash and card - Paid". Otherwise a
 * text from overText goes before the general word of the state.
 */
export function getPaymentStatusDisplay(order: OrderRow): string {
  const money = moneyOf(order);
  const way = WAYS[textOf(order.paymentType)];
  if (money.state === "paid") return way ? `${way.word} - Paid` : "Paid";
  return overText(money) || STATES[money.state];
}

// made once: a list has hundreds of times
const TIME = new Intl.DateTimeFormat([], { hour: "2-digit", minute: "2-digit" });
const DAY = new Intl.DateTimeFormat([], { month: "short", day: "numeric" });
const DATE_TIME = new Intl.DateTimeFormat([], { dateStyle: "medium", timeStyle: "short" });

/** When it is wanted, else when it was made. Each day begins its numbers anew, so an order of another one says its date. */
export function whenOf(order: OrderRow): { day: string; time: string } {
  // A time of 0 counts as none, as undefined does: a wanted time of 0 falls back to the date of
  // the order.
  const wanted = getOrderScheduledMs(order);
  const at = wanted || getOrderDateMs(order);
  if (!at) return { day: "", time: "—" };
  const isToday = dayKey(at) === dayKey(currentTime());
  return { day: isToday ? "" : DAY.format(at), time: `${wanted ? "⏰ " : ""}${TIME.format(at)}` };
}

export function formatDateTime(time: unknown): string {
  const at = readTime(time);
  return at ? DATE_TIME.format(at) : "—";
}
