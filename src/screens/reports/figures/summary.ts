/*
 * Turns orders into sales, keeps those dated within the range, and adds them up into lists and
 * figures. The steps build on each other: older splits first, then the lists that need them, then
 * the figures, whose number of orders is the length of the paid list. Amounts stay in cents all
 * the way.
 */
import { type Cents, centsOf } from "../../../base/money";
import { isGivenAway } from "../../../services/orders/rules/money/money";
import type { Tender } from "../../../services/orders/rules/order-document";
import { getReportOrderDate } from "../../../services/orders/rules/sales/date";
import { isCounted, PLATFORM_SHARE, saleOf } from "../../../services/orders/rules/sales/takings";
import { isWithin, type Range, type ReportOrder, type Sale } from "./dates";
import { findOlderSplits, type Lists, listsOf, type OlderSplits } from "./lists";

/** Cash taken out of the drawer. */
export interface Payout {
  id?: string;
  amount?: unknown;
  note?: unknown;
  createdBy?: unknown;
  createdAt?: unknown;
  updatedAt?: unknown;
}

/** The figures that cards and paper show, named after the cards. Amounts are in cents, rounded when they are shown. */
export interface Figures extends Record<Tender, Cents> {
  /** Dishes without tips. */
  subtotal: Cents;
  tax: Cents;
  grossSales: Cents;
  netSales: Cents;
  cashOnHand: Cents;
  payout: Cents;
  refundTotal: Cents;
  refundCash: Cents;
  refundCard: Cents;
  refundCount: number;
  tip: Cents;
  discount: Cents;
  orders: number;
  average: Cents;
  deliverySubtotal: Cents;
  deliveryAfterDeduction: Cents;
  /** "Subtotal + Delivery After Deduction": what expenses are paid from. */
  salesBase: Cents;
}

export interface Report {
  sales: readonly Sale[];
  figures: Figures;
  lists: Lists;
  older: OlderSplits;
}

/** What these days have brought in. `orders` are all that could count in them. */
export function reportOf(orders: readonly ReportOrder[], payouts: readonly Payout[], range: Range): Report {
  return reportOn(salesWithin(orders, range), payouts);
}

export function salesWithin(orders: readonly ReportOrder[], range: Range): Sale[] {
  // The date is asked of the sale and not of the order, so each order has to become a sale first.
  // It then counts whole or not at all.
  return orders.map(saleOf).filter((sale) => isWithin(getReportOrderDate(sale), range));
}

export function reportOn(sales: readonly Sale[], payouts: readonly Payout[]): Report {
  const older = findOlderSplits(sales);
  const lists = listsOf(sales, older);
  return { sales, older, lists, figures: figuresOf(sales, payouts, lists.paid.length) };
}

function figuresOf(sales: readonly Sale[], payouts: readonly Payout[], orders: number): Figures {
  // The names must be those of the takings, as the loop below adds them up by name. A name added
  // here is summed without further code.
  const sum = { subtotal: 0, tax: 0, gross: 0, cash: 0, card: 0, tips: 0, discount: 0 };
  const refunded = { total: 0, cash: 0, card: 0, count: 0 };
  let deliverySubtotal = 0;
  for (const sale of sales) {
    const { takings } = sale;
    // Platform sales go into the delivery subtotal alone; their tax, cash, card and tips stay out
    // of the other sums.
    if (sale.isPlatform) {
      if (sale.kind === "sale" || sale.kind === "refund") deliverySubtotal += sale.dishes;
    } else if (isCounted(sale)) {
      for (const name of Object.keys(sum) as (keyof typeof sum)[]) sum[name] += takings[name];
      for (const name of Object.keys(refunded) as (keyof typeof refunded)[]) {
        refunded[name] += takings.refunded[name];
      }
    } else if (sale.kind === "sale" && isGivenAway(sale.money)) {
      // nobody has paid for it, and all of it was let off
      sum.discount += sale.money.discount;
    }
  }
  // Payouts are not checked against the range: whoever calls passes only those that belong to it.
  const payout = payouts.reduce((total, { amount }) => total + centsOf(amount), 0);
  // The summed subtotal still has the tips in it: 5,000 with 600 in tips leaves 4,400. It never
  // falls below 0.
  const subtotal = Math.max(0, sum.subtotal - sum.tips);
  // Has no floor, unlike the subtotal: a day that gives back more than it takes ends below 0.
  const netSales = sum.gross - refunded.total;
  // Can end in a fraction of a cent, which is kept for the sum in salesBase.
  const deliveryAfterDeduction = deliverySubtotal * PLATFORM_SHARE;
  // Without orders the average is 0, since dividing by 0 would give no finite number.
  return {
    subtotal,
    tax: sum.tax,
    grossSales: sum.gross,
    netSales,
    cashOnHand: sum.cash - payout,
    payout,
    refundTotal: refunded.total,
    refundCash: refunded.cash,
    refundCard: refunded.card,
    refundCount: refunded.count,
    cash: sum.cash,
    card: sum.card,
    tip: sum.tips,
    discount: sum.discount,
    orders,
    average: orders > 0 ? netSales / orders : 0,
    deliverySubtotal,
    deliveryAfterDeduction,
    salesBase: subtotal + deliveryAfterDeduction,
  };
}
