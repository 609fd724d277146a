import { fromCents, parseMoney, roundToCents, toCents } from "../../../base/money";
import type { DiscountType, OrderDoc, OrderTotals } from "./order-document";

/** What a line's price is read from: stored lines and lines in the cart. Nothing else about a line costs money. */
export interface PricedLine {
  quantity?: number;
  activeQty?: number;
  originalQty?: number;
  voided?: boolean;
  /** Of one unit, as this device worked it out. */
  localBasePrice?: number;
  localPathPrices?: number;
  /** Of the whole line. */
  localPrice?: number;
  basePrice?: number;
  pathPrices?: number;
  optionalPrices?: number;
  modifiersPrice?: number;
  totalPrice?: number;
  price?: number;
}

/** What turns the lines of an order into its totals. */
export interface OrderTerms {
  discount?: { type?: DiscountType | null; value: number };
  /** Percent. */
  taxRate: number;
  taxExempt: boolean;
}

export interface CartTotals extends OrderTotals {
  subtotalAfterDiscount: number;
}

/** The rate of a branch that has never set one. */
const DEFAULT_TAX_RATE = 8;

/** The price of one unit of a line, to cents. */
export function getPerUnitPriceForCartItem(line: PricedLine): number {
  return roundToCents(
    chosen(line.localBasePrice, line.basePrice) +
      chosen(line.localPathPrices, line.pathPrices) +
      (parseMoney(line.optionalPrices) ?? 0) +
      (parseMoney(line.modifiersPrice) ?? 0),
  );
}

/** A line that comes from a stored order can have local prices of 0 beside its real stored ones. */
function chosen(local: unknown, stored: unknown): number {
  const prices = [local, stored].map(parseMoney).filter((price) => price !== undefined);
  return prices.find((price) => price > 0) ?? prices[0] ?? 0;
}

/** The line with its totals worked out anew from its unit prices and quantity. */
export function syncCartItemTotals<Line extends PricedLine>(line: Line): Line {
  const quantity = Math.max(0, parseMoney(line.quantity) ?? 0);
  const total = roundToCents(getPerUnitPriceForCartItem(line) * quantity);
  return {
    ...line,
    quantity,
    localPrice: total,
    totalPrice: total,
    basePrice: storedPrice(line.localBasePrice, line.basePrice),
    pathPrices: storedPrice(line.localPathPrices, line.pathPrices),
  };
}

function storedPrice(local: unknown, stored: number | undefined): number {
  const price = roundToCents(parseMoney(local) ?? 0);
  return price > 0 ? price : (stored ?? price);
}

/** What a line adds to its order, to cents. A total that stands on the line holds over its unit prices. */
export function getCartItemLineTotal(line: PricedLine): number {
  if (line.voided) return 0;
  const total = parseMoney(line.localPrice) ?? parseMoney(line.totalPrice);
  if (total !== undefined) return roundToCents(total);
  const quantity = Math.max(0, parseMoney(line.quantity ?? line.activeQty ?? line.originalQty) ?? 1);
  const unitPrices = [
    line.localBasePrice ?? line.basePrice ?? line.price,
    line.localPathPrices ?? line.pathPrices,
    line.optionalPrices,
    line.modifiersPrice,
  ];
  return roundToCents(
    unitPrices.reduce<number>((sum, price) => sum + (parseMoney(price) ?? 0), 0) * quantity,
  );
}

/** The totals of an order, not rounded: a total that is rounded in steps is a cent off from time to time. */
export function calculateCartTotalsFromCart(lines: PricedLine[], terms: OrderTerms): CartTotals {
  const subtotal = fromCents(lines.reduce((sum, line) => sum + toCents(getCartItemLineTotal(line)), 0));
  const subtotalAfterDiscount = afterDiscount(subtotal, terms.discount);
  const tax = terms.taxExempt ? 0 : (subtotalAfterDiscount * terms.taxRate) / 100;
  return { subtotal, subtotalAfterDiscount, tax, total: subtotalAfterDiscount + tax };
}

function afterDiscount(subtotal: number, discount: OrderTerms["discount"]): number {
  if (!discount?.type || !(discount.value > 0)) return subtotal;
  const { type, value } = discount;
  return Math.max(0, subtotal - (type === "percent" ? (subtotal * Math.min(100, value)) / 100 : value));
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
