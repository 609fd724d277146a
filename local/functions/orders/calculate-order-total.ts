/*
 * Answers what an order would cost: the sent lines and discount are read, priced with the branch's
 * tax rate, and returned as order items with their totals.
 */
import { toOrderItem } from "../../../src/services/orders/rules/items/written-line";
import { branchOf } from "../caller";
import type { CallableFunction } from "../types";
import { readItems } from "./items";
import { readDiscount } from "./metadata";
import { priceOrder } from "./pricing";
import { readBranchSettings, readId } from "./store";

/** Prices lines as an order of them would be, and stores nothing. */
export const calculateOrderTotal: CallableFunction<"calculateOrderTotal"> = (data, context) => {
  const branch = branchOf(data, context);
  // Without a view id the "main" view is used. Only a literal true exempts from tax; "true" or 1
  // does not.
  const { lines, totals } = priceOrder(context.database, {
    branch,
    viewId: readId(data.viewId) || "main",
    lines: readItems(data.items),
    discount: readDiscount(data.orderDiscount),
    taxRate: readBranchSettings(context.database, branch).taxRate,
    taxExempt: data.taxExemptOverride === true,
  });
  return { items: lines.map(toOrderItem), subtotal: totals.subtotal, tax: totals.tax, total: totals.total };
};
