import { type Cents, centsOf, fromCents, readCents, toCents } from "../../../base/money";
import { textOf, wordOf } from "../../../base/text";
import type {
  OrderAddon,
  OrderDoc,
  PaymentDetails,
  PaymentEntry,
  Tender,
  UpdatePaymentResponse,
} from "../../orders/rules/order-document";
import {
  extractOrderServiceFeesArray,
  resolveServiceFeesListForOrder,
  type ServiceFee,
  serviceFeeCentsOf,
} from "./service-fees";

export interface Payment {
  tender: Tender;
  details: PaymentDetails;
  /** Milliseconds. */
  at: number;
}

/** What is paid and due on an order. */
export type PaidFigures = Omit<UpdatePaymentResponse, "success" | "orderId">;

/** What a payment changes on an order. The times `paidAt` and `updatedAt` are its writer's. */
export type PaidFields = PaidFigures &
  Required<Pick<OrderDoc, "payments" | "paymentsV2" | "addons" | "tipCents" | "tipAmount">>;

/** Whether the order holds this payment already, under its own id or that of the card intent. */
export function isRecorded(order: OrderDoc, details: PaymentDetails): boolean {
  const ids = idsOf(details);
  const entries = [order, ...(order.addons ?? [])].flatMap((ticket) => ticket.payments ?? []);
  return [...entries, ...(order.paymentsV2 ?? [])].some((entry) =>
    idsOf(entry).some((id) => ids.includes(id)),
  );
}

function idsOf({ paymentIntentId, paymentId, terminalRef, id }: PaymentEntry): string[] {
  return [paymentIntentId, paymentId, terminalRef, id].map(textOf).filter((text) => text !== "");
}

/** What is paid and due. The state follows from the amounts alone; add-ons have a state of their own. */
export function paidFigures(order: OrderDoc): PaidFigures {
  const serviceFees = extractOrderServiceFeesArray(order);
  const feesTotal = fromCents(serviceFeeCentsOf(order));
  const cashPaid = centsOf(order.cashPaid);
  const cardPaid = centsOf(order.cardPaid);
  const paidCents = Math.max(centsOf(order.amountPaid), cashPaid + cardPaid);
  const balanceDueCents = Math.max(0, centsOf(order.total) - paidCents);
  const tenders = [...(cashPaid > 0 ? ["cash"] : []), ...(cardPaid > 0 ? ["card"] : [])];
  return {
    total: fromCents(centsOf(order.total)),
    serviceFees,
    serviceFeesTotal: feesTotal,
    serviceFeeAmount: feesTotal,
    serviceFeeApplied: serviceFees.length > 0,
    serviceFeeName: serviceFees[0]?.name,
    serviceFeeType: serviceFees[0]?.type,
    serviceFeeValue: serviceFees[0]?.value,
    cashPaid: fromCents(cashPaid),
    cardPaid: fromCents(cardPaid),
    amountPaid: fromCents(paidCents),
    remainingDue: fromCents(balanceDueCents),
    paidCents,
    balanceDueCents,
    paymentType: tenders.length > 1 ? "mixed" : (tenders[0] ?? order.paymentType ?? ""),
    paymentStatus: balanceDueCents === 0 ? "paid" : "pending",
  };
}

/** What is still owed for items that were added to the order later and are paid apart from it. */
export function unpaidAddonsCents(order: OrderDoc): Cents {
  return (order.addons ?? []).reduce((sum, addon) => sum + addonDueCents(addon), 0);
}

function addonDueCents(addon: OrderAddon): Cents {
  if (isSettled(addon)) return 0;
  const paid = (addon.payments ?? []).reduce((sum, entry) => sum + centsOf(entry.amount), 0);
  return Math.max(0, centsOf(addon.total) - paid);
}

const isSettled = (addon: OrderAddon) => wordOf(addon.paymentStatus) === "paid";

/**
 * The order with one more payment. The fees of this tender come with it, unless the order has fees already or
 * owes nothing. A payment for the whole group settles the add-ons first.
 */
export function payOrder(order: OrderDoc, payment: Payment, configured: ServiceFee[]): PaidFields {
  const charged = withFees(order, payment.tender, configured);
  const before = paidFigures(charged);
  const addonsDue = payment.details.payAddons ? unpaidAddonsCents(order) : 0;
  const applied = appliedCents(payment, before.balanceDueCents + addonsDue);
  const toOrder = applied - Math.min(applied, addonsDue);
  const changeDue = Math.max(0, (readCents(payment.details.amountReceived) ?? applied) - applied);
  const tipCents = tipCentsOf(payment.details);

  const entries = toOrder > 0 ? [entryOf(payment, { amount: toOrder, changeDue, tipCents }, order)] : [];
  const paidField = payment.tender === "cash" ? "cashPaid" : "cardPaid";
  const paid: OrderDoc = {
    ...charged,
    amountPaid: fromCents(before.paidCents + toOrder),
    [paidField]: fromCents(toCents(before[paidField]) + toOrder),
  };
  const allTips = (order.tipCents ?? 0) + tipCents;
  return {
    ...paidFigures(paid),
    payments: [...(order.payments ?? []), ...entries],
    // the same list for readers of either generation, who count a payment by its id
    paymentsV2: [...(order.paymentsV2 ?? []), ...entries],
    addons: payment.details.payAddons ? payAddons(order, payment, applied - toOrder) : (order.addons ?? []),
    tipCents: allTips,
    tipAmount: fromCents(allTips),
  };
}

function withFees(order: OrderDoc, tender: Tender, configured: ServiceFee[]): OrderDoc {
  if (paidFigures(order).balanceDueCents === 0) return order;
  const owed = resolveServiceFeesListForOrder(order, tender, configured).filter((fee) => !fee.alreadyApplied);
  if (owed.length === 0) return order;
  const added = owed.reduce((sum, fee) => sum + toCents(fee.amount), 0);
  return {
    ...order,
    total: fromCents(centsOf(order.total) + added),
    serviceFees: owed.map(({ id, name, type, value, amount }) => ({ id, name, type, value, amount })),
  };
}

/** Tips and change are no part of it. A payment that names no amount pays what is due. */
function appliedCents({ tender, details }: Payment, due: Cents): Cents {
  const received = readCents(details.amountReceived);
  return (
    readCents(details.applyAmount) ??
    (tender === "card" ? received : undefined) ??
    Math.min(received ?? due, due)
  );
}

function tipCentsOf({ tipCents, tipAmount }: PaymentDetails): Cents {
  return tipCents ?? centsOf(tipAmount);
}

function payAddons(order: OrderDoc, payment: Payment, amount: Cents): OrderAddon[] {
  let left = amount;
  return (order.addons ?? []).map((addon) => {
    const due = addonDueCents(addon);
    const part = Math.min(left, due);
    if (isSettled(addon) || (part === 0 && due > 0)) return addon;
    left -= part;
    const entry = entryOf(payment, { amount: part, changeDue: 0, tipCents: 0 }, addon);
    const paid = { ...addon, payments: [...(addon.payments ?? []), entry] };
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
