import { type Cents, fromCents, readCents, readNumber, toCents } from "../../../../base/money";
import type { CardPayment } from "../../../ledger/rules/operations";
import { recalcOrderTotalsFromItems } from "../edits/item-total";
import { collectItemsFromTicket } from "../items/order-items";
import type { OrderDoc, Tender } from "../order-document";
import { isOrderOutDeliveryOrder } from "../order-kinds";
import { stateOf } from "../state";
import { serviceFeeCentsOf } from "./fees";
import { hasPaidStatus } from "./money";
import { paidFigures } from "./pay";
import { paymentsOf } from "./taken";
import { PAID_FIELDS } from "./tenders";

/** Whether what an order says of its money follows from its own lines and payments. */

/** As reports name what differs, the most telling first: screens show only some. */
export type Difference =
  | "totalCents"
  | "paidCents"
  | "subtotalCents"
  | "taxCents"
  | "discountCents"
  | "serviceFeeCents"
  | `${Tender}Cents`
  | "paymentRefs"
  | "balanceDueCents"
  | "paymentStatus";

/** `cardPayments` are those that the cloud has noted for the order when they were taken. */
export function findDifferences(
  order: OrderDoc,
  branchTaxRate: number,
  cardPayments: readonly CardPayment[] = [],
): Difference[] {
  // a ticket of a split or merge shares what was rounded for others
  const slack = 2 * Math.max(order.parentOrderId ? 1 : 0, order.mergedFrom?.length ?? 0);
  const differs = (kept: Cents | undefined, made: Cents, most = slack) =>
    kept !== undefined && Math.abs(kept - made) > most;

  const made = recalcOrderTotalsFromItems(collectItemsFromTicket(order), order, branchTaxRate);
  const [subtotal, tax, total] = [
    readCents(order.subtotal) ?? readNumber(order.subtotalCents),
    readCents(order.tax) ?? readNumber(order.taxCents),
    readCents(order.total) ?? readNumber(order.totalCents),
  ];
  const isTotalWrong = differs(total, made.totalCents);

  // from here on the payments alone count, against what the order should cost
  const cost = isTotalWrong || total === undefined ? made.totalCents : total;
  const paid = paidFigures({ ...withoutSums(order), total: fromCents(cost) });
  // a cent more than an order costs counts as rounded
  const differsFromPayments = (kept: Cents | undefined, cents: Cents) => differs(kept, cents, slack + 1);

  const listed = paymentsOf(order);
  const noted = cardPayments.map(({ paymentIntentId, amountCents }) => ({
    amountCents,
    cents: listed.find(({ ids }) => ids.includes(paymentIntentId))?.cents,
  }));

  const found: Record<Difference, boolean> = {
    totalCents: isTotalWrong,
    paidCents:
      differsFromPayments(readCents(order.amountPaid), paid.paidCents) ||
      differsFromPayments(readNumber(order.paidCents), paid.paidCents),
    subtotalCents: differs(subtotal, made.subtotalCents),
    taxCents: differs(tax, made.taxCents),
    discountCents: differs(readCents(order.discountAmount), toCents(made.discountAmount)),
    serviceFeeCents: differs(readCents(order.serviceFeesTotal), serviceFeeCentsOf(order)),
    cashCents: differsFromPayments(readCents(order.cashPaid), toCents(paid.cashPaid)),
    cardCents:
      differsFromPayments(readCents(order.cardPaid), toCents(paid.cardPaid)) ||
      noted.some(({ cents, amountCents }) => differsFromPayments(cents, amountCents)),
    paymentRefs: noted.some(({ cents }) => cents === undefined),
    balanceDueCents: differsFromPayments(readNumber(order.balanceDueCents), paid.balanceDueCents),
    paymentStatus: hasPaidStatus(order)
      ? paid.balanceDueCents > slack + 1
      : paid.paymentStatus === "paid" && order.paymentStatus !== undefined,
  };
  return (Object.keys(found) as Difference[]).filter((name) => found[name]);
}

const SUMS = ["amountPaid", "paidCents", "paidTotal", ...PAID_FIELDS];

/** The order with its payments alone to say what was paid. */
export function withoutSums(order: OrderDoc): OrderDoc {
  return { ...order, ...Object.fromEntries(SUMS.map((field) => [field, undefined])) };
}

/** Tickets that stand for others now, or take something back, count nowhere. A delivery platform makes its own bill. */
export function isChecked(order: OrderDoc): boolean {
  return ["open", "cancelled"].includes(stateOf(order)) && !isOrderOutDeliveryOrder(order);
}

/**
 * Whether an order is written as nobody does it any more: without the figures that every change brings along today, or
 * without names for its lines.
 */
export function isOfOlderForm({ paidCents, balanceDueCents, items = [] }: OrderDoc): boolean {
  return paidCents === undefined || balanceDueCents === undefined || items.some(({ lineId }) => !lineId);
}
