import { wordOf } from "../../../base/text";
import type { DiscountType } from "./order-document";

/** What is taken off dishes that cost so much. */
const OFF: Record<DiscountType, (subtotal: number, value: number) => number> = {
  percent: (subtotal, value) => (subtotal * Math.min(100, value)) / 100,
  cash: (subtotal, value) => Math.min(subtotal, value),
};

/** Nothing for what is no discount. */
export function readDiscountType(stored: unknown): DiscountType | undefined {
  const word = wordOf(stored);
  return (Object.keys(OFF) as DiscountType[]).find((type) => type === word);
}

/** Not rounded. */
export function amountOff(subtotal: number, discount: { type?: unknown; value: number } | undefined): number {
  const type = readDiscountType(discount?.type);
  return type && discount && discount.value > 0 ? OFF[type](Math.max(0, subtotal), discount.value) : 0;
}
