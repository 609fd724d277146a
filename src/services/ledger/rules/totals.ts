import type { Cents } from "../../../base/money";
import type { OrderSnapshot } from "./snapshot";
import { readAmount, toFiniteNumber, toText, wholeAmount } from "./values";

/**
 * The order with a change of its lines or its discount, and the totals that follow: the discount comes off the
 * lines, the tax is taken of the rest, the service fee is added last.
 */
export function withTotals(before: OrderSnapshot, change: Partial<OrderSnapshot>): OrderSnapshot {
  const order = { ...before, ...change };
  const isBare = before.itemLines.length === 0 && order.itemLines.length === 0;
  // an order that came without its lines still costs what it cost
  const lineSum = isBare
    ? before.subtotalCents + wholeAmount(before.discountAmountCents)
    : order.itemLines.reduce((sum, line) => sum + line.totalPriceCents, 0);
  const discountAmountCents = discountOf(order, lineSum);
  const subtotalCents = lineSum - discountAmountCents;
  return withTax({ ...order, subtotalCents, discountAmountCents }, taxOf(order, subtotalCents));
}

export function withTax(order: OrderSnapshot, taxCents: Cents): OrderSnapshot {
  return {
    ...order,
    taxCents,
    totalCents: order.subtotalCents + taxCents + wholeAmount(order.serviceFeeCents),
  };
}

function discountOf({ discountType, discountValue = 0 }: OrderSnapshot, lineSum: Cents): Cents {
  if (discountType === "percent") {
    return Math.round(lineSum * (Math.min(100, Math.max(0, discountValue)) / 100));
  }
  return discountType === "cash" ? Math.min(lineSum, wholeAmount(discountValue * 100)) : 0;
}

/** Without a known rate the tax stays as it was given. */
function taxOf({ taxRate = 0, taxExempt, taxCents }: OrderSnapshot, subtotalCents: Cents): Cents {
  if (taxRate <= 0) return taxCents;
  return taxExempt ? 0 : Math.round(subtotalCents * (taxRate / 100));
}

export function readDiscount(payload: {
  discountType?: unknown;
  discountValue?: unknown;
}): Pick<OrderSnapshot, "discountType" | "discountValue"> {
  const type = toText(payload.discountType).toLowerCase();
  return type === "percent" || type === "cash"
    ? { discountType: type, discountValue: toFiniteNumber(payload.discountValue) }
    : { discountType: undefined, discountValue: 0 };
}

/** Percent. Null is no rate, other than an empty text, which is 0. */
export function readRate(value: unknown): number | undefined {
  return value === null ? undefined : readAmount(value);
}
