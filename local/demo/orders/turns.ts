/*
 * Turns a placed order into what a restaurant's day may make of it, such as a void, split, merge
 * or refund. A turn gets the stored ticket after its payments and returns the tickets to write,
 * the order itself among them; each is stored under its `id`, so a new ticket needs an id of its
 * own. `withItems` works the totals out again where lines are voided, added to the order or
 * cancelled, and `subTicket` starts the tickets that go with an order. Marks are spread after the
 * ticket, since later fields win over its own.
 */
import { roundToCents } from "../../../src/base/money";
import { readTime } from "../../../src/base/time";
import { mergeOrders } from "../../../src/services/orders/rules/billing/merge";
import { splitOrder, splittableLines } from "../../../src/services/orders/rules/billing/split";
import { applyVoidToLine, cancelUnits } from "../../../src/services/orders/rules/edits/cancel";
import { recalcOrderTotalsFromItems } from "../../../src/services/orders/rules/edits/item-total";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { paidFigures, payOrder } from "../../../src/services/orders/rules/money/pay";
import type { CloudOrderId, StoredTime, Tender } from "../../../src/services/orders/rules/order-document";
import { storedTotals } from "../../../src/services/orders/rules/totals";
import { Timestamp } from "../../database/types";
import { OWNER } from "../restaurant";
import { subTicket, type Ticket, withItems } from "./ticket";

/**
 * What became of an order after it was placed: the ticket as it is then, with those that came of it. `next` is
 * the order placed after it.
 */
export type Turn = (ticket: Ticket, at: StoredTime, next: Ticket) => Ticket[];

/**
 * Only marks: lines, totals and payments stay as they were. It must be spread after the ticket to
 * replace its `status` and `orderStatus`.
 */
const cancelled = (at: StoredTime, reason: string) => ({
  status: "cancelled",
  orderStatus: "cancelled",
  cancellationReason: reason,
  cancelledAt: at,
  cancelledBy: OWNER.email,
  hiddenInRegister: true,
  updatedAt: at,
});

const edited = (at: StoredTime, reason: string) => ({
  wasEdited: true,
  editedAt: at,
  editedBy: OWNER.name,
  editedReason: reason,
  editedSource: "register",
  updatedAt: at,
});

export const noShow: Turn = (ticket, at) => [
  { ...ticket, ...cancelled(at, "no-show"), noshow: true, noshowAt: at, noshowBy: OWNER.employeeId },
];

export const cancel: Turn = (ticket, at) => [{ ...ticket, ...cancelled(at, "Guest changed their mind") }];

/**
 * The document is kept and only marked, and `orderStatus` stays untouched, unlike with
 * `cancelled`.
 */
export const remove: Turn = (ticket, at) => [
  { ...ticket, deleted: true, deletedAt: at, status: "deleted", hiddenInRegister: true, updatedAt: at },
];

export const voidLine: Turn = (ticket, at) => {
  const [first = {}, ...others] = ticket.items ?? [];
  const by = { reason: "Wrong item", by: OWNER.name, at: ticket.createdAtClient ?? 0 };
  const voided = applyVoidToLine(first, by);
  const marks = { hasVoids: true, voidStatus: "deleted_after_sent_to_kitchen" };
  return [{ ...withItems(ticket, [voided, ...others]), ...marks, ...edited(at, "voided_from_register") }];
};

export const addItem: Turn = (ticket, at) => {
  const items = ticket.items ?? [];
  // A second copy of the first line; the suffix keeps its `lineId` apart. `isLocked` is read from
  // the ticket as it was before, and when it is false the spread adds nothing.
  const added = {
    ...items[0],
    lineId: `${items[0]?.lineId}_2`,
    ...(moneyOf(ticket).isLocked && { addedAfterPayment: true }),
  };
  // what has been paid before is no longer all of it
  return [{ ...withItems(ticket, [...items, added]), ...edited(at, "items_added"), paidAt: undefined }];
};

/** Two guests pay apart, and one of them has done so. */
export const split: Turn = (ticket, at) => {
  // One line for the first guest, all the rest for the second. The order needs at least one line
  // that can be split off.
  const [first, ...others] = splittableLines(ticket);
  const [mine, yours] = splitOrder(ticket, [[first!], others]).map(
    (bill): Ticket => ({ ...bill, id: `ord_${ticket.id}_${bill.subId}` as CloudOrderId, updatedAt: at }),
  ) as [Ticket, Ticket];
  const details = { paymentId: `cash_${mine.id}`, note: "cash" };
  const paid = payOrder(mine, { tender: "cash", details, at: ticket.createdAtClient ?? 0 });
  // The source keeps its lines and amounts but is hidden in the register, and names both bills, so
  // their ids must be set before this point.
  const source: Ticket = {
    ...ticket,
    isSplitParent: true,
    splitInto: [mine.id, yours.id],
    orderStatus: "SPLIT_SOURCE",
    status: "split_source",
    hiddenInRegister: true,
    updatedAt: at,
  };
  return [source, { ...mine, ...paid, paidAt: at }, yours];
};

/**
 * Needs a real `next`: that ticket is marked as well and its id goes into the merged one. Both
 * sources are kept and point to `merged.id`.
 */
export const merge: Turn = (ticket, at, next) => {
  const sources = [ticket, next];
  const id = `ord_${ticket.id}_${next.id}` as CloudOrderId;
  const merged: Ticket = { ...mergeOrders(sources), id, updatedAt: at };
  const marks = {
    isMergedSource: true,
    mergedIntoOrderId: merged.id,
    orderStatus: "MERGED_SOURCE",
    status: "merged_source",
    hiddenInRegister: true,
    updatedAt: at,
  };
  return [...sources.map((source) => ({ ...source, ...marks })), merged];
};

/** One unit of the first line, paid back at once or so much later. */
export const refundBy =
  (method: Tender, later = 0): Turn =>
  (ticket, paidAt) => {
    // `later` is in milliseconds and moves the receipt and the order's `updatedAt` alike; 0 keeps
    // the time of the turn.
    const at = Timestamp.fromMillis((readTime(paidAt) ?? 0) + later);
    const receipt = { ...refundTicket(ticket, at, method), isRefundDisplayOnly: true };
    const { refundAmount: total = 0, refundedItems = [] } = receipt;
    const [first = {}, ...others] = ticket.items ?? [];
    const subtotal = refundedItems[0]?.totalPrice ?? 0;
    // The tax is rounded because a difference of decimals carries noise: 10.80 - 10.00 gives
    // 0.8000000000000007, not 0.80.
    const refunds = [{ qty: 1, subtotal, tax: roundToCents(total - subtotal), total, method }];
    const order: Ticket = {
      ...ticket,
      // the order itself counts the refund; its ticket only shows it
      items: [{ ...first, refundedQty: 1, refunds }, ...others],
      hasRefund: true,
      refundStatus: "partial",
      refundTicketIds: [receipt.id],
      updatedAt: at,
    };
    return [order, receipt];
  };

/** In an older form: only the refund's ticket says what was paid back. */
export const refundApart: Turn = (ticket, at) => {
  const receipt = refundTicket(ticket, at, "cash");
  return [
    { ...ticket, hasRefund: true, refundStatus: "partial", refundTicketIds: [receipt.id], updatedAt: at },
    receipt,
  ];
};

/** As refunds once were: the order knows nothing of it. */
export const olderRefund: Turn = (ticket, at) => [ticket, refundTicket(ticket, at, "cash")];

/**
 * Pays back one unit of the first line. With 25.00 for two units and a tax rate of 8, `subtotal`
 * is 12.50, `tax` 1.00 and `total` 13.50. The stored totals are made from -12.50, -1.00 and
 * -13.50, while `refundAmount` and the refunded line stay positive.
 */
function refundTicket(ticket: Ticket, at: StoredTime, method: Tender): Ticket {
  const first = ticket.items?.[0] ?? {};
  const subtotal = roundToCents((first.totalPrice ?? 0) / (first.quantity ?? 1));
  const tax = roundToCents((subtotal * (ticket.taxRate ?? 0)) / 100);
  const total = roundToCents(subtotal + tax);
  const refundedItems = [{ ...first, quantity: 1, totalPrice: subtotal }];
  // `storedTotals` must follow `subTicket`, which has worked out its own totals from the refunded
  // line.
  return {
    ...subTicket(ticket, at, "R1", { type: "refund", orderId: ticket.id, items: refundedItems }),
    ...storedTotals({ subtotal: -subtotal, tax: -tax, total: -total }),
    refundMethod: method,
    refundAmount: total,
    refundedItems,
    paymentStatus: "paid",
    paymentType: method,
    paidAt: at,
  };
}

/** What came of it was paid by card in the end. */
export const settled =
  (turn: Turn): Turn =>
  (ticket, at, next) =>
    turn(ticket, at, next).map((each) => {
      // Tickets with nothing due pass unchanged; the others, the original order included, get a
      // card payment of their own.
      if (moneyOf(each).due === 0) return each;
      const payment = { details: { paymentId: `card_${each.id}` }, at: readTime(at) ?? 0 };
      return { ...each, ...payOrder(each, { tender: "card", ...payment }), paidAt: at };
    });

/** The guest came back for one more of the first dish. */
export const addOn: Turn = (ticket, at) => [
  ticket,
  subTicket(ticket, at, "2", {
    type: "addon",
    isAddon: true,
    orderId: ticket.id,
    paymentType: "addon",
    items: ticket.items?.slice(0, 1),
  }),
];

/** In an older form: what came later stands inside the order, and is paid apart. */
export const addOnInside: Turn = (ticket, at) => {
  const items = ticket.items?.slice(0, 1) ?? [];
  // The add-on's amounts are worked out from its own line alone; the order's `items` and totals do
  // not change.
  const { subtotal, tax, total } = recalcOrderTotalsFromItems(items, ticket, 0);
  const addon = { items, subtotal, tax, total, paymentStatus: "pending", sentToKitchen: true, createdAt: at };
  return [{ ...ticket, addons: [addon], updatedAt: at }];
};

/**
 * Unlike with `addItem`, the order stays as it was. The extra line gets its own number ending in
 * `-B`, and `subTicket` starts it unpaid.
 */
export const addAfterKitchen: Turn = (ticket, at) => [
  ticket,
  subTicket(ticket, at, "B", {
    type: "add_after_kitchen",
    orderId: ticket.id,
    items: ticket.items?.slice(0, 1),
  }),
];

export const cancelAfterKitchen: Turn = (ticket, at) => {
  const items = ticket.items ?? [];
  const by = { reason: "Sold out", by: OWNER.name, at: ticket.createdAtClient ?? 0 };
  // Here `cancelled` is the line with the one unit taken off, and it hides the function of that
  // name. `left` holds the lines that remain. The order needs at least one line.
  const { cancelled, items: left } = cancelUnits(items, items[0]!, 1, by)!;
  const subtotal = cancelled.lineTotal;
  const slip: Ticket = {
    ...subTicket(ticket, at, "C1", { type: "cancel_after_kitchen", orderId: ticket.id, items: [cancelled] }),
    ...storedTotals({ subtotal, tax: 0, total: subtotal }),
    paymentStatus: "pending",
    paymentType: "cancel",
    meta: { cancelledBy: OWNER.email, cancelledAt: at, deviceId: ticket.deviceId, reason: "Sold out" },
  };
  return [{ ...withItems(ticket, left), ...edited(at, "cancel_after_kitchen") }, slip];
};

/** An order that a delivery platform has sent, and that its guest has paid there. */
export const fromPlatform: Turn = (ticket, at) => {
  const displayNumber = `A1B2C${String(ticket.orderDaySeq).padStart(3, "0")}`;
  // `paidFigures` is given the whole total as paid, whatever the ticket had before, and its
  // results replace the ticket's own.
  const order: Ticket = {
    ...ticket,
    ...paidFigures({ ...ticket, amountPaid: ticket.total }),
    paymentType: "online",
    orderStatus: "NEW",
    paidAt: at,
    updatedAt: at,
    displayNumber,
    orderDisplayNumber: displayNumber,
    orderType: "delivery",
    source: "orderout",
    provider: "orderout",
    orderoutDeliveryProvider: "doordash",
  };
  return [order];
};

export const platformDone: Turn = (ticket, at, next) =>
  fromPlatform(ticket, at, next).map((order) => ({ ...order, kitchenStatus: "DONE" }));

/**
 * `cancelled` comes last because `fromPlatform` has set `orderStatus` to `NEW`. The paid amounts
 * stay.
 */
export const platformCancelled: Turn = (ticket, at, next) =>
  fromPlatform(ticket, at, next).map((order) => ({
    ...order,
    ...cancelled(at, "Cancelled by the platform"),
  }));

/** Left on the order screen without sending it. */
export const unsent: Turn = (ticket, at) => [
  {
    ...ticket,
    source: "m2_unsent",
    unsent: true,
    isUnsent: true,
    sentMode: "back",
    orderStatus: "UNSENT",
    status: "unsent",
    sentToKitchen: false,
    sentToKitchenAt: undefined,
    isVisibleToKitchen: false,
    updatedAt: at,
  },
];

/** Somebody has written into the database, past all that works an amount out. */
export const wrongTotal: Turn = (ticket) => [
  { ...ticket, total: roundToCents((ticket.total ?? 0) + 10), totalCents: (ticket.totalCents ?? 0) + 1_000 },
];

/**
 * With 42.60 paid in cash, `amountPaid` and `cashPaid` become 37.60, `cardPaid` stays 0 and
 * `paidCents` goes from 4260 to 3760. The total is not touched, so the two no longer agree.
 */
export const wrongPayment: Turn = (ticket) => {
  const less = (amount = 0) => (amount > 0 ? roundToCents(amount - 5) : 0);
  const { amountPaid, cashPaid, cardPaid, paidCents = 0 } = ticket;
  const paid = { amountPaid: less(amountPaid), cashPaid: less(cashPaid), cardPaid: less(cardPaid) };
  return [{ ...ticket, ...paid, paidCents: paidCents - 500 }];
};

/** As a till wrote them years ago: lines without ids, one total, and a mark that it is paid. */
export const ofOlderForm: Turn = (ticket) => {
  const { id, branch, orderNumber, displayNumber, orderDayKey, createdAt, updatedAt, source, orderType } =
    ticket;
  // The old `total` takes the value of `subtotal`, so it is without tax. Lines keep only three
  // fields.
  const { items = [], subtotal: total, paymentType, paidAt } = ticket;
  return [
    {
      id,
      branch,
      orderNumber,
      displayNumber,
      orderDayKey,
      createdAt,
      updatedAt,
      source,
      orderType,
      items: items.map(({ name, quantity, totalPrice }) => ({ name, quantity, totalPrice })),
      total,
      paid: true,
      paymentType,
      paidAt,
      orderStatus: "NEW",
      sentToKitchen: true,
    },
  ];
};
