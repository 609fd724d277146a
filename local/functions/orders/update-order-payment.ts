import { fromCents } from "../../../src/base/money";
import { readFlag, recordOf, textOf } from "../../../src/base/text";
import { readTime } from "../../../src/base/time";
import { extractOrderServiceFeesArray } from "../../../src/services/orders/rules/money/fees";
import { moneyOfAll } from "../../../src/services/orders/rules/money/money";
import {
  isRecorded,
  noteRecorded,
  type Payment,
  paidFigures,
  payOrder,
} from "../../../src/services/orders/rules/money/pay";
import { sharePayment } from "../../../src/services/orders/rules/money/share";
import { isTender, paidBy, TENDER_NAMES } from "../../../src/services/orders/rules/money/tenders";
import type {
  CloudOrderId,
  OrderDoc,
  PaymentDetails,
  UpdatePaymentResponse,
} from "../../../src/services/orders/rules/order-document";
import { begunAt, getOrderDateMs } from "../../../src/services/orders/rules/order-row";
import { saleKindOf } from "../../../src/services/orders/rules/sales/kinds";
import { resolveServiceFeesListForOrder } from "../../../src/services/payments/rules/service-fees";
import { changeCharge, readCharge } from "../../card-reader/charges";
import { DELETE_FIELD, SERVER_TIME, Timestamp, type Transaction } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { readAmount } from "./amounts";
import { begunAfter, findBills, findOrder, readBranchSettings, type StoredOrder, toChanges } from "./store";

/**
 * Records a payment on its order, once, and answers what is paid and due now. Whoever took it may not have heard yet that
 * the order was split or merged: then it goes to the tickets that took its place.
 */
export const updateOrderPayment: CallableFunction<"updateOrderPayment"> = (data, context) => {
  const branch = branchOf(data, context);
  const tender = data.paymentType;
  if (!isTender(tender)) {
    throw new Refusal("invalid-argument", `A payment is either ${TENDER_NAMES.join(" or ")}.`);
  }
  const details = readDetails(data.paymentDetails);

  return context.database.transaction((transaction): UpdatePaymentResponse => {
    const found = findOrder(transaction, branch, data.orderId);
    const bills = findBills(transaction, branch, found);
    // money on the order from before would be in no report
    if (bills.length === 0) {
      throw new Refusal("not-found", "Order not found. The bill that took its place was deleted.");
    }
    const answer = (paid: OrderDoc[]) => ({
      success: true as const,
      orderId: found.id,
      ...paidFigures(paid.length === 1 ? paid[0]! : joined(paid)),
    });
    if (bills.some(({ order }) => isRecorded(order, details))) {
      for (const { path, order } of bills) {
        const noted = noteRecorded(order, details);
        if (noted) transaction.update(path, toChanges({ ...noted, updatedAt: SERVER_TIME }));
      }
      return answer(bills.map(({ order }) => order));
    }

    if (tender === "card") claimCharge(transaction, branch, details, found, bills);
    const { serviceFees } = readBranchSettings(transaction, branch);
    // what a payment names was charged, whatever the branch charges by now
    details.serviceFees ??= resolveServiceFeesListForOrder(found.order, tender, serviceFees);
    const orders = bills.map(({ order }) => ({ ...order, ...sentMarks(order) }));
    // what waited for the network was taken before, but not before there was an order: a device's clock may be wrong
    const now = context.now();
    const at = Math.min(now, Math.max(begunAt(details.takenAt, now), getOrderDateMs(found.order)));
    const parts = sharePayment(orders, { tender, details, at });
    return answer(bills.map((bill, place) => book(transaction, bill, parts[place]!)));
  });
};

/**
 * A card payment that names a charge counts only if the card processor has it, and for one order. What a terminal of its
 * own has charged names none.
 */
function claimCharge(
  transaction: Transaction,
  branch: string,
  { paymentIntentId = "", paymentId = "" }: PaymentDetails,
  { id: orderId }: StoredOrder,
  bills: readonly StoredOrder[],
): void {
  const named = [paymentIntentId, paymentId].find((id) => id.startsWith("pi_"));
  if (named === undefined) return;
  const charge = readCharge(transaction, named);
  if (charge?.branch !== branch || charge.status !== "succeeded") {
    throw new Refusal("failed-precondition", "The card processor knows of no such payment. Take it again.");
  }
  if (charge.orderId === "") {
    changeCharge(transaction, named, { orderId });
    return;
  }
  const ids = new Set([orderId, ...bills.map(({ id }) => id)]);
  const isOfOrder =
    ids.has(charge.orderId as CloudOrderId) ||
    findBills(transaction, branch, findOrder(transaction, branch, charge.orderId)).some(({ id }) =>
      ids.has(id),
    );
  if (!isOfOrder) {
    throw new Refusal("failed-precondition", "This card payment counts for another order already.");
  }
}

/**
 * An order that was left on the order screen is a sale once somebody pays for it: as one that was never sent, it would keep
 * its money out of every report.
 */
function sentMarks(order: OrderDoc): Partial<OrderDoc> {
  if (saleKindOf(order) !== "never-sent") return {};
  const { source, orderSource, status } = order;
  return {
    unsent: false,
    isUnsent: false,
    source: source?.replace(UNSENT, ""),
    orderSource: orderSource?.replace(UNSENT, ""),
    sentMode: "checkout",
    status: status && "",
    orderStatus: "AWAITING_PAYMENT",
  };
}

const UNSENT = /[\s_-]*unsent$/i;

function book(transaction: Transaction, { path, order: stored }: StoredOrder, payment: Payment): OrderDoc {
  const sent = sentMarks(stored);
  const order = { ...stored, ...sent };
  const paid = payOrder(order, payment);
  const isPaid = paid.paymentStatus === "paid";
  const times = {
    // a screen may have marked the order paid before its amounts arrived, or wrongly
    paidAt: isPaid
      ? order.paidAt === undefined
        ? Timestamp.fromMillis(payment.at)
        : undefined
      : DELETE_FIELD,
    updatedAt: SERVER_TIME,
  };
  transaction.update(path, toChanges({ ...sent, ...paid, ...times, ...begunAfter(order, paid) }));
  return { ...order, ...paid };
}

/** Several tickets as if they were one. */
function joined(tickets: OrderDoc[]): OrderDoc {
  const money = moneyOfAll(tickets);
  return { ...paidBy(money), total: fromCents(money.total), amountPaid: fromCents(money.paid) };
}

function readDetails(sent: unknown): PaymentDetails {
  const given = recordOf(sent);
  const text = (name: keyof PaymentDetails) => textOf(given[name]) || undefined;
  const amount = (name: keyof PaymentDetails) => {
    const value = readAmount(given[name], "amount");
    if (value !== undefined && value < 0)
      throw new Refusal("invalid-argument", "A payment cannot be below $0.00.");
    return value;
  };
  return {
    paymentId: text("paymentId"),
    paymentIntentId: text("paymentIntentId"),
    terminalRef: text("terminalRef"),
    note: text("note"),
    serviceFees: Array.isArray(given.serviceFees)
      ? extractOrderServiceFeesArray({ serviceFees: given.serviceFees })
      : undefined,
    payAddons: readFlag(given.payAddons),
    amountReceived: amount("amountReceived"),
    applyAmount: amount("applyAmount"),
    tipCents: amount("tipCents"),
    tipAmount: amount("tipAmount"),
    takenAt: readTime(given.takenAt),
  };
}
