/*
 * Checks the reports from orders to figures, lists and drawer gaps. One test takes a card payment
 * through the real payment functions, the other runs the cases of a JSON file. Both hand their
 * orders to reportOf and compare only what a person would read or add up.
 */
import { expect, test } from "vitest";
import { DAY } from "../../../base/time";
import { payOrder } from "../../../services/orders/rules/money/pay";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../services/orders/today";
import { describePayment } from "../../../services/payments/take-payment";
import cases from "./cases.json";
import { amountsIn, type ListName } from "./lists";
import { getPaymentStatusDisplay } from "./statuses";
import { type Payout, reportOf } from "./summary";
import { drawerGapsOf } from "./test-drawer";

interface Expected {
  figures?: Record<string, number>;
  lists?: { [Name in ListName]?: Record<string, number> };
  drawer?: { order: string; cents: number; why: string }[];
}

interface Case extends Expected {
  shows: string;
  orders: OrderRow[];
  payouts?: Payout[];
  /** Ranges of one day. Without them the range is open. */
  days?: Record<string, Expected>;
}

const ALWAYS = { start: 0, end: Number.POSITIVE_INFINITY };

// Both readers' payments belong in the card list, but only the till's in v2_local_card as well,
// which is what the last number counts.
test.each([
  ["till", "Card", 1],
  ["terminal", "Card M2", 0],
] as const)(
  "a card that was taken by the reader of a %s stands in the report as such",
  (reader, label, listed) => {
    const order = { id: "o1", orderNumber: "1", total: 10, paymentStatus: "pending" } as TodayOrderRow;
    const { paymentDetails: details } = describePayment({
      order,
      tender: "card",
      appliedCents: 1000,
      receivedCents: 1000,
      serviceFees: [],
      isFull: true,
      paymentId: "pi_1",
      reader,
    });
    // What payOrder returns is laid over the order, so its fields win over "pending".
    const row = { ...order, ...payOrder(order, { tender: "card", details: details!, at: 1 }) };
    const { lists } = reportOf([row], [], ALWAYS);
    expect(lists.card.map(getPaymentStatusDisplay)).toMatchObject([{ label }]);
    expect(lists.v2_local_card).toHaveLength(listed);
  },
);

test.each((cases as unknown as Case[]).map((each) => [each.shows, each] as const))(
  "%s",
  (_, { orders, payouts = [], days, ...always }) => {
    const ranges = Object.entries(days ?? {}).map(([day, expected]) => {
      const start = Date.parse(day);
      // Both ends of a range are included, so it stops a millisecond before the next day.
      // Otherwise an order at midnight would count in two days.
      return [{ start, end: start + DAY - 1 }, expected] as const;
    });
    // A case without days carries its expectations itself, and they are checked once against the
    // open range.
    for (const [range, { figures, lists = {}, drawer = [] }] of days ? ranges : [[ALWAYS, always] as const]) {
      const report = reportOf(orders, payouts, range);
      const shown = Object.entries(report.figures).map(([name, cents]) => [name, Math.round(cents)] as const);
      // Figures of zero are dropped first, so a case names just the others, and one that it
      // forgets makes the test fail. A case without figures skips this check.
      if (figures) expect(Object.fromEntries(shown.filter(([, cents]) => cents !== 0))).toEqual(figures);
      // Only lists that the case names are compared.
      const totals = Object.keys(lists).map((name) => {
        const list = name as ListName;
        // Adding 0 turns -0, which a negated refund of nothing gives, into 0. toEqual tells the
        // two apart.
        const rows = report.lists[list].map(
          (sale) => [sale.order.id, amountsIn(list, sale, report.older).total + 0] as const,
        );
        // Keyed by order id, so the order of the rows is not tested, and rows with the same id
        // would fall together.
        return [list, Object.fromEntries(rows)];
      });
      expect(Object.fromEntries(totals)).toEqual(lists);
      // The whole order is replaced by its id, so that a case can state a gap in one short entry.
      const gaps = drawerGapsOf(orders, range).map((gap) => ({ ...gap, order: gap.order.id }));
      expect(gaps).toEqual(drawer);
    }
  },
);
