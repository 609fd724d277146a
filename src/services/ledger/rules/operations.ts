import type { Cents } from "../../../base/money";
import { recordOf } from "../../../base/text";
import { readDiscountType } from "../../orders/rules/discount";
import type { DiscountType } from "../../orders/rules/order-document";
import type { LineSnapshot } from "./snapshot";
import { readAmount, toText, wholeAmount } from "./values";

/** What each type of operation says. Amounts are whole cents where the name ends so, else currency units. */
export interface OpPayloads {
  CREATE_ORDER: OrderOpening;
  ADD_ITEM: Pick<LineSnapshot, "lineId" | "name" | "quantity"> & Partial<LineSnapshot>;
  /** Voiding a line removes it. */
  REMOVE_ITEM: { lineId: string; voided?: boolean; name?: string };
  /** A new quantity alone leaves the line's total as it was, so its sender names both. */
  EDIT_ITEM: { lineId: string; changes: Partial<Omit<LineSnapshot, "lineId">> };
  /** An empty type takes the discount away. */
  APPLY_DISCOUNT: {
    discountType: DiscountType | "";
    discountValue: number;
    taxRate?: number;
    taxExempt?: boolean;
  };
  APPLY_SERVICE_FEE: { serviceFeeCents: Cents };
  RECORD_CASH_PAYMENT: {
    amountReceivedCents: Cents;
    applyAmountCents: Cents;
    changeDueCents?: Cents;
    note?: string;
    /** Under which the order's document lists it, as far as it was told. */
    paymentId?: string;
    /** What the order took when it was recorded. Another payment that is heard of later takes nothing from it. */
    appliedCents?: Cents;
  };
  RECORD_CARD_PAYMENT: CardPayment;
  VOID_PAYMENT: { paymentOpId: string; reason?: string };
  PAY_LATER_MARKED: { note?: string };
  MARK_READY: object;
  MARK_DONE: object;
  KITCHEN_SEEN: object;
  CANCEL_ORDER: object;
  SPLIT_SOURCE: object;
  MERGED_SOURCE: object;
}

/** An order as it is when the ledger first hears of it. */
export interface OrderOpening {
  /** With tax and service fee. */
  totalCents: Cents;
  /** After the discount. */
  subtotalCents?: Cents;
  taxCents?: Cents;
  /** The part of the total that is service fee: a fee that comes later replaces it. */
  serviceFeeCents?: Cents;
  /** Percent. */
  taxRate?: number;
  taxExempt?: boolean;
  discountType?: DiscountType;
  discountValue?: number;
  /** Without them the first change of a line would make the lines it names the whole order. */
  items?: Partial<LineSnapshot>[];
  /** What had been paid before. */
  cashCents?: Cents;
  cardPayments?: CardPayment[];
  source?: string;
  /** When the cloud's copy that all this comes from was changed last. What had happened until then is in it. */
  copiedAt?: number | undefined;
  /** Kept with the order. `clientOrderId` is the id by which the ledger may know the same order already. */
  meta?: { clientOrderId?: string; [name: string]: unknown };
}

export interface CardPayment {
  paymentIntentId: string;
  /** Without the tip. */
  amountCents: Cents;
  tipCents?: Cents;
  cardLast4?: string;
  verifiedByStripe?: boolean;
}

export type OpType = keyof OpPayloads;

/** One change of an order. It is never changed itself, and counts once however often it arrives. */
export type OrderOp<Type extends OpType = OpType> = {
  [Each in Type]: {
    opId: string;
    type: Each;
    /** Local or from the cloud, as whoever made the operation knew the order. */
    orderId: string;
    branchCode: string;
    deviceId: string;
    /** Orders what a device does within one millisecond. */
    localSeq: number;
    emittedAt: number;
    payload: OpPayloads[Each];
  };
}[Type];

/** What happened to an order; who records it adds the rest. */
export type NewOp = { [Type in OpType]: Pick<OrderOp<Type>, "type" | "payload"> }[OpType];

export const OP_TYPES: { readonly [Type in OpType]: Type } = Object.freeze({
  CREATE_ORDER: "CREATE_ORDER",
  ADD_ITEM: "ADD_ITEM",
  REMOVE_ITEM: "REMOVE_ITEM",
  EDIT_ITEM: "EDIT_ITEM",
  APPLY_DISCOUNT: "APPLY_DISCOUNT",
  APPLY_SERVICE_FEE: "APPLY_SERVICE_FEE",
  RECORD_CASH_PAYMENT: "RECORD_CASH_PAYMENT",
  RECORD_CARD_PAYMENT: "RECORD_CARD_PAYMENT",
  VOID_PAYMENT: "VOID_PAYMENT",
  PAY_LATER_MARKED: "PAY_LATER_MARKED",
  MARK_READY: "MARK_READY",
  MARK_DONE: "MARK_DONE",
  KITCHEN_SEEN: "KITCHEN_SEEN",
  CANCEL_ORDER: "CANCEL_ORDER",
  SPLIT_SOURCE: "SPLIT_SOURCE",
  MERGED_SOURCE: "MERGED_SOURCE",
});

/**
 * What devices tell each other. New orders and cash reach the cloud by requests of their own, which change the
 * order's document; everything else is for the cloud to say.
 */
export function isShared(type: OpType): boolean {
  return ["ADD_ITEM", "REMOVE_ITEM", "EDIT_ITEM", "APPLY_DISCOUNT", "PAY_LATER_MARKED"].includes(type);
}

/** The operation that any input spells, valid or not. */
export function normalizeOp(raw: unknown, now = Date.now()): OrderOp {
  const input = recordOf(raw);
  return {
    opId: toText(input.opId),
    type: toText(input.type) as OpType,
    orderId: toText(input.orderId),
    branchCode: toText(input.branchCode),
    deviceId: toText(input.deviceId),
    localSeq: wholeAmount(input.localSeq),
    emittedAt: wholeAmount(readAmount(input.emittedAt) ?? now),
    payload: recordOf(input.payload),
  } as OrderOp;
}

type OpValidationResult = { ok: true; op: OrderOp } | { ok: false; error: string; op: OrderOp };

export function validateOp(raw: unknown, now = Date.now()): OpValidationResult {
  const op = normalizeOp(raw, now);
  const error = faultOf(op);
  return error === undefined ? { ok: true, op } : { ok: false, error, op };
}

function faultOf(op: OrderOp): string | undefined {
  if (op.opId === "") return "opId is required";
  if (!Object.hasOwn(OP_TYPES, op.type)) {
    return op.type.length === 0 ? "type is required" : `unknown op type: ${op.type}`;
  }
  for (const field of ["orderId", "branchCode", "deviceId"] as const) {
    if (op[field] === "") return `${field} is required`;
  }
  if (op.emittedAt === 0) return "emittedAt must be a positive timestamp";
  const payload = op.payload as Record<string, unknown>;
  if (op.type === "APPLY_DISCOUNT") return discountFault(payload);
  const missing = REQUIRED[op.type]?.find(({ isMet, field }) => !isMet(payload[field]));
  return missing && `${op.type} requires ${missing.named}`;
}

interface Requirement {
  field: string;
  named: string;
  isMet(value: unknown): boolean;
}

const text = (field: string): Requirement => ({
  field,
  named: `payload.${field}`,
  isMet: (value) => toText(value) !== "",
});

const positive = (field: string): Requirement => ({
  field,
  named: `payload.${field} > 0`,
  isMet: (value) => (readAmount(value) ?? 0) > 0,
});

const notNegative = (field: string): Requirement => ({
  field,
  named: `non-negative payload.${field}`,
  isMet: (value) => (readAmount(value) ?? -1) >= 0,
});

const REQUIRED: { [Type in OpType]?: Requirement[] } = {
  CREATE_ORDER: [notNegative("totalCents")],
  ADD_ITEM: [text("lineId"), text("name"), positive("quantity")],
  REMOVE_ITEM: [text("lineId")],
  EDIT_ITEM: [text("lineId")],
  APPLY_SERVICE_FEE: [notNegative("serviceFeeCents")],
  RECORD_CASH_PAYMENT: [positive("amountReceivedCents"), positive("applyAmountCents")],
  RECORD_CARD_PAYMENT: [positive("amountCents"), text("paymentIntentId")],
  VOID_PAYMENT: [text("paymentOpId")],
};

function discountFault({ discountType, discountValue }: Record<string, unknown>): string | undefined {
  if (toText(discountType) === "") return undefined;
  if (!readDiscountType(discountType)) {
    return 'APPLY_DISCOUNT discountType must be "percent", "cash", or empty to clear';
  }
  const value = notNegative("discountValue");
  return value.isMet(discountValue) ? undefined : `APPLY_DISCOUNT requires ${value.named}`;
}
