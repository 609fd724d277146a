import { type Cents, readNumber, toCents } from "../../../../base/money";
import { serviceFeeCentsOf } from "../../../payments/rules/service-fees";
import type { OrderDoc, OrderItem } from "../order-document";
import { calculateCartTotalsFromCart, type StoredTotals, storedTotals } from "../totals";

/** What a stored line costs by the units of it that are still in effect. */
export function calculateItemTotal(line: OrderItem): Cents {
  if (line.voided) return 0;
  const quantity =
    line.activeQty === undefined ? readNumber(line.quantity) || 1 : (readNumber(line.activeQty) ?? 0);
  if (line.totalPrice !== undefined) {
    // the total is that of all units that were first ordered
    const ordered = line.originalQty || line.quantity || quantity || 1;
    return toCents(((readNumber(line.totalPrice) ?? 0) / ordered) * quantity);
  }
  return toCents(unitPriceOf(line) * quantity);
}

function unitPriceOf(line: OrderItem): number {
  const price = readNumber(line.price) ?? 0;
  if (price > 0) return price;
  const path = (line.path ?? []).reduce(
    (sum, entry) => sum + (typeof entry === "object" ? (readNumber(entry.price) ?? 0) : 0),
    0,
  );
  if (path > 0) return path;
  if (line.price !== undefined) return price;
  const parts = [line.basePrice, line.modifiersPrice, line.optionalPrices, line.pathPrices];
  return parts.reduce<number>((sum, part) => sum + (readNumber(part) ?? 0), 0);
}

export interface RecalculatedTotals extends StoredTotals {
  taxRate: number;
}

/** The order's totals with these lines, under its own discount, tax and fees. */
export function recalcOrderTotalsFromItems(
  items: readonly OrderItem[],
  order: OrderDoc,
  branchTaxRate: number,
): RecalculatedTotals {
  const taxRate = readNumber(order.taxRate) ?? branchTaxRate;
  const totals = storedTotals(
    calculateCartTotalsFromCart(
      items.map((item) => ({ totalPrice: calculateItemTotal(item) / 100 })),
      {
        discount: { type: order.discountType, value: readNumber(order.discountValue) ?? 0 },
        taxRate,
        taxExempt: order.taxExempt === true,
      },
    ),
  );
  const totalCents = totals.totalCents + serviceFeeCentsOf(order);
  return { ...totals, totalCents, total: totalCents / 100, taxRate };
}
