import { parseMoney, toCents } from "../../../base/money";
import { recordOf, wordOf } from "../../../base/text";
import { readTypedAmount, readTypedRate } from "../../../base/typed-amount";
import type { DiscountType, OrderDiscount } from "./order-document";

/** What is taken off dishes that cost so much. */
const OFF: Record<DiscountType, (subtotal: number, value: number) => number> = {
  percent: (subtotal, value) => (subtotal * Math.min(100, value)) / 100,
  cash: (subtotal, value) => Math.min(subtotal, value),
};

/** An empty field is 0, and what is no number nothing. */
export function readTypedDiscount(type: DiscountType, typed: string): number | undefined {
  const value = type === "cash" ? readTypedAmount(typed) : readTypedRate(typed);
  return value !== undefined && value >= 0 ? value : undefined;
}

/** Why nobody can have so much off dishes of this price; empty when he can. */
export function whyTooMuch(type: DiscountType, value: number, subtotal: number): string {
  if (type === "percent") return value > 100 ? "A discount is 100 percent at most." : "";
  return toCents(value) > toCents(subtotal) ? "The discount is more than the dishes cost." : "";
}

/** The kind of a discount, in whichever spelling it is stored; nothing for what is none. */
export function readDiscountType(stored: unknown): DiscountType | undefined {
  const word = wordOf(stored);
  return (Object.keys(OFF) as DiscountType[]).find((type) => type === word);
}

/** The discount on the whole order. Older orders have it under other names, until somebody changes it or takes it off. */
export function orderDiscountOf(order: object): OrderDiscount | undefined {
  const { discountType, discountValue, discount_type, discount_value } = recordOf(order);
  const isOlder = discountType === undefined && discountValue === undefined;
  const type = readDiscountType(isOlder ? discount_type : discountType);
  const value = parseMoney(isOlder ? discount_value : discountValue) ?? 0;
  return type && value > 0 ? { type, value } : undefined;
}

/** What a discount takes off dishes of this price, not rounded. */
export function amountOff(subtotal: number, discount: { type?: unknown; value: number } | undefined): number {
  const type = readDiscountType(discount?.type);
  return type && discount && discount.value > 0 ? OFF[type](Math.max(0, subtotal), discount.value) : 0;
}
