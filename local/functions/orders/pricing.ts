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

interface Unpriced {
  branch: string;
  /** Whose menu prices the lines. */
  viewId: string;
  items: CloudOrderItem[];
  discount: OrderDiscount | undefined;
  taxRate: number;
  taxExempt: boolean;
}

/** The lines and totals of an order as the branch's menu makes them. */
export function priceOrder(
  reader: Reader,
  { branch, viewId, items, ...terms }: Unpriced,
): { items: OrderItem[]; totals: StoredTotals } {
  const findPrice = openMenu(reader, branch, viewId);
  const priced = items.map((item) => toOrderItem(item, findPrice));
  return { items: priced, totals: storedTotals(calculateCartTotalsFromCart(priced, terms)) };
}
