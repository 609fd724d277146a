import { fromCents, parseMoney, toCents } from "../../../base/money";
import { amountOff } from "./discount";
import { getCartItemLineTotal, type OrderLine } from "./items/line";
import type { DiscountType, OrderDoc, OrderTotals } from "./order-document";

/** What turns the lines of an order into its totals. */
export interface OrderTerms {
  discount?: { type?: DiscountType | null; value: number };
  /** Percent. */
  taxRate: number;
  taxExempt: boolean;
}

interface CartTotals extends OrderTotals {
  subtotalAfterDiscount: number;
}

/** The rate of a branch that has never set one. */
const DEFAULT_TAX_RATE = 8;

/** The totals of an order, not rounded: a total that is rounded in steps is a cent off from time to time. */
export function calculateCartTotalsFromCart(lines: readonly OrderLine[], terms: OrderTerms): CartTotals {
  return totalsUnder(terms, fromCents(lines.reduce((sum, line) => sum + getCartItemLineTotal(line), 0)));
}

/** The same for dishes whose sum is known. */
export function totalsUnder(terms: OrderTerms, subtotal: number): CartTotals {
  const subtotalAfterDiscount = subtotal - amountOff(subtotal, terms.discount);
  const tax = terms.taxExempt ? 0 : (subtotalAfterDiscount * terms.taxRate) / 100;
  return { subtotal, subtotalAfterDiscount, tax, total: subtotalAfterDiscount + tax };
}

export type StoredTotals = Required<
  Pick<
    OrderDoc,
    "subtotal" | "tax" | "total" | "subtotalCents" | "taxCents" | "totalCents" | "discountAmount"
  >
>;

/** The totals as an order keeps them: each rounded once, the discount being what makes them add up. */
export function storedTotals(totals: OrderTotals): StoredTotals {
  const subtotalCents = toCents(totals.subtotal);
  const taxCents = toCents(totals.tax);
  const totalCents = toCents(totals.total);
  return {
    subtotal: fromCents(subtotalCents),
    tax: fromCents(taxCents),
    total: fromCents(totalCents),
    subtotalCents,
    taxCents,
    totalCents,
    discountAmount: fromCents(Math.max(0, subtotalCents + taxCents - totalCents)),
  };
}

/** A branch's tax rate in percent. 0 is a rate: only a missing or unreadable one gives the default. */
export function readTaxRate(stored: unknown): number {
  const rate = parseMoney(stored);
  return rate === undefined ? DEFAULT_TAX_RATE : Math.min(100, Math.max(0, rate));
}
