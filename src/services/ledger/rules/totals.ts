import { type Cents, fromCents, toCents } from "../../../base/money";
import { readDiscountType } from "../../orders/rules/discount";
import { storedTotals, totalsUnder } from "../../orders/rules/totals";
import type { OrderSnapshot } from "./snapshot";
import { readAmount, toFiniteNumber, wholeAmount } from "./values";

/** The order with a change of its lines or its discount, and the totals that follow by the rules of every order. */
export function withTotals(before: OrderSnapshot, change: Partial<OrderSnapshot>): OrderSnapshot {
  const order = { ...before, ...change };
  const isBare = before.itemLines.length === 0 && order.itemLines.length === 0;
  // an order that came without its lines still costs what it cost
  const lineSum = isBare
    ? before.subtotalCents + wholeAmount(before.discountAmountCents)
    : order.itemLines.reduce((sum, line) => sum + line.totalPriceCents, 0);
  const { taxRate = 0, taxExempt = false, discountType: type, discountValue: value = 0 } = order;
  const terms = { discount: { type, value }, taxRate: Math.max(0, taxRate), taxExempt };
  const totals = storedTotals(totalsUnder(terms, fromCents(lineSum)));
  const discountAmountCents = toCents(totals.discountAmount);
  const subtotalCents = totals.totalCents - totals.taxCents;
  // without a known rate the tax stays as it was given
  const taxCents = taxRate > 0 ? totals.taxCents : order.taxCents;
  return withTax({ ...order, subtotalCents, discountAmountCents }, taxCents);
}

export function withTax(order: OrderSnapshot, taxCents: Cents): OrderSnapshot {
  return {
    ...order,
    taxCents,
    totalCents: order.subtotalCents + taxCents + wholeAmount(order.serviceFeeCents),
  };
}

export function readDiscount(payload: {
  discountType?: unknown;
  discountValue?: unknown;
}): Pick<OrderSnapshot, "discountType" | "discountValue"> {
  const type = readDiscountType(payload.discountType);
  return type
    ? { discountType: type, discountValue: toFiniteNumber(payload.discountValue) }
    : { discountType: undefined, discountValue: 0 };
}

/** Percent. Null is no rate, other than an empty text, which is 0. */
export function readRate(value: unknown): number | undefined {
  return value === null ? undefined : readAmount(value);
}
