import type {
  CloudOrderItem,
  OrderDiscount,
  OrderItem,
} from "../../../src/services/orders/rules/order-document";
import {
  calculateCartTotalsFromCart,
  type StoredTotals,
  storedTotals,
} from "../../../src/services/orders/rules/totals";
import type { Reader } from "../../database/types";
import { toOrderItem } from "./items";
import { openMenu } from "./menu";
import { readBranchSettings } from "./store";

interface Unpriced {
  branch: string;
  /** Whose menu prices the lines. */
  viewId: string;
  items: CloudOrderItem[];
  discount: OrderDiscount | undefined;
  taxExempt: boolean;
}

/** The lines and totals of an order as the branch's menu and settings make them. */
export function priceOrder(
  reader: Reader,
  { branch, viewId, items, discount, taxExempt }: Unpriced,
): { items: OrderItem[]; totals: StoredTotals; taxRate: number } {
  const { taxRate } = readBranchSettings(reader, branch);
  const findPrice = openMenu(reader, branch, viewId);
  const priced = items.map((item) => toOrderItem(item, findPrice));
  const totals = storedTotals(calculateCartTotalsFromCart(priced, { discount, taxRate, taxExempt }));
  return { items: priced, totals, taxRate };
}
