import { type Cents, centsOf, fromCents, readCents, toCents } from "../../../../base/money";
import type {
  AppliedServiceFee,
  OrderAddon,
  OrderDoc,
  PaymentDetails,
  PaymentEntry,
  Tender,
  UpdatePaymentResponse,
} from "../order-document";
import { extractOrderServiceFeesArray, serviceFeeCentsOf } from "./fees";
import { costOf, moneyOf } from "./money";
import { divide, idsOf, recordsOf, takenFor } from "./taken";
import { paidBy, paymentTypeOf, TENDERS } from "./tenders";
import { tipsOf } from "./tips";

export interface Payment {
  tender: Tender;
  details: PaymentDetails;
  /** Milliseconds. */
  at: number;
}

/** What is paid and due on an order, as its document keeps it. */
export type PaidFigures = Omit<UpdatePaymentResponse, "success" | "orderId">;

/** What a payment changes on an order. The times `paidAt` and `updatedAt` are its writer's. */
export type PaidFields = PaidFigures &
  Required<Pick<OrderDoc, "payments" | "paymentsV2" | "addons" | "tipCents" | "tipAmount">>;

/** Ends the ids of a payment's parts, when several tickets share it. */
const PART = /_[A-Z]$/;

/** Whether the order holds this payment already. */
export function isRecorded(order: OrderDoc, details: PaymentDetails): boolean {
  return findRecorded(order, details) !== undefined;
}

/** This payment as the order holds it, or a part of it, under any of its ids. */
export function findRecorded(order: OrderDoc, details: PaymentDetails): PaymentEntry | undefined {
  const lists = [order, ...recordsOf(order.addons)].map(({ payments }) => payments);
  return [...lists, order.paymentsV2].flatMap((list) => recordsOf(list)).find(isEntryOf(details));
}

function isEntryOf(details: PaymentDetails): (entry: PaymentEntry) => boolean {
  const ids = idsOf(details);
  return (entry) => idsOf(entry).some((id) => ids.includes(id) || ids.includes(id.replace(PART, "")));
}

/**
 * The order's payments with what the till says of this one. The card processor may have booked it first, and does not know
 * which reader took it. Nothing when there is nothing to add.
 */
export function noteRecorded(
  order: OrderDoc,
  details: PaymentDetails,
): Pick<OrderDoc, "payments" | "paymentsV2"> | undefined {
  const { note } = details;
  const isOfIt = isEntryOf(details);
  const lacks = (entry: PaymentEntry) => isOfIt(entry) && !entry.note;
  const lists = { payments: recordsOf(order.payments), paymentsV2: recordsOf(order.paymentsV2) };
  if (!note || !Object.values(lists).flat().some(lacks)) return undefined;
  const add = (list: PaymentEntry[]) => list.map((entry) => (lacks(entry) ? { ...entry, note } : entry));
  return { payments: add(lists.payments), paymentsV2: add(lists.paymentsV2) };
}

/**
 * The figures that everybody writes who changes lines, discount or payments of an order. They follow from the recorded
 * amounts alone; add-ons have a state of their own.
 */
export function paidFigures(order: OrderDoc): PaidFigures {
  const serviceFees = extractOrderServiceFeesArray(order);
  const feesTotal = fromCents(serviceFeeCentsOf(order));
  const taken = takenFor(order);
  const { total } = costOf(order);
  const balanceDueCents = Math.max(0, total - taken.all);
  // an order that costs nothing is open until somebody has settled it
  const isSettled = taken.all > 0 || order.paymentStatus === "paid";
  const ways = divide(taken, taken.all);
  return {
    total: fromCents(total),
    totalCents: total,
    serviceFees,
    serviceFeesTotal: feesTotal,
    serviceFeeAmount: feesTotal,
    serviceFeeApplied: serviceFees.length > 0,
    serviceFeeName: serviceFees[0]?.name,
    serviceFeeType: serviceFees[0]?.type,
    serviceFeeValue: serviceFees[0]?.value,
    ...paidBy(ways),
    amountPaid: fromCents(taken.all),
    remainingDue: fromCents(balanceDueCents),
    paidCents: taken.all,
    balanceDueCents,
    paymentType: paymentTypeOf(ways) ?? order.paymentType ?? "",
    paymentStatus: balanceDueCents === 0 && isSettled ? "paid" : "pending",
  };
}

/** The figures of an order whose lines or discount change: what was paid before stays paid, and the rest is due. */
export function paidFiguresAfter(order: OrderDoc, change: Partial<OrderDoc>): PaidFigures {
  const money = moneyOf({ ...order, addons: [] });
  const known = { ...paidBy(money), amountPaid: fromCents(money.paid), paidCents: money.paid };
  return paidFigures({ ...order, ...change, ...known });
}

/**
 * The order with one more payment, as the cloud books it. The fees that the payment names come with it, unless the
 * order has fees already or owes nothing. A payment for the whole group settles the add-ons first.
 */
export function payOrder(order: OrderDoc, payment: Payment): PaidFields {
  const charged = withFees(order, payment.details.serviceFees ?? []);
  const before = paidFigures(charged);
  const addonsDue = payment.details.payAddons ? moneyOf(order).addonsDue : 0;
  const applied = appliedCents(payment, before.balanceDueCents + addonsDue);
  const toOrder = applied - Math.min(applied, addonsDue);
  const changeDue = Math.max(0, (readCents(payment.details.amountReceived) ?? applied) - applied);
  const tipCents = tipCentsOf(payment.details);

  const entries = toOrder > 0 ? [entryOf(payment, { amount: toOrder, changeDue, tipCents }, order)] : [];
  const paidField = TENDERS[payment.tender].field;
  const paid = paidFigures({
    ...charged,
    ...before,
    paymentStatus: "paid",
    amountPaid: fromCents(before.paidCents + toOrder),
    [paidField]: fromCents(toCents(before[paidField]) + toOrder),
  });
  const allTips = tipsOf(order) + tipCents;
  return {
    ...paid,
    payments: [...recordsOf(order.payments), ...entries],
    // the same list for readers of either generation, who count a payment by its id
    paymentsV2: [...recordsOf(order.paymentsV2), ...entries],
    addons: payment.details.payAddons ? payAddons(order, payment, applied - toOrder) : (order.addons ?? []),
    tipCents: allTips,
    tipAmount: fromCents(allTips),
  };
}

function withFees(order: OrderDoc, named: AppliedServiceFee[]): OrderDoc {
  const serviceFees = extractOrderServiceFeesArray({ serviceFees: named });
  const { total } = costOf(order);
  if (serviceFees.length === 0 || serviceFeeCentsOf(order) > 0 || takenFor(order).all >= total) return order;
  return { ...order, serviceFees, total: fromCents(total + serviceFeeCentsOf({ serviceFees })) };
}

/**
 * What a payment brings the order, without tip and change. One that names no amount pays what is due. More than is due is
 * believed, as another till may have taken the money or a dish off meanwhile; more than was handed over is not.
 */
export function appliedCents({ tender, details }: Payment, due: Cents): Cents {
  const received = readCents(details.amountReceived);
  const applied = readCents(details.applyAmount);
  // older screens say 0 where they do not know what was handed over
  if (applied !== undefined) return Math.min(applied, received || applied);
  return tender === "card" ? (received ?? due) : Math.min(received ?? due, due);
}

function tipCentsOf({ tipCents, tipAmount }: PaymentDetails): Cents {
  return tipCents ?? centsOf(tipAmount);
}

function payAddons(order: OrderDoc, payment: Payment, amount: Cents): OrderAddon[] {
  let left = amount;
  return recordsOf(order.addons).map((addon) => {
    const { due, isLocked } = moneyOf(addon);
    const part = Math.min(left, due);
    if (part === 0 && (due > 0 || isLocked)) return addon;
    left -= part;
    const entry = entryOf(payment, { amount: part, changeDue: 0, tipCents: 0 }, addon);
    const paid = { ...addon, payments: [...recordsOf(addon.payments), entry] };
    if (part < due) return paid;
    const paidAt = new Date(payment.at).toISOString();
    return { ...paid, paymentStatus: "paid", paymentType: payment.tender, paidAt };
  });
}

function entryOf(
  { tender, details, at }: Payment,
  cents: { amount: Cents; changeDue: Cents; tipCents: Cents },
  ticket: { payments?: PaymentEntry[] },
): PaymentEntry {
  const { paymentId, terminalRef, note } = details;
  const paymentIntentId = details.paymentIntentId ?? (tender === "card" ? paymentId : undefined);
  const named = idsOf({ paymentId, paymentIntentId, terminalRef }).length > 0;
  return {
    // readers count entries without any id twice
    ...(named ? {} : { id: `payment_${at}_${ticket.payments?.length ?? 0}` }),
    paymentId,
    paymentIntentId,
    terminalRef,
    method: tender,
    type: tender,
    amount: fromCents(cents.amount),
    amountCents: cents.amount,
    totalCents: cents.amount + cents.tipCents,
    amountReceived: fromCents(cents.amount + cents.changeDue),
    changeDue: fromCents(cents.changeDue),
    tipCents: cents.tipCents,
    tipAmount: fromCents(cents.tipCents),
    note,
    at,
  };
}
