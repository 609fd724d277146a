/*
 * Makes up 60 orders for each seed and notes the cash in a ledger of its own while they are paid
 * and refunded. Each day's report, with the gaps that drawerGapsOf explains, must then match that
 * ledger to the cent. At the end the days added together must equal one report over the whole
 * span, so that no order counts twice or gets lost between two days.
 */
import { expect, test } from "vitest";
import { createRandom } from "../../../../local/demo/random";
import { DAY, HOUR, MINUTE, startOfDay } from "../../../base/time";
import { payOrder } from "../../../services/orders/rules/money/pay";
import type { Tender } from "../../../services/orders/rules/order-document";
import type { ReportOrder } from "./dates";
import { amountsIn } from "./lists";
import { reportOf } from "./summary";
import { drawerGapsOf } from "./test-drawer";

const DAYS = 4;
const FIRST = startOfDay(new Date(2026, 2, 10));

/** What really went into the drawer and out of it, noted as it happens. */
interface Note {
  at: number;
  /**
   * Above 0 for cash that comes in, below 0 for cash given back.
   */
  cents: number;
}

/** Days as they come: paid at once, in parts, on the next day, twice or not at all, given back, cancelled, never fetched. */
function liveThrough(seed: number): { orders: ReportOrder[]; drawer: Note[] } {
  const random = createRandom(seed);
  const orders: ReportOrder[] = [];
  const drawer: Note[] = [];
  for (let number = 1; number <= 60; number++) {
    const start = FIRST + random.next() * (DAYS - 1) * DAY;
    // The order's clock. Payments and the refund only move it forward, so they happen in the order
    // in which the code runs them.
    let at = start;
    const cents = random.whole(300, 6_000);
    // Reckoned in whole cents and divided only for the order: 1,250 gives a tax of 100 and a total
    // of 13.50.
    const tax = Math.round(cents * 0.08);
    let order = {
      id: `o${number}`,
      orderNumber: `20260310-${number}`,
      subtotal: cents / 100,
      tax: tax / 100,
      total: (cents + tax) / 100,
      taxRate: 8,
      createdAt: at,
      updatedAt: at,
      items: [{ lineId: "a", name: "Soup", quantity: 2, totalPrice: cents / 100 }],
      ...(random.chance(0.1) && { source: "orderout" }),
    } as ReportOrder;
    // Moves the clock, replaces the order and notes cash, in this order. As the clock moves first,
    // two payments of one order get different ids.
    const pay = (amount: number) => {
      at += random.chance(0.2) ? DAY : 5 * MINUTE;
      const tender: Tender = random.pick(["cash", "card"]);
      const details = {
        paymentId: `${order.id}_${at}`,
        amountReceived: amount / 100,
        applyAmount: amount / 100,
      };
      const paid = payOrder(order, { tender, details, at });
      // Until the order is paid in full, paidAt stays empty, also after a first part.
      order = { ...order, ...paid, updatedAt: at, paidAt: paid.paymentStatus === "paid" ? at : undefined };
      if (tender === "cash") drawer.push({ at, cents: amount });
    };
    const all = cents + tax;
    const kind = random.pick(["paid", "paid", "paid", "parts", "part", "twice", "unpaid"]);
    // The third is rounded down and the second part takes the rest, so no cent is lost: 1,000
    // becomes 333 and 667.
    if (kind === "parts" || kind === "part") pay(Math.floor(all / 3));
    if (kind === "parts") pay(all - Math.floor(all / 3));
    if (kind === "paid" || kind === "twice") pay(all);
    if (kind === "twice") pay(all);
    const isPaid = kind === "paid" || kind === "parts";
    if (isPaid && random.chance(0.2)) {
      at += random.chance(0.4) ? DAY : HOUR;
      // Drawn apart from the way of paying, so an order paid by card can take cash out of the
      // drawer.
      const method: Tender = random.pick(["cash", "card"]);
      const [subtotal, back] = [Math.round(cents / 2), Math.round(tax / 2)];
      const total = subtotal + back;
      const refund = { qty: 1, subtotal: subtotal / 100, tax: back / 100, total: total / 100, method };
      const id = `r${number}`;
      // The refund stands in two places, on the dish and as a ticket with amounts below 0. The
      // ticket's id links them, and movesOf follows it to find the day on which the cash went
      // back.
      order = {
        ...order,
        items: [{ ...order.items![0], refunds: [refund] }],
        refundTicketIds: [id],
        updatedAt: at,
      } as ReportOrder;
      orders.push({
        id,
        type: "refund",
        isRefundDisplayOnly: true,
        subtotal: -subtotal / 100,
        tax: -back / 100,
        total: -total / 100,
        refundMethod: method,
        createdAt: at,
        paidAt: at,
      } as ReportOrder);
      if (method === "cash") drawer.push({ at, cents: -total });
    }
    // Cancelling comes after the payments and leaves the ledger alone: the cash stays noted even
    // if the report no longer counts the order.
    if (random.chance(0.1)) order = { ...order, status: "cancelled", noshow: random.chance(0.5) };
    orders.push(order);
  }
  return { orders, drawer };
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  "added up from the single payments, the drawer has what the report says, seed %i",
  (seed) => {
    const { orders, drawer } = liveThrough(seed);
    const payouts = [{ amount: 12.5 }];
    // Both ends belong to the range, so it stops a millisecond before the next day starts.
    const range = (day: number, days = 1) => ({
      start: FIRST + day * DAY,
      end: FIRST + (day + days) * DAY - 1,
    });
    // Seven days hold everything: orders start within the first three, and two payments and a
    // refund can add at most a day each, which ends before the seventh.
    const reports = Array.from({ length: DAYS + 3 }, (_, day) => {
      const report = reportOf(orders, payouts, range(day));
      const { figures, lists, older } = report;
      const gaps = drawerGapsOf(orders, range(day)).reduce((sum, { cents }) => sum + cents, 0);
      const { start, end } = range(day);
      const moved = drawer.filter(({ at }) => at >= start && at <= end);
      // Starts with the payout of 12.50, which each day's report takes off its cash.
      const cash = moved.reduce((sum, { cents }) => sum + cents, -1_250);
      expect(figures.cashOnHand + gaps).toBe(cash);
      for (const way of ["cash", "card"] as const) {
        const listed = lists[way].reduce((sum, sale) => sum + amountsIn(way, sale, older).total, 0);
        expect(listed).toBe(figures[way]);
      }
      const over = lists.paid.reduce((sum, { takings }) => sum + takings.over - takings.other, 0);
      expect(figures.netSales).toBe(figures.cash + figures.card - over);
      return figures;
    });
    const whole = reportOf(orders, payouts, range(0, DAYS + 3)).figures;
    // cashOnHand is left out because the payout comes off each of the seven days but only once off
    // the whole. An average cannot be added up either.
    for (const name of ["netSales", "cash", "card", "refundTotal", "orders"] as const) {
      expect(reports.reduce((sum, figures) => sum + figures[name], 0)).toBe(whole[name]);
    }
  },
);
