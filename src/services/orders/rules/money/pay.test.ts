/*
 * Books payments on plain order objects and checks the figures that result. `payOrder` works out
 * how much of a payment counts, gives it to add-ons first if asked, and derives paid, due and
 * status from the new sums. `sharePayment` comes before it when one payment covers several
 * tickets. The cases build on each other's results, since a second payment has to see what the
 * first one left.
 */
import { expect, test } from "vitest";
import type { OrderDoc, PaymentDetails, Tender } from "../order-document";
import { moneyOf } from "./money";
import { isRecorded, paidFigures, payOrder } from "./pay";
import { sharePayment } from "./share";

const order: OrderDoc = { subtotal: 20, tax: 1.6, total: 21.6, paymentType: "pay_later" };
/**
 * 3 percent of 21.60 is 0.648, which rounds to 0.65.
 */
const serviceFees = [{ id: "fee_1", name: "Service Fee", type: "percent" as const, value: 3, amount: 0.65 }];

/**
 * `payOrder` returns only the fields that change, so they are laid over the order. That lets calls
 * be chained, as a second tender needs the first one's payments and sums.
 */
function pay(paid: OrderDoc, tender: Tender, details: PaymentDetails): OrderDoc {
  return { ...paid, ...payOrder(paid, { tender, details, at: 1_000 }) };
}

// Only the figures named in a row are compared. `applyAmount` decides what counts, capped by a
// received amount that is not 0: 21.60 applied with 5 handed over brings 5. Without it, cash stops
// at what is due, so 50 brings 21.60, while a card counts in full, so 25 stays 25.
test.each<[string, Tender, PaymentDetails, object]>([
  [
    "cash with change",
    "cash",
    { amountReceived: 30, applyAmount: 21.6 },
    {
      ...{ amountPaid: 21.6, cashPaid: 21.6, remainingDue: 0, paymentStatus: "paid", paymentType: "cash" },
      payments: [{ amount: 21.6, amountReceived: 30, changeDue: 8.4 }],
    },
  ],
  [
    "a part",
    "cash",
    { amountReceived: 5, applyAmount: 5 },
    { paidCents: 500, balanceDueCents: 1660, paymentStatus: "pending" },
  ],
  [
    "a card with a tip",
    "card",
    { amountReceived: 21.6, tipCents: 400 },
    {
      ...{ amountPaid: 21.6, cardPaid: 21.6, tipCents: 400, tipAmount: 4, paymentStatus: "paid" },
      payments: [{ amountCents: 2160, totalCents: 2560 }],
    },
  ],
  ["all that is due, without amounts", "card", {}, { cardPaid: 21.6, remainingDue: 0 }],
  ["old cash notes say only what was handed over", "cash", { amountReceived: 50 }, { cashPaid: 21.6 }],
  [
    "older screens say 0 where they do not know what was handed over",
    "cash",
    { amountReceived: 0, applyAmount: 5 },
    { cashPaid: 5, remainingDue: 16.6 },
  ],
  ["no more than was handed over", "cash", { amountReceived: 5, applyAmount: 21.6 }, { cashPaid: 5 }],
  ["a card is charged what it is charged", "card", { amountReceived: 25 }, { cardPaid: 25, remainingDue: 0 }],
])("%s", (_, tender, details, figures) => {
  expect(pay(order, tender, details)).toMatchObject(figures);
});

// The fee lifts the total from 21.60 to 22.25, which 10.00 in cash and 12.25 by card cover
// exactly. Tips of 100 and 200 cents add up apart from that.
test("two tenders settle an order in either order, each fee comes once and on the whole order", () => {
  const cash: PaymentDetails = { paymentId: "cash_1", amountReceived: 10, applyAmount: 10, tipAmount: 1 };
  const card: PaymentDetails = { paymentId: "pi_1", amountReceived: 12.25, tipCents: 200, serviceFees };
  const cashFirst = pay(pay(order, "cash", cash), "card", card);
  const cardFirst = pay(pay(order, "card", card), "cash", cash);
  for (const paid of [cashFirst, cardFirst]) {
    expect(paid).toMatchObject({
      total: 22.25,
      totalCents: 2225,
      serviceFeesTotal: 0.65,
      cashPaid: 10,
      cardPaid: 12.25,
      amountPaid: 22.25,
      tipCents: 300,
    });
    expect(paid).toMatchObject({ paymentType: "mixed", paymentStatus: "paid", remainingDue: 0 });
    expect(paid.payments).toHaveLength(2);
  }
  // of two tills that take the same money, the second charges no fee on an order that owes nothing
  const again = pay(pay(order, "cash", {}), "card", { ...card, amountReceived: 22.25 });
  // The second payment is kept in full although nothing was due: 21.60 and 22.25 make 43.85.
  expect(again).toMatchObject({ total: 21.6, amountPaid: 43.85, serviceFees: [] });
  // another program has noted the first tip on the order alone, as text
  expect(pay({ ...order, tipAmount: "3.00" as never }, "cash", cash).tipCents).toBe(400);
  // some writers fill one of the two lists
  expect(isRecorded({ paymentsV2: cashFirst.paymentsV2 }, { paymentIntentId: "pi_1" })).toBe(true);
  expect(isRecorded(cashFirst, { paymentId: "cash_2" })).toBe(false);
});

test("a payment for the group settles the add-ons first and keeps them apart from the order's amounts", () => {
  const group = { ...order, addons: [{ total: 4.5, paymentStatus: "pending" }, { total: 2 }] };
  const first = pay(group, "cash", { applyAmount: 21.6 });
  // Without `payAddons` the add-ons keep their 4.50 and 2.00, so 650 cents stay due.
  expect([first.amountPaid, moneyOf(first).addonsDue]).toEqual([21.6, 650]);
  const part = pay(group, "cash", { paymentId: "a", payAddons: true, applyAmount: 5 });
  expect(part.addons?.map((addon) => addon.paymentStatus)).toEqual(["paid", undefined]);
  // Of the 5.00, 450 cents settle the first add-on and 50 go to the second, which still owes 150.
  // Nothing reaches the order itself.
  expect([part.amountPaid, moneyOf(part).addonsDue]).toEqual([0, 150]);
  // The order's own lists are empty here, so the payment is found through the add-ons' entries.
  expect(isRecorded(part, { paymentId: "a" })).toBe(true);
  const last = { paymentId: "b", payAddons: true, amountReceived: 30, applyAmount: 23.1 };
  const rest = pay(part, "cash", last);
  expect(rest.payments).toMatchObject([{ changeDue: 6.9 }]);
  // Of the 23.10, 150 cents finish the second add-on and 2160 pay the order. The change of 6.90 is
  // 30.00 less 23.10.
  expect([rest.amountPaid, moneyOf(rest).addonsDue, rest.paymentStatus]).toEqual([21.6, 0, "paid"]);
  // The first add-on was settled already and gets no empty entry from the later payment.
  expect(rest.addons?.map((addon) => addon.payments?.length)).toEqual([1, 2]);
});

test("cash for an order that was split since pays each ticket that owes something, with the change and the tip once", () => {
  const tickets: OrderDoc[] = [{ total: 0 }, { total: 10 }, { total: 5 }];
  const details = { paymentId: "cash_1", applyAmount: 15, amountReceived: 20, tipCents: 200 };
  const parts = sharePayment(tickets, { tender: "cash", details, at: 1_000 });
  // Parts and tickets belong together by position, so both lists must keep the same order.
  const paid = tickets.map((ticket, at) => payOrder(ticket, parts[at]!));
  // Three tickets give two entries, because a ticket that receives no money gets none. The two
  // amounts add up to the 15.00 applied, and the change of 5.00 appears once.
  expect(paid.flatMap(({ payments }) => payments)).toMatchObject([
    { amount: 10, changeDue: 0, tipCents: 200 },
    { amount: 5, changeDue: 5, tipCents: 0 },
  ]);
});

test("an order that costs nothing is open until somebody has settled it", () => {
  const free: OrderDoc = { total: 0 };
  expect(paidFigures(free).paymentStatus).toBe("pending");
  // No entry is added for a payment of zero. The status turns to paid because `payOrder` marks the
  // order as settled before it works out the figures.
  expect(paidFigures(pay(free, "cash", {})).paymentStatus).toBe("paid");
});
