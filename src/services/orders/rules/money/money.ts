import {
  type Cents,
  centsOf,
  fromCents,
  moneyText,
  readCents,
  readNumber,
  toCents,
} from "../../../../base/money";
import { wordOf } from "../../../../base/text";
import { readTime } from "../../../../base/time";
import { amountOff, orderDiscountOf } from "../discount";
import { recalcOrderTotalsFromItems } from "../edits/item-total";
import { linesOf } from "../items/line";
import { collectItemsFromTicket } from "../items/order-items";
import type { OrderDoc } from "../order-document";
import { type OrderState, stateOf } from "../state";
import { serviceFeeCentsOf } from "./fees";
import {
  divide,
  eachWay,
  NO_MONEY,
  paymentEntriesOf,
  recordsOf,
  type Taken,
  takenFor,
  WAY_NAMES,
  type Way,
  type Ways,
  wayOf,
} from "./taken";
import { changeOf, tipsOf } from "./tips";

/** What an order costs, what was taken for it, what is due, and in which state it is. */
export interface OrderMoney extends Ways {
  /** All amounts in whole cents. Dishes before the order's discount. */
  subtotal: Cents;
  discount: Cents;
  tax: Cents;
  /** Service fees that stand on the order. */
  fees: Cents;
  /** What was sold: the above and additions, refunds not taken off, without tips. */
  total: Cents;
  /** Taken for it in all ways, without tips and change. */
  paid: Cents;
  /** Given back for single dishes, and by the way it went. */
  refunded: Record<"subtotal" | "tax" | "total" | Way, Cents>;
  due: Cents;
  /** The part of `due` for additions, which are paid apart. */
  addonsDue: Cents;
  /** Taken and not owed: paid twice, or cancelled after payment. */
  over: Cents;
  tips: Cents;
  change: Cents;
  /** Money was taken once, even if given back: lines are locked, no void, split or merge. */
  isLocked: boolean;
  state: MoneyState;
}

export type MoneyState =
  | "no-bill"
  | "replaced"
  | "cancelled-paid"
  | "cancelled"
  | "partly-paid"
  | "unpaid"
  | "overpaid"
  /** It costs nothing, or has no price yet. */
  | "free"
  | "paid";

/** A row stays the same record until its order changes, and many ask one after another. */
const known = new WeakMap<OrderDoc, OrderMoney>();

export function moneyOf(order: OrderDoc): OrderMoney {
  const money = known.get(order) ?? workOut(order);
  known.set(order, money);
  return money;
}

/** The money of an order and its tickets together. What is no bill, or was replaced by others, adds nothing. */
export function moneyOfAll(orders: readonly OrderDoc[]): OrderMoney {
  const all = orders.map(moneyOf);
  const bills = all.filter(({ state }) => state !== "no-bill" && state !== "replaced");
  const [first = NOTHING, ...others] = bills.length > 0 ? bills : all.slice(0, 1);
  if (others.length === 0) return first;
  const money = bills.reduce(add);
  const isCancelled = bills.every(({ state }) => state.startsWith("cancelled"));
  return { ...money, state: moneyState(money, isCancelled ? "cancelled" : "open") };
}

/** Whether an order costs nothing because a discount took all of it off, not because its price is still to come. */
export function isGivenAway({ state, discount }: OrderMoney): boolean {
  return state === "free" && discount > 0;
}

/** Whether an order costs nothing because everything on it was cancelled. */
export function isEmptied(order: OrderDoc): boolean {
  const dishes = linesOf(order).filter(({ isNote }) => !isNote);
  return moneyOf(order).state === "free" && dishes.length > 0 && dishes.every(({ voided }) => voided);
}

/** An order's money less what was given back, for whoever looks at that one order. Lists and paper show what was sold. */
export function lessRefunds(money: OrderMoney): OrderMoney {
  const { refunded, due, over } = money;
  const total = money.total - refunded.total;
  const kept = (paid: Cents) => Math.min(paid, Math.max(0, total - due) + over);
  return {
    ...money,
    subtotal: money.subtotal - refunded.subtotal,
    tax: money.tax - refunded.tax,
    total,
    ...eachWay((way) => kept(money[way])),
    paid: kept(money.paid),
  };
}

/**
 * In words, what was taken and is not owed. Empty when there is no such money, and for an order that was split or merged: its
 * money stands on the new tickets.
 */
export function overText({ over, state }: OrderMoney): string {
  if (over === 0 || state === "replaced") return "";
  return state === "cancelled-paid"
    ? `Cancelled, ${moneyText(over)} was paid`
    : `Overpaid ${moneyText(over)}`;
}

const NOTHING: OrderMoney = {
  subtotal: 0,
  discount: 0,
  tax: 0,
  fees: 0,
  total: 0,
  ...NO_MONEY,
  paid: 0,
  refunded: { subtotal: 0, tax: 0, total: 0, ...NO_MONEY },
  due: 0,
  addonsDue: 0,
  over: 0,
  tips: 0,
  change: 0,
  isLocked: false,
  state: "free",
};

function workOut(order: OrderDoc): OrderMoney {
  const state = stateOf(order);
  const addons = recordsOf(order.addons).map((addon) => ticketMoney(addon, state));
  const money = addons.reduce(add, ticketMoney(order, state));
  money.addonsDue = addons.reduce((sum, { due }) => sum + due, 0);
  money.state = moneyState(money, state);
  return money;
}

function add(one: OrderMoney, other: OrderMoney): OrderMoney {
  const sum = { ...one, refunded: { ...one.refunded }, isLocked: one.isLocked || other.isLocked };
  for (const name of AMOUNTS) sum[name] += other[name];
  for (const name of REFUNDED) sum.refunded[name] += other.refunded[name];
  return sum;
}

const REFUNDED = ["subtotal", "tax", "total", ...WAY_NAMES] as const;
const AMOUNTS = [
  ...WAY_NAMES,
  ...(["subtotal", "discount", "tax", "fees", "total", "paid"] as const),
  ...(["due", "addonsDue", "over", "tips", "change"] as const),
];

function moneyState({ total, paid, due, over }: OrderMoney, state: OrderState): MoneyState {
  if (state === "no-bill" || state === "replaced") return state;
  if (state === "cancelled") return over > 0 ? "cancelled-paid" : "cancelled";
  if (due > 0) return paid > 0 ? "partly-paid" : "unpaid";
  if (over > 0) return "overpaid";
  return total > 0 ? "paid" : "free";
}

/** The money of an order without its additions, or of one of these. */
function ticketMoney(ticket: OrderDoc, state: OrderState): OrderMoney {
  const { subtotal, discount, tax, fees, total } = costOf(ticket);
  const refunded = refundedOf(ticket);
  const tips = tipsOf(ticket);
  const recorded = takenFor(ticket);
  const taken = believed(recorded, total, tips - recorded.tipsApart);
  const ways = divide(recorded, taken);
  const isOpen = state === "open";
  const missing = isOpen && saysPaid(ticket, recorded.all) ? Math.max(0, total - taken) : 0;
  ways[wayOf(ticket.paymentType)] += missing;
  const paid = taken + missing;
  const { cash, card, other } = ways;
  // spreading these records would take longer than all the rest
  return {
    subtotal,
    discount,
    tax,
    fees,
    total,
    cash,
    card,
    other,
    paid,
    refunded,
    tips,
    change: changeOf(ticket),
    addonsDue: 0,
    due: isOpen ? Math.max(0, total - Math.max(paid, refunded.total)) : 0,
    // what a platform took is not ours to return
    over: Math.max(0, isOpen ? paid - total : paid - other - refunded.total),
    isLocked: isPaymentStarted(ticket, recorded),
    state: "free",
  };
}

/** The stored amounts hold: the guest was told them. Their cents can be left over from before an edit. */
export function costOf(
  order: OrderDoc,
): Pick<OrderMoney, "subtotal" | "discount" | "tax" | "fees" | "total"> {
  const fees = serviceFeeCentsOf(order);
  const subtotal = stored(order.subtotal, order.subtotalCents);
  const tax = stored(order.tax, order.taxCents);
  const total = stored(order.total, order.totalCents);
  if (!subtotal && !tax && !total) {
    const made = recalcOrderTotalsFromItems(collectItemsFromTicket(order), order, 0);
    if (made.subtotalCents > 0) {
      const { subtotalCents, taxCents, totalCents, discountAmount } = made;
      const discount = toCents(discountAmount);
      return { subtotal: subtotalCents, discount, tax: taxCents, fees, total: totalCents };
    }
  }
  const discount = readCents(order.discountAmount) ?? discountOn(subtotal ?? 0, order);
  const parts = (subtotal ?? 0) - discount + (tax ?? 0) + fees;
  return { subtotal: subtotal ?? 0, discount, tax: tax ?? 0, fees, total: total ?? parts };
}

function stored(amount: unknown, cents: unknown): Cents | undefined {
  const mirror = readNumber(cents);
  return readCents(amount) ?? (mirror === undefined ? undefined : Math.round(mirror));
}

function discountOn(subtotal: Cents, order: OrderDoc): Cents {
  return toCents(amountOff(fromCents(subtotal), orderDiscountOf(order)));
}

function refundedOf({ items }: OrderDoc): OrderMoney["refunded"] {
  const refunded = { ...NOTHING.refunded };
  for (const { subtotal, tax, total, method } of recordsOf(items).flatMap((item) =>
    recordsOf(item.refunds),
  )) {
    const cents = readCents(total) ?? centsOf(subtotal) + centsOf(tax);
    refunded.subtotal += centsOf(subtotal);
    refunded.tax += centsOf(tax);
    refunded.total += cents;
    refunded[wayOf(method)] += cents;
  }
  return refunded;
}

/**
 * More than the order costs was taken only if payments say so one by one. Otherwise it is a repeat, change or a tip,
 * and the order was paid.
 */
function believed({ all, named }: Taken, total: Cents, tips: Cents): Cents {
  if (all <= total) return all;
  const certain = Math.min(all, named);
  return certain - total > Math.max(1, tips) ? certain : Math.max(0, total);
}

/** Whether the order says that nothing is due, whatever amounts are recorded. */
function saysPaid(order: OrderDoc, recorded: Cents): boolean {
  if (hasPaidStatus(order)) return true;
  // a new order can owe 0 before anything was paid
  return recorded > 0 ? order.balanceDueCents === 0 : hasPaidMark(order);
}

export function hasPaidStatus({ paymentStatus }: OrderDoc): boolean {
  return /^(paid|fully_?paid|completed?$)/.test(wordOf(paymentStatus));
}

/** As other writers and older orders say that they are paid. */
interface PaidMarks {
  isPaid?: boolean;
  fullyPaid?: boolean;
  paymentDone?: boolean;
  paymentCompleted?: boolean;
  paidAtMs?: number;
}

/** A mark outlives the edit after which the order owes something again. */
export function hasPaidMark(order: OrderDoc & PaidMarks): boolean {
  const { paid, isPaid, fullyPaid, paymentDone, paymentCompleted } = order;
  return (
    [paid, isPaid, fullyPaid, paymentDone, paymentCompleted].includes(true) ||
    (readTime(order.paidAt || order.paidAtMs) ?? 0) > 0
  );
}

function isPaymentStarted(order: OrderDoc, { all }: Taken): boolean {
  return all > 0 || paymentEntriesOf(order).length > 0 || saysPaid(order, 0);
}
