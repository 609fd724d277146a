import { type Cents, centsOf, readNumber } from "../../../../base/money";
import { firstText, textOf } from "../../../../base/text";
import { readTime } from "../../../../base/time";
import type { CardPayment, NewOp, OpPayloads, OrderOpening } from "../../../ledger/rules/operations";
import { cardPaymentsOf } from "../../../ledger/rules/order-changes";
import type { OrderSnapshot } from "../../../ledger/rules/snapshot";
import { orderDiscountOf, readDiscountType } from "../discount";
import { moneyOf } from "../money/money";
import type { PaidField } from "../order-document";
import { hasUnsentWork, type OrderRow, orderIdOf } from "../order-row";
import { ledgerLinesOf } from "./lines";

/** What orders, and the messages about their money, mean to this device's ledger. */

const SOURCE = "zuriz-ivere";

/** Everything that is known of an order: what is left out here is missing in the ledger from then on. */
export function openingOf(order: OrderRow, branchTaxRate: number): OrderOpening {
  const { total, tax: taxCents, fees: serviceFeeCents } = moneyOf(order);
  const totalCents = Math.max(0, total);
  const discount = orderDiscountOf(order);
  return {
    totalCents,
    taxCents,
    serviceFeeCents,
    subtotalCents: Math.max(0, totalCents - taxCents - serviceFeeCents),
    taxRate: readNumber(order.taxRate) ?? branchTaxRate,
    taxExempt: order.taxExempt === true,
    discountType: discount?.type,
    discountValue: discount?.value,
    items: ledgerLinesOf(order.items),
    ...knownPaymentsOf(order),
    copiedAt: hasUnsentWork(order) ? undefined : readTime(order.updatedAt),
    source: textOf(order.source) || SOURCE,
    meta: {
      orderNumber: firstText(order.orderNumber, order.orderDisplayNumber, order.displayNumber),
      orderDisplayNumber: firstText(order.orderDisplayNumber, order.displayNumber),
      displayNumber: firstText(order.displayNumber, order.orderDisplayNumber),
      clientOrderId: textOf(order.clientOrderId),
      source: textOf(order.source) || SOURCE,
      paymentStatus: textOf(order.paymentStatus),
      paymentType: textOf(order.paymentType),
      customerName: textOf(order.customerName),
      customerPhone: textOf(order.customerPhone),
      orderType: textOf(order.orderType),
    },
  };
}

/** Whether the ledger's order has the amounts with which it would be opened now. */
export function isAsOpened(
  order: OrderSnapshot,
  { totalCents, cashCents, cardPayments }: OrderOpening,
): boolean {
  const cardCents = cardPayments?.reduce((sum, { amountCents }) => sum + amountCents, 0);
  return order.totalCents === totalCents && order.cashCents === cashCents && order.cardCents === cardCents;
}

/** An order that came with its amounts but without their entries is paid all the same. */
function knownPaymentsOf(order: OrderRow): { cashCents: Cents; cardPayments: CardPayment[] } {
  const { paid, card } = moneyOf(order);
  let missing = card;
  const cardPayments = cardPaymentsOf(order).flatMap((payment) => {
    // an entry can have the tip in it
    const amountCents = Math.min(payment.amountCents, missing);
    missing -= amountCents;
    return amountCents > 0 ? { ...payment, amountCents } : [];
  });
  // one taken on this device is entered by the cloud, under the card processor's own id
  if (missing > 0 && !order.__v2LocalMeta?.pendingPayment) {
    cardPayments.push({ paymentIntentId: `${orderIdOf(order)}:card`, amountCents: missing });
  }
  return { cashCents: paid - card, cardPayments };
}

/** What a screen says has been paid on an order, in all. */
export interface PaidInAll extends Partial<Record<PaidField, number>> {
  amountPaid?: number;
  total?: number;
  /** Names the payment with which these sums were reached. */
  paymentId?: string;
}

/**
 * The cash that the ledger does not have yet. `before` is the order as it was shown until now: a total above that
 * one has a fee in it that came with the payment.
 */
export function opsOfCash(
  order: OrderSnapshot,
  paid: PaidInAll,
  { before, note }: { before: OrderRow | undefined; note: string },
): NewOp[] {
  const [amountPaid, cashPaid, cardPaid, total] = [
    paid.amountPaid,
    paid.cashPaid,
    paid.cardPaid,
    paid.total,
  ].map((amount) => Math.max(0, centsOf(amount))) as [Cents, Cents, Cents, Cents];
  const newCard = Math.max(0, cardPaid - order.cardCents);
  const cents =
    Math.max(0, cashPaid - order.cashCents) || Math.max(0, amountPaid - order.paidCents) - newCard;
  if (cents <= 0) return [];
  const feeCents = before ? total - moneyOf(before).total : 0;
  const paymentId = textOf(paid.paymentId);
  const payload = {
    amountReceivedCents: cents,
    applyAmountCents: cents,
    changeDueCents: 0,
    note,
    ...(paymentId && { paymentId }),
  };
  return [
    ...(feeCents > 0 ? [feeOp((order.serviceFeeCents ?? 0) + feeCents)] : []),
    { type: "RECORD_CASH_PAYMENT", payload },
  ];
}

const feeOp = (serviceFeeCents: Cents): NewOp => ({
  type: "APPLY_SERVICE_FEE",
  payload: { serviceFeeCents },
});

export function opsOfPayLater(order: OrderSnapshot, note: string): NewOp[] {
  const isMarked = order.paymentType === "pay_later" && order.paidCents === 0;
  return isMarked ? [] : [{ type: "PAY_LATER_MARKED", payload: { note: note.slice(0, 120) } }];
}

export interface NewDiscount {
  discountType?: string | null;
  discountValue?: number;
  taxRate?: number;
  taxExempt?: boolean;
}

/** The discount that a message gives to an order. Without a known type it takes the discount away. */
export function readDiscount({
  discountType,
  discountValue,
  taxRate,
  taxExempt,
}: NewDiscount): OpPayloads["APPLY_DISCOUNT"] {
  const type = readDiscountType(discountType);
  const rate = readNumber(taxRate);
  return {
    discountType: type ?? "",
    discountValue: type ? (readNumber(discountValue) ?? 0) : 0,
    ...(rate !== undefined && { taxRate: rate }),
    ...(taxExempt !== undefined && { taxExempt: taxExempt === true }),
  };
}
