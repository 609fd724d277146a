import type { Cents } from "../../../base/money";
import { recordOf } from "../../../base/text";
import type { DiscountType } from "../../orders/rules/order-document";
import { toText, wholeAmount } from "./values";

/** An order as its operations make it. A change makes a new record, so whoever holds one may keep it. */
export type OrderSnapshot = Readonly<{
  schemaVersion: "ops_v1";
  orderId: string;
  branchCode: string;
  createdAt: number;
  /** When the operation that was applied last was made. */
  updatedAt: number;
  /** "NEW", "READY", "DONE", "CANCELLED", "SPLIT_SOURCE" or "MERGED_SOURCE" */
  status: string;
  source: string;
  /** After the discount, without tax and service fee. */
  subtotalCents: Cents;
  taxCents: Cents;
  totalCents: Cents;
  /** Without tips. */
  paidCents: Cents;
  /** All that came by no card. */
  cashCents: Cents;
  cardCents: Cents;
  tipCents: Cents;
  balanceDueCents: Cents;
  overpaidCents: Cents;
  paymentStatus: PaymentStatus;
  paymentType: PaymentType;
  paid: boolean;
  /** 0 while something is due. */
  paidAt: number;
  itemLines: readonly LineSnapshot[];
  /** A voided payment stays, followed by the entry that takes it back. */
  payments: readonly LedgerPaymentEntry[];
  appliedOpIds: readonly string[];
  voidedPaymentOpIds: readonly string[];
  orderMeta: Record<string, unknown>;

  /** Of the cloud's copy that it follows. */
  copiedAt?: number | undefined;
  serviceFeeCents?: Cents;
  /** Percent. Without one, or with 0, the tax stays as it was when lines change. */
  taxRate?: number;
  taxExempt?: boolean;
  discountType?: DiscountType;
  /** Percent, or an amount in currency units. */
  discountValue?: number;
  discountAmountCents?: Cents;
}>;

export type PaymentStatus = "unpaid" | "partial" | "paid";
type PaymentType = "" | "cash" | "card" | "mixed" | "pay_later";

export type LineSnapshot = Readonly<{
  lineId: string;
  itemId: string;
  name: string;
  quantity: number;
  unitPriceCents: Cents;
  totalPriceCents: Cents;
  /** Note, modifiers, options and path of the line. */
  detail: Record<string, unknown>;
  meta: Record<string, unknown>;
}>;

interface EntryOrigin {
  opId: string;
  at: number;
  deviceId: string;
}

export type LedgerPaymentEntry =
  | (EntryOrigin & {
      method: "cash";
      /** Applied to the order. */
      amountCents: Cents;
      amountReceivedCents: Cents;
      changeDueCents: Cents;
      note: string;
    })
  | (EntryOrigin & {
      method: "card";
      amountCents: Cents;
      tipCents: Cents;
      paymentIntentId: string;
      cardLast4: string;
      verifiedByStripe: boolean;
    })
  | (EntryOrigin & {
      method: "void";
      /** Below 0. */
      amountCents: Cents;
      paymentOpId: string;
      reason: string;
    });

type PaymentState = Pick<
  OrderSnapshot,
  | "totalCents"
  | "paidCents"
  | "cashCents"
  | "cardCents"
  | "tipCents"
  | "balanceDueCents"
  | "overpaidCents"
  | "paid"
  | "paymentStatus"
  | "paymentType"
>;

/** An order with nothing on it but what the seed says. */
export function emptySnapshot(seed: Partial<OrderSnapshot> = {}, now = Date.now()): OrderSnapshot {
  const given = recordOf(seed);
  const totalCents = wholeAmount(given.totalCents);
  return {
    schemaVersion: "ops_v1",
    orderId: toText(given.orderId),
    branchCode: toText(given.branchCode),
    createdAt: wholeAmount(given.createdAt) || now,
    updatedAt: wholeAmount(given.updatedAt) || now,
    status: toText(given.status) || "NEW",
    source: toText(given.source),
    subtotalCents: given.subtotalCents === undefined ? totalCents : wholeAmount(given.subtotalCents),
    taxCents: wholeAmount(given.taxCents),
    totalCents,
    paidCents: 0,
    cashCents: 0,
    cardCents: 0,
    tipCents: 0,
    balanceDueCents: totalCents,
    overpaidCents: 0,
    paymentStatus: "unpaid",
    paymentType: "",
    paid: false,
    paidAt: 0,
    itemLines: [],
    payments: [],
    appliedOpIds: [],
    voidedPaymentOpIds: [],
    orderMeta: recordOf(given.orderMeta),
  };
}

/** A total that stands on the line holds, whatever its unit price and quantity make. */
export function toLineSnapshot(item: Partial<LineSnapshot> = {}): LineSnapshot {
  const quantity = wholeAmount(item.quantity);
  const unitPriceCents = wholeAmount(item.unitPriceCents);
  return {
    lineId: toText(item.lineId),
    itemId: toText(item.itemId),
    name: toText(item.name),
    quantity,
    unitPriceCents,
    totalPriceCents: wholeAmount(
      item.totalPriceCents === undefined ? unitPriceCents * quantity : item.totalPriceCents,
    ),
    detail: recordOf(item.detail),
    meta: recordOf(item.meta),
  };
}

/** What is paid and due, from the amounts alone. An order of 0 is paid only by a payment. */
export function derivePaymentState(order: Partial<OrderSnapshot> = {}): PaymentState {
  const totalCents = wholeAmount(order.totalCents);
  const paidCents = wholeAmount(order.paidCents);
  const cashCents = wholeAmount(order.cashCents);
  const cardCents = wholeAmount(order.cardCents);
  const paid = paidCents > 0 && paidCents >= totalCents;
  return {
    totalCents,
    paidCents,
    cashCents,
    cardCents,
    tipCents: wholeAmount(order.tipCents),
    balanceDueCents: Math.max(0, totalCents - paidCents),
    overpaidCents: Math.max(0, paidCents - totalCents),
    paid,
    paymentStatus: paid ? "paid" : paidCents > 0 ? "partial" : "unpaid",
    paymentType:
      cashCents > 0 && cardCents > 0 ? "mixed" : cashCents > 0 ? "cash" : cardCents > 0 ? "card" : "",
  };
}
